using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public class DrawingTest
{
    private static readonly Color Red = new(0.8f, 0.2f, 0.1f);

    [Fact] public void An_unlit_thing_shows_its_own_colour_where_it_stands()
    {
        using var studio = new Studio();
        studio.Add(SimpleMesh.Box(), Studio.Plain(Red), new Vector3(1, 0, 5));
        var picture = studio.Shoot("unlit box");
        AssertColor(Red, picture, 95, 45);
        AssertColor(Color.Black, picture, 65, 45);
    }

    private static void AssertColor(Color expected, Picture picture, int x, int y, float tolerance = 0.02f)
    {
        var found = picture.ColorAt(x, y);
        var apart = Vector4.Abs(found.ToVector() - expected.ToVector());
        Assert.True(MathF.Max(apart.X, MathF.Max(apart.Y, apart.Z)) <= tolerance, $"At ({x}, {y}) there is {found}, not {expected}.");
    }
}
