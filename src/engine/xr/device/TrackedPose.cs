using System.Numerics;

namespace Kovra.Engine;

/// <summary>Where something is and how it is turned. A headset tells them in its play area: metres from the middle of the floor.</summary>
public readonly record struct TrackedPose(Vector3 Position, Quaternion Rotation)
{
    public TrackedPose(Vector3 position) : this(position, Quaternion.Identity) { }

    public static TrackedPose Of(Transform transform) => new(transform.Position, transform.WorldRotation);

    /// <summary>A ride as a pose: it takes what stood at a place <c>p</c> to <c>ride.ToOuter(p)</c>.</summary>
    public static TrackedPose OfRide(Vector3 pivot, Vector3 way, Quaternion turn) =>
        new(pivot + way - Vector3.Transform(pivot, turn), turn);

    /// <summary>Takes a pose that is told from this one into the space that this one is told in.</summary>
    public TrackedPose ToOuter(TrackedPose inner) =>
        new(Position + Vector3.Transform(inner.Position, Rotation), Quaternion.Normalize(Rotation * inner.Rotation));

    /// <summary>The way back.</summary>
    public TrackedPose ToInner(TrackedPose outer)
    {
        var back = Quaternion.Inverse(Rotation);
        return new TrackedPose(Vector3.Transform(outer.Position - Position, back), back * outer.Rotation);
    }

    /// <summary>The speeds that lead from an earlier pose to this one: metres a second, and radians a second about each axis.</summary>
    public (Vector3 Linear, Vector3 Angular) SpeedsSince(TrackedPose earlier, float seconds)
    {
        if (seconds <= 0) return default;
        var turn = Rotation * Quaternion.Inverse(earlier.Rotation);
        // Each turn has two quaternions; this one goes the short way round.
        if (turn.W < 0) turn = -turn;
        var axis = new Vector3(turn.X, turn.Y, turn.Z);
        var radians = 2 * MathF.Atan2(axis.Length(), turn.W);
        return ((Position - earlier.Position) / seconds, axis.Normalized() * radians / seconds);
    }
}
