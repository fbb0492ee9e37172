using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Shows the ray of the interactor on its object: faint in the air, in the accent colour where a press would do something.
/// </summary>
[Requires(typeof(LineRenderer))]
public sealed class RayLine : Behaviour
{
    /// <summary>Metres of a ray that meets nothing; a whole one would be in everybody's face.</summary>
    private const float StubLength = 0.5f;

    private static readonly Gradient Idle = Gradient.Between(Theme.Text.WithAlpha(0.5f), Theme.Text.WithAlpha(0));
    private static readonly Gradient Ready = Gradient.Between(Theme.Accent.WithAlpha(0.5f), Theme.Accent);
    private static readonly Gradient Refused = Gradient.Between(Theme.Danger.WithAlpha(0.3f), Theme.Danger);

    private RayInteractor? _ray;
    private LineRenderer _line = null!;

    /// <summary>Shown where the ray ends on something that it can work.</summary>
    public Transform? Marker { get; set; }

    protected override void OnCreated() => (_ray, _line) = (Find<RayInteractor>(), Find<LineRenderer>()!);

    protected override void LateTick()
    {
        var isInUse = _ray is { Selected: not GrabInteractable } or { IsOverInterface: true };
        var path = isInUse && _ray!.IsActive ? _ray.Path : default;
        var isReady = !path.IsEmpty && (_ray!.Hovered != null || _ray.IsOverInterface);
        var colors = isReady ? Ready : _ray is TeleportRay ? Refused : Idle;
        if (_line.Colors != colors) _line.Colors = colors;
        if (colors == Idle && !path.IsEmpty) _line.SetPoints(path[0], Vectors.Towards(path[0], path[^1], StubLength));
        else _line.SetPoints(path);
        ShowMarker(isReady ? path[^1] : null);
    }

    protected override void OnDisabled()
    {
        _line.SetPoints();
        ShowMarker(null);
    }

    private void ShowMarker(Vector3? place)
    {
        if (!Marker.Exists()) return;
        Marker.SceneObject.ActiveSelf = place != null;
        if (place is { } point) Marker.SetPose(point, Quaternion.Identity);
    }
}
