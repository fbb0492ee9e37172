namespace Kovra.Engine;

/// <summary>What throws shadows into one camera's view: the things that stand still, and apart from them those that move.</summary>
internal sealed class ShadowCasters(Gpu gpu)
{
    /// <summary>What has moved is likely to move again, and each change among the still things draws them all anew.</summary>
    private const int FramesToRest = 120;

    private HashCode _stillState;

    public DrawList Still { get; } = new(gpu);
    public DrawList Moving { get; } = new(gpu);

    /// <summary>Stays the same for as long as the still things throw the same shadow.</summary>
    public int StillState => _stillState.ToHashCode();

    /// <summary>Null when nothing moves.</summary>
    public Bounds? AroundMoving { get; private set; }

    public void Clear()
    {
        Still.Clear();
        Moving.Clear();
        (_stillState, AroundMoving) = (default, null);
    }

    /// <summary>Whether it is bent by bones, or has lately changed its place or its mesh.</summary>
    public bool Moves(Renderer renderer, Mesh mesh)
    {
        if (renderer is SkinnedMeshRenderer) return true;
        var form = HashCode.Combine(renderer.DrawnAt, mesh.InstanceId, mesh.Version);
        if (renderer.ShadowForm is { } former && former != form) renderer.RestsFrom = gpu.Frame + FramesToRest;
        renderer.ShadowForm = form;
        return gpu.Frame < renderer.RestsFrom;
    }

    public void AddStill(in DrawItem item)
    {
        Still.Add(item, 0);
        // Not its triangles: a coarser LOD throws the same shadow, and a room's LODs come in over many frames.
        _stillState.Add(HashCode.Combine(item.Renderer.ShadowForm, item.Material.Number, item.Material.Versions));
    }

    public void AddMoving(in DrawItem item, in Bounds bounds)
    {
        Moving.Add(item, 0);
        AroundMoving = AroundMoving?.Including(bounds) ?? bounds;
    }
}
