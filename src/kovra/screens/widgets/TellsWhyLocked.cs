using Kovra.Engine;

/// <summary>On a button that some may not press. For them it does nothing, and a click that says nothing makes people wonder.</summary>
public sealed class TellsWhyLocked : Behaviour, IClickable
{
    /// <summary>In English: why, and what one can do.</summary>
    public string reason = "";

    void IClickable.PointerClicked(PointerEvent pointer)
    {
        if (Find<Control>() is { IsInteractable: false }) Notice.Show(reason);
    }
}
