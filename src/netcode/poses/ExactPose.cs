namespace Kovra.Netcode;

/// <summary>A pose that must not get lost: where something came to rest, or jumped to. Travels reliably.</summary>
internal readonly record struct ExactPose(uint Id, double At, bool IsJump, Pose Pose)
{
    public void Write(MessageWriter writer, SessionClock clock)
    {
        writer.WriteUShort(MessageKind.ExactPose);
        writer.WriteUInt(Id);
        writer.WriteFixedUInt(clock.ToWire(At));
        writer.WriteBool(IsJump);
        Pose.Write(writer);
    }

    public static ExactPose Read(ref MessageReader reader, SessionClock clock) =>
        new(reader.ReadUInt(), clock.FromWire(reader.ReadFixedUInt()), reader.ReadBool(), Pose.Read(ref reader));
}
