/*
 * Replaces the pictures on a clipboard's yes and no buttons with text labels.
 * ConvertInLoadedScenes does so for objects named "ClipBoard", and ConvertNow for the object this
 * sits on. Both go through ConvertUnder, which finds the buttons by the end of their names,
 * repairs flat scales and then converts each one. Converting again reuses the label that is there.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>Gives words to the answer buttons of a clipboard that were drawn as pictures.</summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class ClipboardYesNoButtonLabels : Behaviour
{
    /// <summary>Persian first: these are the keys of their English texts.</summary>
    public const string YesLabel = "بله", NoLabel = "خیر";

    private const string YesButton = "YesButton", NoButton = "NoButton", LabelName = "Label", PictureName = "Image";
    private const float UsualSize = 42, SmallestSize = 28, FlatScale = 0.0001f;

    private static readonly Color UsualColor = new(0.08f, 0.08f, 0.08f);

    /// <summary>
    /// Only ConvertNow reads these two fields; the pass over loaded scenes uses the constants.
    /// </summary>
    public float fontSize = UsualSize;
    public Color textColor = UsualColor;

    /// <summary>A room that is loaded later ships its buttons as they should be, or calls <see cref="ConvertNow"/>.</summary>
    [AfterFirstScene]
    public static void ConvertInLoadedScenes()
    {
        foreach (var thing in Search.All<Transform>(alsoInactive: true).Where(thing => thing.Name == "ClipBoard"))
            ConvertUnder(thing, UsualSize, UsualColor);
    }

    public void ConvertNow() => ConvertUnder(Transform, fontSize, textColor);

    /// <summary>Answers how many buttons it has found.</summary>
    public static int ConvertUnder(Transform? root, float fontSize, Color textColor)
    {
        if (!root.Exists()) return 0;
        var buttons = root.SceneObject.FindAllInChildren<Button>(alsoInactive: true).FindAll(IsAnswer);
        foreach (var button in buttons)
        {
            GiveDepth(button.Transform);
            Convert(button, fontSize, textColor);
        }
        return buttons.Count;
    }

    /// <summary>
    /// Only the end of the name counts, so "Question1YesButton" is an answer as well.
    /// </summary>
    private static bool IsAnswer(Component part) => part.Name.EndsWith(YesButton) || part.Name.EndsWith(NoButton);

    /// <summary>A button that was flattened in a 3D tool has no inverse, and rays would miss it.</summary>
    private static void GiveDepth(Transform button)
    {
        var scale = button.LocalScale;
        // A scale of (0.5, 0.5, 0) becomes 0.5 deep. If X is flat as well, the depth becomes 1.
        if (MathF.Abs(scale.Z) <= FlatScale) button.LocalScale = scale with { Z = MathF.Abs(scale.X) > FlatScale ? scale.X : 1 };
    }

    private static void Convert(Button button, float fontSize, Color textColor)
    {
        // The button's own image stays, and only those on objects below it go. They go at once,
        // because the label may be put on an object that held one.
        foreach (var picture in button.SceneObject.FindAllInChildren<Image>(alsoInactive: true))
            if (picture.SceneObject != button.SceneObject) picture.DestroyNow();

        var label = FindOrMakeLabel(button.Transform).FindOrAdd<Label>();
        label.Name = LabelName;
        // The search also finds inactive labels, so a reused one has to be switched on.
        label.SceneObject.ActiveSelf = label.Enabled = true;
        label.Text = Texts.Of(button.Name.EndsWith(YesButton) ? YesLabel : NoLabel);
        (label.Size, label.SmallestSize, label.FitsSize) = (fontSize, SmallestSize, true);
        (label.Color, label.Align) = (textColor, TextAlign.Center);
        (label.Wraps, label.Ellipsis, label.TakesPointers) = (false, false, false);

        var place = label.Rect;
        (place.Place, place.SizeDelta, place.AnchoredPosition) = (Place.Fill, default, default);
        (place.LocalScale, place.LocalRotation) = (Vector3.One, Quaternion.Identity);
        // Counted after the label exists: with three children the index is 2, the last place.
        place.SiblingIndex = button.Transform.Children.Count - 1;
    }

    /// <summary>
    /// A label directly below the button comes first, then a child named as a label, then the
    /// picture's old object. Only if none exists is a new one made, on the button's layer.
    /// </summary>
    private static SceneObject FindOrMakeLabel(Transform button)
    {
        var texts = button.SceneObject.FindAllInChildren<Label>(alsoInactive: true);
        return texts.Find(text => text.Transform.Parent == button)?.SceneObject
            ?? button.FindChild(LabelName)?.SceneObject
            ?? button.FindChild(PictureName)?.SceneObject
            ?? new SceneObject(LabelName, button) { Layer = button.SceneObject.Layer };
    }
}
