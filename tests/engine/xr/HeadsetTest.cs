/*
 * Tests what a wearer's tracked hands drive: the bones of a hand model, the jump action and, on a
 * server, nothing. Two tests feed controller state through a Wearer, let the world run frames and
 * only then read the result, since the effects of what was fed show after frames have run. The
 * server test builds its own TestWorld, because a Wearer comes with a headset device.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.Tests.Collisions.Things;

namespace Kovra.Tests.Xr;

public class HeadsetTest
{
    [Theory]
    [InlineData(HandSide.Left, 1), InlineData(HandSide.Right, -1)]
    public void Bones_follow_the_joints_while_the_fingers_are_seen(HandSide side, int thumbSide)
    {
        using var user = new Wearer();
        var driver = new SceneObject("Skeleton").Add<HandSkeletonDriver>(skeleton => skeleton.Side = side);
        var bones = new Dictionary<HandJoint, Transform>();
        foreach (var joint in Enum.GetValues<HandJoint>())
        {
            // The lookup of the parent's bone works only because the enum lists each parent before
            // its children.
            bones[joint] = new SceneObject($"{joint}", TrackedHand.ParentOf(joint) is { } parent ? bones[parent] : null).Transform;
            driver.Joints.Add(new JointBone { Joint = joint, Bone = bones[joint] });
        }
        driver.Root = bones[HandJoint.Wrist];
        var heard = new List<string>();
        driver.TrackingAcquired.AddListener(() => heard.Add("seen"));
        driver.TrackingLost.AddListener(() => heard.Add("lost"));

        var device = Headset.Current[side];
        (device.FedPose, device.Hand.FedIsTracked, device.FedGrip) = (new TrackedPose(Vector3.UnitY), true, 1);
        user.Test.Frames();
        Assert.Equal(TrackedHand.JointCount, (int)bones.Keys.Max());
        Assert.All(bones, bone => Near(device.Hand.PoseOf(bone.Key).Position, bone.Value.Position, 0.0001f));
        Assert.True(bones[HandJoint.ThumbTip].Position.X * thumbSide > 0.03f, "The thumb points inwards.");
        // The hand is at height 1 and only the grip is pressed: the index finger stays level at 1,
        // while the middle finger drops by more than 3 cm.
        Assert.Equal(1, bones[HandJoint.IndexTip].Position.Y, 0.001f);
        Assert.True(bones[HandJoint.MiddleTip].Position.Y < 0.97f, "The grip closes the other fingers.");

        device.FedIsTracked = false;
        user.Test.Frames();
        Assert.Equal(["seen", "lost"], heard);
    }

    [Fact]
    public void The_primary_button_of_the_right_hand_is_the_jump_button()
    {
        using var user = new Wearer();
        user.Right.Device.FedPrimary = true;
        user.Test.Frames(2);
        Assert.True(Input.WentDown("Jump"));
    }

    [Fact]
    public void On_a_server_it_is_all_there_and_nothing_moves()
    {
        using var test = new TestWorld(usual => usual with { Device = DeviceKind.Server });
        var hand = new SceneObject("Hand");
        hand.Add<HandController>();
        hand.Add<DirectInteractor>();
        // The hand rests at the origin, in the midst of this unit box, so an interactor at work
        // would hover it.
        var thing = Box(default, Vector3.One).SceneObject.Add<GrabInteractable>();
        test.Frames(3);
        Assert.False(Headset.Current.Left.IsTracked || thing.IsHovered);
        Assert.Equal(default, hand.Transform.Position);
    }
}
