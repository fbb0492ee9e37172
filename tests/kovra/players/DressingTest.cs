/*
 * Checks which body a player is seen in: the chosen avatar from a server, the template's without a
 * choice, or a shipped one when loading fails. A LocalServer stands in for the model store, and
 * Offer enters its address in the avatar catalog before a person joins. Loading runs beside the
 * frames, so a test awaits LoadedAvatarId before it looks at meshes. Sees then compares the layers
 * of the body with the mask of a camera, since nothing is really drawn.
 */
using System.Numerics;
using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.Tests.Players;

public class DressingTest
{
    /// <summary>
    /// Read once from the first resource folder that has the file. If none has it, First throws and
    /// no test of the class can run.
    /// </summary>
    private static readonly byte[] Jonas = File.ReadAllBytes(
        ShippedContent.Folders("resources").Select(folder => Path.Combine(folder, "people", "person-2.glb")).First(File.Exists));

    [Fact]
    public void Everybody_sees_the_chosen_avatar_on_its_feet_except_the_own_camera()
    {
        using var files = new LocalServer((_, reply) => reply.Send(200, Jonas));
        using var room = new TestRoom();
        // Early is there when Mina comes and Late enters after her, so the avatar has to reach
        // both those who watch her arrive and those who find her there.
        var early = room.EnterDesktop("Early", before: () => Offer(files, 17));
        var mina = room.EnterDesktop(avatar: 17, before: () => Offer(files, 17));
        var late = room.EnterDesktop("Late", before: () => Offer(files, 17));
        Windows_NetworkCharacterController[] copies = [mina.Player, mina.SeenBy(early), mina.SeenBy(late)];
        room.Await(() => copies.All(copy => copy.LoadedAvatarId == 17));

        // One download for each of the three clients; Early and Late chose no avatar and ask for
        // none of their own.
        Assert.Equal(3, files.Requests.Count);
        // Early wears the template's body, so a copy with the same head mesh would not have
        // changed.
        Assert.All(copies, copy => Assert.NotSame(HeadOf(early.Player).Mesh, HeadOf(copy).Mesh));
        Assert.All(copies, copy => Assert.Equal(0, copy.Avatar!.Transform.LocalPosition.Y, 0.02f));
        Assert.False(Sees(mina, mina.Player));
        Assert.True(Sees(late, mina.SeenBy(late)));
    }

    [Fact]
    public void An_avatar_that_another_tool_rigged_stands_walks_and_looks_around_like_the_others()
    {
        using var files = new LocalServer((_, reply) => reply.Send(200, Figure.Served("turned-bones.glb")));
        using var room = new TestRoom();
        var jonas = room.EnterDesktop("Jonas", before: () => Offer(files, 17));
        var mina = room.EnterDesktop(avatar: 17, before: () => Offer(files, 17));
        var seen = mina.SeenBy(jonas);
        room.Await(() => seen.LoadedAvatarId == 17);
        // Nothing is drawn here, and what is not seen does not move.
        seen.Avatar!.Find<ClipPlayer>()!.WhenOffScreen = OffScreen.Animate;
        var shoes = seen.Avatar.Transform.FindChild("Renderer_Outfit_Footwear")!.Find<SkinnedMeshRenderer>()!;

        mina.Turn(30, 20);
        room.Seconds(1);
        // The lowest point of the shoes has to be on the floor within 0.01, neither sunk in nor
        // floating.
        Assert.Equal(seen.Transform.Position.Y, shoes.Places().Min(place => place.Y), 0.01f);
        var skin = HeadOf(seen);
        // The bind pose leads from the mesh into the head bone, and the bone's matrix from there
        // into the world. Together they turn the mesh's own forward direction to where the face
        // now looks, whichever way the tool had turned the bone's axes.
        var face = skin.Mesh!.BindPoses[Array.IndexOf(skin.Bones, seen.headTransform)] * seen.headTransform!.ToWorld;
        Assert.InRange(Vectors.Angle(Vector3.TransformNormal(Vector3.UnitZ, face), mina.Player.playerCamera!.Transform.Forward), 0, 2);

        mina.Input.FeedKey(Key.W, true);
        var highest = 0f;
        for (var frame = 0; frame < 40; frame++)
        {
            room.Frames();
            // Keeps the highest point of the shoes above the floor over the whole walk, since a
            // single frame could catch both feet low.
            highest = Math.Max(highest, shoes.Places().Max(place => place.Y) - seen.Transform.Position.Y);
        }
        // Below 0.3 the feet would hardly leave the floor; above 0.7 the legs would be bending the
        // wrong way or too far.
        Assert.InRange(highest, 0.3f, 0.7f);
    }

