namespace Kovra.Engine;

public enum SelectButton { Grip, Trigger }

/// <summary>One way in which a hand reaches things. It sits on or below a <see cref="HandController"/>, whose buttons work it.</summary>
public abstract class Interactor : InteractionPart
{
    public InteractionMask Layers { get; set; } = InteractionMask.Default;

    public SelectButton SelectsWith { get; set; }

    [NotInScenes] public Interactable? Hovered { get; internal set; }
    [NotInScenes] public Interactable? Selected { get; internal set; }

    [NotInScenes] public HandController? Hand { get; private set; }

    /// <summary>Its hand is tracked and does nothing else.</summary>
    [NotInScenes] public bool IsAtWork => IsActive && Hand is { IsTracked: true } hand && (hand.BusyWith ?? this) == this;

    internal PlayArea? PlayArea { get; private set; }

    /// <summary>Whether the hand's other interactors have to rest now.</summary>
    private protected virtual bool NeedsHand => Selected != null;

    /// <summary>What it reaches in this frame.</summary>
    private protected abstract Interactable? FindTarget();

    /// <summary>The thing that a collider belongs to, if this interactor may work it.</summary>
    private protected Interactable? OwnerOf(Collider collider) =>
        Allowed(collider.SceneObject.FindInParents<Interactable>()) is { } thing && thing.IsFoundBy(collider) ? thing : null;

    private protected Interactable? Allowed(Interactable? thing) => thing.Exists() && FindManager().Allows(this, thing) ? thing : null;

    private protected virtual void Work(InteractionManager manager, Controller device)
    {
        var button = SelectsWith == SelectButton.Grip ? device.Grip : device.Trigger;
        var target = FindTarget();
        if (Selected != null && !button.IsHeld) manager.EndSelection(this, isCancelled: false);
        manager.Hover(this, Selected ?? target);
        if (button.WentDown && Hovered != null) manager.Select(this, Hovered);
    }

    private protected override void LetGo(InteractionManager manager)
    {
        manager.EndSelection(this);
        manager.Hover(this, null, isCancelled: true);
        if (Hand?.BusyWith == this) Hand.BusyWith = null;
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        Hand = SceneObject.FindInParents<HandController>();
        PlayArea = SceneObject.FindInParents<PlayArea>();
    }

    protected override void Tick()
    {
        var manager = FindManager();
        if (!IsAtWork)
        {
            LetGo(manager);
            return;
        }
        if (Selected != null && !manager.Allows(this, Selected)) manager.EndSelection(this);
        Work(manager, Hand!.Device);
        Hand.BusyWith = IsActive && NeedsHand ? this : null;
    }
}
