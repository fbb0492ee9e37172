/*
 * Seats a player in a networked room with two desktop players and checks her body as both of them
 * see it, then lets her stand up and checks it again. Seat changes the owner on the server and the
 * player on her own peer, Dress puts the avatar on for each peer, and time has to pass in the room
 * before a pose is read. AssertSits measures in the space of the seat, so it holds wherever the
 * seat stands.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests;

public sealed class SeatedPoseTest
{
    [Theory]
    [InlineData("1.glb")]
    [InlineData("turned-bones.glb")]
    public void Everybody_sees_a_player_on_the_cushion_wherever_she_looks_and_on_her_feet_afterwards(string avatar)
    {
        using var room = new TestRoom(AddSeat);
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas"));
        // The second round shows that sitting down works again after standing up, and it is the
        // one with the grab pose switched on.
        for (var round = 0; round < 2; round++)
        {
            Seat(room, mina, sits: true);
            mina.Turn(0, 60);
            // As for a latecomer: the avatar comes while she sits.
            foreach (var peer in (RoomPeer[])[mina, jonas]) peer.Do(() => Dress(mina.SeenBy(peer), avatar));
            room.Seconds(1);
            foreach (var peer in (RoomPeer[])[mina, jonas])
            {
                var body = mina.SeenBy(peer).Avatar!;
                AssertSits(body, peer.Find<NetworkSit>().Transform);
                var rig = PersonRig.Find(body.Transform)!;
                Near.Faces(0, mina.Player.playerCamera!.Transform.Angles.Y, rig.Head, 3);
                // An empty hand rests on the middle of the thigh, halfway between its upper end
                // and the knee, within 0.15.
                for (var side = 0; side < 2; side++)
                    Near.Equal((rig.Legs[side].Thigh.Position + rig.Legs[side].Knee) / 2, rig.Arms[side].Hand.Position, 0.15f);
            }

            // With something in the hand no clip plays that would straighten the legs.
            mina.Do(() => mina.Player.SetGrabPose(round == 1));
            room.Seconds(0.5f);
            // The hand has to be 0.05 to 0.6 below the neck in both rounds, with and without the
            // grab pose.
            foreach (var rig in (PersonRig[])[RigSeenBy(mina), RigSeenBy(jonas)])
                Assert.InRange(rig.Neck.Position.Y - rig.Arms[1].Hand.Position.Y, 0.05f, 0.6f);
            Seat(room, mina, sits: false);
            foreach (var peer in (RoomPeer[])[mina, jonas])
            {
                var body = mina.SeenBy(peer).Avatar!;
                // Set before time passes, so that the clip moves the bones although no camera may
                // be showing this body.
                peer.Do(() => body.Find<ClipPlayer>()!.WhenOffScreen = OffScreen.Animate);
                room.Seconds(0.5f);
                // Legs that were still bent would bring the neck below 1.4 above her position, and
                // the next line would find the shoes off the floor.
                Assert.Equal(1.4f, PersonRig.Find(body.Transform)!.Neck.Position.Y - mina.Position.Y, 0.02f);
                Assert.Equal(mina.Position.Y, Part(body, "Outfit_Footwear").Min(place => place.Y), 0.02f);
            }
        }

        PersonRig RigSeenBy(RoomPeer peer) => PersonRig.Find(mina.SeenBy(peer).Avatar!.Transform)!;
    }

    /// <summary>The trousers touch the cushion, the shins pass its edge, and the feet are on the floor or a little above it.</summary>
    internal static void AssertSits(SceneObject avatar, Transform sitPoint)
    {
        // Trousers beyond Z 0.22 are left out: they hang down over the edge, and their lowest
        // vertex would say nothing about the cushion.
        var overSeat = Part(avatar, "Outfit_Bottom").Select(sitPoint.ToLocalPoint).Where(place => place.Z < 0.22f);
        Assert.InRange(overSeat.Min(place => place.Y), SittingPose.CushionHeight - 0.06f, SittingPose.CushionHeight + 0.01f);
        var shoes = Array.ConvertAll(Part(avatar, "Outfit_Footwear"), sitPoint.ToLocalPoint);
        Assert.InRange(shoes.Min(place => place.Y), -0.01f, 0.06f);
        // Every vertex of the shoes is checked, so no heel may reach back to the seat and no foot
        // may stand out sideways.
        Assert.All(shoes, place => Assert.True(place is { Z: > 0.26f, X: > -0.26f and < 0.26f }, $"A shoe is at {place}."));
    }

    private static Vector3[] Part(SceneObject avatar, string part) =>
        avatar.Transform.FindChild($"Renderer_{part}")!.Find<SkinnedMeshRenderer>()!.Places();

    private static void Dress(FirstPersonPlayer player, string avatar)
    {
        ServerAvatarApplicator.Transfer(Figure.Import(avatar), player.Avatar);
        player.ApplyAvatarPostTransfer(1);
    }

    private static void AddSeat()
    {
        var seat = new SceneObject("Seat");
        // Away from the origin and turned by 90 degrees, so that mixing up world axes and seat
        // axes shows in the results.
        seat.Transform.SetPose(new Vector3(2, 0, 1), Rotation.FromAngles(0, 90, 0));
        seat.Add<NetworkObject>();
        seat.Add<NetworkSit>();
    }

    /// <summary>What a seat does to its occupant and tells the others.</summary>
    private static void Seat(TestRoom room, Person<Windows_NetworkCharacterController> person, bool sits)
    {
        // Reflection sets the property even where its setter is not accessible from here, and
        // nameof lets the compiler check the name.
        var owner = typeof(NetworkSit).GetProperty(nameof(NetworkSit.ownerIdentity))!;
        room.Server.Do(() => owner.SetValue(room.Server.Find<NetworkSit>(), sits ? person.OnServer.NetworkObject : null));
        person.Do(() =>
        {
            var seat = person.Find<NetworkSit>();
            // Standing up uses the same steps with null for the seat. She is put at the pose of
            // the seat in both cases, so she gets up right there.
            person.Player.networkSit = sits ? seat : null;
            person.Player.Transform.SetPose(seat.Transform.Position, seat.Transform.WorldRotation);
            person.Player.SyncRotationToSit();
        });
        // Gives the change of owner time to reach the other peers before anything is measured.
        room.Seconds(0.5f);
    }
}
