namespace Kovra.Engine;

/// <summary>A hand began or ceased to hover over a thing or to select it. Cancelled: it was not the user who let go.</summary>
public sealed record InteractionEvent(
    Interactor Interactor, Interactable Interactable, InteractionManager Manager, bool IsCancelled = false);

/// <summary>
/// Brings hands and things together: only those with the same manager meet. Every change of who hovers over or selects
/// what goes through it. One is made by itself where none exists.
/// </summary>
[OnlyOne]
public sealed class InteractionManager : Behaviour
{
    /// <summary>Whether the two may have to do with each other.</summary>
    public bool Allows(Interactor interactor, Interactable interactable) =>
        IsActive && interactor.IsActive && interactable.IsActive && interactor.Layers.Overlaps(interactable.Layers)
        && interactor.FindManager() == this && interactable.FindManager() == this;

    /// <summary>The hand lets go of what it held before. The selection lasts while its button is held.</summary>
    public void Select(Interactor interactor, Interactable interactable)
    {
        if (interactor.Selected == interactable || !Allows(interactor, interactable)) return;
        EndSelection(interactor);
        if (!interactable.TakesSeveralHands) EndSelections(interactable);
        interactor.Selected = interactable;
        interactable.EnterSelection(new InteractionEvent(interactor, interactable, this));
    }

    /// <summary>The hand has to press again to select anew. May be called by a listener of the selection itself.</summary>
    public void EndSelection(Interactor interactor, bool isCancelled = true)
    {
        if (interactor.Selected is not { } interactable) return;
        interactor.Selected = null;
        interactable.ExitSelection(new InteractionEvent(interactor, interactable, this, isCancelled));
    }

    /// <summary>Of all hands, the last one first.</summary>
    public void EndSelections(Interactable interactable)
    {
        foreach (var interactor in interactable.Selectors.Reverse().ToArray()) EndSelection(interactor);
    }

    /// <summary>Null hovers over nothing.</summary>
    internal void Hover(Interactor interactor, Interactable? interactable, bool isCancelled = false)
    {
        if (interactor.Hovered == interactable) return;
        var former = interactor.Hovered;
        interactor.Hovered = null;
        former?.ExitHover(new InteractionEvent(interactor, former, this, isCancelled));
        // A listener may have switched either of them off.
        if (interactable == null || !Allows(interactor, interactable)) return;
        interactor.Hovered = interactable;
        interactable.EnterHover(new InteractionEvent(interactor, interactable, this));
    }
}
