namespace Kovra.Engine;

public static class TextLength
{
    /// <summary>At most so many characters, and never half of an emoji, which is two characters long.</summary>
    public static string CutTo(this string text, int length) =>
        text.Length <= length ? text : text[..(length > 0 && char.IsHighSurrogate(text[length - 1]) ? length - 1 : length)];
}
