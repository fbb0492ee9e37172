/*
 * Offers the widgets of an object to scripts as flat properties and functions. Properties look
 * their widget up at each access; without it, reading gives a fixed default and writing does
 * nothing. Text that a script sets passes through Paid, which charges it to the budget before the
 * widget gets it. The On functions hand their event to Bind, which swaps its listeners for a
 * single kept callback, and SafeCall runs that callback when the event fires. The Clear functions
 * empty the same events.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Scripting;
using Lua;

// Widgets. A control's event holds one function of a script: binding removes all that was added to it while running.
public sealed partial class LuaSceneObjectProxy
{
    public bool btnInteractable { get => UiButton?.Interactable ?? false; set => UiButton?.Interactable = value; }

    public bool hasCanvasGroup => UiGroup != null;
    /// <summary>
    /// Without a group the three answers are 1, true and true, which describe an object that no
    /// group fades or blocks.
    /// </summary>
    public float uiAlpha { get => UiGroup?.Alpha ?? 1; set => UiGroup?.Alpha = value; }
    public bool uiInteractable { get => UiGroup?.Interactable ?? true; set => UiGroup?.Interactable = value; }
    public bool uiBlocksRaycasts { get => UiGroup?.BlocksPointers ?? true; set => UiGroup?.BlocksPointers = value; }

    public int dropdownVal { get => UiDropdown?.Value ?? 0; set => UiDropdown?.Value = value; }

    public float imgFill { get => UiImage?.FillAmount ?? 0; set => UiImage?.FillAmount = value; }
    public float imgR => UiImage?.Color.R ?? 0;
    public float imgG => UiImage?.Color.G ?? 0;
    public float imgB => UiImage?.Color.B ?? 0;
    public float imgA => UiImage?.Color.A ?? 0;
    public bool raycastTarget { get => UiImage?.TakesPointers ?? false; set => UiImage?.TakesPointers = value; }

    /// <summary>
    /// A null-conditional assignment evaluates its right side only if the target exists, so text
    /// for a missing field costs nothing.
    /// </summary>
    public string inputText { get => UiField?.Text ?? ""; set => UiField?.Text = Paid(value); }
    public string inputPlaceholder { get => UiField?.Placeholder ?? ""; set => UiField?.Placeholder = Paid(value); }
    public bool inputInteractable { get => UiField?.Interactable ?? false; set => UiField?.Interactable = value; }
    public int inputCharLimit { get => UiField?.Limit ?? 0; set => UiField?.Limit = value; }
    public bool inputReadOnly { get => UiField?.ReadOnly ?? false; set => UiField?.ReadOnly = value; }

    /// <summary>Of a `Label`, a `Button` or a `Toggle`. What somebody typed is `inputText`.</summary>
    public string text
    {
        get => UiLabel?.Text ?? LiveObject?.Find<Button>()?.Text ?? LiveObject?.Find<Toggle>()?.Text ?? "";
        set
        {
            // Charged before the search for a widget, so unlike inputText this costs budget even
            // when nothing can show the text. The order label, button, toggle is the same as for
            // reading, so a script reads back from the widget that it wrote to.
            var shown = Paid(value);
            if (UiLabel is { } label) label.Text = shown;
            else if (LiveObject?.Find<Button>() is { } button) button.Text = shown;
            else LiveObject?.Find<Toggle>()?.Text = shown;
        }
    }

    public float fontSize { get => UiLabel?.Size ?? 14; set => UiLabel?.Size = value; }
    public float textR => UiLabel?.Color.R ?? 0;
    public float textG => UiLabel?.Color.G ?? 0;
    public float textB => UiLabel?.Color.B ?? 0;
    public float textA => UiLabel?.Color.A ?? 0;

    public bool hasScrollbar => UiScrollBar != null;
    public float scrollVal { get => UiScrollBar?.Value ?? 0; set => UiScrollBar?.Value = value; }
    public float scrollSize { get => UiScrollBar?.Size ?? 0; set => UiScrollBar?.Size = value; }

    public float sliderVal { get => UiSlider?.Value ?? 0; set => UiSlider?.Value = value; }
    public float sliderMin { get => UiSlider?.Min ?? 0; set => UiSlider?.Min = value; }
    /// <summary>
    /// With sliderMin this gives a missing slider the range 0 to 1.
    /// </summary>
    public float sliderMax { get => UiSlider?.Max ?? 1; set => UiSlider?.Max = value; }
    public bool sliderWholeNumbers { get => UiSlider?.WholeNumbers ?? false; set => UiSlider?.WholeNumbers = value; }
    public bool sliderInteractable { get => UiSlider?.Interactable ?? false; set => UiSlider?.Interactable = value; }

    public bool toggled { get => UiToggle?.IsOn ?? false; set => UiToggle?.IsOn = value; }
    public bool toggleInteractable { get => UiToggle?.Interactable ?? false; set => UiToggle?.Interactable = value; }

    public bool hasRect => UiRect != null;
    /// <summary>
    /// The size is replaced as a whole, so each setter reads the other half first. On a rect of 100
    /// by 50, setting rectW to 200 writes (200, 50). The anchor and pivot pairs work the same way.
    /// </summary>
    public float rectW { get => UiRect?.SizeDelta.X ?? 0; set => UiRect?.SizeDelta = new Vector2(value, rectH); }
    public float rectH { get => UiRect?.SizeDelta.Y ?? 0; set => UiRect?.SizeDelta = new Vector2(rectW, value); }
    public float anchorX { get => UiRect?.AnchoredPosition.X ?? 0; set => UiRect?.AnchoredPosition = new Vector2(value, anchorY); }
    public float anchorY { get => UiRect?.AnchoredPosition.Y ?? 0; set => UiRect?.AnchoredPosition = new Vector2(anchorX, value); }
    /// <summary>
    /// Without a rect both halves read 0.5, the middle.
    /// </summary>
    public float pivotX { get => UiRect?.Pivot.X ?? 0.5f; set => UiRect?.Pivot = new Vector2(value, pivotY); }
    public float pivotY { get => UiRect?.Pivot.Y ?? 0.5f; set => UiRect?.Pivot = new Vector2(pivotX, value); }

    /// <summary>
    /// These lookups keep nothing, so a widget that was added or removed meanwhile is noticed at
    /// the next access.
    /// </summary>
    private Button? UiButton => Live.Find<Button>();
    private OpacityGroup? UiGroup => Live.Find<OpacityGroup>();
    private Dropdown? UiDropdown => Live.Find<Dropdown>();
    private Image? UiImage => Live.Find<Image>();
    private TextField? UiField => Live.Find<TextField>();
    private ScrollBar? UiScrollBar => Live.Find<ScrollBar>();
    private Slider? UiSlider => Live.Find<Slider>();
    private Toggle? UiToggle => Live.Find<Toggle>();
    /// <summary>
    /// The rect is the object's own transform seen as its derived type, not a further component; an
    /// object with a plain transform has none.
    /// </summary>
    private RectTransform? UiRect => Live.Transform as RectTransform;

    /// <summary>The only one that takes a destroyed object for one without it.</summary>
    private Label? UiLabel => LiveObject?.Find<Label>();

    /// <summary>
    /// Leaving out the alpha makes the image opaque; it does not keep the alpha that was there.
    /// </summary>
    public void SetImgColor(float r, float g, float b, float a = 1) => UiImage?.Color = new Color(r, g, b, a);
    public void SetTextColor(float r, float g, float b, float a = 1) => UiLabel?.Color = new Color(r, g, b, a);

    /// <summary>`callback()`</summary>
    public void OnClick(LuaFunction? callback) => Bind(UiButton?.Clicked, callback, "' has no Button.");

    /// <summary>`callback(number)`: which one was chosen, from 0.</summary>
    public void OnDropdown(LuaFunction? callback) => Bind(UiDropdown?.ValueChanged, callback, "' has no Dropdown.");

    /// <summary>`callback(text)`, with each letter.</summary>
    public void OnInput(LuaFunction? callback) => Bind(UiField?.ValueChanged, callback, "' has no InputField.");

    /// <summary>`callback(text)`, when somebody has finished.</summary>
    public void OnSubmit(LuaFunction? callback) => Bind(UiField?.EditEnded, callback, "' has no InputField.");

    /// <summary>`callback(value)`, 0 to 1.</summary>
    public void OnScroll(LuaFunction? callback) => Bind(UiScrollBar?.ValueChanged, callback, "' has no Scrollbar.");

    /// <summary>`callback(value)`</summary>
    public void OnSlider(LuaFunction? callback) => Bind(UiSlider?.ValueChanged, callback, "' has no Slider.");

    /// <summary>`callback(isOn)`</summary>
    public void OnToggle(LuaFunction? callback) => Bind(UiToggle?.ValueChanged, callback, "' has no Toggle.");

    public void ClearClick() => UiButton?.Clicked.RemoveAllListeners();
    public void ClearDropdown() => UiDropdown?.ValueChanged.RemoveAllListeners();
    public void ClearSlider() => UiSlider?.ValueChanged.RemoveAllListeners();
    public void ClearToggle() => UiToggle?.ValueChanged.RemoveAllListeners();

    /// <summary>
    /// OnInput and OnSubmit bind two separate events of the field, so both have to be emptied.
    /// </summary>
    public void ClearInput()
    {
        UiField?.ValueChanged.RemoveAllListeners();
        UiField?.EditEnded.RemoveAllListeners();
    }

    public void ClearUI()
    {
        ClearClick();
        ClearToggle();
        ClearSlider();
        ClearInput();
        ClearDropdown();
        // OnScroll binds this event and none of the calls above touches it.
        UiScrollBar?.ValueChanged.RemoveAllListeners();
    }

    /// <summary>
    /// The callers' null-conditional access makes the event null when the widget is missing. The
    /// text in lack starts with the closing quote of the name: for "Door" the warning reads "[Lua]
    /// 'Door' has no Button."
    /// </summary>
    private void Bind<TListener>(SceneEventBase<TListener>? happening, LuaFunction? function, string lack) where TListener : Delegate
    {
        if (happening == null)
        {
            Script.Log.Warning($"[Lua] '{name}{lack}");
            return;
        }
        // Removal has to come first, or it would take the new listener away too. If Keep returns
        // null, the event is left with no listeners.
        happening.RemoveAllListeners();
        // Through the interface the values arrive as an array of objects, so one lambda fits
        // events of every listener type.
        if (Keep(function) is { } callback) ((ISceneEvent)happening).AddListener(values => SafeCall(callback, values));
    }

    /// <summary>
    /// A single value with a Lua form is passed on: a toggle gives callback(true). With no value,
    /// as for a click, or one that cannot be converted, the function is called without arguments.
    /// Script errors come back as a return value and are logged here.
    /// </summary>
    private void SafeCall(ScriptCallback callback, object?[] values)
    {
        var error = values is [var given] && PlainValues.TryToLua(given, out var value) ? callback.Call(value) : callback.Call();
        if (error != null) Script.Log.Error($"[Lua] UI callback error on '{Raw!.Name}': {error}");
    }

    /// <summary>
    /// Hands the text back so that the charge fits inside an assignment. It runs before the widget
    /// is written, so if the budget refuses by throwing, the widget keeps its old text.
    /// </summary>
    private string Paid(string text)
    {
        Script.Budget.SpendOnText(text.Length);
        return text;
    }
}
