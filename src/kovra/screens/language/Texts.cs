using System.Globalization;

/// <summary>
/// Texts whose English wording is their key. So scenes and code stay readable, and only the other languages need a line
/// in their table.
/// </summary>
public static class Texts
{
    public static bool ReadRightToLeft => LocalizationManager.CurrentLang == "fa";

    public static string Of(string english) => LocalizationManager.Get(english, logMissing: false);

    /// <summary>With values in place of {0}, {1} and so on.</summary>
    public static string Of(string english, params object?[] values) => string.Format(CultureInfo.InvariantCulture, Of(english), values);
}
