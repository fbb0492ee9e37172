using Kovra.Engine;

/// <summary>Tells the user something in their language, for a few seconds. Outside the lobby there is nobody to tell.</summary>
public static class Notice
{
    /// <summary>For a list that could not be loaded. "None" would be wrong there.</summary>
    public const string NotAllLoaded = "Not everything could be loaded. Please try again.";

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

    public static void ShowSuccess(string english, params object?[] values) =>
        NotificationManager.Instance?.ShowSuccess(Texts.Of(english, values));

    private sealed class State
    {
        public string AfterReturn = "";
    }
}
