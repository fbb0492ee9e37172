using System.Text;
using Kovra.Engine;

/// <summary>Names and reasons that the other end of a connection has worded, before they reach a log, a screen or other people.</summary>
public static class PeerText
{
    /// <summary>Characters; far more than a name tag shows.</summary>
    public const int Longest = 200;

    /// <summary>Without what would begin another line or reorder it, and cut to a length that costs nobody anything.</summary>
    public static string OneLine(string? text) => string.Concat((text ?? "").CutTo(Longest).Where(letter => !Log.IsControl(letter)));

    /// <summary>Letters that one can see: the fillers of the Korean script count as letters, and show nothing.</summary>
    public static bool HasLetters(string text) => text.EnumerateRunes().Any(
        static letter => Rune.IsLetter(letter) && letter.Value is not (0x115F or 0x1160 or 0x3164 or 0xFFA0));
}
