/*
 * Moves the head, controllers and play area of a `Wearer` through simulated frames and checks
 * where the body solver puts the bones. `Glide` brings tracked parts to new poses, `Move` walks or
 * turns the wearer, and `Wait` lets the body settle. Several tests end in `AssertStandsAtEase`,
 * which measures the feet against the play area and the head. The later tests cover sitting and
 * the fingers, which follow animator values.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>The body of a headset, in one of our people and in the one that is rigged and built otherwise.</summary>
public sealed class BodySolverTest : IDisposable
{
    private const string Ours = "3.glb", Odd = "turned-bones.glb";

    private readonly TestWorld _world = new();

    public static TheoryData<string> People => [Ours, Odd];

    public void Dispose() => _world.Dispose();

    [Theory]
    [InlineData(Ours, 0.2f, 1.1f, 0.35f)]
    [InlineData(Ours, 0.25f, 1.9f, 0.2f)]
    [InlineData(Ours, -0.2f, 1.3f, 0.35f)]
    [InlineData(Odd, 0.6f, 1.3f, 0.1f)]
    [InlineData(Odd, 0.3f, 1.05f, -0.15f)]
    public void A_hand_holds_its_controller_and_its_elbow_stays_low_and_out_of_the_body(string person, float x, float y, float z)
    {
        var wearer = Wear(person);
        wearer.Glide(0.5f, (wearer.Right, new(x, y, z), default));

        // The palm may be 6 centimetres off.
        Near.Equal(wearer.Right.Position, wearer.Bone("RightPalm").Position, 0.06f);
        var elbow = wearer.Bone("RightForeArm").Position;
        // The elbow may be no higher than the shoulder or the hand, whichever is higher. A hand
        // raised to 1.9 therefore allows a raised elbow.
        Assert.True(elbow.Y < MathF.Max(wearer.Bone("RightArm").Position.Y, y), $"The elbow is up at {elbow}.");
        // Measured on the level, so an elbow straight below the chest would count as inside the
        // body too.
        Assert.True((elbow - wearer.Rig.Chest.Position).Level().Length() > 0.15f, $"The elbow is in the chest at {elbow}.");
    }

    [Theory]
    [MemberData(nameof(People))]
    public void Who_crouches_or_is_taller_than_the_avatar_keeps_the_soles_on_the_floor(string person)
    {
        var wearer = Wear(person);
        // Away from the origin and 2 metres up, so a mix-up of world and local coordinates shows.
        // The floor is now at 2.
        wearer.Area.Position = new Vector3(3, 2, 1);
        foreach (var height in (float[])[1.3f, 0.9f, 0.7f, 1.9f])
        {
            wearer.Glide(0.6f, (wearer.Head, new(0, height, 0.1f), new(20, 0, 0)));
            wearer.Wait(1.5f);

            Assert.Equal(2, wearer.Soles, 0.02f);
            // At 1.9 the head is out of reach for an avatar with its soles on the floor. The eyes
            // cannot meet it then, so only the soles are checked.
            if (height > 1.6f) continue;
            Near.Equal(wearer.Head.Position, wearer.Rig.Eyes, 0.01f);
            // Knees must bend forwards and stay at least 5 centimetres above the floor, even at a
            // head height of 0.7.
            Assert.All(wearer.Rig.Legs, leg => Assert.True(leg.Knee.Z > leg.Thigh.Position.Z && leg.Knee.Y > 2.05f, $"{leg.Knee}"));
        }
    }

    [Theory]
    [InlineData(Ours, 0, 1)]
    [InlineData(Ours, 0, 2)]
    [InlineData(Ours, 1.5f, 0)]
    [InlineData(Odd, 0, -1.2f)]
    public void A_walker_always_has_one_foot_planted_and_ends_with_both_below_the_head(string person, float sideways, float forward)
    {
        var wearer = Wear(person);
        var velocity = new Vector3(sideways, 0, forward);
        // One second to get into stride, so the first step from standing is not measured.
        wearer.Move(velocity, 1);
        Transform[] toes = [wearer.Bone("LeftToeBase"), wearer.Bone("RightToeBase")];
        var (floor, highest) = (toes.Min(toe => toe.Position.Y), new float[2]);
        for (var frame = 0; frame < 100; frame++)
        {
            var before = Array.ConvertAll(toes, toe => toe.Position);
            wearer.Move(velocity, Wearer.Frame);
            // The smaller movement of the two feet, as one may swing while the other stands. If
            // both slide in the same frame, this value grows.
            var slip = toes.Zip(before, (toe, was) => (toe.Position - was).Level().Length()).Min();
            // The planted foot may drift at up to 0.3 times walking speed, which is 0.6 metres a
            // second at a speed of 2.
            Assert.InRange(slip, 0, 0.3f * velocity.Length() * Wearer.Frame);
            for (var i = 0; i < 2; i++) highest[i] = MathF.Max(highest[i], toes[i].Position.Y - floor);
        }
        // Each foot has to leave the ground by at least 3 centimetres, so a body that glides along
        // with still legs fails.
        Assert.All(highest, lift => Assert.InRange(lift, 0.03f, 0.2f));

        wearer.Wait(2.5f);
        AssertStandsAtEase(wearer);
    }

    [Fact]
    public void A_glance_leaves_the_feet_where_they_are_and_a_turn_takes_them_round()
    {
        var wearer = Wear(Ours);
        var foot = TrackedPose.Of(wearer.Bone("LeftFoot"));
        // A turn of 25 degrees and a shift of 4 centimetres are too little for a step. The foot
        // may be off by only 2 millimetres afterwards.
        wearer.Glide(0.3f, (wearer.Head, new(0.04f, 1.59f, 0.08f), new(0, 25, 0)));
        wearer.Glide(0.3f, (wearer.Head, new(0, 1.59f, 0.08f), default));
        Near.Equal(foot.Position, wearer.Bone("LeftFoot").Position, 0.002f);

        // Turns 170 degrees on the spot, too far for the feet to stay behind.
        wearer.Move(default, 1, degreesPerSecond: 170);
        wearer.Wait(2.5f);
        AssertStandsAtEase(wearer);
    }

    [Fact]
    public void Teleports_and_platforms_take_the_feet_along_without_a_step()
    {
        var wearer = Wear(Ours);
        wearer.Area.SetPose(new Vector3(5, 1, 5), Rotation.FromAngles(0, 120, 0));
        // A single frame, so the feet must have come along at once and not by walking there.
        wearer.Wait(Wearer.Frame);
        AssertStandsAtEase(wearer);

        var foot = wearer.Area.ToLocalPoint(wearer.Bone("LeftFoot").Position);
        var velocity = new Vector3(1, 0.5f, 0);
        for (var frame = 0; frame < 50; frame++)
        {
            // The solver is told about the ride before the area moves, with the same shift and
            // turn that `Move` then applies. Without it the solver would take the ride for walking
            // and begin to step.
            wearer.Solver.Carry(wearer.Area.Position, velocity * Wearer.Frame, Rotation.FromAngles(0, 60 * Wearer.Frame, 0));
            wearer.Move(velocity, Wearer.Frame, degreesPerSecond: 60);
            // Seen from the platform the foot stands still, although it travels and turns in the
            // world.
            Near.Equal(foot, wearer.Area.ToLocalPoint(wearer.Bone("LeftFoot").Position), 0.005f);
        }
    }

    [Theory]
    [MemberData(nameof(People))]
    public void No_joint_jumps_whatever_head_and_hands_do(string person)
    {
        var wearer = Wear(person);
        // The fixed seed gives the same movements in every run, so a failure can be repeated.
        var random = new Random(1);
        Transform[] joints = [wearer.Rig.Hips, wearer.Bone("LeftForeArm"), wearer.Bone("RightForeArm"), wearer.Bone("LeftLeg")];
        var before = Array.ConvertAll(joints, joint => joint.Position);
        var longest = new float[joints.Length];
        // Measures after every solve, so a jump in the middle of a glide is caught and not only
        // where it ends.
        wearer.Solver.Solved += () =>
        {
            for (var i = 0; i < joints.Length; i++)
            {
                longest[i] = MathF.Max(longest[i], Vector3.Distance(before[i], joints[i].Position));
                before[i] = joints[i].Position;
            }
        };
        for (var move = 0; move < 100; move++)
        {
            var head = new Vector3(0, 1.25f, 0) + Within(0.3f, 0.45f, 0.3f);
            // The left controller is off in every fifth move, which brings its loss and its return
            // into the test.
            wearer.Left.SceneObject.ActiveSelf = move % 5 > 0;
            wearer.Glide(1.2f, (wearer.Head, head, Within(60, 50, 20)),
                (wearer.Left, head + new Vector3(-0.25f, -0.25f, 0.4f) + Within(0.4f, 0.6f, 0.2f), Within(70, 60, 90)),
                (wearer.Right, head + new Vector3(0.25f, -0.25f, 0.4f) + Within(0.4f, 0.6f, 0.2f), Within(70, 60, 90)));
        }
        // The lower limit shows that each joint has moved at all; a frozen body would otherwise
        // pass.
        Assert.All(longest, metresInAFrame => Assert.InRange(metresInAFrame, 0.01f, 0.1f));

        // Spreads evenly around zero: an extent of 0.3 gives values from -0.3 to 0.3.
        Vector3 Within(float x, float y, float z) =>
            (new Vector3(random.NextSingle(), random.NextSingle(), random.NextSingle()) * 2 - Vector3.One) * new Vector3(x, y, z);
    }

    [Fact]
    public void A_pose_that_is_not_a_number_does_no_lasting_harm()
    {
        var wearer = Wear(Ours);
        foreach (var part in (Transform[])[wearer.Head, wearer.Left])
        {
            var place = part.LocalPosition;
            part.LocalPosition = new Vector3(float.NaN);
            wearer.Wait(0.1f);
            // The bones must stay finite while the bad pose lasts. One value that is not a number
            // in the solver's memory would spoil every later frame.
            Assert.All(wearer.Rig.Bones, bone => Assert.True(bone.Position.IsFinite()));
            part.LocalPosition = place;
        }
        wearer.Wait(0.5f);
        AssertStandsAtEase(wearer);
    }

    [Theory]
    [MemberData(nameof(People))]
    public void A_wearer_sits_down_and_stands_up_again(string person)
    {
        var wearer = Wear(person);
        var seat = new SceneObject("SitPoint").Transform;
        seat.SetPose(new Vector3(2, 0.5f, 0), Rotation.FromAngles(0, 90, 0));
        // The play area is put on the seat first, so the sitting eye height counts from there.
        wearer.Area.SetPose(seat.Position, seat.WorldRotation);
        wearer.Solver.SitPoint = seat;
        wearer.Glide(0.5f, (wearer.Head, Vector3.UnitY * SittingPose.EyeHeight, default), (wearer.Right, new(0.2f, 0.9f, 0.3f), default));
        SeatedPoseTest.AssertSits(wearer.Avatar, seat);
        // Sitting fixes the legs, but the hand must go on following its controller.
        Near.Equal(wearer.Right.Position, wearer.Bone("RightPalm").Position, 0.06f);

        wearer.Solver.SitPoint = null;
        // The area is still at the height of the seat, so the feet must find their floor at 0.5
        // and not at zero.
        wearer.Head.LocalPosition = Vector3.UnitY * 1.6f;
        wearer.Wait(0.1f);
        AssertStandsAtEase(wearer);
    }

    /// <summary>
    /// In pose 0, grip closes the ring finger and trigger the index finger. The other poses
    /// overrule both: 1 stretches the index alone, 2 closes both without any pressure, and 3 opens
    /// both despite full pressure.
    /// </summary>
    [Theory]
    [InlineData(0, 0, 0, "")]
    [InlineData(1, 0, 0, "Ring")]
    [InlineData(0, 1, 0, "Index")]
    [InlineData(1, 1, 0, "Index Ring")]
    [InlineData(0, 1, 1, "Ring")]
    [InlineData(0, 0, 2, "Index Ring")]
    [InlineData(1, 1, 3, "")]
    public void Three_numbers_close_the_fingers_of_their_own_hand(float grip, float trigger, int pose, string closed)
    {
        var wearer = Wear(Odd);
        var hands = wearer.Avatar.Find<Animator>()!;
        foreach (var (letter, side, other) in new[] { ("L", "Left", "Right"), ("R", "Right", "Left") })
        {
            Set(letter, grip, trigger, pose);
            Assert.Equal((closed, ""), (ClosedFingers(wearer, side), ClosedFingers(wearer, other)));
            // Opens this hand again, since the next round expects it to be open while the other
            // one closes.
            Set(letter, 0, 0, 0);
        }

        void Set(string letter, float toGrip, float toTrigger, int toPose)
        {
            hands.SetFloat($"{letter}_Hand_Grip", toGrip);
            hands.SetFloat($"{letter}_Hand_Trigger", toTrigger);
            hands.SetInt($"{letter}_Hand_Pose", toPose);
            wearer.Wait(0.2f);
        }
    }

    [Fact]
    public void The_controllers_close_the_hands_and_a_frame_allocates_nothing()
    {
        // The controllers belong to a headset, so this test runs in a world of its own with that
        // device.
        using var world = new TestWorld(usual => usual with { Device = DeviceKind.Headset });
        var wearer = new Wearer(world.World, Figure.Import(Ours));
        wearer.Avatar.Add<HandPoseDriver>();
        // Grip on one side and trigger on the other, so swapped hands or swapped buttons would be
        // noticed.
        Headset.Current.Left.FedGrip = 1;
        Headset.Current.Right.FedTrigger = 1;
        wearer.Wait(0.3f);

        Assert.Equal(("Ring", "Index"), (ClosedFingers(wearer, "Left"), ClosedFingers(wearer, "Right")));
        // Measured after the fingers have settled, over a second of walking and turning.
        Allocations.AssertNone(() => wearer.Move(Vector3.UnitZ, 1, degreesPerSecond: 40));
    }

    private Wearer Wear(string person) => new(_world.World, Figure.Import(person));

    /// <summary>
    /// A finger is closed when its last bone is within 6 centimetres of the palm. The names come in
    /// fixed order, "Index" before "Ring", and a hand with neither closed gives an empty text.
    /// </summary>
    private static string ClosedFingers(Wearer wearer, string side) => string.Join(' ', ((string[])["Index", "Ring"]).Where(finger =>
        Vector3.Distance(wearer.Bone($"{side}Hand{finger}4").Position, wearer.Bone($"{side}Palm").Position) < 0.06f));

    private static void AssertStandsAtEase(Wearer wearer)
    {
        Assert.Equal(wearer.Area.Position.Y, wearer.Soles, 0.01f);
        foreach (var leg in wearer.Rig.Legs)
        {
            // Each foot belongs 10 centimetres to its own side of the area's centre, give or take
            // 12, so this holds only while the head is above that centre.
            Near.Equal(new Vector3(0.1f * leg.Side, 0, 0), wearer.Area.ToLocalPoint(leg.Foot.Position).Level(), 0.12f);
            // The feet may point up to 35 degrees away from where the head looks, as small turns
            // do not move them.
            Assert.InRange(Vectors.Angle(leg.Foot.Forward, wearer.Head.Forward.Level()), 0, 35);
        }
    }
}
