using System.Text;

namespace Kovra.Engine;

public enum TextContent { Text, Password, Integer, Decimal }

/// <summary>Answers with the character to put in place of a new one; '\0' refuses it.</summary>
public delegate char CharacterRule(string text, int place, char added);

internal static class TypingRules
{
    /// <summary>What of a typed or pasted text may go into a field that holds another text already.</summary>
    public static string Allowed(string added, string text, int place, TextContent content, bool multiline, CharacterRule? rules)
    {
        // A line break at the end of what was copied is no part of what was meant.
        added = multiline ? added.ReplaceLineEndings("\n") : added.TrimEnd('\r', '\n').ReplaceLineEndings(" ");
        var result = new StringBuilder(added.Length);
        foreach (var letter in added)
        {
            if (char.IsControl(letter) && letter != '\n' || !Fits(letter, text, place + result.Length, content)) continue;
            var kept = letter;
            foreach (var rule in rules?.GetInvocationList() ?? [])
                if (kept != '\0') kept = ((CharacterRule)rule)(text, place + result.Length, kept);
            if (kept != '\0') result.Append(kept);
        }
        return result.ToString();
    }

    // Digits of any script: a Persian keyboard types its own.
    private static bool Fits(char letter, string text, int place, TextContent content) => content switch
    {
        TextContent.Integer => char.IsDigit(letter) || letter == '-' && place == 0,
        TextContent.Decimal => char.IsDigit(letter) || letter == '-' && place == 0 || letter is '.' or '\u066b' && !text.Contains(letter),
        _ => true,
    };
}
