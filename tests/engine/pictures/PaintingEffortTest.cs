/*
 * Checks how the scale for painting follows the seconds that frames take. Two tests feed made-up
 * times to Note and draw nothing; the last draws a real pile in a Studio and measures the
 * processor.
 */
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class PaintingEffortTest
{
    [Theory]
    [InlineData(1)]
    [InlineData(40)]
    public void A_picture_that_takes_too_long_gets_coarser_and_fine_again_when_the_pile_is_gone(double secondsOfPile)
    {
        var effort = new PaintingEffort();
        for (var frame = 0; frame < 300; frame++)
        {
            // It has seven frames to adapt; from then on no frame may exceed the limit.
            if (frame > 6) Assert.InRange(SecondsFor(secondsOfPile), 0, PaintingEffort.MostSeconds);
            effort.Note(SecondsFor(secondsOfPile));
        }
        Assert.NotEqual(1, effort.Scale);
        for (var frame = 0; frame < 300; frame++) effort.Note(SecondsFor(0.2));
        Assert.Equal(1, effort.Scale);

        // The scale shortens both sides, so half the scale costs a quarter of the time.
        double SecondsFor(double wholePicture) => wholePicture * effort.Scale * effort.Scale;
    }

    [Fact]
    public void Neither_a_full_room_nor_a_long_frame_now_and_then_makes_it_coarser()
    {
        var effort = new PaintingEffort();
        for (var frame = 0; frame < 100; frame++) effort.Note(frame % 10 == 0 ? 20 : 0.6);
        Assert.Equal(1, effort.Scale);
    }

    [Fact]
    public void A_pile_of_see_through_things_does_not_stop_the_window()
    {
        using var studio = new Studio(1280, 720);
        var glass = new Material(Shaders.Sprite).SetColor(Material.MainColor, Color.White.WithAlpha(0.001f));
        // At 16 pixels to the metre each wall fills the window: 80 x 16 = 1280 and 45 x 16 = 720.
        for (var i = 0; i < 400; i++) studio.Add(SimpleMesh.Wall(80, 45), glass, new(0, 0, 4));
        for (var frame = 0; frame < 8; frame++) studio.Shoot();

        // The time of the processor: on a busy machine the clock runs on while others work.
        var before = Environment.CpuUsage.TotalTime;
        for (var frame = 0; frame < 4; frame++) studio.Shoot();
        Assert.InRange((Environment.CpuUsage.TotalTime - before).TotalSeconds / 4, 0, PaintingEffort.MostSeconds * 1.5);
    }
}
