using Kovra.API;
using Kovra.Engine;

/// <summary>Tells the user something in their language, for a few seconds. Outside the lobby there is nobody to tell.</summary>
public static class Notice
{
    /// <summary>Time to read two sentences after a change of scene.</summary>
    private const float SecondsAfterReturn = 10;

    /// <summary>From a room, in the user's language: what they have to know once they are back on the dashboard.</summary>
    public static ref string AfterReturn => ref World.Current.Service<State>().AfterReturn;

    public static void ShowAfterReturn()
    {
        if (AfterReturn != "") NotificationManager.Instance?.ShowNotification(AfterReturn, SecondsAfterReturn);
        AfterReturn = "";
    }

    public static void Show(string english) => NotificationManager.Instance?.ShowNotification(Texts.WithFieldNames(Texts.Of(english)));

    /// <summary>For as long as it lasts. It belongs to the panel that it is shown on, as all trouble does.</summary>
    public static void ShowOutOfReach(bool isOutOfReach)
    {
        if (NotificationManager.Instance is not { } notices) return;
        var sentence = Texts.Of(BackendLine.OutOfReach);
        if (isOutOfReach) notices.ShowNotification(sentence, float.PositiveInfinity);
        else if (notices.notificationText?.Text == sentence) notices.HideNotification();
    }

    public static void ShowSuccess(string english, params object?[] values) =>
        NotificationManager.Instance?.ShowSuccess(Texts.Of(english, values));

    private sealed class State
    {
        public string AfterReturn = "";
    }
}
