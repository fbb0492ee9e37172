using Kovra.Engine;

/// <summary>On a button that some may not press. For them it does nothing, and a click that says nothing makes people wonder.</summary>
public sealed class TellsWhyLocked : Behaviour, IPressable, IClickable
{
    /// <summary>In English: why, and what one can do.</summary>
    public string reason = "";

    private bool _isLocked;

    /// <summary>The click comes too late to ask: a button that works may be busy with it already.</summary>
    void IPressable.PointerPressed(PointerEvent pointer) => _isLocked = Find<Control>() is { IsInteractable: false };
    void IPressable.PointerReleased(PointerEvent pointer) { }

    void IClickable.PointerClicked(PointerEvent pointer)
    {
        if (_isLocked) Notice.Show(reason);
    }
}
