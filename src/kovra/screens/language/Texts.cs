using System.Globalization;
using System.Text.RegularExpressions;

/// <summary>
/// Texts whose English wording is their key. So scenes and code stay readable, and only the other languages need a line
/// in their table.
/// </summary>
public static partial class Texts
{
    public static bool ReadRightToLeft => LocalizationManager.CurrentLang == "fa";

    public static string Of(string english) => LocalizationManager.Get(english, logMissing: false);

    /// <summary>For a refusal of the backend, which knows fields by other names than the forms: "email: taken | name: required".</summary>
    public static string WithFieldNames(string message) => FieldName().Replace(message, field => Of(field.Value));

    /// <summary>With values in place of {0}, {1} and so on. Numbers get the digits of the language; texts, such as codes, stay.</summary>
    public static string Of(string english, params object?[] values) =>
        string.Format(ReadRightToLeft ? PersianNumbers.Format : CultureInfo.InvariantCulture, Of(english), values);

    /// <summary>A number or a time, in the digits of the language.</summary>
    public static string InOwnDigits(string number) => string.Create(number.Length, number, static (signs, number) =>
    {
        number.CopyTo(signs);
        UseOwnDigits(signs);
    });

    /// <summary>The same in place.</summary>
    public static void UseOwnDigits(Span<char> number)
    {
        if (!ReadRightToLeft) return;
        foreach (ref var sign in number) sign = PersianNumbers.SignFor(sign);
    }

    /// <summary>A number with its unit, as in "1.5 MB". In a line that reads from the right, marks keep the two together.</summary>
    public static string OfSize(string size) => ReadRightToLeft ? $"\u202A{InOwnDigits(size)}\u202C" : size;

    [GeneratedRegex(@"(?<=^|: |\| )\w+(?=: )")]
    private static partial Regex FieldName();

    private sealed class PersianNumbers : IFormatProvider, ICustomFormatter
    {
        public static readonly PersianNumbers Format = new();

        public static char SignFor(char sign) => sign switch
        {
            >= '0' and <= '9' => (char)('۰' + sign - '0'),
            '.' => '٫',
            _ => sign,
        };

        public object? GetFormat(Type? formatType) => formatType == typeof(ICustomFormatter) ? this : null;

        string ICustomFormatter.Format(string? format, object? value, IFormatProvider? provider)
        {
            var text = value is IFormattable formattable ? formattable.ToString(format, CultureInfo.InvariantCulture) : $"{value}";
            return value is int or long or float or double ? InOwnDigits(text) : text;
        }
    }
}
