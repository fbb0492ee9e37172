/*
 * Checks a line that hangs between an anchor and a floating canvas, and a button that changes its
 * colour under the pointer. The tests call the components directly or let frames pass, then read
 * the points of the line or the colour of the image.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class DecorTest
{
    [Theory]
    [InlineData(2, 0, 1, -0.3f, 0)]
    [InlineData(0, 2, -0.3f, 0, 1)]
    public void A_line_bows_from_its_anchor_to_the_canvas_that_floats(float x, float z, float middleX, float middleY, float middleZ)
    {
        using var world = new TestWorld();
        var canvas = new SceneObject("Note").Add<Canvas>(canvas => canvas.Mode = CanvasMode.World);
        canvas.Transform.Position = new Vector3(x, 0, z);
        var connector = new SceneObject("Connector").Add<FloatingCanvasConnector>(connector =>
            (connector.anchor, connector.targetCanvas, connector.lineSegments, connector.floatAmount) =
                (new SceneObject("Anchor").Transform, canvas, 3, 0));
        world.Frames(2);
        // Three segments give three points here: anchor, middle, canvas. A line along X sags by
        // 0.3 at its middle, while one along Z bows by 0.3 to the side.
        Near.Equal(new Vector3(middleX, middleY, middleZ), connector.lineRenderer!.Points[1]);
        Near.Equal(canvas.Transform.Position, connector.lineRenderer.Points[2]);

        connector.floatAmount = 0.2f;
        // These frames let first-time allocations happen before the counting starts.
        world.Frames(20);
        Allocations.AssertNone(() => world.Frames(20));
        Assert.InRange(canvas.Transform.Position.Y, -0.2f, 0.2f);
    }

    [Fact]
    public void A_button_of_glass_lights_up_and_flashes_each_time()
    {
        using var world = new TestWorld();
        var button = new SceneObject("Button").Add<GlassyButtonHover>();
        var image = button.SceneObject.Add<Image>();
        world.Frames();
        Assert.Equal(button.baseColor, image.Color);
        for (var round = 0; round < 2; round++)
        {
            button.OnPointerEnter(null!);
            Assert.Equal(button.hoverColor, image.Color);
            button.OnPointerClick(null!);
            world.Frames(2);
            Assert.Equal(button.clickColor, image.Color);
            world.Seconds(0.2f);
            // The pointer has not left, yet a flash ends in the base colour and not in the hover
            // colour.
            Assert.Equal(button.baseColor, image.Color);
        }

        // The click closes the panel, which opens again later.
        button.OnPointerClick(null!);
        // This hides the button in the middle of its flash, so the click colour must not remain
        // when it is shown again.
        button.SceneObject.ActiveSelf = false;
        world.Frames();
        button.SceneObject.ActiveSelf = true;
        world.Seconds(0.2f);
        Assert.Equal(button.baseColor, image.Color);
    }

    [Theory]
    [InlineData(int.MaxValue)]
    [InlineData(-1)]
    public void A_room_cannot_ask_for_a_line_without_end_or_of_no_points(int segments)
    {
        using var world = new TestWorld();
        var connector = new SceneObject("Connector").Add<FloatingCanvasConnector>(connector => connector.lineSegments = segments);
        world.Frames(2);
        // The count is held between 2, the fewest points that make a line, and 1000.
        Assert.InRange(connector.lineRenderer!.PointCount, 2, 1000);
    }
}
