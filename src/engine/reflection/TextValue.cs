/*
 * Turns text into a value of a requested type, and describes in words what each type expects.
 * TryRead looks the exact type up in one table, which pairs a description with a reader, while
 * enumerations take a path of their own. Small factories build the entries for whole numbers and
 * for comma-separated groups, and the groups share one number reader. A reader answers null for
 * text it cannot use, and TryRead turns that into false. The table is filled at type
 * initialization and only read afterwards.
 */
using System.Globalization;
using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Values as people write them: 1.5, true, "1, 2, 3", "#FFB35C", names of an enumeration. The same on every machine,
/// whatever its language.
/// </summary>
public static class TextValue
{
    /// <summary>
    /// Read gets text that TryRead has already trimmed, except for strings and characters. Null
    /// means unreadable, so no reader can offer null as a value.
    /// </summary>
    private sealed record Kind(string Description, Func<string, object?> Read);

    /// <summary>
    /// Has to stand above Kinds: static fields are initialized in the order they are written, and
    /// the colour entries there copy this string.
    /// </summary>
    private static readonly string ColorDescription =
        $"a colour such as \"#FFB35C\", in quotation marks, or one of {string.Join(", ", Theme.Colors.Keys)}";

    /// <summary>
    /// Keys match exactly, so a nullable int is not found under int. The bounds on TimeSpan keep
    /// FromSeconds from overflowing and shut out infinity. Between takes one or two numbers: "3"
    /// gives 3 for both ends.
    /// </summary>
    private static readonly Dictionary<Type, Kind> Kinds = new()
    {
        [typeof(string)] = new("a text", text => text),
        [typeof(char)] = new("a single letter", text => text.Length == 1 ? text[0] : null),
        [typeof(bool)] = new("true or false", text => bool.TryParse(text, out var value) ? value : null),
        [typeof(int)] = Whole<int>(),
        [typeof(uint)] = Whole<uint>(),
        [typeof(long)] = Whole<long>(),
        [typeof(ulong)] = Whole<ulong>(),
        [typeof(short)] = Whole<short>(),
        [typeof(ushort)] = Whole<ushort>(),
        [typeof(byte)] = Whole<byte>(),
        [typeof(sbyte)] = Whole<sbyte>(),
        [typeof(float)] = new("a number", text => ReadNumber(text)),
        [typeof(double)] = new("a number",
            text => double.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out var value) && !double.IsNaN(value)
                ? value
                : null),
        [typeof(decimal)] =
            new("a number", text => decimal.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out var value) ? value : null),
        [typeof(TimeSpan)] = new("a number of seconds",
            text => ReadNumber(text) is > -1e9f and < 1e9f and var seconds ? TimeSpan.FromSeconds(seconds) : null),
        [typeof(Vector2)] = Numbers(2, n => new Vector2(n[0], n[1])),
        [typeof(Vector3)] = Numbers(3, n => new Vector3(n[0], n[1], n[2])),
        [typeof(Vector4)] = Numbers(4, n => new Vector4(n[0], n[1], n[2], n[3])),
        [typeof(IntVector2)] = WholeNumbers(2, n => new IntVector2(n[0], n[1])),
        [typeof(IntVector3)] = WholeNumbers(3, n => new IntVector3(n[0], n[1], n[2])),
        [typeof(Quaternion)] = Numbers(3, n => Rotation.FromAngles(n[0], n[1], n[2]), "three angles such as 0, 90, 0"),
        [typeof(Rect)] = Numbers(4, n => new Rect(n[0], n[1], n[2], n[3]), "x, y, width and height such as 0, 0, 16, 9"),
        [typeof(IntRect)] = WholeNumbers(4, n => new IntRect(n[0], n[1], n[2], n[3]), "x, y, width and height such as 0, 0, 16, 9"),
        [typeof(Offsets)] = WholeNumbers(4, n => new Offsets(n[0], n[1], n[2], n[3]), "left, right, top and bottom such as 8, 8, 4, 4"),
        [typeof(Color)] = new(ColorDescription, text => ReadColor(text)),
        [typeof(ByteColor)] = new(ColorDescription, text => ReadColor(text) is { } color ? (ByteColor)color : null),
        [typeof(Between)] = new("a number, or the least and the most such as 0.5, 2",
            text => ReadNumbers(text, 2) is { } numbers ? new Between(numbers[0], numbers[1]) : null),
        [typeof(NameHash)] = new("a name", text => new NameHash(text)),
        [typeof(AnimatorConditions)] = new("conditions such as Speed > 0.1, not IsRight",
            text => AnimatorConditions.TryParse(text, out var conditions) ? (object)conditions : null),
        [typeof(LayerMask)] = new("names of layers such as Default, UI", text => ReadLayers(text)),
        [typeof(InteractionMask)] = new("names of interaction layers such as Default, Teleport", text => InteractionLayers.Read(text)),
    };

    /// <summary>
    /// Ask this before Describe, which throws for a type that is neither in the table nor an
    /// enumeration.
    /// </summary>
    public static bool Knows(Type type) => Kinds.ContainsKey(type) || type.IsEnum;

    /// <summary>For messages: "Write " + description.</summary>
    public static string Describe(Type type) => type.IsEnum ? $"one of {string.Join(", ", Enum.GetNames(type))}" : Kinds[type].Description;

    public static bool TryRead(string text, Type type, out object? value)
    {
        // Spaces are content for a string or a character: " " is a valid single letter.
        text = type == typeof(string) || type == typeof(char) ? text : text.Trim();
        // Enum.TryParse also takes numeric text, so "2" fills value and yet gives false here. Rely
        // on value only when the result is true.
        if (type.IsEnum) return Enum.TryParse(type, text, ignoreCase: true, out value) && !IsNumber(text);
        value = Kinds.TryGetValue(type, out var kind) ? kind.Read(text) : null;
        return value != null;
    }

    /// <summary>
    /// Only digits and a leading sign pass: "1.0" and "1,000" are refused. Out of range is refused
    /// too and does not wrap, such as 300 for a byte.
    /// </summary>
    private static Kind Whole<T>() where T : struct, INumberBase<T> =>
        new("a whole number",
            text => T.TryParse(text, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out var value) ? value : null);

    private static Kind Numbers<T>(int count, Func<float[], T> make, string? description = null) where T : struct =>
        new(description ?? $"{count} numbers such as {string.Join(", ", Enumerable.Range(1, count))}",
            text => ReadNumbers(text, count) is { } numbers ? make(numbers) : null);

    /// <summary>
    /// Parts are read as floats and then tested, so "2.0" and "1e2" pass as 2 and 100, while one
    /// "1.5" refuses the whole text.
    /// </summary>
    private static Kind WholeNumbers<T>(int count, Func<int[], T> make, string? description = null) where T : struct =>
        new(description ?? $"{count} whole numbers such as {string.Join(", ", Enumerable.Range(1, count))}",
            text => ReadNumbers(text, count) is { } numbers && Array.TrueForAll(numbers, float.IsInteger)
                ? make(Array.ConvertAll(numbers, number => (int)number))
                : null);

    /// <summary>As many numbers as asked for, or one that counts for all of them.</summary>
    private static float[]? ReadNumbers(string text, int count)
    {
        var parts = text.Split(',');
        // For three numbers, "5" becomes 5, 5, 5, while "1, 2" is refused.
        if (parts.Length != count && parts.Length != 1) return null;
        var numbers = new float[count];
        for (var i = 0; i < count; i++)
        {
            if (ReadNumber(parts[parts.Length == 1 ? 0 : i]) is not { } number) return null;
            numbers[i] = number;
        }
        return numbers;
    }

    /// <summary>
    /// The style allows spaces around the number and an exponent, but no thousands separators. NaN
    /// is refused and infinity is not, so a caller that needs a limit tests it itself.
    /// </summary>
    private static float? ReadNumber(string text) =>
        float.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out var number) && !float.IsNaN(number) ? number : null;

    /// <summary>"#FFB35C", a colour of the theme such as "night", or one with its opacity: "night 70%".</summary>
    private static Color? ReadColor(string text)
    {
        var words = text.Split(' ', 2, StringSplitOptions.TrimEntries);
        // Theme names go first. Otherwise the whole text, not just its first word, goes to
        // Color.TryParse, so the opacity form below works only with theme colours.
        if (!Theme.Colors.TryGetValue(words[0], out var color)) return Color.TryParse(text, out color) ? color : null;
        if (words.Length == 1) return color;
        // "night 70%" leaves "70" before the sign and sets A to 0.7. Without the sign, or outside
        // 0 to 100, the text is refused.
        return words[1] is [.. var number, '%'] && ReadNumber(number) is >= 0 and <= 100 and var percent
            ? color with { A = percent / 100 }
            : null;
    }

    /// <summary>
    /// Looks at the first character only, which is enough to tell digits and a minus from a name,
    /// as no C# identifier starts with either.
    /// </summary>
    private static bool IsNumber(string text) => text.Length > 0 && (char.IsAsciiDigit(text[0]) || text[0] == '-');

    private static LayerMask? ReadLayers(string text)
    {
        if (text == "all") return Layers.All;
        var mask = 0;
        foreach (var name in text.Split(',', StringSplitOptions.TrimEntries))
        {
            // A negative index counts as not found, and one such name refuses the whole list.
            if (Layers.Find(name) is not (>= 0 and var layer)) return null;
            // One bit for each layer: indexes 0 and 5 give 1 + 32 = 33. Naming a layer twice
            // changes nothing.
            mask |= 1 << layer;
        }
        return new LayerMask(mask);
    }
}
