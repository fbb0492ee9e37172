/*
 * Formats doubles as text for Lua, apart from the culture of the machine. Special answers first
 * for NaN and the infinities, as Split can only take finite numbers. General chooses between plain
 * and exponent form by the exponent that Split reads from .NET's own output.
 */
using System.Globalization;

namespace Kovra.Scripting;

/// <summary>Numbers as Lua writes them, which is as C's printf does.</summary>
internal static class NumberText
{
    private const int UsualDigits = 14;

    /// <summary>"7", "0.3", "1e+20".</summary>
    public static string Of(double number) => double.IsInteger(number) && Math.Abs(number) is > 0 and < 1e14
        ? ((long)number).ToString(CultureInfo.InvariantCulture)
        : General(number, UsualDigits);

    /// <summary>%f</summary>
    public static string Fixed(double number, int decimals) =>
        Special(number) ?? number.ToString($"F{decimals}", CultureInfo.InvariantCulture);

    /// <summary>%e</summary>
    public static string Scientific(double number, int decimals)
    {
        if (Special(number) is { } special) return special;
        var (digits, exponent) = Split(number, decimals);
        return digits + ExponentText(exponent);
    }

    /// <summary>%g</summary>
    public static string General(double number, int significant)
    {
        if (Special(number) is { } special) return special;
        var decimals = Math.Max(significant, 1) - 1;
        // The exponent is taken after rounding: 99.9 with 2 digits becomes 1.0e+002, so 2 is above
        // 1 and the result is "1e+02".
        var (digits, exponent) = Split(number, decimals);
        return exponent < -4 || exponent > decimals
            ? WithoutEndZeros(digits) + ExponentText(exponent)
            : WithoutEndZeros(Fixed(number, decimals - exponent));
    }

    private static string? Special(double number) =>
        double.IsFinite(number) ? null : double.IsNaN(number) ? "nan" : number > 0 ? "inf" : "-inf";

    private static (string Digits, int Exponent) Split(double number, int decimals)
    {
        var parts = number.ToString($"e{decimals}", CultureInfo.InvariantCulture).Split('e');
        return (parts[0], int.Parse(parts[1], CultureInfo.InvariantCulture));
    }

    /// <summary>
    /// At least two digits, as in C, where .NET writes three: "e+05", but "e+300".
    /// </summary>
    private static string ExponentText(int exponent) => $"e{(exponent < 0 ? '-' : '+')}{Math.Abs(exponent):00}";

    /// <summary>
    /// Without a point the zeros belong to the number, so "100" stays.
    /// </summary>
    private static string WithoutEndZeros(string digits) => digits.Contains('.') ? digits.TrimEnd('0').TrimEnd('.') : digits;
}
