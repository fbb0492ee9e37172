/*
 * Checks the queue of notices in a room: those shown before the component exists are kept and read
 * in turn, a repeated one gets more time but not forever, and none is used up while the canvas is
 * off.
 */
using Kovra.Engine;

namespace Kovra.Tests;

public class RoomNoticeTest
{
    [Fact]
    public void Notices_that_come_together_are_all_read_and_one_that_comes_again_and_again_still_ends()
    {
        using var world = new TestWorld();
        // The first ones come before the screens.
        RoomNotice.Show("Locked");
        RoomNotice.Show("Free");
        var notice = new SceneObject("Screens").Add<RoomNotice>(notice =>
            (notice.plate, notice.words) = (new SceneObject("Plate"), new SceneObject("Words").Add<Label>()));
        Assert.Equal("Locked", ReadAfter(2));
        Assert.Equal("Free", ReadAfter(2));
        // "Free" is on the plate already. The repeat keeps it there for 4 more seconds, and 2
        // seconds later it is gone.
        RoomNotice.Show("Free");
        Assert.Equal("Free", ReadAfter(4));
        Assert.Null(ReadAfter(2));

        var screens = notice.SceneObject.Add<Canvas>();
        screens.Enabled = false;
        RoomNotice.Show("Locked again");
        // Ten seconds would be enough to use the notice up if its time ran while nobody can see
        // it.
        Assert.Null(ReadAfter(10));
        screens.Enabled = true;
        Assert.Equal("Locked again", ReadAfter(1));

        string? ReadAfter(float seconds)
        {
            world.Seconds(seconds);
            return notice.plate!.Active ? notice.words!.Text : null;
        }
    }
}
