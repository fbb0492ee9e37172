/*
 * Keeps a dictionary in step between the server's copy and the others. A change made through the
 * indexer, Remove or Clear is queued by Note and then applied; WriteChanges sends the queue and
 * ReadChanges replays it in order, while WriteAll and ReadAll carry the whole content. Local and
 * arriving changes meet in Set, Take and TakeAll, which alter the entries and raise the events but
 * queue nothing, so what arrives is not sent on.
 */
using System.Collections;
using System.ComponentModel;
using System.Diagnostics.CodeAnalysis;

namespace Kovra.Netcode;

/// <summary>
/// Entries that the server decides and every copy of the object holds:
/// <c>[Synced] public partial SyncedDictionary&lt;string, bool&gt; shown { get; }</c>
/// </summary>
public sealed class SyncedDictionary<TKey, TValue> : IReadOnlyDictionary<TKey, TValue> where TKey : notnull
{
    public delegate void WriteEntry(MessageWriter writer, TKey key, TValue value);
    public delegate KeyValuePair<TKey, TValue> ReadEntry(ref MessageReader reader);
    /// <summary>
    /// Travels as a byte: 0, 1 or 2. ReadChanges rejects whatever lies above Clear, so Clear has to
    /// stay last.
    /// </summary>
    private enum Change : byte { Set, Remove, Clear }

    private readonly Dictionary<TKey, TValue> _entries = [];
    /// <summary>
    /// Steps in the order they were made, not merged: a key set twice is sent twice.
    /// </summary>
    private readonly List<(Change What, TKey Key, TValue Value)> _unsent = [];
    private readonly NetworkComponent _owner;
    private readonly ulong _bit;
    private readonly WriteEntry _write;
    private readonly ReadEntry _read;

    [EditorBrowsable(EditorBrowsableState.Never)]
    public SyncedDictionary(NetworkComponent owner, ulong bit, WriteEntry write, ReadEntry read)
    {
        _owner = owner;
        _bit = bit;
        _write = write;
        _read = read;
    }

    /// <summary>An entry was added or set. Told on every copy, on the server that set it as well.</summary>
    public event Action<TKey, TValue>? EntrySet;

    /// <summary>Told once for each entry that goes.</summary>
    public event Action<TKey>? EntryRemoved;

    public TValue this[TKey key]
    {
        get => _entries[key];
        set
        {
            // Queued before it is applied, because a handler of EntrySet may set the key again. If
            // setting a to 1 makes a handler set it to 2, the queue holds 1, then 2, and clients
            // end with 2 as well; the other way round they would end with 1.
            Note(Change.Set, key, value);
            Set(key, value);
        }
    }

    public int Count => _entries.Count;
    public IEnumerable<TKey> Keys => _entries.Keys;
    public IEnumerable<TValue> Values => _entries.Values;
    public bool ContainsKey(TKey key) => _entries.ContainsKey(key);
    public bool TryGetValue(TKey key, [MaybeNullWhen(false)] out TValue value) => _entries.TryGetValue(key, out value);

    public bool Remove(TKey key)
    {
        if (!_entries.ContainsKey(key)) return false;
        // The default value travels too, since _write only knows whole entries; ReadChanges reads
        // it and drops it.
        Note(Change.Remove, key, default!);
        Take(key);
        return true;
    }

    public void Clear()
    {
        if (_entries.Count == 0) return;
        // One step without a key on the wire, yet each copy raises EntryRemoved for every key that
        // it held.
        Note(Change.Clear, default!, default!);
        TakeAll();
    }

    public IEnumerator<KeyValuePair<TKey, TValue>> GetEnumerator() => _entries.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => _entries.GetEnumerator();

    [EditorBrowsable(EditorBrowsableState.Never)]
    public void WriteAll(MessageWriter writer)
    {
        writer.WriteUInt((uint)_entries.Count);
        foreach (var (key, value) in _entries) _write(writer, key, value);
    }

    [EditorBrowsable(EditorBrowsableState.Never)]
    public void ReadAll(ref MessageReader reader)
    {
        var count = reader.ReadUInt();
        // Collected apart, so that a failed read leaves the present entries untouched.
        var entries = new Dictionary<TKey, TValue>();
        while (count-- > 0)
        {
            var (key, value) = _read(ref reader);
            if (reader.Failed) return;
            entries[key] = value;
        }
        // With a and b held and b and c arriving, a is told as removed, then b and c as set, even
        // if b is unchanged. The keys are copied first because Take alters the dictionary.
        foreach (var former in _entries.Keys.Where(key => !entries.ContainsKey(key)).ToArray()) Take(former);
        foreach (var (key, value) in entries) Set(key, value);
    }

    [EditorBrowsable(EditorBrowsableState.Never)]
    public void WriteChanges(MessageWriter writer)
    {
        writer.WriteUInt((uint)_unsent.Count);
        foreach (var (what, key, value) in _unsent)
        {
            writer.WriteByte((byte)what);
            if (what != Change.Clear) _write(writer, key, value);
        }
        // A second call would write a count of 0, so one output has to serve all receivers.
        _unsent.Clear();
    }

    [EditorBrowsable(EditorBrowsableState.Never)]
    public void ReadChanges(ref MessageReader reader)
    {
        var count = reader.ReadUInt();
        while (count-- > 0)
        {
            var what = (Change)reader.ReadByte();
            // Clear has no entry behind it; reading one would eat into the next step.
            var (key, value) = what == Change.Clear ? default : _read(ref reader);
            if (what > Change.Clear) reader.Fail();
            // Stops before the bad step is applied, but the steps before it stay in force, unlike
            // in ReadAll.
            if (reader.Failed) return;
            if (what == Change.Set) Set(key, value);
            else if (what == Change.Remove) Take(key);
            else TakeAll();
        }
    }

    // Only a live server copy has somebody to tell; a first state holds all entries anyway.
    private void Note(Change what, TKey key, TValue value)
    {
        if (_owner.IsServer) _unsent.Add((what, key, value));
        _owner.NoteChange(_bit);
    }

    private void Set(TKey key, TValue value)
    {
        // Stored first, so handlers find the new value in place. A handler that throws is logged
        // and does not stop the remaining steps.
        _entries[key] = value;
        try { EntrySet?.Invoke(key, value); }
        catch (Exception failure) { _owner.NoteFailure(failure); }
    }

    private void Take(TKey key)
    {
        // A key that is not held raises no event.
        if (!_entries.Remove(key)) return;
        try { EntryRemoved?.Invoke(key); }
        catch (Exception failure) { _owner.NoteFailure(failure); }
    }

    private void TakeAll()
    {
        // Works on a copy of the keys, as Take and its handlers may change the dictionary. A key
        // that a handler has already removed is passed over, and one that it adds stays.
        foreach (var key in _entries.Keys.ToArray()) Take(key);
    }
}
