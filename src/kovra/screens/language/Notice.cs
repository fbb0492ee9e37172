/// <summary>Tells the user something in their language, for a few seconds. Outside the lobby there is nobody to tell.</summary>
internal static class Notice
{
    public static void Show(string english) => NotificationManager.Instance?.ShowNotification(Texts.Of(english));

    public static void ShowSuccess(string english, params object?[] values) =>
        NotificationManager.Instance?.ShowSuccess(Texts.Of(english, values));
}
