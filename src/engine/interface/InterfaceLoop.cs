namespace Kovra.Engine;

/// <summary>What the canvases of one world share: lists and grids, and widgets in motion.</summary>
internal sealed class InterfaceLoop
{
    private readonly List<Graphic> _moving = [];
    private readonly World _world;

    private InterfaceLoop(World world)
    {
        _world = world;
        world.On(FrameStep.Animate, Advance);
    }

    public static InterfaceLoop Of(World world) => world.Service(static world => new InterfaceLoop(world));

    /// <summary>Root canvases in the order in which they appeared.</summary>
    public List<Canvas> Canvases { get; } = [];

    /// <summary>Its place in the list. They take turns.</summary>
    public int LastDrawn { get; set; }

    public List<LayoutGroup> Groups { get; } = [];

    public void Move(Graphic graphic)
    {
        if (!_moving.Contains(graphic)) _moving.Add(graphic);
    }

    public List<ScrollView> Views { get; } = [];

    /// <summary>Something moved, came or went since the last layout.</summary>
    public bool IsStale { get; set; }

    /// <summary>Asked for by whoever needs true sizes: pictures, pointers, and code that cannot wait for them.</summary>
    public void LayOut()
    {
        // What was placed can bear on others. Twice is usual; the limit is for rules that never agree.
        for (var round = 0; IsStale && round < 5; round++)
        {
            IsStale = false;
            for (var i = 0; i < Groups.Count; i++)
                if (Groups[i].WaitsForLayout) Groups[i].Outermost().ArrangeTree();
            for (var i = 0; i < Views.Count; i++) Views[i].Settle();
        }
    }

    private void Advance()
    {
        for (var i = _moving.Count - 1; i >= 0; i--)
            if (!_moving[i].IsActive || !_moving[i].AdvanceMotion(_world.Clock.UnscaledDelta)) _moving.RemoveAt(i);
    }
}
