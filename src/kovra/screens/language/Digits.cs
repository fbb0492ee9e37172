/// <summary>A Persian keyboard types digits of its own, which neither number parsing nor the backend knows.</summary>
internal static class Digits
{
    public static string ToLatin(string text) => string.Concat(text.Select(ToLatin));

    public static char ToLatin(char letter) => char.IsDigit(letter) ? (char)('0' + char.GetNumericValue(letter)) : letter;
}
