using System.Numerics;
using Kovra.Engine;

/// <summary>A field that rides on top of a phone's keyboard. What is typed there goes into the field that the user chose.</summary>
public sealed class KeyboardHeightController : Behaviour
{
    private const float PollInterval = 0.05f;

    /// <summary>A keyboard slides in. Its height counts when so many polls have found it unchanged.</summary>
    private const int StablePolls = 3;

    /// <summary>What is lifted. Without one, the own rectangle; animator and field are those on it.</summary>
    public RectTransform? targetRectTransform;
    public float offsetAboveKeyboard = 10;

    /// <summary>With the triggers "Show" and "Hide".</summary>
    public Animator? animator;
    public TextField? overlayInputField;

    /// <summary>Repeats the name of the chosen field, which may be out of sight.</summary>
    public Label? caption;

    private readonly Listening _overlay = new();
    private Vector2 originalPosition;
    private bool isKeyboardVisible;
    private int _followedHeight;
    private TextField? currentTargetField;
    private Routine? _poll;

    public void ShowForField(TextField targetField)
    {
        Hide();
        currentTargetField = targetField;
        if (overlayInputField is not { } overlay) return;
        // The kind of content comes along, or a password would be shown in clear.
        overlay.Content = targetField.Content;
        overlay.Limit = targetField.Limit;
        overlay.CharacterRules = targetField.CharacterRules;
        overlay.Placeholder = targetField.Placeholder;
        overlay.SetQuietly(targetField.Text);
        caption?.Text = FindCaption(targetField)?.Text ?? "";
        overlay.SceneObject.ActiveSelf = true;
        overlay.Activate();
        targetField.Interactable = false;
    }

    public void Hide()
    {
        StopPolling();
        currentTargetField.OrNone()?.Interactable = true;
        currentTargetField = null;
        overlayInputField?.SceneObject.ActiveSelf = false;
        overlayInputField?.SetQuietly("");
        if (isKeyboardVisible) FollowKeyboard(0);
    }

    protected override void OnStarted()
    {
        targetRectTransform ??= Transform as RectTransform;
        animator ??= targetRectTransform?.SceneObject.Find<Animator>();
        overlayInputField ??= targetRectTransform?.SceneObject.Find<TextField>();
        originalPosition = targetRectTransform?.AnchoredPosition ?? default;
        if (SceneObject.FindInParents<Canvas>() is { } canvas) Log.Info($"Canvas scale factor: {canvas.ScaleFactor}");
        _overlay.To(overlayInputField?.ValueChanged, text => currentTargetField.OrNone()?.Text = text);
        _overlay.To(overlayInputField?.Submitted, text => currentTargetField.OrNone()?.Submitted.Invoke(text));
        _overlay.To(overlayInputField?.EditEnded, _ => Hide());
        _overlay.To(overlayInputField?.Selected, _ => _poll ??= StartRoutine(PollKeyboard()));
        _overlay.To(overlayInputField?.Deselected, _ => StopPolling());
    }

    protected override void OnDestroyed() => _overlay.End();

    private static Label? FindCaption(TextField field) =>
        field.Transform.Parent?.Children.TakeWhile(sibling => sibling != field.Transform).LastOrDefault()?.SceneObject.Find<Label>();

    private void StopPolling()
    {
        StopRoutine(_poll);
        _poll = null;
    }

    private IEnumerator<Wait> PollKeyboard()
    {
        var lastHeight = 0;
        var stableCount = 0;
        while (true)
        {
            var height = Input.State.OnScreenKeyboard.Height;
            stableCount = height == lastHeight ? stableCount + 1 : 0;
            lastHeight = height;
            // Also while it stays: turned sideways or upright, the phone gets a keyboard of another height.
            if (stableCount >= StablePolls && height != _followedHeight) FollowKeyboard(height);
            yield return Wait.RealSeconds(PollInterval);
        }
    }

    private void FollowKeyboard(int height)
    {
        _followedHeight = height;
        if (isKeyboardVisible != height > 0)
        {
            isKeyboardVisible = height > 0;
            animator?.SetTrigger(isKeyboardVisible ? "Show" : "Hide");
        }
        if (targetRectTransform is not { } target) return;
        var lifted = originalPosition with { Y = height / CanvasScaleFactor + offsetAboveKeyboard };
        target.AnchoredPosition = isKeyboardVisible ? lifted : originalPosition;
    }

    // Asked each time, because the screen turns.
    private float CanvasScaleFactor => SceneObject.FindInParents<Canvas>()?.ScaleFactor ?? 1;
}
