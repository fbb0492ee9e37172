/*
 * Runs headset wearers, other clients and a server together in a TestRoom and checks what each
 * side gets to see. A test feeds poses, grips, sticks or buttons to one wearer, lets time pass so
 * that the network can carry them, and then reads the copy of that wearer in another person's
 * world through SeenBy. The tests cover poses and traffic, teleports and platforms, loaded
 * avatars, seats, reused copies and requests the server must limit. Helpers at the end offer
 * avatars, measure fingers and seat a wearer.
 */
using System.Numerics;
using Kovra.API.Models;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;
using Kovra.Tests.Network;

namespace Kovra.Tests.Players;

public class HeadsetPlayerTest
{
    private static readonly Vector2 Forward = Vector2.UnitY;

    [Fact]
    public void Head_hands_and_fingers_of_each_wearer_reach_the_others_also_one_who_comes_late()
    {
        using var room = new TestRoom(startYaw: 90);
        var (sara, david) = (room.EnterHeadset(), room.EnterHeadset("David"));
        Near.Faces(0, 90, sara.Eyes);
        sara.MoveHead(new Vector3(1, 1.3f, 0.5f), Rotation.FromAngles(20, 60, 0));
        sara.MoveHand(new Vector3(1.3f, 1.5f, 0.4f));
        sara.Grip();
        room.Seconds(2);
        // Late enters after the movement has ended, so this copy can only be right if the current
        // state is handed to newcomers.
        var late = room.Enter("Late");

        foreach (var seen in (Headset_NetworkPlayerRig[])[sara.SeenBy(david), sara.SeenBy(late)])
        {
            // The copy stands on the floor below the head: the head is at (1, 1.3, 0.5), so the
            // body belongs at (1, 0, 0.5).
            Near.Equal(new Vector3(1, 0, 0.5f), seen.Transform.Position, 0.1f);
            Near.Equal(sara.Eyes.Position, BodyOf(seen).Eyes, 0.05f);
            Near.Faces(20, 60, BodyOf(seen).Head, degrees: 3);
            Near.Equal(sara.Hand().Position, BodyOf(seen).Arms[1].Hand.Position, 0.1f);
            // Only the right hand grips. Subtracting the open left hand's curl removes the bend
            // that the fingers have at rest.
            Assert.InRange(Curl(seen, arm: 1) - Curl(seen, arm: 0), 60, 150);
            Assert.InRange(seen.Transform.FindChild("NameTag")!.Position.Y - sara.Eyes.Position.Y, 0.2f, 0.4f);
        }
        Near.Equal(david.Eyes.Position, BodyOf(david.SeenBy(late)).Eyes, 0.06f);

        float Curl(Headset_NetworkPlayerRig seen, int arm)
        {
            // Nothing is drawn here, and what is not seen does not move.
            seen.Avatar!.Find<Animator>()!.WhenOffScreen = OffScreen.Animate;
            room.Frames(2);
            return CurlOf(BodyOf(seen), arm);
        }
    }

    [Fact]
    public void A_wearer_who_stands_still_sends_no_poses_and_one_who_moves_allocates_nothing()
    {
        using var room = new TestRoom();
        var (sara, jonas) = (room.EnterHeadset(), room.Enter("Jonas"));
        // Entering causes traffic of its own, so counting starts only after these seven seconds.
        room.Seconds(7);
        var before = sara.Link.ToServer.Bytes;
        room.Seconds(2);
        Assert.InRange(sara.Link.ToServer.Bytes - before, 0, 1000);

        var hand = sara.Headset.Right;
        using var waving = sara.World.On(FrameStep.Receive, () =>
        {
            // The grip swings between 0 and 1, and the height follows it from 1.2 to about 1.53,
            // so both fingers and pose change from frame to frame.
            hand.FedGrip = 0.5f + 0.5f * MathF.Sin((float)Time.Now * 5);
            hand.FedPose = new TrackedPose(new Vector3(0.3f, 1.2f + hand.FedGrip / 3, 0.3f));
        });
        room.Seconds(2);
        sara.AssertNoAllocations();
        jonas.AssertNoAllocations();
    }

