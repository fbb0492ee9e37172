using System.Numerics;
using System.Text.Json.Nodes;

namespace Kovra.Engine;

/// <summary>
/// An FBX object may turn and grow about points of its own. For each of these the importer leaves an object above or below it;
/// here they go, and what they did becomes part of the others' places.
/// </summary>
internal static class PivotObjects
{
    /// <summary>Stands behind the name of the object that they belong to.</summary>
    public const string Mark = "_$AssimpFbx$_";

    public static void Fold(JsonObject gltf)
    {
        JsonObject[] nodes = [.. gltf.Objects("nodes")];
        if (!Array.Exists(nodes, IsPivot)) return;
        foreach (var owner in nodes.Where(node => !IsPivot(node)))
            if (owner["children"] is JsonArray children) owner["children"] = WithoutPivots(children);
        var scene = gltf["scenes"]![0]!;
        scene["nodes"] = WithoutPivots(scene["nodes"]!.AsArray());

        JsonArray WithoutPivots(JsonArray children) => [.. children.SelectMany(child => Real((int)child!, Matrix4x4.Identity))];

        // The files that came this far have passed the checks, so this ends.
        IEnumerable<int> Real(int index, Matrix4x4 above)
        {
            var place = PlaceOf(nodes[index]) * above;
            if (IsPivot(nodes[index])) return (nodes[index]["children"]?.AsArray() ?? []).SelectMany(child => Real((int)child!, place));
            nodes[index]["matrix"] = new JsonArray([.. Enumerable.Range(0, 16).Select(i => JsonValue.Create(place[i / 4, i % 4]))]);
            return [index];
        }
    }

    private static bool IsPivot(JsonObject node) => ((string?)node["name"])?.Contains(Mark, StringComparison.Ordinal) == true;

    private static Matrix4x4 PlaceOf(JsonObject node)
    {
        var place = Matrix4x4.Identity;
        if (node["matrix"] is not JsonArray values) return place;
        for (var i = 0; i < 16; i++) place[i / 4, i % 4] = (float)values[i]!;
        return place;
    }
}
