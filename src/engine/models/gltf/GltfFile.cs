using System.Buffers.Binary;
using System.Numerics;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;
using System.Text.Unicode;
using SharpGLTF.Validation;
using Gltf = SharpGLTF.Schema2;

namespace Kovra.Engine;

/// <param name="Bytes">Null for one that is missing.</param>
internal sealed record GltfImage(string Name, ArraySegment<byte>? Bytes);

/// <summary>A glTF file that has passed <see cref="GltfChecks"/>: its description, and the buffers and images that it names.</summary>
internal sealed class GltfFile
{
    private const int HeaderLength = 12, ChunkHeaderLength = 8, LongestName = 128;

    private readonly ModelFile _origin;
    private readonly ArraySegment<byte>? _ownBuffer;
    private readonly Dictionary<int, ArraySegment<byte>> _buffers = [];
    private readonly Dictionary<int, GltfImage> _images = [];

    public GltfFile(ArraySegment<byte> data, ModelFile origin)
    {
        _origin = origin;
        var text = data;
        if (IsBinary(data))
        {
            if (data is not [_, _, _, _, 2, ..]) throw new InvalidDataException(ModelErrors.OldGltf);
            text = ChunkAt(data, HeaderLength);
            var next = HeaderLength + ChunkHeaderLength + text.Count;
            if (next + ChunkHeaderLength <= data.Count) _ownBuffer = ChunkAt(data, next);
        }
        var json = text.AsSpan() is [0xEF, 0xBB, 0xBF, .. var unmarked] ? unmarked : text;
        json = json.TrimEnd((byte)0); // Some tools fill up with zeros.
        if (!Utf8.IsValid(json)) json = Encoding.UTF8.GetBytes(Encoding.UTF8.GetString(json)); // Names from older tools.
        GltfChecks.CheckLength(json);
        Json = JsonNode.Parse(json) as JsonObject ?? throw new JsonException();
        GltfChecks.Check(Json);
    }

    /// <summary>May be changed until <see cref="Open"/>.</summary>
    public JsonObject Json { get; }

    /// <summary>Takes the top objects to metres with y up.</summary>
    public Matrix4x4 Placement { get; init; } = Matrix4x4.Identity;

    /// <summary>Converted from FBX or OBJ: its colours are sRGB, not linear, and it has a <see cref="SharedSkin"/>.</summary>
    public bool IsFromOlderFormat { get; set; }

    public string Name => _origin.Name;

    /// <inheritdoc cref="ModelFile.StandsAlone"/>
    public bool StandsAlone => _origin.StandsAlone;

    public static bool IsBinary(ReadOnlySpan<byte> data) => data.StartsWith("glTF"u8);

    /// <summary>Names end up in paths and in the log.</summary>
    public static string Shorten(string name) => string.Concat(name.Take(LongestName)).ReplaceLineEndings(" ");

    public Color ToColor(Vector4 given)
    {
        var color = new Color(given.X, given.Y, given.Z, given.W);
        return IsFromOlderFormat ? color : color.Gamma;
    }

    /// <summary>Null for a texture that has none.</summary>
    public GltfImage? ImageOfTexture(int index)
    {
        var texture = Json["textures"]![index]!;
        if ((int?)(texture["extensions"]?["EXT_texture_webp"]?["source"] ?? texture["source"]) is not { } number) return null;
        if (_images.TryGetValue(number, out var known)) return known;

        var image = Json["images"]![number]!;
        var address = (string?)image["uri"];
        var name = (string?)image["name"] ?? (address == null || IsInline(address) ? $"picture {number}" : address);
        return _images[number] = new GltfImage(Shorten(name), address != null ? Fetch(address) : Find(ViewAt(image["bufferView"])));
    }

    /// <summary>The bytes that a view of a buffer names, or whatever else has the same entries.</summary>
    public ArraySegment<byte> Find(JsonNode view) =>
        BufferAt((int)view["buffer"]!).Slice((int?)view["byteOffset"] ?? 0, (int)view["byteLength"]!);

    /// <summary>Gives back its number.</summary>
    public int AddBuffer(byte[] bytes)
    {
        var buffers = Json["buffers"]?.AsArray() ?? (Json["buffers"] = new JsonArray()).AsArray();
        buffers.Add(new JsonObject { ["byteLength"] = bytes.Length });
        _buffers[buffers.Count - 1] = bytes;
        return buffers.Count - 1;
    }

