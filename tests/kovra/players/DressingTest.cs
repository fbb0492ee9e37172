using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.Tests.Players;

public class DressingTest
{
    private static readonly byte[] Jonas = File.ReadAllBytes(
        ShippedContent.Folders("resources").Select(folder => Path.Combine(folder, "people", "person-2.glb")).First(File.Exists));

    [Fact]
    public void Everybody_sees_the_chosen_avatar_on_its_feet_except_the_own_camera()
    {
        using var files = new LocalServer((_, reply) => reply.Send(200, Jonas));
        using var floor = new TestFloor();
        var early = floor.Enter("Early", before: () => Offer(files, 17));
        var mina = floor.Enter(avatar: 17, before: () => Offer(files, 17));
        var late = floor.Enter("Late", before: () => Offer(files, 17));
        Windows_NetworkCharacterController[] copies = [mina.Player, mina.SeenBy(early), mina.SeenBy(late)];
        floor.Until(() => copies.All(copy => copy.LoadedAvatarId == 17));

        Assert.Equal(3, files.Requests.Count);
        Assert.All(copies, copy => Assert.NotSame(HeadOf(early.Player).Mesh, HeadOf(copy).Mesh));
        Assert.All(copies, copy => Assert.Equal(0, copy.Avatar!.Transform.LocalPosition.Y, 0.02f));
        Assert.False(Sees(mina, mina.Player));
        Assert.True(Sees(late, mina.SeenBy(late)));
    }

    [Fact]
    public void Who_has_no_avatar_is_seen_in_that_of_the_template_and_does_not_look_into_the_own_head()
    {
        using var floor = new TestFloor();
        var (mina, jonas) = (floor.Enter(), floor.Enter("Jonas"));
        Assert.Equal(-1, mina.OnServer.syncedAvatarIndex);
        Assert.False(Sees(mina, mina.Player));
        Assert.True(Sees(jonas, mina.SeenBy(jonas)));
        Assert.Single(Search.All<Camera>(), camera => camera.IsActive);
        Assert.Single(Search.All<SoundListener>(alsoInactive: true));
    }

    [Theory]
    [InlineData(true, "Download failed", "Server import failed for 17")]
    [InlineData(false, "get_avatar_url/17 failed", "No model URL for avatar 17")]
    public void An_avatar_that_cannot_be_had_is_replaced_by_a_shipped_person(bool isOffered, string error, string reason)
    {
        using var files = new LocalServer((_, reply) => reply.Send(500, "Sorry"));
        using var floor = new TestFloor();
        floor.ExpectError(error);
        if (!isOffered) floor.ExpectError("[API Error]");
        var player = floor.Enter(avatar: 17, before: () => Offer(files, isOffered ? 17 : 3)).Player;
        floor.Until(() => player.LoadedAvatarId == 17);
        Assert.True(floor.Logged(reason) && floor.Logged("Registry fallback applied for avatar 17."));
    }

    [Fact]
    public void A_model_that_comes_after_its_player_has_left_does_not_stay_in_the_room()
    {
        var hasLeft = new TaskCompletionSource();
        using var files = new LocalServer(async (_, reply) =>
        {
            await hasLeft.Task;
            await reply.Send(200, Jonas);
        });
        using var floor = new TestFloor();
        var (mina, jonas) = (floor.Enter(), floor.Enter("Jonas", before: () => Offer(files, 17)));
        var load = mina.SeenBy(jonas).LoadAvatarFromServerAsync(17);
        floor.Until(() => files.Requests.Count == 1);
        mina.OnServer.Owner!.Disconnect();
        floor.Frames(10);
        hasLeft.SetResult();
        floor.Until(() => load.IsCompleted);

        jonas.World.Enter();
        Assert.Single(Search.All<SkinnedMeshRenderer>(alsoInactive: true), skin => skin.Name == "Renderer_Head");
    }

    private static void Offer(LocalServer files, int id) =>
        ServerAvatarCatalog.SetEntries([new AvatarUrlEntry { id = id, url = $"{files.Address}/{id}.glb" }]);

    private static SkinnedMeshRenderer HeadOf(FirstPersonPlayer player) =>
        player.Avatar!.Transform.FindChild("Renderer_Head")!.Find<SkinnedMeshRenderer>()!;

    private static bool Sees(Person viewer, FirstPersonPlayer player) =>
        player.Avatar!.FindAllInChildren<Renderer>().Exists(part => (viewer.Player.playerCamera!.LayerMask & 1 << part.SceneObject.Layer) != 0);
}
