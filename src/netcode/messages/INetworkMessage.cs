namespace Kovra.Netcode;

/// <summary>What the generator adds to a struct marked <see cref="NetworkMessageAttribute"/>.</summary>
public interface INetworkMessage<T> where T : struct, INetworkMessage<T>
{
    static abstract ushort WireId { get; }
    void Write(MessageWriter writer);

    /// <summary>Worth nothing when the reader has failed.</summary>
    static abstract T Read(ref MessageReader reader);
}
