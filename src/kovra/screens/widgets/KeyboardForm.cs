using Kovra.Engine;

/// <summary>
/// Lets the fields below it be filled in without a mouse: the cursor begins in the first empty one, and Return goes on to
/// the next empty one or, when there is none, presses the form's button.
/// </summary>
public sealed class KeyboardForm : Behaviour
{
    public Button? submitButton;

    private List<TextField> _fields = [];

    /// <summary>Gets the cursor as soon as it can be used: a form is locked while its request is under way.</summary>
    private TextField? _next;

    /// <summary>The user has gone on from another field, so that a keyboard on the screen is up already.</summary>
    private bool _isTyping;

    /// <summary>Elsewhere a cursor brings up a keyboard that covers the form.</summary>
    public static bool HasKeys => Config.currentRuntimePlatform is not (CustomRuntimePlatform.Android or CustomRuntimePlatform.Headset);

    protected override void OnCreated()
    {
        _fields = SceneObject.FindAllInChildren<TextField>(alsoInactive: true);
        foreach (var field in _fields) field.Submitted.AddListener(_ => GoOnFrom(field));
    }

    protected override void OnEnabled() => _next = _fields.Find(IsEmpty);

    protected override void Tick()
    {
        if (_next is not { IsInteractable: true }) return;
        if (HasKeys || _isTyping) _next.Activate();
        (_next, _isTyping) = (null, false);
    }

    private void GoOnFrom(TextField field)
    {
        _next = _fields.Skip(_fields.IndexOf(field) + 1).FirstOrDefault(IsEmpty);
        _isTyping = _next != null;
        if (_isTyping) return;
        submitButton?.Click();
        // If the form is refused, the user goes on typing in the field that is wrong, or else where the cursor was.
        _next = _fields.Find(other => other.IsEditing) ?? field;
    }

    private static bool IsEmpty(TextField field) => field.Text == "";
}
