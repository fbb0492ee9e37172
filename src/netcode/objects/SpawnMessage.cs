using System.Numerics;

namespace Kovra.Netcode;

/// <summary>What the server says about an object that appears. The values of its components follow when it exists.</summary>
public readonly record struct SpawnMessage
{
    [Flags]
    private enum Traits : byte { IsPlayer = 1, IsInScene = 2, HasOwner = 4 }

    public uint NetworkId { get; private init; }
    public uint AssetId { get; private init; }
    public ulong SceneId { get; private init; }
    public Vector3 Position { get; private init; }
    public Quaternion Rotation { get; private init; }
    public Vector3 Scale { get; private init; }

    /// <summary>The object is the player of this client.</summary>
    public bool IsLocalPlayer { get; private init; }
    public bool IsOwned { get; private init; }

    /// <summary>Of the object's first transform component; the others count on from there.</summary>
    internal uint FirstPoseId { get; private init; }

    internal static void Write(MessageWriter writer, NetworkObject thing)
    {
        var traits = (thing.SceneId != 0 ? Traits.IsInScene : 0)
            | (thing.Owner != null ? Traits.HasOwner : 0)
            | (thing.Owner?.Player == thing ? Traits.IsPlayer : 0);
        writer.WriteUInt(thing.NetworkId);
        writer.WriteByte((byte)traits);
        if (thing.SceneId != 0) writer.WriteULong(thing.SceneId);
        else writer.WriteUInt(thing.AssetId);
        // The same bytes go to everybody, so each client finds out by itself whether it is the owner.
        if (thing.Owner != null) writer.WriteUInt((uint)thing.Owner.Id);
        writer.WriteUInt(thing.FirstPoseId);
        writer.WriteVector3(thing.Transform.Position);
        writer.WriteQuaternion(thing.Transform.WorldRotation);
        writer.WriteVector3(thing.Transform.LocalScale);
    }

    internal static SpawnMessage Read(ref MessageReader reader, int ownConnection)
    {
        var id = reader.ReadUInt();
        var traits = (Traits)reader.ReadByte();
        var isInScene = traits.HasFlag(Traits.IsInScene);
        var (sceneId, assetId) = isInScene ? (reader.ReadULong(), 0u) : (0ul, reader.ReadUInt());
        var isOwned = traits.HasFlag(Traits.HasOwner) && reader.ReadUInt() == ownConnection;
        return new SpawnMessage
        {
            NetworkId = id,
            AssetId = assetId,
            SceneId = sceneId,
            IsOwned = isOwned,
            IsLocalPlayer = isOwned && traits.HasFlag(Traits.IsPlayer),
            FirstPoseId = reader.ReadUInt(),
            Position = reader.ReadVector3(),
            Rotation = reader.ReadQuaternion(),
            Scale = reader.ReadVector3(),
        };
    }
}
