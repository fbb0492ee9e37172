using Kovra.Engine;
using SkiaSharp;

namespace Kovra.Tests.Interface;

public sealed class FontsTest
{
    /// <summary>So it is where none of the theme's fonts is installed, or only the one for emoji, and no label could be read.</summary>
    [Theory]
    [InlineData]
    [InlineData("Noto Color Emoji")]
    public void A_system_whose_usual_typeface_is_empty_writes_in_another(params string[] wanted)
    {
        using var font = new SKFont(Fonts.ThatWrites(wanted, SKTypeface.Empty, 400, italic: false));
        Assert.True(font.ContainsGlyph('a'));
    }
}
