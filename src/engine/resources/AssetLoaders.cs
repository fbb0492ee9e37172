namespace Kovra.Engine;

/// <summary>All loaders of the engine and of what is built on it.</summary>
internal static class AssetLoaders
{
    private static readonly List<AssetLoader> All = [];
    private static readonly Dictionary<Type, AssetLoader[]> ByType = [];
    private static readonly LoadedTypes Types = new(Add);

    /// <summary>The more an ending says, the earlier it counts: "chair.template.yaml" goes before "chair.glb".</summary>
    public static AssetLoader[] For(Type type)
    {
        Types.Update();
        lock (ByType)
            return ByType.TryGetValue(type, out var loaders) ? loaders : ByType[type] =
                [.. All.Where(loader => loader.KindFor(type) != null).OrderByDescending(loader => loader.Endings[0].Length)
                    .ThenBy(loader => loader.GetType().Name, StringComparer.Ordinal)];
    }

    private static void Add(Type type)
    {
        if (!type.IsSubclassOf(typeof(AssetLoader)) || type.IsAbstract) return;
        var loader = (AssetLoader)Activator.CreateInstance(type, nonPublic: true)!;
        lock (ByType)
        {
            All.Add(loader);
            ByType.Clear();
        }
    }
}
