namespace Kovra.Netcode;

/// <summary>What to do with each kind of message that arrives. On a client there is no connection to name.</summary>
internal delegate void MessageHandler(NetworkConnection? from, ref MessageReader reader);

internal sealed class MessageHandlers
{
    private readonly Dictionary<ushort, Entry> _entries = [];

    /// <summary>A second handler for the same message takes the place of the first.</summary>
    public void Set<T>(Action<NetworkConnection?, T> handler, bool needsAuthentication = true) where T : struct, INetworkMessage<T> =>
        Set(typeof(T).FullName!, T.WireId, (from, ref reader) =>
        {
            var message = T.Read(ref reader);
            if (!reader.Failed && reader.Remaining == 0) handler(from, message);
            else reader.Fail();
        }, needsAuthentication);

    public void Set(string name, ushort id, MessageHandler handler, bool needsAuthentication = true)
    {
        if (_entries.TryGetValue(id, out var other) && other.Name != name)
            throw new InvalidOperationException(
                $"The messages {name} and {other.Name} have the same number on the wire. Give one of them another name.");
        _entries[id] = new Entry(name, handler, needsAuthentication);
    }

    public void Remove(ushort id) => _entries.Remove(id);

    public Entry? Find(ushort id) => _entries.GetValueOrDefault(id);

    internal sealed record Entry(string Name, MessageHandler Run, bool NeedsAuthentication);
}
