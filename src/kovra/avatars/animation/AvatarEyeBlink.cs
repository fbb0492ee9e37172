using Kovra.Engine;

/// <summary>Closes both eyes for a moment every few seconds.</summary>
[OnlyOne]
public sealed class AvatarEyeBlink : Behaviour
{
    public const string BlinkLeftShape = "eyeBlinkLeft", BlinkRightShape = "eyeBlinkRight";

    private const float ShortestBlink = 0.08f, ShortestPause = 0.5f;

    /// <summary>Seconds of one blink, and between two.</summary>
    public float blinkDuration = 0.2f, blinkInterval = 3;

    /// <summary>Of the closed eyelids, 0 to 100.</summary>
    public float blinkWeight = 100;

    /// <summary>0 to 1: how softly the lids begin and end to move.</summary>
    public float blinkSmoothing = 0.65f;

    private readonly FaceShapes _left = new(), _right = new();
    private Routine? _loop;

    /// <summary>For when the avatar got another head.</summary>
    public void Refresh()
    {
        CacheHeadRenderers();
        RestartBlinkLoop();
    }

    /// <summary>The head alone blinks if it can; otherwise all parts that have eyelids do.</summary>
    public void CacheHeadRenderers()
    {
        // A base head that is switched off has a whole model shown in its place.
        var parts = SceneObject.Skins().FindAll(part => part.Enabled && HasEyelids(part.Mesh.OrNone()));
        if (parts.Find(part => part.Name.Contains(AvatarBones.Head, StringComparison.OrdinalIgnoreCase)) is { } head) parts = [head];
        _left.Bind(parts, BlinkLeftShape);
        _right.Bind(parts, BlinkRightShape);
        if (parts.Count == 0)
            Log.Warning($"[AvatarEyeBlink] No mesh with eyeBlinkLeft/eyeBlinkRight under '{Name}'. "
                + "Downloaded avatar GLB must include head morph targets.");
    }

    public void RestartBlinkLoop()
    {
        StopBlinkLoop();
        // The former loop may have ended with the eyes closed.
        ResetBlinkWeights();
        if (IsActive && _left.Count > 0) _loop = StartRoutine(BlinkLoop());
    }

    public void StopBlinkLoop()
    {
        StopRoutine(_loop);
        _loop = null;
    }

    public void ResetBlinkWeights() => SetLids(0);

    protected override void OnEnabled() => RestartBlinkLoop();

    /// <summary>Somebody who never gets an avatar blinks with the base head.</summary>
    protected override void OnStarted()
    {
        if (_loop == null) Refresh();
    }

    protected override void OnDisabled()
    {
        StopBlinkLoop();
        ResetBlinkWeights();
    }

    private static bool HasEyelids(Mesh? mesh) => mesh?.FindBlendShape(BlinkLeftShape) >= 0 && mesh.FindBlendShape(BlinkRightShape) >= 0;

    private IEnumerator<Wait> BlinkLoop()
    {
        var pause = Wait.Seconds(MathF.Max(blinkInterval, ShortestPause));
        while (true)
        {
            yield return pause;
            var duration = MathF.Max(blinkDuration, ShortestBlink);
            for (var elapsed = 0f; elapsed < duration;)
            {
                elapsed += Time.Delta;
                var progress = MathF.Min(elapsed / duration, 1);
                SetLids(blinkWeight * MathF.Sin(MathF.PI * Scalars.Lerp(progress, Scalars.SmoothStep(progress), blinkSmoothing)));
                yield return Wait.Frame;
            }
            ResetBlinkWeights();
        }
    }

    private void SetLids(float weight)
    {
        _left.SetWeight(weight);
        _right.SetWeight(weight);
    }
}
