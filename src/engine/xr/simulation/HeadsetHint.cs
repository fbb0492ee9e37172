/*
 * Builds a bar of key hints on its own canvas and keeps its text in step with the simulated hand.
 * HeadsetSimulator creates it through Make, then assigns Side and IsClosed on each feed that shows
 * the hint, and flips ShowsKeys on H. Those setters go through Change, which calls Write only when
 * a value differs. Write also runs on enabling and when the engine's texts change, while LateTick
 * fits the label to the window.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>Tells how the simulated headset is worked, on one line along the lower edge of the window, or more if it is narrow.</summary>
internal sealed class HeadsetHint : Behaviour
{
    private const int AboveAllScreens = 30000;

    /// <summary>The key is pressed once to close the hand, and once to open it.</summary>
    private const string CloseHand = "<b>G</b> grip", OpenHand = "<b>G</b> let go";

    /// <summary>
    /// Each entry is also what Write looks up in the engine's texts, so new wording here needs a
    /// matching text there.
    /// </summary>
    private static readonly string[] Keys =
    [
        "<b>Mouse</b> point", "<b>Click</b> trigger", "<b>Right drag</b> look", CloseHand, "<b>B</b> button", "<b>WASD</b> stick",
        "<b>R F</b> reach", "<b>R+G</b> throw", "<b>Arrows</b> step", "<b>X</b> other hand", "<b>H</b> hide",
    ];

    private static readonly string[] Folded = ["<b>H</b> keys"];

    private Label _label = null!;
    private LayoutSize _size = null!;

    /// <summary>
    /// The initial values go straight to the backing fields, past Change, so Write does not run
    /// before Make has set the label.
    /// </summary>
    public bool ShowsKeys { get; set => Change(ref field, value); } = true;
    public HandSide Side { get; set => Change(ref field, value); } = HandSide.Right;

    /// <summary>Of the hand on that side.</summary>
    public bool IsClosed { get; set => Change(ref field, value); }

    public static HeadsetHint Make(World world)
    {
        var sheet = new SceneObject("Headset Hint", world.Scenes.Persistent);
        sheet.Add<Canvas>(canvas => (canvas.Order, canvas.TakesPointers) = (AboveAllScreens, false));
        var bar = new SceneObject("Bar", sheet.Transform);
        var back = bar.Add<Image>(image => (image.Color, image.Corners) = (Theme.Night.WithAlpha(0.85f), Theme.ControlCorners));
        (back.Rect.Place, back.Rect.AnchoredPosition) = (Place.Bottom, new Vector2(0, Theme.Step));
        bar.Add<ListLayout>(list => (list.FitsWidth, list.FitsHeight, list.Padding) = (true, true, new Vector4(2, 1, 2, 1) * Theme.Step));
        var label = new SceneObject("Keys", bar.Transform).Add<Label>();
        (label.Size, label.Color, label.Align) = (Theme.SmallText, Theme.QuietText, TextAlign.Center);
        var size = label.SceneObject.Add<LayoutSize>();
        return sheet.Add<HeadsetHint>(hint => (hint._label, hint._size) = (label, size));
    }

    protected override void OnEnabled()
    {
        // Nothing listens while disabled, so the Write that follows catches up with texts changed
        // meanwhile.
        EngineTexts.Current.Changed.AddListener(Write);
        Write();
    }

    protected override void OnDisabled() => EngineTexts.Current.Changed.RemoveListener(Write);

    protected override void LateTick()
    {
        var width = Screen.Current.Width - 6 * Theme.Step;
        if (_size.MostWidth != width) _size.MostWidth = width;
    }

    private void Change<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value)) return;
        field = value;
        Write();
    }

    /// <summary>
    /// The grip entry is swapped before the lookup, because a translated text would no longer equal
    /// CloseHand. With IsClosed, "grip" thus becomes "let go", whose spaces then all turn
    /// non-breaking.
    /// </summary>
    private void Write()
    {
        var texts = EngineTexts.Current;
        var hand = $"<color=#37D3BE><b>{texts.Of(Side == HandSide.Left ? "Left hand" : "Right hand")}</b></color>";
        // A line ends between two keys, never between a key and what it does.
        var keys = (ShowsKeys ? Keys : Folded).Select(key => key == CloseHand && IsClosed ? OpenHand : key)
            .Select(key => texts.Of(key).Replace(' ', '\u00a0').Replace("<b>", "<b><color=#F3F5FB>"));
        _label.Text = string.Join("     ", keys.Prepend(hand));
    }
}
