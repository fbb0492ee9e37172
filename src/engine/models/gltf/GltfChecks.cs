using System.Text.Json;
using System.Text.Json.Nodes;
using Gltf = SharpGLTF.Schema2;

namespace Kovra.Engine;

/// <summary>
/// The cheap checks before the library sees a file. It recurses along the objects, and its time grows with the square of
/// some lists.
/// </summary>
internal static class GltfChecks
{
    private const int MostTokens = 2_000_000, MostLevels = 128, MostChannels = 20_000, MostSparseValues = 2_000_000;

    private static readonly (string List, int Most, string Things)[] Lists =
    [
        ("nodes", ModelBudget.MostObjects, "objects"), ("meshes", ModelBudget.MostObjects, "meshes"), ("materials", 1000, "materials"),
        ("images", 256, "pictures"), ("textures", 2000, "textures"), ("buffers", 256, "buffers"), ("skins", 256, "skeletons"),
        ("scenes", 64, "scenes"), ("animations", 1000, "animations"), ("extensionsUsed", 100, "extensions"),
    ];

    /// <summary>Each value of the text takes many times its length once it is parsed.</summary>
    public static void CheckLength(ReadOnlySpan<byte> text)
    {
        var reader = new Utf8JsonReader(text);
        for (var tokens = 0; reader.Read(); tokens++)
            if (tokens > MostTokens) throw ModelBudget.TooMany(MostTokens, "values in its description");
    }

    public static void Check(JsonObject json)
    {
        if (json["asset"]?["version"]?.ToString() is not ['2', ..]) throw new InvalidDataException(ModelErrors.OldGltf);
        foreach (var (list, most, things) in Lists)
            if (json[list]?.AsArray().Count > most) throw ModelBudget.TooMany(most, things);
        if (json.Objects("animations").Sum(animation => animation.Objects("channels").Count()) > MostChannels)
            throw ModelBudget.TooMany(MostChannels, "animated values");
        foreach (var extension in RequiredExtensions(json)) CheckExtension(extension);
        foreach (var accessor in json.Objects("accessors")) CheckCounts(accessor);
        CheckKeys(json);
        CheckTree([.. json.Objects("nodes")]);
    }

    public static IEnumerable<string> RequiredExtensions(JsonObject json) =>
        json["extensionsRequired"]?.AsArray().Select(name => (string)name!) ?? [];

    private static void CheckExtension(string extension)
    {
        if (extension == "KHR_texture_basisu") throw ModelErrors.Refusal(ModelErrors.Ktx, extension);
        if (extension == "KHR_draco_mesh_compression") throw ModelErrors.Refusal(ModelErrors.Draco, extension);
        if (extension is "EXT_texture_avif" or "MSFT_texture_dds") throw ModelErrors.Refusal(ModelErrors.OtherPictures, extension);
        // Without one of the second kind a thing looks plainer, but as its author wants it where they are not known.
        var isKnown = extension == Meshopt.Extension
            || extension.StartsWith("KHR_materials_", StringComparison.Ordinal)
            || Gltf.ExtensionsFactory.SupportedExtensions.Contains(extension);
        if (!isKnown) throw ModelErrors.Refusal(ModelErrors.UnknownExtension, extension);
    }

    private static void CheckCounts(JsonObject accessor)
    {
        if ((int?)accessor["count"] is not ({ } count and >= 0) || (int?)accessor["sparse"]?["count"] > Math.Min(count, MostSparseValues))
            throw ModelErrors.Refusal(ModelErrors.Damaged, "A list has an impossible length.");
    }

    /// <summary>The library copies the keys of a channel before the first of them can be counted.</summary>
    private static void CheckKeys(JsonObject json)
    {
        var keys = new ModelBudget.Allowance(ModelBudget.MostKeys, "animation keys");
        foreach (var animation in json.Objects("animations"))
            foreach (var sampler in animation.Objects("channels").Select(channel => animation["samplers"]![(int)channel["sampler"]!]!))
                keys.Spend(Math.Max(CountOf(sampler["input"]), CountOf(sampler["output"])));

        int CountOf(JsonNode? accessor) => (int)json["accessors"]![(int)accessor!]!["count"]!;
    }

    private static void CheckTree(JsonObject[] nodes)
    {
        var parents = new int?[nodes.Length];
        foreach (var (parent, node) in nodes.Index())
            foreach (var child in node["children"]?.AsArray().Select(index => (int)index!) ?? [])
            {
                if (child < 0 || child >= nodes.Length || parents[child] != null)
                    throw ModelErrors.Refusal(ModelErrors.Damaged, "Its objects do not form a tree.");
                parents[child] = parent;
            }
        // A circle has no top, and so is too deep as well.
        foreach (var parent in parents)
            for (var (above, levels) = (parent, 1); above is { } index; (above, levels) = (parents[index], levels + 1))
                if (levels >= MostLevels) throw ModelBudget.TooMany(MostLevels, "levels of objects inside one another");
    }
}
