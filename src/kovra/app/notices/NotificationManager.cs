using Kovra.Engine;

/// <summary>Shows the user one short notice at a time. It lives in the lobby scene.</summary>
public sealed class NotificationManager : Behaviour
{
    public Label? notificationText;

    /// <summary>With the triggers "Show" and "Hide".</summary>
    public Animator? animator;
    public RectTransform? rectTransform;

    /// <summary>Their colour and the sign's picture tell good news from trouble.</summary>
    public Image? frame, sign;
    public Picture? successSign, troubleSign;

    private Routine? _activeNotificationRoutine;
    private bool _isTrouble;

    /// <summary>None outside the lobby.</summary>
    public static NotificationManager? Instance => SceneSingleton.Get<NotificationManager>();

    /// <summary>Tells of trouble, in the place of the notice that is shown.</summary>
    public void ShowNotification(string message, float duration = 5)
    {
        StopRoutine(_activeNotificationRoutine);
        SetLook(isTrouble: true);
        _activeNotificationRoutine = StartRoutine(Show(message, duration));
    }

    /// <summary>For what went well. It stays when the panel changes, since a success often leads on.</summary>
    public void ShowSuccess(string message)
    {
        ShowNotification(message);
        SetLook(isTrouble: false);
    }

    /// <summary>Trouble belongs to the form that it happened on, and goes with it.</summary>
    public void HideTrouble()
    {
        if (_isTrouble && _activeNotificationRoutine is { HasEnded: false }) HideNotification();
    }

    /// <summary>Before its time, when what it says is no longer so.</summary>
    public void HideNotification()
    {
        StopRoutine(_activeNotificationRoutine);
        Switch(from: "Show", to: "Hide");
    }

    protected override void OnCreated() => SceneSingleton.Register(this);

    private IEnumerator<Wait> Show(string message, float duration)
    {
        notificationText?.Text = message;
        Switch(from: "Hide", to: "Show");
        rectTransform?.LayOutNow();
        yield return Wait.Seconds(duration);
        Switch(from: "Show", to: "Hide");
    }

    private void SetLook(bool isTrouble)
    {
        _isTrouble = isTrouble;
        var color = isTrouble ? Theme.Danger : Theme.Accent;
        frame?.LineColor = color;
        sign?.Color = color;
        sign?.Picture = isTrouble ? troubleSign : successSign;
    }

    private void Switch(string from, string to)
    {
        animator?.ResetTrigger(from);
        animator?.SetTrigger(to);
    }
}
