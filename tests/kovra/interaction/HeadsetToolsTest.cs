/*
 * Checks that the laser, pen and confetti tools of a headset wearer look the same to everybody
 * else in the room. A test works the owner's buttons and hands, lets the room run, and compares
 * the owner's tool with the copies that other viewers have, all found through ToolOf. The later
 * tests cover pooled copies, a slow link, and the limits on what LocalObjectVisibilitySync
 * accepts.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Tests.Network;

namespace Kovra.Tests.Interaction;

public class HeadsetToolsTest
{
    [Theory]
    [InlineData("Laser_Button")]
    [InlineData("Pen_Button")]
    [InlineData("Confetti_Button")]
    public void Others_see_a_tool_in_the_hand_until_it_is_thrown_or_put_away_and_it_leaves_with_its_owner(string button)
    {
        using var room = new TestRoom();
        var sara = room.EnterHeadset();
        var jonas = room.Enter("Jonas");
        var tool = ToolOf(sara, sara, button);
        Assert.False(ToolOf(sara, jonas, button).Active);

        sara.TakeTool(button, tool);
        // Moves the body while the tool is held, so the check below shows that it follows the hand
        // and did not stay where it was taken.
        sara.MoveHead(sara.Eyes.Position + new Vector3(0.5f, 0, 0));
        room.Seconds(1);
        // Enters while the tool is out, and so has to learn of it from the present state and not
        // from a change.
        var late = room.Enter("Late");
        Near.Equal(sara.Hand().Position + new Vector3(0, 0, 0.11f), tool.Transform.Position);
        AssertSeen(true);

        sara.ThrowTool();
        AssertSeen(false);
        Assert.False(ToolOf(sara, room.Enter("Later"), button).Active);

        sara.TakeTool(button, tool);
        AssertSeen(true);
        // Opening the hand without a throw leaves the tool hanging in the room. It must keep its
        // place while the wearer walks a metre on, and stay visible to all.
        sara.Grip(false);
        var place = tool.Transform.Position;
        sara.MoveHead(sara.Eyes.Position + new Vector3(0, 0, 1));
        room.Seconds(1.5f);
        Near.Equal(place, tool.Transform.Position);
        AssertSeen(true);

        // Brings the free hand near the left one before it clicks. The second click on the same
        // button puts the tool away.
        sara.MoveHand(sara.Hand(HandSide.Left).Position + new Vector3(0, 0.1f, -0.2f));
        sara.RayClick(sara.Find<Button>(button));
        room.Seconds(0.5f);
        AssertSeen(false);

        sara.TakeTool(button, tool);
        sara.RayClick(sara.Find<Button>(button)); // By the hand that holds it.
        sara.Grip(false);
        room.Seconds(0.5f);
        AssertSeen(false);

        sara.TakeTool(button, tool);
        // Looked up beforehand, since the owner's copy can no longer be asked for once she has
        // left.
        var left = ToolOf(sara, jonas, button);
        sara.Leave();
        Assert.False(left.Exists());

        void AssertSeen(bool isShown)
        {
            foreach (var copy in ((Person[])[sara, jonas, late]).Select(viewer => ToolOf(sara, viewer, button)))
            {
                Assert.Equal(isShown, copy.Active);
                if (isShown) Near.Equal(tool.Transform.Position, copy.Transform.Position, metres: 0.01f);
            }
        }
    }

    [Fact]
    public void A_pooled_copy_comes_back_without_the_tools_of_its_former_wearer()
    {
        using var room = new TestRoom(scene: RealmsTest.AddRealms);
        var sara = room.EnterHeadset();
        var jonas = room.Enter("Jonas");
        sara.RayClick(sara.Find<Button>("Pen_Button"));
        sara.RayClick(sara.Find<Button>("Confetti_Button"));
        sara.SwitchLaserOn();
        var copy = sara.SeenBy(jonas);
        // ToList does the lookups now. Left lazy, they would run again in the later checks, when
        // Jonas no longer has Sara's copy.
        var tools = ((string[])["Laser_Button", "Pen_Button", "Confetti_Button"]).Select(button => ToolOf(sara, jonas, button)).ToList();
        Assert.All(tools, tool => Assert.True(tool.Active));

        RealmsTest.Go(room, sara, RealmsTest.First);
        room.Until(() => !jonas.Sees(sara));
        Assert.All(tools, tool => Assert.False(tool.Active));

        var other = room.EnterHeadset("Omid");
        // Proves that the pool did hand out the same object. Without it the checks below would
        // also pass on a new copy.
        Assert.Same(copy, other.SeenBy(jonas));
        Assert.All(tools, tool => Assert.False(tool.Active));
        Assert.False(jonas.Copy(other.Own<Headset_LaserHandler>()).lineRenderer!.IsActive);
        other.TakePen();
        // The reused pen must follow its new wearer, so its place is compared with Omid's own pen.
        Near.Equal(ToolOf(other, other, "Pen_Button").Transform.Position, tools[1].Transform.Position);
    }

    [Fact]
    public void A_pen_that_is_put_away_before_the_server_has_answered_stays_away()
    {
        using var room = new TestRoom();
        var sara = room.EnterHeadset();
        sara.Link.Set(delaySeconds: 0.2);
        sara.RayClick(sara.Find<Button>("Pen_Button"));
        // With 0.2 s of delay the second click comes before any answer to the first. The late
        // answer to "show" must not bring the pen back.
        sara.RayClick(sara.Find<Button>("Pen_Button"));
        room.Seconds(2);
        Assert.False(ToolOf(sara, sara, "Pen_Button").Active);
        Assert.False(sara.Own<LocalObjectVisibilitySync>().GetVisibility("pen"));
    }

    [Fact]
    public void Only_the_owner_says_what_is_shown_and_cannot_fill_the_list_without_end()
    {
        using var room = new TestRoom();
        var eve = room.EnterHeadset("Eve");
        var jonas = room.Enter("Jonas");
        var (own, seen) = (eve.Own<LocalObjectVisibilitySync>(), jonas.Copy(eve.Own<LocalObjectVisibilitySync>()));
        jonas.Do(() => seen.ShowObject("pen"));
        room.Seconds(0.3f);
        Assert.False(own.GetVisibility("pen"));

        // Flags belong to ids by position: the null uses up the second flag, "second" gets the
        // third, and "third" has none left and stays hidden.
        eve.Do(() => own.CmdSetMultipleVisible(["pen", null, "second", "third"], [true, true, true]));
        room.Seconds(0.3f);
        Assert.Equal([true, true, false], ((string[])["pen", "second", "third"]).Select(seen.GetVisibility));

        // One id of 5000 characters, which must be refused, and 2000 short ones, more than the
        // list takes.
        string[] ids = [new('x', 5000), .. Enumerable.Range(0, 2000).Select(number => $"{number}")];
        eve.Do(() => own.CmdSetMultipleVisible(ids, Array.ConvertAll(ids, _ => true)));
        eve.Do(() => own.ShowOnly());
        room.Seconds(1);
        // "pen" and "second" already fill two entries, so the short ids get the rest. ShowOnly
        // does not touch those ids, yet still hides the pen although the list is full.
        Assert.Equal(LocalObjectVisibilitySync.MostEntries - 2, ids.Count(seen.GetVisibility));
        Assert.False(seen.GetVisibility(ids[0]) || seen.GetObject("pen")!.Active);
    }

    /// <summary>
    /// The viewer's copy of the owner's tool. With the same person twice it is the owner's own
    /// object. Any button but the first two means confetti.
    /// </summary>
    private static SceneObject ToolOf(Person owner, Person viewer, string button) => button switch
    {
        "Laser_Button" => viewer.Copy(owner.Own<Headset_LaserHandler>()).laserObject!,
        "Pen_Button" => viewer.Copy(owner.Own<Headset_PenHandler>()).penObject!,
        _ => viewer.Copy(owner.Own<Headset_ConfettiHandler>()).confettiToolObject!,
    };
}
