/*
 * Gathers the sampled positions of a pen, shows them as a preview line and hands them to the
 * spawner as one stroke. Start opens a stroke, Continue lengthens it, and Finish or Cancel ends
 * it. Start and Finish both go through Cancel, which empties the points and destroys the preview.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Kovra.Engine;
using Kovra.Network;

/// <summary>The stroke that a pen is drawing. Only its own client sees it, as a preview, until it is finished and spawned.</summary>
internal sealed class PenStroke(string previewName, string spawnerMissingError)
{
    private const float PreviewOpacity = 0.7f;

    /// <summary>Lengths are metres.</summary>
    public readonly record struct Style(Material? Material, float Width, float MinPointDistance, string TemplateName);

    private readonly List<Vector3> _points = [];
    private Style _style;
    private LineRenderer? _preview;
    private Material? _previewMaterial;

    public bool IsInProgress { get; private set; }

    public void Start(Vector3 sample, Style style)
    {
        Cancel();
        IsInProgress = true;
        _style = style;
        CreatePreview();
        Append(sample);
    }

    public void Continue(Vector3 sample)
    {
        // The last point exists here, because Start appends one before it returns.
        if (!IsInProgress || Vector3.Distance(sample, _points[^1]) < _style.MinPointDistance) return;
        Append(sample);
        // At the limit the stroke is spawned and a new one begins at the same sample, so the two
        // meet without a gap. Cancel leaves the style in place for this.
        if (_points.Count < NeworkDrawLine.MostPoints) return;
        Finish();
        Start(sample, _style);
    }

    public void Finish()
    {
        // One point makes no line, so a mere click spawns nothing.
        if (_points.Count >= 2) RequestSpawn();
        Cancel();
    }

    public void Cancel()
    {
        IsInProgress = false;
        _points.Clear();
        _preview.OrNone()?.SceneObject.Destroy();
        _preview = null;
        _previewMaterial?.Destroy();
        _previewMaterial = null;
    }

    private void CreatePreview()
    {
        if (_style.Material is { } material)
        {
            var color = material.GetColor(Material.MainColor);
            // Works on a copy, so the pen's own material keeps its opacity: 0.5 becomes 0.35 in
            // the preview only.
            _previewMaterial = new Material(material).SetColor(Material.MainColor, color.WithAlpha(color.A * PreviewOpacity));
            _previewMaterial.SetKeyword(Shader.BlendKeyword, true);
        }
        _preview = new SceneObject(previewName).Add<LineRenderer>();
        NeworkDrawLine.ConfigureLineRenderer(_preview, _style.Width, _previewMaterial);
    }

    private void Append(Vector3 sample)
    {
        _points.Add(sample);
        _preview?.SetPoints(CollectionsMarshal.AsSpan(_points));
    }

    private void RequestSpawn()
    {
        var middle = _points.Aggregate(Vector3.Add) / _points.Count;
        // The points are copied because Finish clears the list right afterwards. Without a spawner
        // the stroke is lost.
        if (NetworkObjectSpawner.Instance is not { } spawner) Log.Error(spawnerMissingError);
        else spawner.SpawnDrawLine(_style.TemplateName, middle, Quaternion.Identity, [.. _points], _style.Width);
    }
}
