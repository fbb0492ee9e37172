/*
 * Estimates the memory of a Lua state by walking its object graph. Take starts from the state, its
 * globals, its registry and the values the host holds, then empties _open. Note charges a thing
 * when it is first met and queues it; Count later adds its contents and notes what it refers to.
 * The explicit stack in place of recursion lets long chains of tables be followed without
 * exhausting the thread's own stack.
 */
using System.Reflection;
using System.Runtime.CompilerServices;
using Lua;
using Lua.Runtime;

namespace Kovra.Scripting;

/// <summary>Adds up what the scripts of one state can still reach. The garbage collector only knows the whole process.</summary>
internal sealed class MemoryCensus
{
    /// <summary>
    /// Rough weights that add up: a coroutine costs 160 as an object and 2048 more when counted,
    /// before its stack.
    /// </summary>
    private const int ValueBytes = 24, EntryBytes = 64, ObjectBytes = 160, CoroutineBytes = 2048;

    /// <summary>Shorter strings are counted wherever they stand, which is cheaper than remembering them.</summary>
    private const int SharedStringLength = 32;

    // The library keeps the keys of removed entries and shows neither them nor the room that a table takes.
    private const BindingFlags Hidden = BindingFlags.Instance | BindingFlags.NonPublic;
    /// <summary>
    /// These fields are found by name, so a library or runtime that renames them breaks the census.
    /// The order matters as well: static initializers run from top to bottom, and the later ones
    /// use the earlier.
    /// </summary>
    private static readonly FieldInfo HashPart = typeof(LuaTable).GetField("dictionary", Hidden)!;
    private static readonly FieldInfo Entries = HashPart.FieldType.GetField("_entries", Hidden)!;
    private static readonly FieldInfo EntriesUsed = HashPart.FieldType.GetField("_count", Hidden)!;
    private static readonly FieldInfo EntryKey = Entries.FieldType.GetElementType()!.GetField("keyObject")!;
    private static readonly FieldInfo EntryValue = Entries.FieldType.GetElementType()!.GetField("value")!;

    /// <summary>
    /// By reference, because two equal long strings are two objects that both take memory.
    /// </summary>
    private readonly HashSet<object> _seen = new(ReferenceEqualityComparer.Instance);
    private readonly Stack<object> _open = [];
    private long _bytes;

    /// <summary>Bytes, roughly; it gives up once they are more than the limit.</summary>
    public static long Take(LuaState state, IEnumerable<LuaValue> heldByHost, long limit)
    {
        var census = new MemoryCensus();
        census.Note(state);
        census.Note(state.Environment);
        census.Note(state.Registry);
        foreach (var value in heldByHost) census.NoteValue(value);
        while (census._bytes <= limit && census._open.TryPop(out var next)) census.Count(next);
        return census._bytes;
    }

    private void NoteValue(in LuaValue value)
    {
        // These three refer to no object; the slot they stand in is charged by whoever counts the
        // array or table.
        if (value.Type is not (LuaValueType.Nil or LuaValueType.Boolean or LuaValueType.Number)) Note(value.Read<object>());
    }

    private void Note(object? thing)
    {
        if (thing is string text)
        {
            // A string of 10 characters adds 24 + 20 = 44 bytes at each place; one of 1000 adds
            // 2024 once.
            if (text.Length < SharedStringLength || _seen.Add(text)) _bytes += ValueBytes + text.Length * sizeof(char);
        }
        else if (thing != null && _seen.Add(thing))
        {
            // Marked as seen before its contents are looked at, so cycles end. Kinds that Count
            // has no case for, such as host objects, cost just this.
            _bytes += ObjectBytes;
            _open.Push(thing);
        }
    }

    private void Count(object thing)
    {
        switch (thing)
        {
            case LuaTable table:
                CountTable(table);
                break;
            case LuaClosure closure:
                foreach (var upValue in closure.UpValues) Note(upValue);
                _bytes += closure.UpValues.Length * IntPtr.Size;
                break;
            case UpValue upValue:
                // While open, the variable still lives on its thread's stack, so noting the thread
                // gets it counted there.
                Note(upValue.Thread);
                if (upValue.IsClosed) NoteValue(upValue.GetValue());
                break;
            case CSharpClosure closure:
                // This is how values given to HostFunction.Holding are found; what a C# lambda
                // captures is not visible here.
                CountValues(closure.UpValues);
                break;
            case LuaState thread:
                _bytes += CoroutineBytes;
                Note(thread.CoroutineFunction);
                foreach (var frame in thread.GetCallStackFrames()) Note(frame.Function);
                if (thread.GetStatus() != LuaThreadStatus.Dead) CountValues(thread.Stack.GetBuffer());
                break;
        }
    }

    private void CountTable(LuaTable table)
    {
        Note(table.Metatable);
        CountValues(ArrayPart(table));
        var hashPart = HashPart.GetValue(table);
        if (Entries.GetValue(hashPart) is not Array entries) return;
        // Charged by capacity, not by use: 16 slots cost 1024 bytes even with 3 filled. The cast
        // comes first because 33,554,432 entries would already overflow an int.
        _bytes += (long)entries.Length * EntryBytes;
        for (var i = (int)EntriesUsed.GetValue(hashPart)! - 1; i >= 0; i--)
        {
            var entry = entries.GetValue(i);
            Note(EntryKey.GetValue(entry));
            NoteValue((LuaValue)EntryValue.GetValue(entry)!);
        }
    }

    private void CountValues(ReadOnlySpan<LuaValue> values)
    {
        _bytes += (long)values.Length * ValueBytes;
        foreach (ref readonly var value in values) NoteValue(value);
    }

    /// <summary>
    /// Gives the private array itself, without reflection or a copy. Name and type must match the
    /// library's field, or the call throws.
    /// </summary>
    [UnsafeAccessor(UnsafeAccessorKind.Field, Name = "array")]
    private static extern ref LuaValue[] ArrayPart(LuaTable table);
}
