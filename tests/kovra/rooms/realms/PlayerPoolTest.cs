/*
 * Tests that the copy by which a client shows another person is put away when that person moves
 * into another realm, and is used again for whoever comes into view next. Each test builds a room
 * with AddRealms and moves people with Go, which teleports and then waits for the realm to follow.
 * SeenBy gives the copy of one person on another's client, so Assert.Same proves that a copy was
 * reused, while TagOf and LookOf read the name and body it shows. The order of moves matters: one
 * person has to free the copy before the next can take it.
 */
using Kovra.API.Models;
using Kovra.Engine;
using static Kovra.Tests.Network.RealmsTest;

namespace Kovra.Tests.Network;

/// <summary>Jonas stays where people arrive, and watches others go into a realm and come out of it.</summary>
public class PlayerPoolTest
{
    [Fact]
    public void Two_who_take_turns_on_one_copy_ten_times_have_their_own_name_avatar_voice_and_tablet_each_time()
    {
        using var files = new LocalServer((_, reply) => reply.Send(200, Model()));
        using var room = new TestRoom(scene: AddRealms);
        var leyla = room.EnterDesktop("Leyla", before: () => Offer(files));
        // Leyla is sent away before Jonas arrives, so he starts with Mina alone in view and with a
        // single copy for the two to share.
        Go(room, leyla, Second);
        var mina = room.EnterDesktop("Mina", settings: usual => usual with { Microphones = "Desk=440" },
            avatar: 17, before: () => Offer(files));
        var jonas = room.EnterDesktop("Jonas", before: () => Offer(files));
        mina.Tap(Key.T);
        var copy = mina.SeenBy(jonas);
        // Jonas wears no avatar, so his own body is the measure for Leyla, who has none either.
        var plain = LookOf(jonas.Player);
        // The model arrives some frames later. Without this wait the dressed look could be taken
        // from the plain body, and the comparisons in the loop would prove nothing.
        room.Await(() => copy.LoadedAvatarId == 17);
        var dressed = LookOf(copy);
        Assert.NotEqual(plain, dressed);
        var ears = new Ears(room, jonas);

        for (var time = 0; time < 10; time++)
        {
            Go(room, mina, First);
            // Nobody has taken the copy yet, so this looks at it while it lies unused: the old
            // name has to be gone already.
            Assert.Equal("", TagOf(copy));
            Go(room, leyla, Outside);
            Assert.Same(copy, leyla.SeenBy(jonas));
            Assert.Equal(("Leyla", plain, false), (TagOf(copy), LookOf(copy), copy.tablet!.Active));
            Assert.False(ears.HearAnything() || copy.networkVoiceChat!.IsSpeaking);

            Go(room, leyla, Second);
            Go(room, mina, Outside);
            // Mina's avatar may take some frames to be back on the copy, so the look is compared
            // only after its id is 17 again.
            room.Await(() => copy.LoadedAvatarId == 17);
            Assert.Same(copy, mina.SeenBy(jonas));
            Assert.Equal(("Mina", dressed, true), (TagOf(copy), LookOf(copy), copy.tablet.Active));
            Assert.True(ears.HearAnything() && copy.networkVoiceChat!.IsSpeaking);
        }
    }

    [Fact]
    public void A_model_that_comes_late_does_not_dress_the_next_person()
    {
        // Holds back the server's answer, so that the test itself decides that the model arrives
        // after the copy has changed hands.
        var hasLeft = new TaskCompletionSource();
        using var files = new LocalServer(async (_, reply) =>
        {
            await hasLeft.Task;
            await reply.Send(200, Model());
        });
        using var room = new TestRoom(scene: AddRealms);
        var (mina, jonas) = (room.EnterDesktop("Mina"), room.EnterDesktop("Jonas", before: () => Offer(files)));
        var copy = mina.SeenBy(jonas);
        var load = copy.LoadAvatarFromServerAsync(17);
        // Mina may go only once the request has reached the server; otherwise no load would be
        // under way when her copy is put away.
        room.Await(() => files.Requests.Count == 1);
        Go(room, mina, First);
        Assert.Same(copy, room.EnterDesktop("Leyla").SeenBy(jonas));
        // The server has not answered yet, so the copy must have dropped the load when it changed
        // hands, not when the load ended.
        Assert.False(copy.IsLoadingAvatar);

        hasLeft.SetResult();
        room.Await(() => load.IsCompleted);
        Assert.Equal(-1, copy.LoadedAvatarId);
    }

