using Kovra.Engine;

/// <summary>Lets a button of glass light up below the pointer, and flash when it is clicked.</summary>
[OpenToScripts, OpenToPacks]
public sealed class GlassyButtonHover : Behaviour, IHoverable, IClickable
{
    private const float FlashSeconds = 0.1f;

    public Color baseColor = new(1, 1, 1, 0.25f);
    public Color hoverColor = new(1, 1, 1, 0.45f);
    public Color clickColor = Color.White;

    private Image? _image;

    public void OnPointerEnter(PointerEvent pointer) => Show(hoverColor);

    public void OnPointerExit(PointerEvent pointer) => Show(baseColor);

    public void OnPointerClick(PointerEvent pointer)
    {
        if (SceneObject.Active) StartRoutine(Flash());
    }

    void IHoverable.PointerEntered(PointerEvent pointer) => OnPointerEnter(pointer);
    void IHoverable.PointerLeft(PointerEvent pointer) => OnPointerExit(pointer);
    void IClickable.PointerClicked(PointerEvent pointer) => OnPointerClick(pointer);

    protected override void OnStarted()
    {
        _image = Find<Image>();
        Show(baseColor);
    }

    // A click that closes the panel ends the flash as well, and the button would still be bright when the panel opens again.
    protected override void OnDisabled() => Show(baseColor);

    private IEnumerator<Wait> Flash()
    {
        Show(clickColor);
        yield return Wait.Seconds(FlashSeconds);
        Show(baseColor);
    }

    private void Show(Color color) => _image.OrNone()?.Color = color;
}
