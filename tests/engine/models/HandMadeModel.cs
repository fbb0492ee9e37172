using System.Globalization;
using System.Text;

namespace Kovra.Tests.Models;

/// <summary>
/// A glTF file written letter by letter, so that what the reader understands does not hang on what our own writer believes.
/// </summary>
internal sealed class HandMadeModel
{
    private readonly List<byte> _data = [];
    private readonly List<string> _views = [], _accessors = [];

    /// <summary>Gives back the number by which the file refers to these values.</summary>
    public int Floats(string type, params float[] values)
    {
        var size = type switch { "VEC2" => 2, "VEC3" => 3, "VEC4" => 4, "MAT4" => 16, _ => 1 };
        var ends = type is "VEC3" or "SCALAR"
            ? $", \"min\": [{Ends(values, size, Enumerable.Min)}], \"max\": [{Ends(values, size, Enumerable.Max)}]"
            : "";
        return Add([.. values.SelectMany(BitConverter.GetBytes)],
            $"\"componentType\": 5126, \"type\": \"{type}\", \"count\": {values.Length / size}{ends}");
    }

    public int Whole(string type, params ushort[] values) =>
        Add([.. values.SelectMany(BitConverter.GetBytes)],
            $"\"componentType\": 5123, \"type\": \"{type}\", \"count\": {values.Length / (type == "SCALAR" ? 1 : type[^1] - '0')}");

    /// <summary>All zero but for one value: both are numbers of lists that are written already, and of no sparse ones.</summary>
    public int Sparse(string type, int count, int index, int value)
    {
        _accessors.Add($$"""
            { "componentType": 5126, "type": "{{type}}", "count": {{count}}, "sparse": { "count": 1,
              "indices": { "bufferView": {{index}}, "componentType": 5123 }, "values": { "bufferView": {{value}} } } }
            """);
        return _accessors.Count - 1;
    }

    public byte[] Write(string content) =>
        Encoding.UTF8.GetBytes($$"""{ "asset": { "version": "2.0" }, {{content}}{{(_data.Count > 0 ? Data() : "")}} }""");

    private string Data() => $$"""
        , "buffers": [{ "byteLength": {{_data.Count}},
            "uri": "data:application/octet-stream;base64,{{Convert.ToBase64String([.. _data])}}" }],
        "bufferViews": [{{string.Join(",", _views)}}], "accessors": [{{string.Join(",", _accessors)}}]
        """;

    private int Add(byte[] bytes, string accessor)
    {
        while (_data.Count % 4 != 0) _data.Add(0);
        _views.Add($"{{ \"buffer\": 0, \"byteOffset\": {_data.Count}, \"byteLength\": {bytes.Length} }}");
        _accessors.Add($"{{ \"bufferView\": {_views.Count - 1}, {accessor} }}");
        _data.AddRange(bytes);
        return _accessors.Count - 1;
    }

    private static string Ends(float[] values, int size, Func<IEnumerable<float>, float> pick) =>
        string.Join(",", Enumerable.Range(0, size)
            .Select(part => pick(values.Where((_, i) => i % size == part)).ToString("R", CultureInfo.InvariantCulture)));
}
