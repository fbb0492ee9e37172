/*
 * Checks that shrinking PointCount drops the points for good: after going from 3 to 1 and back to
 * 3, only the first is kept and the others are zero.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Effects;

public sealed class LineRendererTest : IDisposable
{
    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    [Fact]
    public void Points_that_were_taken_away_do_not_come_back()
    {
        var line = new SceneObject("Line").Add<LineRenderer>();
        line.SetPoints(Vector3.UnitX, Vector3.UnitY, Vector3.UnitZ);
        line.PointCount = 1;
        line.PointCount = 3;
        Assert.Equal([Vector3.UnitX, default, default], line.Points);
    }
}
