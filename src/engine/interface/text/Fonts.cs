using SkiaSharp;
using Topten.RichTextKit;

namespace Kovra.Engine;

/// <summary>Chooses the typeface for each letter: the theme's families in their order, then whatever the system has.</summary>
internal sealed class Fonts : FontMapper, ICharacterMatcher
{
    public static readonly Fonts Shared = new();

    private const float TallestPersianLine = 1.55f;

    private readonly Dictionary<(int Weight, bool Italic), SKTypeface> _main = [];
    private readonly Dictionary<(int Weight, bool Italic, int Letter), SKTypeface?> _byLetter = [];
    private readonly List<string> _families;
    private float? _persianLineHeight;

    private Fonts()
    {
        var installed = SKFontManager.Default.FontFamilies.ToHashSet(StringComparer.OrdinalIgnoreCase);
        _families = Theme.Fonts.Where(installed.Contains).ToList();
        if (_families.Count == 0)
            Log.Warning($"None of the fonts {string.Join(", ", Theme.Fonts)} is installed; the system's own is used.");
        FontFallback.CharacterMatcher = this;
    }

    public override SKTypeface TypefaceFromStyle(IStyle style, bool ignoreFontVariants) => Main(style.FontWeight, style.FontItalic);

    public SKTypeface Main(int weight, bool italic)
    {
        if (!_main.TryGetValue((weight, italic), out var face))
        {
            face = ThatWrites(_families, SKTypeface.Default, weight, italic);
            _main[(weight, italic)] = face;
        }
        return face;
    }

    /// <summary>
    /// Some Persian fonts ask for lines twice as high as their letters. This factor brings them near those of Latin text,
    /// so that a page keeps its rhythm in both languages.
    /// </summary>
    public float PersianLineHeight => _persianLineHeight ??= Math.Min(1, TallestPersianLine / NaturalLine('س'));

    SKTypeface? ICharacterMatcher.MatchCharacter(
        string family, int weight, int width, SKFontStyleSlant slant, string[] languages, int letter)
    {
        var italic = slant != SKFontStyleSlant.Upright;
        if (_byLetter.TryGetValue((weight, italic, letter), out var known)) return known;
        SKTypeface? found = null;
        foreach (var candidate in _families)
            if (Open(candidate, weight, italic) is { } face && Has(face, letter))
            {
                found = face;
                break;
            }
        found ??= SKFontManager.Default.MatchCharacter(family, weight, width, slant, languages, letter);
        return _byLetter[(weight, italic, letter)] = found;
    }

    /// <summary>As a multiple of the size.</summary>
    private float NaturalLine(char letter)
    {
        var main = Main(400, false);
        var face = Has(main, letter)
            ? main
            : ((ICharacterMatcher)this).MatchCharacter("", 400, 5, SKFontStyleSlant.Upright, [], letter) ?? main;
        using var font = new SKFont(face, 1);
        return font.Metrics.Descent - font.Metrics.Ascent + font.Metrics.Leading;
    }

    internal static bool Has(SKTypeface face, int letter)
    {
        using var font = new SKFont(face);
        return font.ContainsGlyph(letter);
    }

    private static SKTypeface? Open(string family, int weight, bool italic) =>
        SKFontManager.Default.MatchFamily(family, Style(weight, italic));

    /// <summary>
    /// The first of the wanted families that has letters, since a system may have only the one for emoji. Else the usual typeface,
    /// or any at all: some systems call one their usual that has not a single letter.
    /// </summary>
    internal static SKTypeface ThatWrites(IEnumerable<string> wanted, SKTypeface usual, int weight, bool italic) =>
        wanted.Select(family => Open(family, weight, italic)).Append(usual)
            .Concat(SKFontManager.Default.FontFamilies.Select(family => Open(family, weight, italic)))
            .FirstOrDefault(face => face != null && Has(face, 'a')) ?? usual;

    private static SKFontStyle Style(int weight, bool italic) =>
        new(weight, (int)SKFontStyleWidth.Normal, italic ? SKFontStyleSlant.Italic : SKFontStyleSlant.Upright);
}
