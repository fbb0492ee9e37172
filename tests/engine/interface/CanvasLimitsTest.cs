/*
 * Checks that drawing stays within bounds when canvases are huge, deeply stacked, numerous or full
 * of text. The tests build sheets with AddSheet and fill them with covers, a shadow or a label.
 * They draw one sheet with Draw or all of them with Canvas.DrawAll, then look at the size of the
 * picture, at a pixel, at which sheets have a picture yet, or at the processor time used.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>Rooms are downloaded, and may hold canvases of any size and number.</summary>
public sealed class CanvasLimitsTest
{
    [Theory]
    [InlineData(1e6f, 1e6f)]
    [InlineData(8000, 8000)]
    [InlineData(1e9f, 10)]
    public void A_huge_sheet_in_the_world_is_drawn_coarsely(float width, float height)
    {
        using var test = new TestWorld();
        var picture = AddSheet(new Vector2(width, height)).Draw();
        // The cast to long keeps the product from overflowing. A sheet of 8000 by 8000 would need
        // 64 million pixels at full size, while the ceiling is about 4.2 million; the lower bound
        // makes sure that even 1e9 by 10 leaves a picture.
        Assert.InRange((long)picture.Width * picture.Height, 1, 2049 * 2049);
    }

    [Fact]
    public void Of_a_pile_only_the_lower_part_is_drawn()
    {
        using var test = new TestWorld();
        var sheet = AddSheet(new Vector2(2000, 2000));
        // Only the topmost cover is white, so a black and opaque pixel in the middle shows that
        // the drawing stopped below it.
        for (var i = 0; i < 100; i++) AddCover(sheet, i == 99 ? Color.White : Color.Black);
        var picture = sheet.Draw();
        var middle = (picture.Height / 2 * picture.Width + picture.Width / 2) * 4;
        Assert.Equal((0, 255), (picture.Pixels[middle], picture.Pixels[middle + 3]));
    }

    [Fact]
    public void Sheets_that_take_too_long_take_turns()
    {
        using var test = new TestWorld();
        var sheets = Enumerable.Range(0, 12).Select(_ => AddSheet(new Vector2(2000, 2000))).ToArray();
        foreach (var sheet in sheets)
            for (var i = 0; i < 15; i++) AddCover(sheet, Color.Black);
        // Twelve sheets with 15 covers each are too much for one call, so some have no picture
        // yet. The twelve calls that follow are enough if each finishes at least one more sheet.
        Canvas.DrawAll(test.World, []);
        Assert.Contains(sheets, sheet => sheet.Picture == null);
        for (var frame = 0; frame < sheets.Length; frame++) Canvas.DrawAll(test.World, []);
        Assert.DoesNotContain(sheets, sheet => sheet.Picture == null);
    }

    [Fact]
    public void The_shadow_of_a_panel_that_was_enlarged_two_hundred_times_is_drawn_at_once()
    {
        using var test = new TestWorld();
        var sheet = AddSheet(new Vector2(1280, 720));
        // The 40 units enlarged 200 times make 8000, far beyond the sheet of 1280 by 720.
        var shadow = new SceneObject("Shadow", sheet.Transform).Add<DropShadow>();
        (shadow.Rect.SizeDelta, shadow.Transform.LocalScale) = (new Vector2(40, 40), new Vector3(200));
        Assert.InRange(SecondsToDraw(sheet), 0, 1);
    }

    [Theory]
    [InlineData("Room اتاق ")]
    [InlineData("🎈")]
    public void A_text_without_end_does_not_stop_the_picture(string word)
    {
        using var test = new TestWorld();
        var sheet = AddSheet(new Vector2(1280, 720));
        // The 20,000 repeats make 200,000 characters of the mixed words, or 40,000 of the balloon,
        // which takes two in UTF-16.
        var label = new SceneObject("Text", sheet.Transform).Add<Label>();
        (label.Rect.SizeDelta, label.Text) = (new Vector2(1000, 600), " " + string.Concat(Enumerable.Repeat(word, 20_000)));
        Assert.InRange(SecondsToDraw(sheet), 0, 5);
    }

    /// <summary>Of the processor: on a busy machine the clock runs on while others draw.</summary>
    private static double SecondsToDraw(Canvas sheet)
    {
        var before = Environment.CpuUsage.TotalTime;
        sheet.Draw();
        return (Environment.CpuUsage.TotalTime - before).TotalSeconds;
    }

    private static Canvas AddSheet(Vector2 size)
    {
        var sheet = new SceneObject("Sheet").Add<Canvas>(canvas => canvas.Mode = CanvasMode.World);
        ((RectTransform)sheet.Transform).SizeDelta = size;
        return sheet;
    }

    private static void AddCover(Canvas sheet, Color color)
    {
        var cover = new SceneObject("Cover", sheet.Transform).Add<Image>();
        (cover.Color, cover.Rect.Place) = (color, Place.Fill);
    }
}
