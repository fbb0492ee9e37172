using System.Numerics;

namespace Kovra.Engine;

/// <summary>One line along the lower edge of the window that tells how the simulated headset is worked.</summary>
internal sealed class HeadsetHint : Behaviour
{
    private const int AboveAllScreens = 30000;

    private static readonly (string Key, string Meaning)[] Keys =
    [
        ("Mouse", "point"), ("Click", "trigger"), ("Right drag", "look"), ("G", "grip"), ("B", "button"), ("WASD", "stick"),
        ("R F", "reach"), ("Arrows", "step"), ("X", "other hand"), ("H", "hide"),
    ];

    private static readonly (string Key, string Meaning)[] Folded = [("H", "keys")];

    private Label _label = null!;

    public bool ShowsKeys { get; set => Change(ref field, value); } = true;
    public HandSide Side { get; set => Change(ref field, value); } = HandSide.Right;

    public static HeadsetHint Make(World world)
    {
        var sheet = new SceneObject("Headset Hint", world.Scenes.Persistent);
        sheet.Add<Canvas>(canvas => (canvas.Order, canvas.TakesPointers) = (AboveAllScreens, false));
        var bar = new SceneObject("Bar", sheet.Transform);
        var back = bar.Add<Image>(image => (image.Color, image.Corners) = (Theme.Night.WithAlpha(0.85f), Theme.ControlCorners));
        (back.Rect.Place, back.Rect.AnchoredPosition) = (Place.Bottom, new Vector2(0, Theme.Step));
        bar.Add<ListLayout>(list => (list.FitsWidth, list.FitsHeight, list.Padding) = (true, true, new Vector4(2, 1, 2, 1) * Theme.Step));
        var label = new SceneObject("Keys", bar.Transform).Add<Label>();
        (label.Size, label.Color, label.Wraps) = (Theme.SmallText, Theme.QuietText, false);
        return sheet.Add<HeadsetHint>(hint => hint._label = label);
    }

    protected override void OnCreated() => Write();

    private void Change<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value)) return;
        field = value;
        Write();
    }

    private void Write()
    {
        var keys = (ShowsKeys ? Keys : Folded).Select(entry => $"<b><color=#F3F5FB>{entry.Key}</color></b> {entry.Meaning}");
        _label.Text = string.Join("     ", keys.Prepend($"<b><color=#37D3BE>{Side} hand</color></b>"));
    }
}
