/*
 * Builds the same kind of page with one of two components, lets two frames pass, lays the canvas
 * out and then checks widths and a text before it saves a picture.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class DashboardsTest
{
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_whole_page_is_built_in_code(bool inPixels)
    {
        using var world = new TestWorld();
        world.World.Input.FeedWindowSize(inPixels ? new Vector2(1920, 1080) : new Vector2(1280, 800));
        var maker = new SceneObject("Maker");
        var shares = inPixels ? null : maker.Add<CryptoDashboardUI>();
        var pixels = inPixels ? maker.Add<CryptoDashboardGenerator>() : null;
        world.Frames(2);
        var canvas = (shares?.RootCanvas ?? pixels?.RootCanvas)!;
        canvas.LayOutNow();
        var rects = canvas.SceneObject.FindAllInChildren<RectTransform>();
        // The page in pixels has a card of fixed width. The other takes 96% of the window, 1228.8
        // of 1280, so its window must differ from 1920 to show that it follows.
        var (wide, left) = inPixels ? ("AssetCard_LTC", 170f) : ("Container_rounded", 1280 * 0.96f);
        Assert.Equal(left, rects.Single(rect => rect.Name == wide).Rect.Width, 0.5f);
        Assert.Contains(canvas.SceneObject.FindAllInChildren<Label>(), label => label.Text == "Band Protocol");
        Assert.DoesNotContain(rects, rect => rect.Rect.Width < 0 || rect.Rect.Height < 0);
        Pictures.Save(canvas.Draw(), inPixels ? "page in pixels" : "page by shares");
    }
}
