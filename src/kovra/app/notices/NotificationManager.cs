using Kovra.Engine;

/// <summary>Shows the user one short notice at a time. It lives in the lobby scene.</summary>
public sealed class NotificationManager : Behaviour
{
    public Label? notificationText;

    /// <summary>With the triggers "Show" and "Hide".</summary>
    public Animator? animator;
    public RectTransform? rectTransform;

    private Routine? _activeNotificationRoutine;

    /// <summary>None outside the lobby.</summary>
    public static NotificationManager? Instance => SceneSingleton.Get<NotificationManager>();

    /// <summary>Takes the place of the notice that is shown.</summary>
    public void ShowNotification(string message, float duration = 5)
    {
        StopRoutine(_activeNotificationRoutine);
        _activeNotificationRoutine = StartRoutine(Show(message, duration));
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

    private void Switch(string from, string to)
    {
        animator?.ResetTrigger(from);
        animator?.SetTrigger(to);
    }
}
