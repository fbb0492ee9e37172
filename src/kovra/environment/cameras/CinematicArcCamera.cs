using System.Numerics;
using Kovra.Engine;

/// <summary>Swings a camera around a point, which it keeps in view.</summary>
[OnlyOne, OpenToScripts, OpenToPacks]
public sealed class CinematicArcCamera : CameraShot
{
    public enum PlayMode { Once = 0, Loop = 1, PingPong = 2 }
    public enum EaseType { Linear = 0, SmoothStep = 1, EaseInOutCubic = 2 }

    private const float Noticeable = 0.0001f;

    /// <summary>What the camera goes round and looks at. Without it that is <see cref="pivotPosition"/>, in the world.</summary>
    public Transform? lookAtTarget;
    public Vector3 pivotPosition;

    /// <summary>Metres from the pivot, on the level.</summary>
    public float radius = 8;

    /// <summary>Metres above the pivot.</summary>
    public float height = 2;

    /// <summary>Degrees around the pivot; 0 is towards +z.</summary>
    public float startAngle = -35;
    public float endAngle = 35;

    public PlayMode playMode = PlayMode.PingPong;
    public EaseType ease = EaseType.SmoothStep;

    /// <summary>Metres that it rises on its way, and comes down again.</summary>
    public float heightArcAmplitude;

    /// <summary>Degrees by which the camera sees more on its way.</summary>
    public float fovPulse;

    private Camera? _camera;
    private float _baseFov;

    public CinematicArcCamera() => duration = 6;

    private protected override Repeat Repeats => (Repeat)playMode;

    private protected override void PlaysOnlyOnce() => playMode = PlayMode.Once;

    private protected override void ApplyPose(float rawT, float dt)
    {
        var eased = Ease((int)ease, rawT);
        var bump = MathF.Sin(MathF.PI * eased);
        var pivot = lookAtTarget.Exists() ? lookAtTarget.Position : pivotPosition;
        var (sin, cos) = MathF.SinCos((startAngle + (endAngle - startAngle) * eased) * Rotation.ToRadians);
        var rise = height + (MathF.Abs(heightArcAmplitude) > Noticeable ? bump * heightArcAmplitude : 0);
        var offset = new Vector3(radius * sin, rise, radius * cos);
        Transform.SetPose(pivot + offset, offset == default ? Transform.WorldRotation : Rotation.Looking(-offset));
        if (_camera.Exists() && MathF.Abs(fovPulse) > Noticeable) _camera.FieldOfView = _baseFov + bump * fovPulse;
    }

    protected override void OnCreated()
    {
        _camera = Find<Camera>();
        _baseFov = _camera?.FieldOfView ?? 0;
    }

    protected override void OnStarted()
    {
        ApplyPose(0, 0);
        if (playOnStart) Play();
    }
}
