using Kovra.Engine;

/// <summary>Turns the layer names of a template into a mask. A list that names no layer means all of them.</summary>
public static class NamedLayerMask
{
    /// <param name="purpose">Begins the warnings.</param>
    public static int Of(IReadOnlyList<string>? names, string purpose)
    {
        if (names is not { Count: > 0 })
        {
            Log.Warning($"[{purpose}] Layer list is empty! Using Everything.");
            return Layers.All;
        }
        var mask = 0;
        foreach (var name in names.Where(name => !string.IsNullOrWhiteSpace(name)))
        {
            if (Layers.Find(name) is >= 0 and var layer) mask |= 1 << layer;
            else Log.Warning($"[{purpose}] Layer '{name}' not found in Project Settings!");
        }
        if (mask != 0) return mask;
        Log.Warning($"[{purpose}] No valid layers! Using Everything.");
        return Layers.All;
    }
}
