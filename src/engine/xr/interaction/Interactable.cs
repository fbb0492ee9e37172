namespace Kovra.Engine;

/// <summary>
/// Something that hands can hover over and select, by the colliders on and below its object. By itself it only tells of
/// that; derive from it for things that react. Its own steps come first, then the listeners in the order they were added.
/// </summary>
[OpenToPacks]
public class Interactable : InteractionPart
{
    private readonly List<Interactor> _selectors = [];
    private readonly List<Interactor> _hoverers = [];

    public InteractionMask Layers { get; set; } = InteractionMask.Default;

    /// <summary>Otherwise a second hand takes it from the first.</summary>
    public bool TakesSeveralHands { get; set; } = true;

    /// <summary>Where it is meant to be held.</summary>
    public Transform? AttachPoint { get; set; }

    /// <summary>Once for each hand.</summary>
    public SceneEvent<InteractionEvent> HoverEntered { get; } = new();
    public SceneEvent<InteractionEvent> HoverExited { get; } = new();
    public SceneEvent<InteractionEvent> SelectEntered { get; } = new();

    /// <summary>The hand is no longer among the selectors by then; ask <see cref="IsSelected"/> whether another still holds on.</summary>
    public SceneEvent<InteractionEvent> SelectExited { get; } = new();

    /// <summary>In the order in which they took hold.</summary>
    [NotInScenes] public IReadOnlyList<Interactor> Selectors => _selectors;
    [NotInScenes] public bool IsSelected => _selectors.Count > 0;
    [NotInScenes] public bool IsHovered => _hoverers.Count > 0;

    /// <summary>Whether a hand or a ray that meets this collider of it has found the thing.</summary>
    internal virtual bool IsFoundBy(Collider part) => true;

    /// <summary>Whether a hand does something with it for as long as it is closed, and not only by closing.</summary>
    protected internal virtual bool StaysInHand => false;

    protected virtual void OnSelectEntered(InteractionEvent happened) { }
    protected virtual void OnSelectExited(InteractionEvent happened) { }

    internal void EnterSelection(InteractionEvent happened)
    {
        _selectors.Add(happened.Interactor);
        OnSelectEntered(happened);
        SelectEntered.Invoke(happened);
    }

    internal void ExitSelection(InteractionEvent happened)
    {
        _selectors.Remove(happened.Interactor);
        OnSelectExited(happened);
        SelectExited.Invoke(happened);
    }

    internal void EnterHover(InteractionEvent happened)
    {
        _hoverers.Add(happened.Interactor);
        HoverEntered.Invoke(happened);
    }

    internal void ExitHover(InteractionEvent happened)
    {
        _hoverers.Remove(happened.Interactor);
        HoverExited.Invoke(happened);
    }

    private protected override void LetGo(InteractionManager manager)
    {
        manager.EndSelections(this);
        foreach (var interactor in _hoverers.ToArray()) manager.Hover(interactor, null, isCancelled: true);
    }
}
