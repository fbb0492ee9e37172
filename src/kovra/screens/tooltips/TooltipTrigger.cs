using Kovra.Engine;

/// <summary>Describes the control of its object while a pointer rests on it.</summary>
public sealed class TooltipTrigger : Behaviour, IHoverable, IClickable
{
    private const float UsualDelay = -1;

    /// <summary>In English; it is shown in the user's language.</summary>
    public string description = "";
    public bool overrideShowDelay, overrideHideDelay;
    public float customShowDelay = 0.3f, customHideDelay;
    public bool hideOnClick = true;

    /// <summary>Shown from the next time that a pointer comes.</summary>
    public void SetContent(string newDescription) => description = newDescription;

    void IHoverable.PointerEntered(PointerEvent pointer) =>
        TooltipManager.Instance?.Show(Texts.Of(description), overrideShowDelay ? customShowDelay : UsualDelay);

    void IHoverable.PointerLeft(PointerEvent pointer) => TooltipManager.Instance?.Hide(overrideHideDelay ? customHideDelay : UsualDelay);

    void IClickable.PointerClicked(PointerEvent pointer)
    {
        if (hideOnClick) TooltipManager.Instance?.Hide(0);
    }

    protected override void OnDisabled() => TooltipManager.Instance?.Hide(0);
}
