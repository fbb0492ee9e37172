using Kovra.Engine;

/// <summary>Puts an object with all that is below it on a layer. What is excluded keeps its layer, and so does all below it.</summary>
public static class TransformExtensions
{
    public static void SetLayerRecursively(this Transform? root, int layer) => Set(root, layer, static _ => false);

    public static void SetLayerRecursively(this Transform? root, int layer, Transform[] excluded) => Set(root, layer, excluded.Contains);

    public static void SetLayerRecursively(this Transform? root, int layer, IReadOnlySet<string>? excludedNames) =>
        Set(root, layer, node => excludedNames?.Contains(node.SceneObject.Name) == true);

    public static void SetLayerRecursively(this Transform? root, int layer, string[] excludedTags) =>
        Set(root, layer, node => node.SceneObject.Tag != "" && excludedTags.Contains(node.SceneObject.Tag));

    private static void Set(Transform? node, int layer, Predicate<Transform> isExcluded)
    {
        if (node == null || isExcluded(node)) return;
        node.SceneObject.Layer = layer;
        foreach (var child in node.Children) Set(child, layer, isExcluded);
    }
}
