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

    public List<LayoutGroup> Groups { get; } = [];

    public void Move(Graphic graphic)
    {
        if (!_moving.Contains(graphic)) _moving.Add(graphic);
    }

    public void LayOut()
    {
        for (var i = 0; i < Groups.Count; i++)
            if (Groups[i].WaitsForLayout) Groups[i].Outermost().ArrangeTree();
    }

    private void Advance()
    {
        for (var i = _moving.Count - 1; i >= 0; i--)
            if (!_moving[i].IsActive || !_moving[i].AdvanceMotion(_world.Clock.UnscaledDelta)) _moving.RemoveAt(i);
        LayOut();
    }
}
