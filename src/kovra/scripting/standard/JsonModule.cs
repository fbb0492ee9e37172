/*
 * Turns Lua values into JSON text and back for scripts. Encode walks the value through Write and
 * WriteTable, which call each other for nested tables; Decode parses the whole text first and then
 * builds Lua values from it with Read. Both directions pay the shared budget for each value and
 * stop at the same nesting depth, so what encode writes is not too deep for decode.
 */
using System.Buffers;
using System.Text.Encodings.Web;
using System.Text.Json;
using Lua;

namespace Kovra.Scripting;

/// <summary>json.encode and json.decode. A table with just the keys 1 to n is an array, any other an object; null is nil.</summary>
internal sealed class JsonModule(ScriptBudget budget)
{
    private const int Deepest = 64;

    private static readonly JsonWriterOptions Writing = new() { Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping };

    public LuaTable MakeTable() => new()
    {
        ["encode"] = HostFunction.Make("encode", Encode),
        ["decode"] = HostFunction.Make("decode", Decode),
    };

    private int Encode(ScriptCall call)
    {
        var bytes = new ArrayBufferWriter<byte>();
        // The writer must be disposed before the bytes are counted, as that flushes what it still
        // holds.
        using (var writer = new Utf8JsonWriter(bytes, Writing)) Write(writer, call.Value(0));
        ScriptBudget.CheckLength(bytes.WrittenCount);
        return call.Return(LuaByteString.FromBytes(bytes.WrittenSpan));
    }

    private void Write(Utf8JsonWriter writer, LuaValue value)
    {
        budget.Spend(16);
        // Checked before each value, so a huge result stops while it grows and not only at the
        // end. Pending bytes count too, since they have not reached the buffer yet.
        ScriptBudget.CheckLength(writer.BytesCommitted + writer.BytesPending);
        if (value.Type == LuaValueType.Nil) writer.WriteNullValue();
        else if (value.Type == LuaValueType.Boolean) writer.WriteBooleanValue(value.ToBoolean());
        else if (value.Type == LuaValueType.String) writer.WriteStringValue(LuaText.FromLua(value.Read<string>()));
        else if (value.TryRead<double>(out var number) && double.IsFinite(number)) writer.WriteNumberValue(number);
        else if (value.TryRead<LuaTable>(out var table)) WriteTable(writer, table);
        else throw new FormatException($"JSON has no form for this {value.TypeToString()}");
    }

    private void WriteTable(Utf8JsonWriter writer, LuaTable table)
    {
        // The depth is the number of tables still open, so the 65th level is refused. A table that
        // holds itself ends here instead of overflowing the stack.
        if (writer.CurrentDepth == Deepest) throw new FormatException("the table is nested too deeply, or holds itself");
        budget.Check(); // Going through a table takes as long as it once was.
        // {1, 2, 3} has 3 entries and an array length of 3. {1, 2, x = 3} has 3 entries against 2,
        // so it becomes an object with the names "1", "2" and "x". An empty table is 0 against 0
        // and becomes [].
        var isArray = table.Count() == table.ArrayLength;
        if (isArray) writer.WriteStartArray();
        else writer.WriteStartObject();
        foreach (var (key, value) in table)
        {
            if (key.Type is not (LuaValueType.String or LuaValueType.Number))
                throw new FormatException($"JSON has no form for a {key.TypeToString()} as a key");
            // Number keys turn into text here, and decode gives them back as strings.
            if (!isArray) writer.WritePropertyName(LuaText.FromLua(LuaText.Display(key)));
            Write(writer, value);
        }
        if (isArray) writer.WriteEndArray();
        else writer.WriteEndObject();
    }

    private int Decode(ScriptCall call)
    {
        using var document = JsonDocument.Parse(LuaByteString.ToBytes(call.Bytes(0)), new JsonDocumentOptions { MaxDepth = Deepest });
        // Read has to finish before the document is disposed, because the elements point into its
        // memory.
        return call.Return(Read(document.RootElement));
    }

    private LuaValue Read(JsonElement element)
    {
        budget.Spend(16);
        switch (element.ValueKind)
        {
            case JsonValueKind.Object:
                var members = new LuaTable(0, 0);
                // A name that comes twice keeps its last value.
                foreach (var member in element.EnumerateObject()) members[LuaText.ToLua(member.Name)] = Read(member.Value);
                return members;
            case JsonValueKind.Array:
                return LuaTables.Sequence(element.EnumerateArray().Select(Read));
            case JsonValueKind.String:
                return LuaText.ToLua(element.GetString());
            case JsonValueKind.Number:
                // Whole numbers above 2^53 can lose their last digits, as a double cannot hold
                // them all.
                return element.GetDouble();
            default:
                // Objects, arrays, strings and numbers are dealt with, so null, true and false are
                // left.
                return element.ValueKind == JsonValueKind.Null ? LuaValue.Nil : element.GetBoolean();
        }
    }
}
