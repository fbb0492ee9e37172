/*
 * Moves a camera along waypoints by turning one progress number from 0 to 1 into a position and a
 * look. ApplyPose eases the raw progress, gets the place from EvaluatePosition and the look from
 * EvaluateRotation; where these need a pair of neighbouring waypoints, StretchAt picks it. The
 * helpers index the list without checking it, so HasPath has to hold first, which is what CanMove
 * and OnStarted report or test. _currentLook carries the turn from one call to the next.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>Carries a camera through a list of places, each stretch in the same time.</summary>
[OnlyOne, OpenToScripts, OpenToPacks]
public sealed class WalkthroughCamera : CameraShot
{
    public enum PlayMode { Once = 0, Loop = 1, PingPong = 2 }
    public enum EaseType { Linear = 0, SmoothStep = 1, EaseInOutCubic = 2 }
    public enum LookMode { LookAhead = 0, UseWaypointRotation = 1, LookAtTarget = 2 }

    private const float Noticeable = 0.0001f;

    public List<Transform> waypoints = [];

    /// <summary>Round corners; otherwise it goes straight from place to place.</summary>
    public bool smoothPath = true;

    public PlayMode playMode = PlayMode.Once;
    public EaseType ease = EaseType.SmoothStep;

    public LookMode lookMode = LookMode.LookAhead;

    /// <summary>How far ahead it looks, as a share of the whole way.</summary>
    public float lookAheadAmount = 0.05f;
    public Transform? lookAtTarget;

    /// <summary>How fast it turns; 0 is at once.</summary>
    public float lookSmoothSpeed = 4;

    private Quaternion _currentLook = Quaternion.Identity;

    public WalkthroughCamera() => duration = 20;

    [NotInScenes] public bool CanPlay => HasPath;
    [NotInScenes] public IReadOnlyList<Transform> Waypoints => waypoints;

    private bool HasPath
    {
        get
        {
            if (waypoints is not { Count: >= 2 }) return false;
            foreach (var place in waypoints)
                if (!place.Exists()) return false;
            return true;
        }
    }

    /// <summary>
    /// Cast by number, so the values of PlayMode have to stay in step with those of Repeat.
    /// </summary>
    private protected override Repeat Repeats => (Repeat)playMode;

    private protected override void PlaysOnlyOnce() => playMode = PlayMode.Once;

    private protected override bool CanMove => HasPath;

    private protected override void ApplyPose(float rawT, float dt)
    {
        var eased = Ease((int)ease, rawT);
        var position = EvaluatePosition(eased);
        var target = EvaluateRotation(eased, position);
        // The exponential ties the turn to the time passed, not to the number of calls: at speed 4
        // and a dt of 0.25 it covers 1 - e^-1, about 63% of the gap. A dt of 0 takes the target at
        // once, as OnStarted does for the first pose.
        _currentLook = dt > 0 && lookSmoothSpeed > 0
            ? Rotation.Slerp(_currentLook, target, 1 - MathF.Exp(-lookSmoothSpeed * dt))
            : target;
        Transform.SetPose(position, _currentLook);
    }

    protected override void OnStarted()
    {
        if (!HasPath)
        {
            Log.Warning($"[WalkthroughCamera] '{Name}' needs at least 2 waypoints.");
            return;
        }
        ApplyPose(0, 0);
        if (playOnStart) Play();
    }

    private Vector3 EvaluatePosition(float t)
    {
        var (i, u) = StretchAt(t);
        // The curve needs a neighbour on both sides; at the first and last stretch the end place
        // stands in for the one that is missing.
        return smoothPath
            ? CatmullRom(waypoints[Math.Max(i - 1, 0)].Position, waypoints[i].Position, waypoints[i + 1].Position,
                waypoints[Math.Min(i + 2, waypoints.Count - 1)].Position, u)
            : Vectors.Lerp(waypoints[i].Position, waypoints[i + 1].Position, u);
    }

    /// <summary>The number of the place behind, and the share of the way to the next.</summary>
    private (int, float) StretchAt(float t)
    {
        // Progress is shared by the number of stretches, not by their length. With 4 places, 0.5
        // gives 1.5 and so (1, 0.5); 1 gives 3, held to 2, and so (2, 1), which keeps i + 1 inside
        // the list.
        var along = (waypoints.Count - 1) * Math.Clamp(t, 0, 1);
        var stretch = Math.Min((int)along, waypoints.Count - 2);
        return (stretch, along - stretch);
    }

    private static Vector3 CatmullRom(Vector3 p0, Vector3 p1, Vector3 p2, Vector3 p3, float t) =>
        0.5f * (2 * p1 + (p2 - p0) * t + (2 * p0 - 5 * p1 + 4 * p2 - p3) * (t * t) + (-p0 + 3 * p1 - 3 * p2 + p3) * (t * t * t));

    private Quaternion EvaluateRotation(float t, Vector3 position)
    {
        switch (lookMode)
        {
            case LookMode.UseWaypointRotation:
                var (i, u) = StretchAt(t);
                return Rotation.Slerp(waypoints[i].WorldRotation, waypoints[i + 1].WorldRotation, u);
            case LookMode.LookAtTarget:
                return lookAtTarget.Exists() ? Facing(lookAtTarget.Position - position) : Transform.WorldRotation;
            default:
                var ahead = MathF.Min(t + lookAheadAmount, 1);
                // At the very end it goes on looking the way that it came.
                return ahead > t + Noticeable
                    ? Facing(EvaluatePosition(ahead) - position)
                    : Facing(position - EvaluatePosition(MathF.Max(t - lookAheadAmount, 0)));
        }
    }

    /// <summary>
    /// A direction shorter than 0.01 (0.0001 squared) is too short to give a heading, so the
    /// present rotation is kept.
    /// </summary>
    private Quaternion Facing(Vector3 direction) =>
        direction.LengthSquared() < Noticeable ? Transform.WorldRotation : Rotation.Looking(Vector3.Normalize(direction));
}
