/*
 * Checks three things a headset avatar does with bones: blending them towards a source rig,
 * bending fingers to a tracked hand, and turning the controllers of one headset model. The
 * blending tests build a bare source, rig and avatar through Blend, while the finger test enters a
 * whole room and the controller test feeds a device name. Each test feeds input, lets frames pass
 * and only then reads the transforms, because the results appear during frames.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Players;

public class HeadsetBonesTest
{
    /// <summary>
    /// The source is turned by 80 degrees, so the expected angle is 80 times the weight. The fourth
    /// case shows that a bone's own weight replaces that of its group: 1 × 0.25 × 80 = 20, where
    /// multiplying by the group's 0.5 too would give 10.
    /// </summary>
    [Theory]
    [InlineData(1, null, null, 80)]
    [InlineData(1, 0.5f, null, 40)]
    [InlineData(0.5f, 0.5f, null, 20)]
    [InlineData(1, 0.5f, 0.25f, 20)]
    [InlineData(0, 1f, 1f, 0)]
    public void A_bone_is_blended_by_the_global_weight_times_its_own_or_else_that_of_its_group(
        float global, float? ofGroup, float? own, float degrees)
    {
        using var test = new TestWorld();
        var blend = Blend(targets: 1);
        blend.globalBlendWeight = global;
        if (ofGroup is { } weight) blend.handsBlend = new() { enabled = true, weight = weight, boneIndices = [0] };
        if (own is { } factor) blend.perBoneOverrides.Add(new() { boneIndex = 0, weight = factor });
        test.Frames();
        Near.Faces(0, degrees, blend.targetBones[0]);
    }

    [Fact]
    public void Lists_of_different_lengths_are_told_once()
    {
        using var test = new TestWorld();
        using var log = new LogWatcher();
        const string Error = "Bone count mismatch! Source: 1, Target: 2";
        test.ExpectError(Error);
        log.ExpectError(Error);
        Blend(targets: 2);
        // Five frames give the mismatch five chances to be reported, yet the count must stay at
        // one.
        test.Frames(5);
        Assert.Equal(1, log.Count(Error));
    }

    [Theory]
    [InlineData(HandSide.Left)]
    [InlineData(HandSide.Right)]
    public void Tracked_fingers_win_over_the_clips_until_they_are_lost(HandSide side)
    {
        using var room = new TestRoom();
        var sara = room.EnterHeadset();
        var bone = AvatarBones.FindBoneByName(sara.Rig.Avatar!.Transform, $"{side}HandMiddle2")!;
        // The rest position is read before tracking starts, since tracking may move the bone and
        // the last assertion needs the untouched value.
        var (wrist, atRest) = (bone.Parent!.Parent!.Parent!, bone.LocalPosition);
        sara.Headset[side].Hand.FedIsTracked = true;
        sara.Headset[side].FedGrip = 0.5f;
        room.Seconds(0.5f);
        // Two joints of 35 degrees each, towards the palm.
        Assert.Equal(70, Vectors.Angle(wrist.Up, bone.Up), 0.5f);
        // An angle of 70 degrees has no direction. Being 90 - 70 = 20 degrees from the wrist's
        // forward axis as well shows which way the finger bends.
        Assert.Equal(20, Vectors.Angle(wrist.Forward, bone.Up), 0.5f);

        sara.Headset[side].Hand.FedIsTracked = false;
        room.Frames(2);
        Assert.Equal(atRest, bone.LocalPosition);
    }

    [Theory]
    [InlineData("QUEST 3S", true)]
    [InlineData("quest-x-3s", true)]
    [InlineData("Quest 3", false)]
    public void Only_the_model_that_needs_it_has_its_controllers_turned_and_they_stay_so(string product, bool isTurned)
    {
        using var test = new TestWorld(usual => usual with { Device = DeviceKind.Headset });
        Headset.Current.Build = new DeviceBuild(Product: product);
        Headset.Current.Right.FedPose = new TrackedPose(Vector3.One);
        var (controller, visual) = (Driven("Right Controller"), Driven("Right Controller Visual"));
        var bystander = new SceneObject("Left").Transform;
        QuestControllerOrientationFix.ApplyAfterRoomLoad();
        test.Frames(3);
        // The same state is repeated because a half turn applied again on a later frame would
        // bring the controller upright again.
        foreach (var isTracked in (bool[])[true, true, false, false, false])
        {
            Headset.Current.Right.FedIsTracked = isTracked;
            test.Frames();
            Near.Equal(isTurned ? -Vector3.UnitY : Vector3.UnitY, controller.Up);
            Near.Equal(Vector3.UnitY, visual.Up);
            Near.Equal(Vector3.UnitY, bystander.Up);
        }

        static Transform Driven(string name) => new SceneObject(name).Add<HandController>(hand => hand.Side = HandSide.Right).Transform;
    }

    private static IkBoneOverride Blend(int targets)
    {
        var source = new SceneObject("Source").Transform;
        source.LocalAngles = new Vector3(0, 80, 0);
        var rig = new SceneObject("Player", active: false).Add<Headset_NetworkPlayerRig>(player => player.bones = [source]);
        return new SceneObject("Avatar").Add<IkBoneOverride>(blend =>
        {
            blend.NetworkPlayerRig = rig;
            // The rig has one source bone, so a single target matches it and two targets cause the
            // mismatch.
            blend.targetBones = [.. Enumerable.Range(0, targets).Select(_ => new SceneObject("Target").Transform)];
        });
    }
}