    [Fact]
    public void Ten_wearers_who_never_keep_still_cost_a_client_less_than_80_kilobytes_a_second()
    {
        using var room = new TestRoom(framesPerSecond: 30);
        var wearers = Enumerable.Range(0, 10).Select(number => room.EnterHeadset($"Wearer {number}").Headset).ToList();
        var jonas = room.Enter("Jonas");
        var before = jonas.Link.FromServer.Bytes;
        // Time advances by one frame of the 30 per second that the room runs at, so the three
        // seconds here match the division by 3 below.
        for (var time = 0f; time < 3; time += 1f / 30)
        {
            foreach (var headset in wearers)
            {
                var swing = MathF.Sin(4 * time);
                var eyes = new TrackedPose(new Vector3(MathF.Sin(time), 1.5f, MathF.Cos(time)), Rotation.FromAngles(0, 40 * swing, 0));
                headset.Head.FedPose = eyes;
                // Both hands are given relative to the eyes and converted outwards, so they swing
                // with the head as well as up and down.
                headset.Left.FedPose = eyes.ToOuter(new TrackedPose(new Vector3(-0.3f, -0.3f + 0.2f * swing, 0.3f)));
                headset.Right.FedPose = eyes.ToOuter(new TrackedPose(new Vector3(0.3f, -0.3f - 0.2f * swing, 0.3f)));
                headset.Right.FedGrip = 0.5f + 0.5f * swing;
            }
            room.Frames();
        }
        var bytesPerSecond = (jonas.Link.FromServer.Bytes - before) / 3;
        // The lower bound matters too: without it the test would pass if the poses did not reach
        // Jonas at all.
        Assert.InRange(bytesPerSecond, 40_000, 80_000);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void The_stick_teleports_and_steps_move_the_body_unless_the_room_forbids_walking(bool canWalk)
    {
        using var room = new TestRoom(scene: () =>
        {
            Search.ByName("Floor")!.Add<TeleportArea>();
            new SceneObject("Rules").Add<KovraRoomSettings>(rules => rules.headset.canWalk = canWalk);
        });
        var (sara, jonas) = (room.EnterHeadset(), room.Enter("Jonas"));
        jonas.Player.ApplyTeleport(new Vector3(-5, 0, 0), false, 0);
        sara.PointAt(new Vector3(0, 0, 4));
        sara.PushStick(Forward);
        // The ray points at z = 4, so a copy beyond z = 2 means that the teleport happened, and
        // one short of it that the room refused.
        Assert.Equal(canWalk, sara.SeenBy(jonas).Transform.Position.Z > 2);

        // This is a real step of one metre in the play area, without the stick. The body follows
        // it only where walking is allowed, while the head follows in both cases.
        sara.MoveHead(sara.Eyes.Position + Vector3.UnitX, Rotation.FromAngles(0, 60, 0));
        room.Seconds(1);
        Assert.Equal(canWalk ? 1 : 0, sara.SeenBy(jonas).Transform.Position.X, 0.3f);
        Near.Equal(sara.Eyes.Position, sara.SeenBy(jonas).head!.Position);
        Assert.Equal(canWalk, sara.Player.AllowsPlatformMotor);

        // A teleport ordered by the server works whatever the room's walking rule says, so the
        // expectations from here on no longer depend on canWalk.
        sara.OnServer.ServerTeleportTo(20, 0, 20, applyYaw: true, 180);
        room.Seconds(1);
        Near.Equal(new Vector3(20, 0, 20), sara.Rig.Feet, 0.1f);
        Near.Faces(0, 180, sara.Eyes);
        Near.Equal(sara.Eyes.Position, BodyOf(sara.SeenBy(jonas)).Eyes, 0.06f);
    }

    [Fact]
    public void A_platform_carries_and_turns_the_play_area_and_the_feet_ride_along()
    {
        using var room = new TestRoom();
        var sara = room.EnterHeadset();
        var foot = PersonRig.Find(sara.Rig.Avatar!.Transform)!.Bones[^2];
        // The foot is remembered in the rig's own space, where a platform's motion must not show.
        // A foot that lagged behind or took a step would change this value.
        var before = sara.Rig.Transform.ToLocalPoint(foot.Position);
        for (var frame = 0; frame < 90; frame++)
        {
            // The first argument acts as the point turned about, and there is no shift. Ninety
            // frames of one degree make a quarter turn: a start at the origin lies (0, 0, -2) from
            // the pivot, which turns into (-2, 0, 0) and so ends at (-2, 0, 2).
            sara.Player.ApplyPlatformMotion(new Vector3(0, 0, 2), default, Rotation.FromAngles(0, 1, 0));
            room.Frames();
            Near.Equal(before, sara.Rig.Transform.ToLocalPoint(foot.Position));
            // What the others get.
            Near.Equal(foot.Position, sara.Player.bones[^2].Position);
        }
        Near.Equal(new Vector3(-2, 0, 2), sara.Rig.Feet, 0.1f);
        Near.Faces(0, 90, sara.Eyes);
    }

    [Theory]
    [InlineData("turned-bones.glb")]
    [InlineData("no-face-shapes.glb")]
    [InlineData("odd-parts.glb")]
    [InlineData("other-format.fbx")]
    public void An_odd_person_reaches_sits_by_the_ray_and_stands_up_by_the_button(string file)
    {
        using var files = new LocalServer((_, reply) => reply.Send(200, Figure.Served(file)));
        using var room = new TestRoom(room: "Atrium");
        var jonas = room.Enter("Jonas", before: () => Offer(files, file));
        var sara = room.EnterHeadset(avatar: 17, before: () => Offer(files, file));
        var seen = sara.SeenBy(jonas);
        // The avatar is loaded separately by Jonas's copy, by the wearer's networked player and by
        // the wearer's own rig. Measuring before the three are done would read the body of an
        // earlier avatar.
        room.Await(() => seen.LoadedAvatarId == 17 && sara.Player.LoadedAvatarId == 17 && sara.Rig.LoadedAvatarId == 17);
        Assert.True(seen.Avatar!.Find<Animator>()!.Enabled);
        room.Frames(5);
        AssertSeesOwnHandsAndNotOwnFace(sara);

        var seat = SitDown(room, sara);
        var sitPoint = seat.sitPoint!.Position;
        Assert.Equal(sitPoint.Y + SittingPose.EyeHeight, sara.Eyes.Position.Y, 0.01f);
        // The pelvis is expected 0.54 above the sit point, with a wide tolerance because the
        // persons in these files are built differently.
        Near.Equal(sitPoint + Vector3.UnitY * 0.54f, BodyOf(seen).Pelvis, 0.12f);
        Near.Equal(sitPoint, seen.Transform.Position);
        // The target is given in the seat's space, to the right, up and in front, so the reach is
        // the same whichever way the seat faces.
        sara.MoveHand(seat.Transform.ToWorldPoint(new Vector3(0.25f, 1.1f, 0.3f)));
        room.Seconds(1);
        Near.Equal(sara.Hand().Position, BodyOf(seen).Arms[1].Hand.Position, 0.1f);

        sara.PressButton();
        room.Seconds(1);
        // While seated, the button means standing up. The same press must not also bring out the
        // tablet.
        Assert.False(seat.HasOwner || seen.IsTabletVisible);
        Near.Equal(seat.standPoint!.Position, seen.Transform.Position, 0.15f);
        Assert.Equal(sitPoint.Y + PersonRig.NeckHeight, BodyOf(seen).Neck.Position.Y, 0.1f);
    }

    [Fact]
    public void An_avatar_that_comes_while_the_hands_are_tracked_keeps_its_own_arms_afterwards()
    {
        const string LongArms = "turned-bones.glb";
        using var files = new LocalServer((_, reply) => reply.Send(200, Figure.Served(LongArms)));
        using var room = new TestRoom();
        var sara = room.EnterHeadset(before: () => Offer(files, LongArms));
        sara.Headset.Right.Hand.FedIsTracked = true;
        room.Frames(5);
        sara.Do(() => sara.Rig.RequestAvatarLoad(17));
        room.Await(() => sara.Rig.LoadedAvatarId == 17);
        // The wrist is looked up only after loading, because the new avatar brings its own bones.
        // Its local position is its offset from the parent bone, so the length is that of the
        // forearm.
        var wrist = PersonRig.Find(sara.Rig.Avatar!.Transform)!.Arms[1].Hand;
        var forearm = wrist.LocalPosition.Length();

        sara.Headset.Right.Hand.FedIsTracked = false;
        room.Frames(5);
        // When tracking ends, bones return to a remembered rest pose. Had that been remembered
        // from the previous avatar, the forearm would now have the wrong length.
        Assert.Equal(forearm, wrist.LocalPosition.Length(), 0.001f);
    }

    [Fact]
    public void A_teleport_and_a_lost_connection_each_get_the_wearer_off_the_seat()
    {
        using var room = new TestRoom(room: "Atrium");
        var sara = room.EnterHeadset();
        var seat = SitDown(room, sara);
        sara.Do(() => sara.Find<TeleportProvider>().Request(new Vector3(0, 0, -3)));
        room.Seconds(1);
        Assert.False(seat.HasOwner);
        // An eye height of 1.6 on the server shows that the wearer stands again and was not merely
        // moved in the sitting pose.
        Near.Equal(new Vector3(0, 1.6f, -3), BodyOf(sara.OnServer).Eyes, 0.1f);

        SitDown(room, sara);
        sara.Do(sara.Manager.StopClient);
        room.Frames(2);
        // After the connection is gone there is no player left to ask, so the wearer's own eye
        // height has to show that the seat was left.
        Assert.Equal(1.6f, sara.Eyes.Position.Y, 0.1f);
    }

    [Fact]
    public void A_copy_from_the_pool_keeps_neither_avatar_nor_fist_nor_tablet_of_its_former_wearer()
    {
        using var files = new LocalServer((_, reply) => reply.Send(200, Figure.Served("2.glb")));
        using var room = new TestRoom(scene: RealmsTest.AddRealms);
        var david = room.EnterHeadset("David", before: () => Offer(files));
        // David goes to another realm first, so that Jonas's client has to make a copy for Sara
        // while David is not there.
        RealmsTest.Go(room, david, RealmsTest.Second);
        var sara = room.EnterHeadset(avatar: 17, before: () => Offer(files));
        var jonas = room.Enter("Jonas", before: () => Offer(files));
        var copy = sara.SeenBy(jonas);
        // Fist, tablet and loaded avatar are the three things that the copy must have lost when it
        // is used again.
        sara.Grip();
        sara.PressButton();
        room.Await(() => copy.LoadedAvatarId == 17);

        // Sara has to leave before David comes back, as her copy must be free by the time one is
        // needed for him.
        RealmsTest.Go(room, sara, RealmsTest.First);
        RealmsTest.Go(room, david, RealmsTest.Outside);
        room.Seconds(1);
        // This proves that the copy was really reused. With a new one, the checks below would pass
        // without testing anything.
        Assert.Same(copy, david.SeenBy(jonas));
        Assert.Equal((-1, false), (copy.LoadedAvatarId, copy.tablet!.SceneObject.Active));
        Assert.Equal(0, copy.Avatar!.Find<Animator>()!.GetFloat("R_Hand_Grip"));
        Near.Equal(david.Eyes.Position, BodyOf(copy).Eyes, 0.06f);
    }

    [Fact]
    public void Numbers_and_limbs_that_no_hand_has_spoil_nobody_else()
    {
        using var room = new TestRoom();
        var (eve, jonas) = (room.EnterHeadset("Eve"), room.Enter("Jonas"));
        var seen = eve.SeenBy(jonas);
        // The player component is switched off so that it does not overwrite the bone that is set
        // by hand in the next line.
        eve.Player.Enabled = false;
        eve.Player.bones[5].LocalPosition = new Vector3(0, 500, 0);
        room.Seconds(1);
        // The bone is 500 metres off, yet Jonas must still see the head at a plausible height.
        Assert.InRange(BodyOf(seen).Head.Position.Y, 1.7f, 3);

        var fingers = seen.Avatar!.Find<Animator>()!;
        eve.Player.CmdUpdateHandAnimation(float.NaN, 1, 0, 0, 0, 0);
        room.Seconds(1);
        // The first value sent was not a number. The left grip must read 0, since a NaN taken into
        // an animator would not equal it.
        Assert.Equal(0, fingers.GetFloat("L_Hand_Grip"));
    }

    /// <summary>
    /// The cases separate the two conditions: confetti where it is allowed, confetti where it is
    /// forbidden, and another thing where confetti is allowed.
    /// </summary>
    [Theory]
    [InlineData("ConfettiBurst", true, 1)]
    [InlineData("ConfettiBurst", false, 0)]
    [InlineData("Statue", true, 0)]
    public void The_server_spawns_only_confetti_and_only_where_it_is_allowed(string name, bool isAllowed, int spawned)
    {
        using var room = new TestRoom(spawnable: () => [Thing()], scene: () =>
        {
            // The named thing is put on the spawner's list and among the spawnable ones, so that
            // the statue is refused for what it is and not because it is unknown.
            Search.First<NetworkObjectSpawner>(alsoInactive: true)!.spawnableTemplates = [Thing()];
            new SceneObject("Rules").Add<KovraRoomSettings>(rules => rules.contentPermissions.allowConfetti = isAllowed);
        });
        room.EnterHeadset().Player.CmdSpawnConfetti(name, Vector3.One, Quaternion.Identity);
        room.Seconds(0.5f);
        Assert.Equal(spawned, room.Server.Do(() => NetworkServer.Spawned.Values.Count(thing => thing.Name == name)));

        Template Thing()
        {
            var plan = new ObjectPlan(name);
            plan.Add<NetworkObject>();
            return new Template(plan);
        }
    }

    /// <summary>
    /// Puts a single avatar, number 17, in the catalogue. Callers pass this as the step before
    /// entering, so that the address is known when the avatar is requested.
    /// </summary>
    private static void Offer(LocalServer files, string name = "17.glb") =>
        ServerAvatarCatalog.SetEntries([new AvatarUrlEntry { id = 17, url = $"{files.Address}/{name}" }]);

    private static PersonRig BodyOf(Headset_NetworkPlayerRig player) => PersonRig.Find(player.Avatar!.Transform)!;

    /// <summary>Degrees between the hand and the end of its middle finger.</summary>
    private static float CurlOf(PersonRig body, int arm)
    {
        var hand = body.Arms[arm].Hand;
        return Vectors.Angle(hand.Up, AvatarBones.FindBoneByName(hand, $"{hand.Name}Middle2")!.Up);
    }

    private static void AssertSeesOwnHandsAndNotOwnFace(Person<Headset_NetworkPlayerRig> wearer)
    {
        // Collects the places of skins that are enabled, have a mesh and are not on the local
        // player's layer, which stands for what the wearer sees of their own body.
        var shown = wearer.Rig.Avatar!.FindAllInChildren<SkinnedMeshRenderer>()
            .FindAll(skin => skin is { Enabled: true, Mesh: not null } && skin.SceneObject.Layer != Config.localPlayerLayer)
            .SelectMany(skin => skin.Places()).ToArray();
        Assert.Contains(shown, place => Vector3.Distance(place, wearer.Hand().Position) < 0.1f);
        // In the space of the eyes, this region reaches 0.2 metres forward and up to 45 degrees to
        // each side. A point of the face in it would block the view.
        Assert.DoesNotContain(shown.Select(wearer.Eyes.ToLocalPoint),
            place => place.Length() < 0.2f && place.Z > Math.Abs(place.X) && place.Z > Math.Abs(place.Y));
    }

    private static NetworkSit SitDown(TestRoom room, Person<Headset_NetworkPlayerRig> wearer)
    {
        var seat = wearer.Find<NetworkSitsManager>().sits[4];
        // The wearer starts 1.5 metres from the seat and 30 degrees off its direction, so the
        // check below proves that sitting down turns them.
        wearer.Player.ApplyTeleport(seat.Transform.ToWorldPoint(new Vector3(0, 0.05f, -1.5f)), true, seat.Transform.Angles.Y + 30);
        wearer.PointAt(seat.Transform.ToWorldPoint(new Vector3(0, 0.8f, -0.26f)));
        wearer.Grip();
        // Sitting takes a grip that is closed and opened again, with the ray on the seat.
        wearer.Grip(closed: false);
        room.Seconds(1.5f);
        Assert.Same(seat, wearer.Player.networkSit);
        Near.Faces(0, seat.Transform.Angles.Y, wearer.Eyes);
        return seat;
    }
}
