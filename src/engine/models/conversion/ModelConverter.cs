using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;
using System.Text.Json.Nodes;

namespace Kovra.Engine;

/// <summary>Has a guarded process make plain glTF of what our own reader cannot take: FBX and OBJ.</summary>
internal static class ModelConverter
{
    private static readonly GuardLimits Limits = new(TimeSpan.FromSeconds(15), 700 << 20);

    public static GltfFile FromOlderFormat(ModelFile file, byte[] data, CancellationToken cancellation)
    {
        var isObj = file.Ending == ".obj";
        var gltf = Convert(file, Path.GetFileName(file.Name), isObj ? AsPlainLines(data) : WithReadableVisibility(data), cancellation);
        // Where several objects have one name, the exporter adds numbers behind the mark.
        foreach (var thing in gltf.Json.Objects("nodes"))
            thing["name"] = ((string)thing["name"]!).Replace(ConversionWorker.EndOfName.ToString(), "");
        Dissolve(TopOf(gltf), gltf);
        PivotObjects.Fold(gltf.Json);
        gltf.IsFromOlderFormat = true;
        foreach (var material in gltf.Json.Objects("materials"))
        {
            DropMissingPictures(material, gltf, file.Name);
            Simplify(material);
            // The format says nothing of sides, and tools show both.
            if (isObj) material["doubleSided"] = true;
        }
        return gltf;
    }

    private static GltfFile Convert(ModelFile file, string name, byte[] data, CancellationToken cancellation)
    {
        using var child = GuardedProcess.Start<ConversionWorker>(Limits);
        var answer = child.Ask(Encoding.UTF8.GetBytes(name), other => other == name ? data : file.FindBeside(other), cancellation);
        var glb = new ArraySegment<byte>(answer)[Unsafe.SizeOf<Matrix4x4>()..];
        return new GltfFile(glb, file) { Placement = MemoryMarshal.Read<Matrix4x4>(answer) };
    }

    /// <summary>The importer takes no byte order mark, and loses a last line that has no line break.</summary>
    private static byte[] AsPlainLines(byte[] text) => text switch
    {
        [0xFE, 0xFF, .. var rest] => AsPlainLines(Encoding.Convert(Encoding.BigEndianUnicode, Encoding.UTF8, rest)),
        [0xFF, 0xFE, .. var rest] => AsPlainLines(Encoding.Convert(Encoding.Unicode, Encoding.UTF8, rest)),
        [0xEF, 0xBB, 0xBF, .. var rest] => [.. rest, (byte)'\n'],
        _ => [.. text, (byte)'\n'],
    };

    /// <summary>The importer leaves out properties of this type, though they hold a number. Here they say so.</summary>
    private static byte[] WithReadableVisibility(byte[] fbx)
    {
        byte[]? changed = null;
        foreach (var (mark, number) in new[]
        {
            ("S\n\0\0\0VisibilityS\n\0\0\0Visibility"u8.ToArray(), "double\0\0\0\0"u8.ToArray()),
            ("\"Visibility\", \"Visibility\""u8.ToArray(), "double\"    "u8.ToArray()),
        })
            for (var (at, end) = (0, 0); (at = fbx.AsSpan(end).IndexOf(mark)) >= 0;)
            {
                end += at + mark.Length;
                number.CopyTo(changed ??= [.. fbx], end - number.Length);
            }
        return changed ?? fbx;
    }

    private static JsonObject TopOf(GltfFile gltf) => gltf.Json["nodes"]![(int)gltf.Json["scenes"]![0]!["nodes"]![0]!]!.AsObject();

    /// <summary>Its children take its place. Its own transform goes: only some versions of the importer put units and axes there.</summary>
    private static void Dissolve(JsonObject top, GltfFile gltf)
    {
        if (top.ContainsKey("mesh"))
        {
            foreach (var part in new[] { "matrix", "translation", "rotation", "scale" }) top.Remove(part);
            return;
        }
        top.Remove("children", out var children);
        gltf.Json["scenes"]![0]!["nodes"] = children ?? new JsonArray();
    }

    /// <summary>These files mostly travel without their pictures, and then look better in their plain colours than chequered.</summary>
    private static void DropMissingPictures(JsonObject material, GltfFile gltf, string modelName)
    {
        foreach (var holder in new[] { material, material["pbrMetallicRoughness"] as JsonObject }.OfType<JsonObject>())
            foreach (var (key, use) in holder.Where(entry => entry.Key.EndsWith("Texture", StringComparison.Ordinal)).ToArray())
            {
                if (gltf.ImageOfTexture((int)use!["index"]!) is not { Bytes: null } missing) continue;
                Log.Warning($"{modelName}: the picture {missing.Name} is left out. It is missing.");
                holder.Remove(key);
            }
    }

    private static void Simplify(JsonObject material)
    {
        // Guesses of the importer at what highlights of old would be today.
        material.Remove("extensions");
        if (material["pbrMetallicRoughness"] is not JsonObject surface || surface["baseColorFactor"] is not JsonArray color) return;
        // There a picture takes the place of the colour; in glTF it is multiplied by it.
        if (surface.ContainsKey("baseColorTexture"))
            for (var i = 0; i < 3; i++) color[i] = 1f;
        // Tools disagree on whether 0 means clear or solid, and nobody models what cannot be seen.
        if ((float)color[3]! > 0) return;
        color[3] = 1f;
        material.Remove("alphaMode");
    }
}
