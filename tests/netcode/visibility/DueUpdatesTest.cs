/*
 * Counts in how many of 24 ticks a viewer is given the update of a moving object. Each tick calls
 * Begin with the number of objects, then Set for each index, and then For, which returns the
 * indices due for one viewpoint. CountFor runs this cycle and adds up the results per object.
 */
using System.Numerics;
using Kovra.Netcode;

namespace Kovra.Tests.Netcode.Visibility;

public sealed class DueUpdatesTest
{
    private const float NearDistance = 10;
    /// <summary>
    /// 24 divides evenly by the expected intervals of 1, 2, 3, 4 and 8 ticks, so the counts don't
    /// depend on where an object's turn begins.
    /// </summary>
    private const int Ticks = 24;

    [Theory]
    [InlineData(5, 10, 24)]
    [InlineData(15, 10, 12)]
    [InlineData(50, 10, 6)]
    [InlineData(5, 201, 24)]
    [InlineData(15, 201, 8)]
    [InlineData(50, 201, 3)]
    public void The_farther_and_the_fuller_the_fewer_updates(float distance, int moving, int expected)
    {
        var here = new Vector3(3, 0, -4);
        Assert.All(CountFor(new Viewpoint(here, NearDistance, false), here + distance * Vector3.UnitX, moving),
            updates => Assert.Equal(expected, updates));
    }

    [Fact]
    public void Who_stands_nowhere_gets_all_updates() =>
        Assert.All(CountFor(new Viewpoint(null, NearDistance, false), 500 * Vector3.UnitX, 201), updates => Assert.Equal(Ticks, updates));

    [Fact]
    public void An_old_update_still_reaches_the_back_row_but_comes_to_nobody_twice()
    {
        var updates = new DueUpdates();
        var list = Array.Empty<int>();
        var (near, far) = (0, 0);
        for (var tick = 0; tick < Ticks; tick++)
        {
            updates.Begin(1, tick);
            // The age grows with the tick, so this is one update from tick 0, offered again and
            // again.
            updates.Set(0, id: 7, ticksAgo: tick, default(Vector3));
            near += updates.For(new Viewpoint(Vector3.UnitX, NearDistance, false), ref list).Length;
            far += updates.For(new Viewpoint(100 * Vector3.UnitX, NearDistance, false), ref list).Length;
        }
        Assert.Equal((1, 1), (near, far));
    }

    [Theory]
    [InlineData(3, 5, 8)]
    [InlineData(4, 15, 6)]
    [InlineData(4, 50, 3)]
    [InlineData(8, 50, 3)]
    public void Whoever_gets_few_ticks_sees_everybody_equally_often(int ticksForOne, float distance, int expected)
    {
        // With a turn in every fourth tick there are 6 chances: at distance 15 all are used, at 50
        // half. With every eighth there are 3, and all are used.
        var view = new Viewpoint(Vector3.Zero, NearDistance, IsCrowd: true) { TicksMissed = ticksForOne - 1 };
        Assert.All(CountFor(view, distance * Vector3.UnitX, moving: 30, ticksForOne), updates => Assert.Equal(expected, updates));
    }

    private static int[] CountFor(Viewpoint view, Vector3 place, int moving, int ticksForOne = 1)
    {
        var updates = new DueUpdates();
        var (list, counts) = (Array.Empty<int>(), new int[moving]);
        for (var tick = 0; tick < Ticks; tick++)
        {
            updates.Begin(moving, tick);
            for (var i = 0; i < moving; i++) updates.Set(i, (uint)i + 1, ticksAgo: 0, place);
            // Begin and Set have already run here: the viewer misses its turn, but the objects go
            // on moving.
            if (tick % ticksForOne > 0) continue;
            foreach (var index in updates.For(view, ref list)) counts[index]++;
        }
        return counts;
    }
}
