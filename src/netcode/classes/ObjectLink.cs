using System.ComponentModel;

namespace Kovra.Netcode;

/// <summary>
/// A kept reference to a networked object. It goes by the object's number: the object may appear after its mention, and
/// once it is gone the reference gives null.
/// </summary>
[EditorBrowsable(EditorBrowsableState.Never)]
public readonly struct ObjectLink : IEquatable<ObjectLink>
{
    private readonly uint _id;
    private readonly NetworkObject? _unspawned;

    public ObjectLink(NetworkObject? thing)
    {
        _id = thing?.NetworkId ?? 0;
        if (_id == 0) _unspawned = thing;
    }

    private ObjectLink(uint id) => _id = id;

    private uint Id => _unspawned?.NetworkId ?? _id;

    public NetworkObject? Object => Id == 0 ? null : NetworkObject.Find(Id);

    public void Write(MessageWriter writer) => writer.WriteFixedUInt(Id);
    public static ObjectLink Read(ref MessageReader reader) => new(reader.ReadFixedUInt());

    public bool Equals(ObjectLink other) => Id == other.Id && ReferenceEquals(_unspawned, other._unspawned);
    public override bool Equals(object? other) => other is ObjectLink link && Equals(link);
    public override int GetHashCode() => (int)Id;
}
