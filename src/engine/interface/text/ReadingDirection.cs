namespace Kovra.Engine;

internal enum Reading { Open, LeftToRight, RightToLeft }

internal static class ReadingDirection
{
    /// <summary>The first letter decides; digits and signs say nothing about the text around them.</summary>
    public static Reading Of(string text)
    {
        foreach (var letter in text)
            if (char.IsLetter(letter)) return IsRightToLeft(letter) ? Reading.RightToLeft : Reading.LeftToRight;
        return Reading.Open;
    }

    public static bool IsRightToLeft(char letter) =>
        letter is >= '\u0590' and <= '\u08ff' or >= '\ufb1d' and <= '\ufdff' or >= '\ufe70' and <= '\ufefc';
}
