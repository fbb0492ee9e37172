using Kovra.Engine;
using SkiaSharp;

namespace Kovra.Tests.Interface;

public sealed class FontsTest
{
    /// <summary>So it is where none of the theme's fonts is installed, and no label could be drawn.</summary>
    [Fact]
    public void A_system_whose_usual_typeface_is_empty_writes_in_another()
    {
        using var font = new SKFont(Fonts.ThatWrites(SKTypeface.Empty, 400, italic: false));
        Assert.True(font.ContainsGlyph('a'));
    }
}
