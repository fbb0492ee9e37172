using Kovra.Engine;

/// <summary>The line below a list or form that says what is going on, or what went wrong.</summary>
internal static class StatusLine
{
    public static void ShowStatus(this Label line, string text) => (line.Text, line.Color) = (text, Theme.QuietText);

    public static void ShowTrouble(this Label line, string text) => (line.Text, line.Color) = (text, Theme.Danger);

    /// <summary>For whoever is about to mend it.</summary>
    public static void ClearTrouble(this Label line)
    {
        if (line.Color == Theme.Danger) line.ShowStatus("");
    }
}
