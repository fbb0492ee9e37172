using System.Runtime.InteropServices;
using System.Text;
using System.Text.Json.Nodes;

namespace Kovra.Engine;

/// <summary>
/// Has a guarded process unpack meshes that are compressed with Draco. It gets them alone, so whatever else is in the file, and
/// however much, stays as it is.
/// </summary>
internal sealed class Draco
{
    public const string Extension = "KHR_draco_mesh_compression", FileName = "meshes.gltf";

    private const string Packed = "packed";

    /// <summary>The importer unpacks corners as short numbers only.</summary>
    private const int MostVertices = ushort.MaxValue + 1;

    /// <summary>The list that parts name which have no corners of their own.</summary>
    private const int AnyCorners = 0;
    private const int Triangles = 4, UnsignedShort = 5123, Alignment = 4;

    private static readonly GuardLimits Limits = new(TimeSpan.FromSeconds(15), 700 << 20);

    private readonly GltfFile _file;
    private readonly MemoryStream _packed = new();
    private readonly JsonArray _views = [], _lists = [], _parts = [];

    /// <summary>What each part that is asked for belongs to.</summary>
    private readonly List<(JsonObject? Corners, JsonObject Numbers)> _wanted = [];

    private Draco(GltfFile file)
    {
        _file = file;
        AddList(UnsignedShort, 3)["bufferView"] = AddView(new byte[3 * sizeof(ushort)]);
    }

    public static void Unpack(GltfFile file, CancellationToken cancellation)
    {
        var draco = new Draco(file);
        foreach (var part in file.Json.Objects("meshes").SelectMany(mesh => mesh.Objects("primitives")))
            if (part["extensions"]?[Extension] is JsonObject packed) draco.Add(part, packed);
        draco.PutBack(draco.Ask(cancellation));
    }

    /// <summary>
    /// The importer knows only some kinds of numbers for each attribute, and changes some on the way. It leaves the places of
    /// vertices alone, so each attribute gets a part of its own, which has its numbers one by one as places.
    /// </summary>
    private void Add(JsonObject part, JsonObject packed)
    {
        var accessors = _file.Json["accessors"]!;
        var corners = accessors[(int)part["indices"]!]!.AsObject();
        AddList(UnsignedShort, (int)corners["count"]!);
        var (cornerList, firstPart, names, numbers) = (_lists.Count - 1, _parts.Count, new JsonObject(), new JsonObject());
        foreach (var (attribute, number) in packed["attributes"]!.AsObject())
        {
            var accessor = accessors[(int)part["attributes"]![attribute]!]!.AsObject();
            if ((int)accessor["count"]! > MostVertices)
                throw ModelErrors.Refusal(ModelErrors.DracoTooLarge, $"A part has more than {MostVertices} vertices.");
            AddList((int)accessor["componentType"]!, checked((int)accessor["count"]! * LengthOf(accessor)));
            // The first one is unpacked with all its attributes, whatever they are called. The others find them done.
            var name = names.Count == 0 ? "POSITION" : $"TEXCOORD_{names.Count - 1}";
            (names[name], numbers[name]) = (_lists.Count - 1, (int)number!);
            _parts.Add(new JsonObject { ["attributes"] = new JsonObject { ["POSITION"] = _lists.Count - 1 }, ["indices"] = AnyCorners });
            _wanted.Add((_parts.Count - 1 == firstPart ? corners : null, accessor));
        }
        var view = AddView(_file.Find(_file.Json["bufferViews"]![(int)packed["bufferView"]!]!));
        _parts[firstPart] = new JsonObject
        {
            ["attributes"] = names,
            ["indices"] = cornerList,
            ["extensions"] = new JsonObject { [Extension] = new JsonObject { ["bufferView"] = view, ["attributes"] = numbers } },
        };
        part["extensions"]!.AsObject().Remove(Extension);
        part["mode"] = Triangles;
    }

    private JsonObject AddList(int kind, int count)
    {
        var list = new JsonObject { ["componentType"] = kind, ["type"] = "SCALAR", ["count"] = count };
        _lists.Add(list);
        return list;
    }

    private int AddView(ReadOnlySpan<byte> bytes)
    {
        _views.Add(new JsonObject { ["buffer"] = 0, ["byteOffset"] = _packed.Length, ["byteLength"] = bytes.Length });
        _packed.Write(bytes);
        return _views.Count - 1;
    }

    private byte[] Ask(CancellationToken cancellation)
    {
        var file = Encoding.UTF8.GetBytes(new JsonObject
        {
            ["asset"] = new JsonObject { ["version"] = "2.0" },
            ["extensionsUsed"] = new JsonArray(Extension),
            ["extensionsRequired"] = new JsonArray(Extension),
            ["buffers"] = new JsonArray(new JsonObject { ["uri"] = Packed, ["byteLength"] = _packed.Length }),
            ["bufferViews"] = _views,
            ["accessors"] = _lists,
            ["meshes"] = new JsonArray(new JsonObject { ["primitives"] = _parts }),
            ["nodes"] = new JsonArray(new JsonObject { ["mesh"] = 0 }),
            ["scenes"] = new JsonArray(new JsonObject { ["nodes"] = new JsonArray(0) }),
            ["scene"] = 0,
        }.ToJsonString());
        using var child = GuardedProcess.Start<DracoWorker>(Limits);
        return child.Ask([], name => name switch { FileName => file, Packed => _packed.ToArray(), _ => null }, cancellation);
    }

    /// <param name="answer">For each part its corners, and then its numbers.</param>
    private void PutBack(ReadOnlySpan<byte> answer)
    {
        var (buffer, plain) = (_file.Json["buffers"]!.AsArray().Count, new MemoryStream());
        foreach (var (corners, numbers) in _wanted)
        {
            corners?["componentType"] = UnsignedShort;
            PutBack(corners, TakeList(ref answer));
            PutBack(numbers, TakeList(ref answer));
        }
        _file.AddBuffer(plain.ToArray());

        void PutBack(JsonObject? accessor, ReadOnlySpan<uint> values)
        {
            if (accessor == null) return;
            var views = _file.Json["bufferViews"]!.AsArray();
            (accessor["count"], accessor["bufferView"]) = (values.Length / LengthOf(accessor), views.Count);
            accessor.Remove("byteOffset");
            var (start, size) = (plain.Length, SizeOf(accessor));
            foreach (ref readonly var value in values) plain.Write(MemoryMarshal.AsBytes(new ReadOnlySpan<uint>(in value))[..size]);
            views.Add(new JsonObject { ["buffer"] = buffer, ["byteOffset"] = start, ["byteLength"] = plain.Length - start });
            while (plain.Length % Alignment != 0) plain.WriteByte(0);
        }
    }

    /// <summary>4 bytes for each number, and before them their count.</summary>
    private static ReadOnlySpan<uint> TakeList(ref ReadOnlySpan<byte> answer)
    {
        var bytes = answer.Slice(sizeof(int), MemoryMarshal.Read<int>(answer) * sizeof(uint));
        answer = answer[(sizeof(int) + bytes.Length)..];
        return MemoryMarshal.Cast<byte, uint>(bytes);
    }

    /// <summary>Numbers in each value.</summary>
    private static int LengthOf(JsonObject accessor) => (string?)accessor["type"] switch { "VEC2" => 2, "VEC3" => 3, "VEC4" => 4, _ => 1 };

    /// <summary>Bytes in each number.</summary>
    private static int SizeOf(JsonObject accessor) => (int)accessor["componentType"]! switch { < 5122 => 1, < 5124 => 2, _ => 4 };
}