    [Fact]
    public void Who_has_no_avatar_is_seen_in_that_of_the_template_and_does_not_look_into_the_own_head()
    {
        using var room = new TestRoom();
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas"));
        // No avatar was chosen, which the server keeps as -1.
        Assert.Equal(-1, mina.OnServer.syncedAvatarIndex);
        Assert.False(Sees(mina, mina.Player));
        Assert.True(Sees(jonas, mina.SeenBy(jonas)));
        Assert.Single(Search.All<Camera>(), camera => camera.IsActive);
        // Inactive ones count too: the copy of another player must not bring a second pair of ears
        // into this world.
        Assert.Single(Search.All<SoundListener>(alsoInactive: true));
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    [InlineData(DeviceKind.Headset)]
    public void Who_hosts_their_own_room_has_eyes_ears_a_name_and_the_chosen_avatar(DeviceKind device)
    {
        using var files = new LocalServer((_, reply) => reply.Send(200, Jonas));
        using var room = new TestRoom();
        var mina = room.Enter(device: device, avatar: 17, before: () =>
        {
            Offer(files, 17);
            TestRoom.BecomeHost();
        });
        Assert.Equal(("Mina", 17), (mina.Player.playerUsername, mina.Player.syncedAvatarIndex));
        // A camera with a target draws into a texture and not on the screen, so it does not count
        // as eyes.
        Assert.Single(Search.All<Camera>(), camera => camera is { IsActive: true, Target: null });
        Assert.Single(Search.All<SoundListener>());
    }

    /// <summary>
    /// In the first case the catalog has 17 but the download gets a 500. In the second it has just
    /// 3, so an address for 17 is asked for and refused, which logs an API error as well.
    /// </summary>
    [Theory]
    [InlineData(true, "Download failed", "Server import failed for 17")]
    [InlineData(false, "get_avatar_url/17 failed", "No model URL for avatar 17")]
    public void An_avatar_that_cannot_be_had_is_replaced_by_a_shipped_person(bool isOffered, string error, string reason)
    {
        using var files = new LocalServer((_, reply) => reply.Send(500, "Sorry"));
        using var room = new TestRoom();
        room.ExpectError(error);
        if (!isOffered) room.ExpectError("[API Error]");
        var player = room.EnterDesktop(avatar: 17, before: () => Offer(files, isOffered ? 17 : 3)).Player;
        // The replacement goes under the number that was asked for, so 17 counts as loaded
        // although another body is worn.
        room.Await(() => player.LoadedAvatarId == 17);
        Assert.True(room.Logged(reason) && room.Logged("Registry fallback applied for avatar 17."));
    }

    [Fact]
    public void A_model_that_comes_after_its_player_has_left_does_not_stay_in_the_room()
    {
        // Holds back the reply until Mina has left, which fixes the order the test is about
        // instead of leaving it to chance.
        var hasLeft = new TaskCompletionSource();
        using var files = new LocalServer(async (_, reply) =>
        {
            await hasLeft.Task;
            await reply.Send(200, Jonas);
        });
        using var room = new TestRoom();
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas", before: () => Offer(files, 17)));
        var load = mina.SeenBy(jonas).LoadAvatarFromServerAsync(17);
        // The request must have arrived before she leaves; otherwise the load might end before it
        // ever waits for the file.
        room.Await(() => files.Requests.Count == 1);
        mina.Leave();
        hasLeft.SetResult();
        room.Await(() => load.IsCompleted);

        jonas.World.Enter();
        // One head is left, Jonas's own. Inactive ones are searched too, so a model that was
        // merely hidden would be found.
        Assert.Single(Search.All<SkinnedMeshRenderer>(alsoInactive: true), skin => skin.Name == "Renderer_Head");
    }

    /// <summary>
    /// Fills the catalog of the world entered at the time, so each client that is to load the
    /// avatar calls this in its own "before".
    /// </summary>
    private static void Offer(LocalServer files, int id) =>
        ServerAvatarCatalog.SetEntries([new AvatarUrlEntry { id = id, url = $"{files.Address}/{id}.glb" }]);

    private static SkinnedMeshRenderer HeadOf(FirstPersonPlayer player) =>
        player.Avatar!.Transform.FindChild("Renderer_Head")!.Find<SkinnedMeshRenderer>()!;

    /// <summary>
    /// One part on a layer in the camera's mask is enough. For layer 3 the bit is 1 &lt;&lt; 3 = 8,
    /// and the shift is done before the &amp;. False therefore means that no part of the body would
    /// be drawn.
    /// </summary>
    private static bool Sees(Person<Windows_NetworkCharacterController> viewer, FirstPersonPlayer player) =>
        player.Avatar!.FindAllInChildren<Renderer>()
            .Exists(part => (viewer.Player.playerCamera!.LayerMask & 1 << part.SceneObject.Layer) != 0);
}
