/*
 * Checks the code that writes bones on top of the animation: the rig override, the grabbing arm
 * and the pose copier. All tests start from a figure that already wears "1.glb". They bend bones
 * or start a movement, let the world run and compare the result with a pose noted earlier, since
 * these writers must neither undo each other nor leave a stale pose behind.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class AvatarPoseTest : IDisposable
{
    private readonly TestWorld _world = new();
    private readonly Figure _figure = new Figure().Wear("1.glb");

    public void Dispose() => _world.Dispose();

    /// <summary>
    /// The hips are turned 60 degrees away from the captured pose, and the weight says how much of
    /// that is taken back: half leaves 30, all of it leaves 0.
    /// </summary>
    [Theory]
    [InlineData(0, 60)]
    [InlineData(0.5f, 30)]
    [InlineData(1, 0)]
    public void The_rig_override_pulls_bones_towards_the_captured_pose_but_leaves_the_hips_where_they_are(float weight, float degreesOff)
    {
        var rigOverride = _figure.Avatar.Add<AvatarRigPoseOverride>(
            added => (added.captureBaseOnCreate, added.copyPosition) = (true, true));
        rigOverride.SetOverrideWeight(weight);
        var hips = _figure.Bone("Hips");
        var captured = hips.LocalRotation;
        (hips.LocalRotation, hips.LocalPosition) = (captured * Rotation.About(Vector3.UnitY, 60), Vector3.One);
        _world.Frames();

        Assert.Equal(degreesOff, Rotation.Angle(captured, hips.LocalRotation), 0.1f);
        // Holds at every weight, even though `copyPosition` is on: the hips are exempt from having
        // their position copied.
        Assert.Equal(Vector3.One, hips.LocalPosition);
    }

    /// <summary>
    /// The head is turned by 40 degrees when the pose is captured. Preserved, that turn comes back
    /// on the new avatar; otherwise the reference is taken afresh and the head looks straight
    /// ahead.
    /// </summary>
    [Theory]
    [InlineData(true, 40)]
    [InlineData(false, 0)]
    public void A_pose_that_was_captured_by_hand_outlasts_a_new_avatar_only_when_it_is_preserved(bool preserved, float headYaw)
    {
        _figure.Bone("Head").Angles = new Vector3(0, 40, 0);
        _figure.Avatar.Add<AvatarRigPoseOverride>(added => (added.captureBaseOnCreate, added.preserveManualReference) = (true, preserved));
        _figure.Wear("2.glb");
        _world.Seconds(1);

        Assert.Equal(headYaw, Rotation.Difference(0, _figure.Bone("Head").Angles.Y), 0.1f);
    }

    [Fact]
    public void The_rig_override_does_not_undo_the_look_of_a_player()
    {
        _figure.Player.Add<TurnsHead>().Head = _figure.Bone("Head");
        _figure.Avatar.Add<AvatarRigPoseOverride>(added => added.captureBaseOnCreate = true);
        // The second frame matters, as the override then meets a head that has been turned
        // already.
        _world.Frames(2);

        Assert.Equal(25, _figure.Bone("Head").Angles.Y, 0.1f);
    }

    [Fact]
    public void A_grab_points_the_arm_at_its_targets_and_a_release_lets_it_sink_to_where_it_was()
    {
        var arm = _figure.Arm;
        var shoulder = _figure.Bone("RightArm");
        var elbow = _figure.Bone("RightForeArm");
        var hand = _figure.Bone("RightHand");
        var hanging = hand.Position;
        arm.SetGrabbing(true);
        _world.Frames();
        // After a single frame the arm must be on its way but not there yet, so the reach blends
        // in and does not jump.
        Assert.InRange(Vector3.Distance(hanging, hand.Position), 0.01f, 0.25f);

        _world.Seconds(0.2f);
        // Directions are compared, not places, as the arm may be too short or too long to touch
        // its targets.
        Assert.InRange(Vectors.Angle(elbow.Position - shoulder.Position, arm.ElbowPoseTarget!.Position - shoulder.Position), 0, 0.5f);
        Assert.InRange(Vectors.Angle(hand.Position - elbow.Position, arm.HandReachTarget!.Position - elbow.Position), 0, 0.5f);
        Assert.InRange(Rotation.Angle(arm.HandReachTarget.WorldRotation, hand.WorldRotation), 0, 0.5f);

        arm.SetGrabbing(false);
        _world.Seconds(0.2f);
        // Exactly equal, with no tolerance: once released, the arm pose may have no influence
        // left.
        Assert.Equal(hanging, hand.Position);
    }

    [Fact]
    public void An_arm_that_was_released_into_a_walk_does_not_jerk_up_when_the_walk_ends()
    {
        _figure.Arm.SetGrabbing(true);
        _world.Seconds(0.2f);
        // Release and walk start together, so the arm sinks back while the walk is already
        // swinging it.
        _figure.Arm.SetGrabbing(false);
        _figure.Walk.UpdateLocomotion(wantsMove: true, speed: 3);
        _world.Seconds(0.5f);
        var swinging = _figure.Bone("RightHand").Position;

        _figure.Walk.StopLocomotion();
        _world.Frames();
        // On the first frame after the stop the hand must be just where the walk left it. An arm
        // that returned to its pose from before the grab would jump here.
        Assert.Equal(swinging, _figure.Bone("RightHand").Position);
    }

    [Fact]
    public void A_copied_pose_fits_another_skeleton_as_far_as_it_has_the_same_bones()
    {
        _figure.Bone("Neck").LocalAngles = new Vector3(10, 20, 30);
        var other = new Figure();
        // The other skeleton lacks one bone, so pasting must skip it and report one bone fewer
        // than were copied.
        other.Bone("LeftToe_End").SceneObject.DestroyNow();
        var copier = _figure.Player.Add<BoneCopier>();
        (copier.armatureRoot, copier.poseAsset) = (_figure.Bone("Armature"), new BonePoseSnapshotAsset());
        var copied = copier.CopyPose();

        copier.armatureRoot = other.Bone("Armature");
        Assert.Equal(copied - 1, copier.PastePose());
        // The head was not bent itself but hangs from the neck, so its equal matrix shows that the
        // whole chain above it was carried over.
        Assert.Equal(_figure.Bone("Head").ToWorld, other.Bone("Head").ToWorld);
    }

    /// <summary>At the moment at which players do it.</summary>
    [Order(100)]
    private sealed class TurnsHead : Behaviour
    {
        /// <summary>
        /// Assigned after the component is added, and must be set before the first late tick.
        /// </summary>
        public Transform? Head;

        protected override void LateTick() => Head!.Angles = new Vector3(0, 25, 0);
    }
}
