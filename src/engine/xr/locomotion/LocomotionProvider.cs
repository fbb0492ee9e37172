namespace Kovra.Engine;

/// <summary>One way of moving a <see cref="Engine.PlayArea"/>. Switch it off to forbid that way.</summary>
[Order(HeadsetOrder.Locomotion)]
public abstract class LocomotionProvider : Behaviour
{
    /// <summary>Left empty, it is the one above this object, or else the first there is.</summary>
    public PlayArea? PlayArea { get => field.OrNone(); set; }

    /// <summary>The user has arrived, turned, stopped or landed.</summary>
    public SceneEvent<LocomotionProvider> LocomotionEnded { get; } = new();

    private protected List<StickMode> Sticks { get; } = [];

    private protected abstract void Move(PlayArea area);

    protected override void OnStarted()
    {
        PlayArea ??= SceneObject.FindInParents<PlayArea>() ?? Search.First<PlayArea>();
        PlayArea?.SceneObject.FindAllInChildren(Sticks, alsoInactive: true);
    }

    protected override void Tick()
    {
        if (PlayArea is { IsActive: true } area) Move(area);
    }
}
