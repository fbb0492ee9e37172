namespace Kovra.Engine;

/// <summary>Some of the <see cref="InteractionLayers"/>, one bit for each.</summary>
public readonly record struct InteractionMask(int Bits)
{
    public static InteractionMask Default => new(1);
    public static InteractionMask All => new(-1);

    public bool IsEmpty => Bits == 0;

    public bool Overlaps(InteractionMask other) => (Bits & other.Bits) != 0;
}

/// <summary>
/// Names that say which hands work which things: an interactor sees an interactable when they share one. They have nothing
/// to do with the <see cref="Layers"/> of cameras and physics.
/// </summary>
public static class InteractionLayers
{
    public const string Teleport = "Teleport";

    private static readonly string[] Names = ["Default", Teleport];

    /// <summary>-1 when no layer has this name.</summary>
    public static int Find(string name) => Array.IndexOf(Names, name);

    /// <summary>Empty when no layer has this name.</summary>
    public static InteractionMask MaskOf(string name) => new(Find(name) is >= 0 and var layer ? 1 << layer : 0);

    /// <summary>As scene documents write them: "Default, Teleport" or "all". Null when a name is unknown.</summary>
    internal static InteractionMask? Read(string text)
    {
        if (text == "all") return InteractionMask.All;
        var masks = text.Split(',', StringSplitOptions.TrimEntries).Select(MaskOf).ToList();
        return masks.Exists(mask => mask.IsEmpty) ? null : new InteractionMask(masks.Aggregate(0, (bits, mask) => bits | mask.Bits));
    }
}
