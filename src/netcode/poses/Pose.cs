/*
 * Carries a pose between the sides either in full or as twelve packed bytes without the scale.
 * TryPack rounds place and turn to whole steps, and Unpack turns them back with a scale from the
 * caller, which both sides must already share. MoveDetector compares packed values too, so a shift
 * of place or turn too small to change them is no movement.
 */
using System.Buffers.Binary;
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>Place, turn and size, in the world or relative to the parent.</summary>
internal readonly record struct Pose(Vector3 Position, Quaternion Rotation, Vector3 Scale)
{
    /// <summary>
    /// PoseBuffer.TryPlay keeps the share between 0 and 1; Lerp does not clamp and would run past
    /// either end.
    /// </summary>
    public static Pose Between(in Pose from, in Pose to, float share) => new(
        Vector3.Lerp(from.Position, to.Position, share),
        Quaternion.Slerp(from.Rotation, to.Rotation, share),
        Vector3.Lerp(from.Scale, to.Scale, share));

    public void Write(MessageWriter writer)
    {
        writer.WriteVector3(Position);
        writer.WriteQuaternion(Rotation);
        writer.WriteVector3(Scale);
    }

    public static Pose Read(ref MessageReader reader)
    {
        var (position, rotation, scale) = (reader.ReadVector3(), reader.ReadQuaternion(), reader.ReadVector3());
        // A turn of zero length, or one that is not a number, fails the range test and becomes no
        // turn at all.
        return new Pose(position, rotation.LengthSquared() is > 0.9f and < 1.1f ? rotation : Quaternion.Identity, scale);
    }
}

/// <summary>
/// Place and turn in twelve bytes: millimetres up to a kilometre from the origin, and the turn to a fifth of a degree.
/// </summary>
internal readonly record struct PackedPose(ulong Position, uint Rotation)
{
    public const int Size = 12;
    private const int BitsOfAxis = 21;
    /// <summary>
    /// Minus binds tighter than the shift, so this is 1 &lt;&lt; 20, or 1048576 steps.
    /// </summary>
    private const int HalfRange = 1 << BitsOfAxis - 1;
    private const int StepsOfTurn = 1023;
    /// <summary>
    /// Squares of all four parts add up to 1, so none but the largest can exceed this.
    /// </summary>
    private static readonly float LargestOfSmall = MathF.Sqrt(0.5f);

    /// <summary>False for places too far away.</summary>
    public static bool TryPack(in Pose pose, out PackedPose packed)
    {
        packed = default;
        var steps = pose.Position * 1000;
        // Also false for what is not a number.
        if (!(MathF.Abs(steps.X) < HalfRange - 1 && MathF.Abs(steps.Y) < HalfRange - 1 && MathF.Abs(steps.Z) < HalfRange - 1)) return false;
        // Adding HalfRange makes each axis positive: 1.5 m becomes 1500 + 1048576 = 1050076. The
        // limit above keeps the sum within 1 to 2097151, which just fits 21 bits.
        packed = new PackedPose(Axis(steps.X) | Axis(steps.Y) << BitsOfAxis | Axis(steps.Z) << 2 * BitsOfAxis, Pack(pose.Rotation));
        return true;

        static ulong Axis(float steps) => (ulong)((int)MathF.Round(steps) + HalfRange);
    }

    public Pose Unpack(Vector3 scale)
    {
        var millimetres = new Vector3(Axis(Position), Axis(Position >> BitsOfAxis), Axis(Position >> 2 * BitsOfAxis));
        return new Pose(millimetres / 1000, Unpack(Rotation), scale);

        static float Axis(ulong steps) => (int)(steps & (1 << BitsOfAxis) - 1) - HalfRange;
    }

    public void Write(Span<byte> target)
    {
        BinaryPrimitives.WriteUInt64LittleEndian(target, Position);
        BinaryPrimitives.WriteUInt32LittleEndian(target[8..], Rotation);
    }

    public static PackedPose Read(ReadOnlySpan<byte> bytes) =>
        new(BinaryPrimitives.ReadUInt64LittleEndian(bytes), BinaryPrimitives.ReadUInt32LittleEndian(bytes[8..]));

    // The largest of the four parts follows from the other three. A turn and its negative are the same turn.
    private static uint Pack(Quaternion turn)
    {
        Span<float> parts = [turn.X, turn.Y, turn.Z, turn.W];
        var largest = 0;
        for (var i = 1; i < 4; i++)
            if (MathF.Abs(parts[i]) > MathF.Abs(parts[largest])) largest = i;
        var sign = parts[largest] < 0 ? -1 : 1;
        // Three shifts by ten bits push this index into the top two.
        var packed = (uint)largest;
        for (var i = 0; i < 4; i++)
        {
            if (i == largest) continue;
            // Maps the possible range to 0 to 1. A part of 0 gives 511.5, stored as 512, and
            // returns as about 0.0007.
            var share = (parts[i] * sign / LargestOfSmall + 1) / 2;
            packed = packed << 10 | (uint)Math.Clamp(MathF.Round(share * StepsOfTurn), 0, StepsOfTurn);
        }
        return packed;
    }

    private static Quaternion Unpack(uint packed)
    {
        Span<float> parts = stackalloc float[4];
        var largest = (int)(packed >> 30);
        var rest = 1f;
        // Backwards, because the part packed last lies in the lowest bits.
        for (var i = 3; i >= 0; i--)
        {
            if (i == largest) continue;
            parts[i] = ((packed & StepsOfTurn) / (float)StepsOfTurn * 2 - 1) * LargestOfSmall;
            rest -= parts[i] * parts[i];
            packed >>= 10;
        }
        // Positive, as Pack flipped the sign to make it so. Three parts near their limit can leave
        // less than 0, which has no real root.
        parts[largest] = MathF.Sqrt(Math.Max(rest, 0));
        return Quaternion.Normalize(new Quaternion(parts[0], parts[1], parts[2], parts[3]));
    }
}
