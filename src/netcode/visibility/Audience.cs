/*
 * Keeps a set of connections as bits, 64 places to a word, in an array that is not written to once
 * the constructor has it. With and Without return the same object when nothing changes and
 * otherwise build a new one. Removing leaves empty words at the end, so equal sets can differ in
 * length, which IsEmpty and SameAs allow for.
 */
namespace Kovra.Netcode;

/// <summary>
/// A set of connections that never changes: whoever keeps one knows who was meant. One bit for each place in the
/// server's table, so that asking and comparing cost next to nothing with hundreds of connections.
/// </summary>
internal sealed class Audience
{
    public static readonly Audience Nobody = new([]);

    private readonly ulong[] _places;

    private Audience(ulong[] places) => _places = places;

    public static Audience Of(List<NetworkConnection> connections)
    {
        var words = 0;
        foreach (var connection in connections) words = Math.Max(words, (connection.Place >> 6) + 1);
        var places = new ulong[words];
        // Place 70 is bit 6 of word 1: the shift of a ulong uses only the low six bits of its
        // count.
        foreach (var connection in connections) places[connection.Place >> 6] |= 1UL << connection.Place;
        return new Audience(places);
    }

    public bool IsEmpty => _places.AsSpan().IndexOfAnyExcept(0UL) < 0;

    public bool Contains(NetworkConnection connection)
    {
        var word = connection.Place >> 6;
        // A place beyond the array is simply not in the set; the cast to uint also turns a
        // negative word into one that is too large.
        return (uint)word < (uint)_places.Length && (_places[word] >> connection.Place & 1) != 0;
    }

    public Audience With(NetworkConnection connection)
    {
        if (Contains(connection)) return this;
        var places = new ulong[Math.Max(_places.Length, (connection.Place >> 6) + 1)];
        _places.CopyTo(places, 0);
        places[connection.Place >> 6] |= 1UL << connection.Place;
        return new Audience(places);
    }

    public Audience Without(NetworkConnection connection)
    {
        if (!Contains(connection)) return this;
        var places = (ulong[])_places.Clone();
        places[connection.Place >> 6] &= ~(1UL << connection.Place);
        return new Audience(places);
    }

    public Audience Without(Audience others)
    {
        var places = (ulong[])_places.Clone();
        // Words that only one side has need no work: there is nothing to remove from them.
        for (var i = 0; i < Math.Min(places.Length, others._places.Length); i++) places[i] &= ~others._places[i];
        return new Audience(places);
    }

    public bool SameAs(Audience other)
    {
        if (ReferenceEquals(this, other)) return true;
        var common = Math.Min(_places.Length, other._places.Length);
        // Place 3 in one word equals place 3 in two words, as long as the extra word is 0.
        return _places.AsSpan(0, common).SequenceEqual(other._places.AsSpan(0, common))
            && _places.AsSpan(common).IndexOfAnyExcept(0UL) < 0 && other._places.AsSpan(common).IndexOfAnyExcept(0UL) < 0;
    }
}
