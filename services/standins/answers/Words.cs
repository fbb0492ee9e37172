using System.Text.RegularExpressions;

namespace Kovra.StandIns;

/// <summary>All the grammar that the stand-ins know.</summary>
public static partial class Words
{
    public static bool IsPersian(string text) => text.Any(letter => letter is >= '\u0600' and <= '\u06FF' && char.IsLetter(letter));

    /// <summary>In small letters, without punctuation.</summary>
    public static string[] Of(string text) => [.. Word().Matches(text.ToLowerInvariant()).Select(match => match.Value)];

    public static string[] Sentences(string text) => SentenceGap().Split(text);

    /// <summary>Word by word, each with the blank before it, as a language model sends them.</summary>
    public static string[] Pieces(string text) => [.. Piece().Matches(text).Select(match => match.Value)];

    [GeneratedRegex(@"[\p{L}\p{N}']+")] private static partial Regex Word();
    [GeneratedRegex(@"(?<=[.!?؟])\s+")] private static partial Regex SentenceGap();
    [GeneratedRegex(@"\s*\S+")] private static partial Regex Piece();
}
