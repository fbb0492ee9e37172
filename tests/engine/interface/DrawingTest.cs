/*
 * Checks how the interface lays out text and draws widgets, by reading the pixels of a picture or
 * the measures of a ShapedText. TestScreen supplies a canvas and plays the user; Canvas.Draw
 * returns the picture, and TakeChanges tells which area was drawn anew. Several tests therefore
 * draw, change something and draw again, and depend on that order. Pixels has four bytes for each
 * pixel, red, green, blue and alpha, row after row, which is how Pixel and Middle find their way
 * in it.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Interface;

public class DrawingTest
{
    [Theory]
    [InlineData("first", "second", true)]
    [InlineData("اول", "دوم", false)]
    public void Text_runs_in_the_direction_of_its_script(string first, string second, bool firstIsLeft)
    {
        using var screen = new TestScreen();
        var label = screen.Add<Label>("label",
            prepare: label => label.Text = $"<color=#FF0000>{first}</color> <color=#0000FF>{second}</color>");
        label.Rect.SizeDelta = new Vector2(600, 60);
        var picture = screen.Canvas.Draw();
        var (red, blue) = (Middle(picture, 0), Middle(picture, 2));
        Assert.Equal(firstIsLeft, red < blue);
        // A text that runs from the left starts at the left edge of its label, so its middle lies
        // before 640, half of the 1280 pixels of the screen. A Persian one starts at the right and
        // lies beyond it.
        Assert.Equal(firstIsLeft, (red + blue) / 2 < 640);
    }

    /// <summary>The pieces are written from the left to the right of the screen.</summary>
    [Theory]
    [InlineData("Welcome, علی\u200Cرضا!", "Welcome", "رضا", "علی")]
    [InlineData("Debug · پنل اشکال\u200Cزدایی", "Debug", "زدایی", "اشکال", "پنل")]
    [InlineData("Room اتاق <b>بزرگ</b>", "Room", "بزرگ", "اتاق")]
    [InlineData("اتاق Big <b>Blue</b> Hall", "Big", "Blue", "Hall", "اتاق")]
    [InlineData("Room اتاق <b>بزرگ</b> ما is open", "Room", "ما", "بزرگ", "اتاق", "open")]
    [InlineData("Room اتاق 120 جدید is open", "Room", "جدید", "120", "اتاق", "open")]
    [InlineData("Room اتاق 120 is open", "Room", "120", "اتاق", "open")]
    [InlineData("Plan\nساعت 12", "12", "ساعت")]
    [InlineData("اتاق Big <b>Blue</b> Hall باز است", "باز", "Big", "Blue", "Hall", "اتاق")]
    public void Words_of_the_other_direction_keep_their_order(string text, params string[] pieces)
    {
        var shaped = new ShapedText(text, new TextStyle { Size = 20, Tags = true }, 600);
        // CaretAt counts letters without the tags, so the pieces are looked up in the text without
        // them.
        var plain = text.Replace("<b>", "").Replace("</b>", "");
        // The caret is asked for after the first letter of a piece, and so inside the word: at a
        // border between two directions, one index can stand for two places.
        var places = pieces.Select(piece => shaped.CaretAt(plain.IndexOf(piece, StringComparison.Ordinal) + 1).X).ToArray();
        // Distinct drops equal places, so this holds only if each piece lies truly to the right of
        // the one before. Places of 40, 90 and 90 would become 40 and 90, and fail.
        Assert.Equal(places.Distinct().Order(), places);
    }

    [Theory]
    [InlineData("cut")]
    [InlineData("shrunk")]
    public void A_line_that_is_too_long_stays_in_its_place_when_it_is(string way)
    {
        using var screen = new TestScreen();
        var label = screen.Add<Label>("label",
            prepare: label => (label.Text, label.Size, label.Wraps) = ("Far too long for this", 40, false));
        label.Rect.SizeDelta = new Vector2(200, 60);
        label.Ellipsis = false;
        // Neither cut nor shrunk, the line runs well out of its 200 pixels. With either way
        // switched on it has to stay within them and still fill at least 150.
        Assert.InRange(InkedWidth(), 300, 500);
        (label.Ellipsis, label.FitsSize) = (way == "cut", way == "shrunk");
        Assert.InRange(InkedWidth(), 150, 200);

        int InkedWidth()
        {
            var picture = screen.Canvas.Draw();
            // The label is 60 high around the middle of the screen, which gives rows 330 to 389. A
            // column counts as inked when one pixel in it is more than a fifth opaque.
            var inked = Enumerable.Range(0, picture.Width).Where(x => Enumerable.Range(330, 60).Any(y => picture.ColorAt(x, y).A > 0.2f));
            return inked.Max() - inked.Min();
        }
    }

    [Fact]
    public void A_text_that_shrinks_to_fit_loses_no_letter_at_any_width()
    {
        using var screen = new TestScreen();
        var label = screen.Add<Label>("device", prepare: name => (name.Text, name.Wraps) = ("Microphone Array (USB Audio Device)", false));
        // From 210 to 249 the text at full size is too wide, so IsCut has to be true without
        // shrinking and false with it. Going on by single pixels also meets the widths at which a
        // rounded size would be just too large.
        foreach (var width in Enumerable.Range(210, 40))
        {
            label.Rect.SizeDelta = new(width, 40);
            foreach (var shrinks in (bool[])[false, true])
            {
                label.FitsSize = shrinks;
                Assert.Equal(!shrinks, label.Shaped.IsCut);
            }
        }
    }

    [Fact]
    public void Persian_letters_are_joined()
    {
        var style = new TextStyle { Size = 40 };
        // A letter alone takes its isolated form. Joined letters are narrower, so the word has to
        // be more than a fifth shorter than the sum of its letters.
        var apart = "سلام".Sum(letter => new ShapedText(letter.ToString(), style).Size.X);
        Assert.True(new ShapedText("سلام", style).Size.X < apart * 0.8f);
    }

    [Fact]
    public void A_cropped_picture_fills_its_place_with_its_middle()
    {
        using var screen = new TestScreen();
        // Three pixels in a row: red, green and blue. Cropped to a square, only the green one in
        // the middle remains; stretched instead, the left would be red and the right blue. The
        // sharp filter keeps neighbouring colours from mixing in near the edges.
        var stripes = new Picture(3, 1, [255, 0, 0, 255, 0, 255, 0, 255, 0, 0, 255, 255]) { Filter = TextureFilter.Sharp };
        var image = screen.Add<Image>("image", prepare: image => (image.Picture, image.Crops) = (stripes, true));
        image.Rect.SizeDelta = new Vector2(100, 100);
        var picture = screen.Canvas.Draw();
        foreach (var corner in (int[])[-45, 45])
            Assert.Equal(new Color(0, 1, 0, 1), picture.ColorAt(picture.Width / 2 + corner, picture.Height / 2 + corner));
    }

    [Fact]
    public void Only_what_changed_is_drawn_again()
    {
        using var screen = new TestScreen();
        var field = screen.Add<TextField>("field", 0, 100);
        var moved = screen.Add<Image>("moved", -300, -200);
        screen.Click(field);
        screen.Frames(20);
        // The first TakeChanges clears away what has built up so far, so that the second can show
        // that nothing is drawn anew at rest.
        screen.Canvas.Draw().TakeChanges();
        Assert.True(screen.Canvas.Draw().TakeChanges().IsEmpty);

        screen.Type("a");
        var changed = screen.Canvas.Draw().TakeChanges();
        Assert.InRange(changed.Width, 1, field.Rect.Size.X + 20);
        Assert.InRange(changed.Height, 1, field.Rect.Size.Y + 20);

        moved.Rect.AnchoredPosition += new Vector2(50, 0);
        changed = screen.Canvas.Draw().TakeChanges();
        // Both the old and the new place have to be drawn: an image 100 wide that moves by 50
        // touches 150 pixels, with up to 20 to spare for its edges.
        Assert.InRange(changed.Width, 150, 170);
        Assert.InRange(changed.Height, 100, 110);

        // An inactive canvas has to be left out of the list that DrawAll fills.
        screen.Canvas.SceneObject.ActiveSelf = false;
        var shown = new List<Canvas>();
        Canvas.DrawAll(screen.Canvas.SceneObject.World, shown);
        Assert.Empty(shown);
    }

    [Fact]
    public void What_is_drawn_in_parts_looks_like_what_is_drawn_at_once()
    {
        using var screen = new TestScreen();
        screen.Canvas.SceneObject.ActiveSelf = false;
        var page = new WidgetPage(persian: false);
        screen.MoveTo(new Vector2(1, 1));
        var list = Search.First<ScrollView>()!;
        // The changes pile up: each starts from the page as the earlier ones left it, so their
        // order matters. Hiding Name comes last because other steps still need to see it change.
        var changes = new (string Name, Action Make)[]
        {
            ("the first picture", () => { }),
            ("other reading direction", () => page.Canvas.RightToLeft = true),
            ("a new text", () => page.Name.Text = "Jonas Weber"),
            ("a scrolled list", () => list.Position = new Vector2(0, 0.4f)),
            ("a faded group", () => page.Name.SceneObject.Add<OpacityGroup>().Alpha = 0.3f),
            ("a disabled control", () => page.Server.Interactable = false),
            ("another order", () => list.Transform.SiblingIndex = 0),
            ("something hidden", () => page.Name.SceneObject.ActiveSelf = false),
        };
        foreach (var (name, make) in changes)
        {
            make();
            screen.Frames(20);
            // Copied, because the page is drawn twice more before the comparison.
            var inParts = page.Canvas.Draw().Pixels.ToArray();
            // Another window size and back again makes the page be drawn as a whole. The last
            // drawing has the first size again, so both arrays have the same length.
            screen.Input.FeedWindowSize(new Vector2(640, 480));
            page.Canvas.Draw();
            screen.Input.FeedWindowSize(new Vector2(1280, 720));
            var atOnce = page.Canvas.Draw().Pixels;
            // Counts bytes and not pixels, and lets a difference of up to 2 pass.
            var wrong = 0;
            for (var i = 0; i < atOnce.Length; i++)
                if (Math.Abs(atOnce[i] - inParts[i]) > 2) wrong++;
            // A letter between two pixels may be rounded to either side.
            Assert.True(wrong < 40, $"After {name}, {wrong} bytes differ.");
        }
    }

    [Fact]
    public void A_screen_at_rest_costs_no_memory()
    {
        using var screen = new TestScreen();
        var page = new WidgetPage(persian: false);
        screen.MoveTo(TestScreen.Middle(page.Server));
        // Made outside the measured part and only cleared within it, so that the test itself adds
        // no new list per frame.
        var overlays = new List<Canvas>();
        Allocations.AssertNone(() =>
        {
            for (var frame = 0; frame < 60; frame++)
            {
                screen.Frames();
                overlays.Clear();
                Canvas.DrawAll(page.Canvas.SceneObject.World, overlays);
            }
        });
    }

    [Fact]
    public void Later_and_higher_widgets_cover_the_others_and_groups_fade_them()
    {
        using var screen = new TestScreen();
        var red = screen.Add<Image>("red", prepare: image => image.Color = new Color(1, 0, 0));
        var blue = screen.Add<Image>("blue", prepare: image => image.Color = new Color(0, 0, 1));
        // The later blue covers red, until red gets a canvas of its own with a higher Order.
        Assert.Equal((0, 0, 255, 255), Pixel(screen, 640, 360));
        red.SceneObject.Add<Canvas>().Order = 1;
        Assert.Equal((255, 0, 0, 255), Pixel(screen, 640, 360));
        red.SceneObject.Add<OpacityGroup>().Alpha = 0.5f;
        var (r, _, b, _) = Pixel(screen, 640, 360);
        // Half of 255 is 127.5: red at half strength lets the other half come from the blue behind
        // it.
        Assert.InRange(r, 126, 129);
        Assert.InRange(b, 126, 129);
        blue.SceneObject.DestroyNow();
        red.Transform.SiblingIndex = 0;
        // With blue destroyed nothing lies behind red any more, so the picture itself is half
        // transparent here.
        Assert.InRange(Pixel(screen, 640, 360).A, 126, 129);
    }

    private static (int R, int G, int B, int A) Pixel(TestScreen screen, int x, int y)
    {
        var picture = screen.Canvas.Draw();
        var at = (y * picture.Width + x) * 4;
        return (picture.Pixels[at], picture.Pixels[at + 1], picture.Pixels[at + 2], picture.Pixels[at + 3]);
    }

    /// <summary>The middle column of everything drawn in one of the three colours.</summary>
    private static double Middle(Picture picture, int channel)
    {
        var (sum, count) = (0.0, 0);
        for (var i = 0; i < picture.Pixels.Length; i += 4)
        {
            // Skips pixels that are weak in the wanted colour or strong in the opposite one: 2 -
            // channel turns 0 into 2 and 2 into 0. Channel 1 would be its own opposite and match
            // nothing, so only red and blue can be asked for.
            if (picture.Pixels[i + channel] < 128 || picture.Pixels[i + (2 - channel)] > 60) continue;
            // Here i / 4 is the number of the pixel, and its remainder by the width is the column.
            sum += i / 4 % picture.Width;
            count++;
        }
        // Also keeps the division below from meeting a count of 0.
        Assert.True(count > 20, "Nothing was drawn in this colour.");
        return sum / count;
    }
}
