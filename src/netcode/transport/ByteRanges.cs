/*
 * Keeps a sorted list of half-open ranges in the first Count slots of an array, with a gap between
 * neighbours. Add and Remove both look up the run of items they affect, from first up to but
 * without after, let Replace make the right number of slots there, and then fill those slots.
 */
namespace Kovra.Netcode;

/// <summary>Parts of a stream of bytes, in order; those that touch are one.</summary>
sealed class ByteRanges
{
    private (long Start, long End)[] _items = new (long, long)[4];

    public int Count { get; private set; }
    public (long Start, long End) this[int index] => _items[index];

    public void Add(long start, long end)
    {
        if (start >= end) return;
        // A range that ends exactly at start is not skipped, so adding 5 to 8 to 0 to 5 gives 0 to
        // 8.
        var first = 0;
        while (first < Count && _items[first].End < start) first++;
        var after = first;
        while (after < Count && _items[after].Start <= end)
        {
            start = Math.Min(start, _items[after].Start);
            end = Math.Max(end, _items[after].End);
            after++;
        }
        Replace(first, after, 1);
        _items[first] = (start, end);
    }

    public void Remove(long start, long end)
    {
        var first = 0;
        while (first < Count && _items[first].End <= start) first++;
        var after = first;
        while (after < Count && _items[after].Start < end) after++;
        if (first == after || start >= end) return;

        // Read before Replace moves the items. Removing 3 to 5 from 0 to 10 leaves 0 to 3 and 5 to
        // 10.
        var before = (_items[first].Start, End: start);
        var behind = (Start: end, _items[after - 1].End);
        var (keepsBefore, keepsBehind) = (before.Start < before.End, behind.Start < behind.End);
        Replace(first, after, (keepsBefore ? 1 : 0) + (keepsBehind ? 1 : 0));
        if (keepsBefore) _items[first++] = before;
        if (keepsBehind) _items[first] = behind;
    }

    private void Replace(int first, int after, int count)
    {
        var grown = Count - (after - first) + count;
        // One call adds at most one item, so doubling once is enough.
        if (grown > _items.Length) Array.Resize(ref _items, _items.Length * 2);
        Array.Copy(_items, after, _items, first + count, Count - after);
        Count = grown;
    }
}