    [Fact]
    public void After_connecting_again_the_own_player_is_a_new_one_and_the_pool_still_works()
    {
        using var room = new TestRoom(scene: AddRealms);
        var (mina, jonas) = (room.Enter("Mina"), room.Enter("Jonas"));
        var (copy, own) = (mina.SeenBy(jonas), jonas.Player);
        // Mina's copy lies in the pool during the whole break, which is how the test shows that it
        // outlives the connection while Jonas's own player does not.
        Go(room, mina, First);
        jonas.Manager.Disconnect();
        room.Seconds(0.5f);
        jonas.Manager.ConnectSessionClient();
        room.Await(() => jonas.IsIn);
        Go(room, mina, Outside);

        Assert.True(own.IsDestroyed);
        Assert.Same(copy, mina.SeenBy(jonas));
        Assert.Equal("Jonas", TagOf(jonas.SeenBy(mina)));
    }

    [Fact]
    public void A_copy_that_was_destroyed_in_the_pool_is_passed_over()
    {
        using var room = new TestRoom(scene: AddRealms);
        var (mina, jonas) = (room.Enter("Mina"), room.Enter("Jonas"));
        var copy = mina.SeenBy(jonas);
        Go(room, mina, First);
        // Destroyed while it waits for its next use. Mina's return must then yield a living copy,
        // so the name is checked and not the identity.
        jonas.Do(copy.SceneObject.DestroyNow);
        Go(room, mina, Outside);
        Assert.Equal("Mina", TagOf(mina.SeenBy(jonas)));
    }

    [Fact]
    public void Who_leaves_the_room_keeps_no_copy_of_anybody()
    {
        using var room = new TestRoom(scene: AddRealms);
        var (mina, leyla, jonas) = (room.Enter("Mina"), room.Enter("Leyla"), room.Enter("Jonas"));
        // After Mina's move one copy is in the pool and the other still in view, so the change of
        // scene has to clear both kinds.
        var copies = new[] { mina.SeenBy(jonas), leyla.SeenBy(jonas) };
        Go(room, mina, First);
        room.ExpectError("NetworkManager destroyed!");
        jonas.Do(() => { jonas.World.Scenes.LoadNow("Lobby", static _ => { }); });
        room.Frames(2);
        Assert.All(copies, copy => Assert.True(copy.IsDestroyed));
    }

    [Fact]
    public void The_contacts_that_a_script_asked_for_end_with_the_person()
    {
        using var room = new TestRoom(scene: AddRealms);
        var (mina, jonas) = (room.Enter("Mina"), room.Enter("Jonas"));
        var copy = mina.SeenBy(jonas);
        jonas.Do(() => copy.SceneObject.Add<LuaCollisionHandler>());
        Go(room, mina, First);
        Go(room, mina, Outside);
        Assert.Same(copy, mina.SeenBy(jonas));
        Assert.Null(copy.Find<LuaCollisionHandler>());
    }

    private static byte[] Model() => File.ReadAllBytes(
        ShippedContent.Folders("resources").Select(folder => Path.Combine(folder, "people", "person-2.glb")).First(File.Exists));

    /// <summary>
    /// Has to run before the person enters, so that id 17 can be resolved as soon as an avatar with
    /// that id is to be shown.
    /// </summary>
    private static void Offer(LocalServer files) =>
        ServerAvatarCatalog.SetEntries([new AvatarUrlEntry { id = 17, url = $"{files.Address}/17.glb" }]);

    /// <summary>
    /// Inactive children are searched too, as the tag is also read from a copy that is put away.
    /// </summary>
    private static string TagOf(NetworkBasePlayer player) =>
        player.SceneObject.FindInChildren<CameraFollow>(alsoInactive: true)!.NameText!.Text;

    /// <summary>The parts that are shown, and their sizes.</summary>
    private static string LookOf(FirstPersonPlayer player) => string.Join(' ', player.Avatar!.FindAllInChildren<SkinnedMeshRenderer>()
        .Where(skin => skin.Enabled && skin.Mesh != null).Select(skin => $"{skin.Name}:{skin.Mesh!.Positions.Length}"));
}
