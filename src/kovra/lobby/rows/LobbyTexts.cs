/// <summary>
/// What the lists and forms say, in the user's language. The English sentence is the key, as for the backend's messages: so
/// what a table lacks is still a sentence.
/// </summary>
internal static class LobbyTexts
{
    public static string Get(string? sentence) => LocalizationManager.Get(sentence ?? "", logMissing: false);

    /// <summary>With values for {0}, {1} and so on.</summary>
    public static string Get(string sentence, params ReadOnlySpan<object?> values) => string.Format(Get(sentence), values);

    public static void Notify(string? sentence) => NotificationManager.Instance?.ShowNotification(Get(sentence));

    public static void Notify(string sentence, params ReadOnlySpan<object?> values) =>
        NotificationManager.Instance?.ShowNotification(Get(sentence, values));
}