    /// <summary>
    /// The library gets no images, since it refuses a whole model for one that it does not know; nor does it hear of required
    /// extensions that the checks know and it does not. It does not test the contents either: that costs time by what a file
    /// claims, and refuses real files for flaws that nobody would see.
    /// </summary>
    public Gltf.ModelRoot Open()
    {
        EmptyUnusedBuffers();
        ShortenNames();
        using var text = new MemoryStream();
        using (var writer = new Utf8JsonWriter(text))
        {
            writer.WriteStartObject();
            foreach (var (key, value) in Json)
            {
                if (key == "images" || value == null || ForLibrary(key, value) is var known && known is JsonArray { Count: 0 }) continue;
                writer.WritePropertyName(key);
                known.WriteTo(writer);
            }
            writer.WriteEndObject();
        }
        text.Position = 0;
        var context = Gltf.ReadContext.Create(number => BufferAt(int.Parse(number)));
        context.Validation = ValidationMode.Skip;
        return context.ReadTextSchema2(text);
    }

    private JsonNode ForLibrary(string key, JsonNode value) => key switch
    {
        "textures" => new JsonArray([.. Json.Objects(key).Select(texture =>
            texture["sampler"] is { } sampler ? new JsonObject { ["sampler"] = (int)sampler } : [])]),
        "buffers" => new JsonArray([.. Json.Objects(key).Select((_, i) =>
            new JsonObject { ["uri"] = $"{i}", ["byteLength"] = BufferAt(i).Count })]),
        "extensionsRequired" => new JsonArray([.. GltfChecks.RequiredExtensions(Json)
            .Where(Gltf.ExtensionsFactory.SupportedExtensions.Contains).Select(name => JsonValue.Create(name))]),
        _ => value,
    };

    /// <summary>Names are copied several times while a file is read, and a harmful file may consist of nothing else.</summary>
    private void ShortenNames()
    {
        foreach (var thing in Json.SelectMany(list => list.Value as JsonArray ?? []).OfType<JsonObject>())
            if (thing["name"] is JsonValue value && value.TryGetValue(out string? name) && name.Length > LongestName)
                thing["name"] = Shorten(name);
    }

    /// <summary>Of one that was unpacked nothing may be left but its length.</summary>
    private void EmptyUnusedBuffers()
    {
        var buffers = Enumerable.Range(0, Json.Objects("buffers").Count());
        var used = Json.Objects("bufferViews").Select(view => (int)view["buffer"]!);
        foreach (var unused in buffers.Except(used)) _buffers[unused] = new byte[1];
    }

    private ArraySegment<byte> BufferAt(int index)
    {
        if (_buffers.TryGetValue(index, out var known)) return known;
        var address = (string?)Json["buffers"]![index]!["uri"];
        return _buffers[index] = (address == null ? _ownBuffer : Fetch(address))
            ?? throw ModelErrors.Refusal(ModelErrors.PartMissing, Shorten(address ?? "its buffer"));
    }

    private JsonNode ViewAt(JsonNode? index) => Json["bufferViews"]![(int)index!]!;

    private ArraySegment<byte>? Fetch(string address)
    {
        if (IsInline(address)) return Convert.FromBase64String(address[(address.IndexOf(',') + 1)..]);
        if (_origin.FindBeside(address) is { } bytes) return bytes;
        return null;
    }

    private static bool IsInline(string address) => address.StartsWith("data:", StringComparison.OrdinalIgnoreCase);

    private static ArraySegment<byte> ChunkAt(ArraySegment<byte> data, int start)
    {
        var left = data.Count - start - ChunkHeaderLength;
        if (left < 0 || BinaryPrimitives.ReadUInt32LittleEndian(data.AsSpan(start)) is var length && length > left)
            throw ModelErrors.Refusal(ModelErrors.Damaged, "It is cut off.");
        return data.Slice(start + ChunkHeaderLength, (int)length);
    }
}

internal static class GltfJson
{
    /// <summary>The entries of a list; none if it is left out.</summary>
    public static IEnumerable<JsonObject> Objects(this JsonObject owner, string list) =>
        owner[list]?.AsArray().Select(entry => entry!.AsObject()) ?? [];
}
