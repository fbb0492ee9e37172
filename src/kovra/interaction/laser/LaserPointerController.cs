using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// The laser of desktops and phones: from the hand to what the middle of the view is on. Nothing of the beam travels;
/// every client works it out from the player's look. The player switches it.
/// </summary>
[Order(AfterArms)]
public sealed class LaserPointerController : NetworkComponent
{
    internal const int AfterArms = 200;

    public LineRenderer? lineRenderer;

    /// <summary>Metres.</summary>
    public float maxLaserDistance = 100;
    public LayerMask raycastLayerMask = Layers.All;
    public Transform? startTransform;
    public SceneObject? laserModel;

    /// <summary>Aims when the player does not.</summary>
    public Camera? targetCamera;

    /// <summary>Seconds.</summary>
    public float remoteBeamSmoothTime = 0.08f;

    private readonly LaserBeam _beam = new();
    private NetworkBasePlayer? _player;
    private Camera? mainCamera;

    /// <summary>The former name of <see cref="startTransform"/>, which older templates use.</summary>
    public Transform? laserStartPoint { get => startTransform; set => startTransform = value; }

    [NotInScenes] public bool IsLaserModeEnabled { get; private set; }
    public bool IsBeamVisible => lineRenderer is { IsActive: true };
    [NotInScenes] public Transform? StartTransform => startTransform;

    public void SetLaserModeEnabled(bool enabled)
    {
        IsLaserModeEnabled = enabled;
        Enabled = enabled;
        if (!enabled) SetBeamVisible(false);
    }

    public void SetBeamVisible(bool visible)
    {
        if (visible) startTransform ??= FindStartTransform();
        else _beam.Forget();
        laserModel?.ActiveSelf = visible;
        lineRenderer?.Enabled = visible;
        // A line on the controller's own object would take the controller with it.
        if (lineRenderer?.SceneObject is { } line && line != SceneObject) line.ActiveSelf = visible;
    }

    public void SetLaserActive(bool active) => SetLaserModeEnabled(active);

    public void HideLaserVisuals()
    {
        IsLaserModeEnabled = false;
        SetBeamVisible(false);
    }

    public void SetStartTransform(Transform? start) => startTransform = start;

    // The player's switches may come before the first step, for whoever joins while the laser is on. They stay as they are.
    protected override void OnCreated()
    {
        _player = SceneObject.FindInParents<NetworkBasePlayer>(alsoInactive: true);
        startTransform ??= FindStartTransform();
        laserModel ??= FindBelow("laser", "LaserModel")?.SceneObject;
        lineRenderer ??= Find<LineRenderer>();
        LaserBeam.Prepare(lineRenderer);
    }

    protected override void OnEnabled()
    {
        if (!IsLaserModeEnabled) SetBeamVisible(false);
    }

    protected override void OnStarted()
    {
        mainCamera = targetCamera ?? Camera.Main;
        Enabled = IsLaserModeEnabled;
    }

    protected override void LateTick()
    {
        if (!IsBeamVisible || startTransform == null) return;
        var end = _beam.EndOf(GetCrosshairRay(startTransform), maxLaserDistance, raycastLayerMask);
        if (IsLocalPlayer) LaserBeam.Show(lineRenderer!, startTransform.Position, end);
        else _beam.Glide(lineRenderer!, startTransform.Position, end, LaserBeam.SmoothFactor(remoteBeamSmoothTime));
    }

    protected override void OnDisabled() => HideLaserVisuals();

    private Ray GetCrosshairRay(Transform start)
    {
        if (_player != null && _player.TryGetLaserAimRay(out var ray)) return ray;
        return mainCamera is { IsActive: true } ? mainCamera.ViewportRay(new Vector2(0.5f)) : new Ray(start.Position, start.Forward);
    }

    private Transform? FindStartTransform() => SceneObject.FindInParents<AvatarGrabArmPose>(alsoInactive: true)?.handReachTarget
        ?? Transform.FindChild("startPoint") ?? FindBelow("startPoint", "LaserStart");

    private Transform? FindBelow(string name, string otherName) =>
        SceneObject.FindAllInChildren<Transform>(alsoInactive: true).Find(part => part.Name == name || part.Name == otherName);
}
