/*
 * Runs the avatar loader and applicator against a local server, with a temporary folder as the
 * game's data folder. A test registers files with `Serve`, loads them while `Finish` keeps the
 * world running, and reads from `Asked` and `Cached` what was requested and what was stored. Paths
 * without a registered answer get a 404. The server starts before the world, which needs its
 * address as backend, and both server and folder outlive a `Restart`.
 */
using System.Text;
using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class AvatarLoaderTest : IDisposable
{
    /// <summary>
    /// The address at which the backend is asked for the current model of avatar 17.
    /// </summary>
    private const string AskBackend = "/api/v1/getAvatarUrl/17";

    private readonly string _dataFolder = Directory.CreateTempSubdirectory("kovra-avatars-").FullName;
    /// <summary>
    /// Keys include the query, so "/17.glb" and "/17.glb?v=2" are two different answers.
    /// </summary>
    private readonly Dictionary<string, (int Status, byte[] Body)> _answers = [];
    private readonly LocalServer _server;
    /// <summary>
    /// Already completed, so answers go out at once; a test that needs a hanging download puts an
    /// open task here.
    /// </summary>
    private Task _serverMayAnswer = Task.CompletedTask;
    private TestWorld _world;

    public AvatarLoaderTest()
    {
        _server = new LocalServer(async (request, reply) =>
        {
            await _serverMayAnswer.ConfigureAwait(false);
            var (status, body) = _answers.GetValueOrDefault(request.Path, (404, []));
            await reply.Send(status, body).ConfigureAwait(false);
        });
        _world = Start();
    }

    private string[] Asked => [.. _server.Requests.Select(request => request.Path)];

    /// <summary>
    /// The folder is absent until something is stored, and listing a missing folder throws, so that
    /// case counts as empty. Sidecar files are listed along with the models.
    /// </summary>
    private string[] Cached =>
        Path.Combine(_dataFolder, "Avatars") is var folder && Directory.Exists(folder) ? Directory.GetFiles(folder) : [];

    /// <summary>
    /// The folder goes last, after the server and the world that work with it have stopped.
    /// </summary>
    public void Dispose()
    {
        _server.Dispose();
        _world.Dispose();
        Directory.Delete(_dataFolder, recursive: true);
    }

    /// <summary>
    /// Fixed numbers catch a switch to `string.GetHashCode`, which .NET seeds anew in each process:
    /// after a restart no cached file would be found again.
    /// </summary>
    [Theory]
    [InlineData("abc", "17_1099313834.glb")]
    [InlineData("https://example.org/a.glb", "17_2131491716.glb")]
    public void The_name_of_a_cached_model_is_the_same_in_every_run(string url, string name) =>
        Assert.Equal(Path.Combine(_dataFolder, "Avatars", name), ServerAvatarLoader.GetCachePath(17, url, ".glb"));

    /// <summary>
    /// Only the last segment counts, without its query and in lower case, so neither "1.png" in a
    /// query nor the dot in "v1.2" matters. An ending that is missing, empty or full of path
    /// separators falls back to ".glb"; only an empty address has no kind at all.
    /// </summary>
    [Theory]
    [InlineData("", null)]
    [InlineData("https://a.example/a.GLB?x=1.png", ".glb")]
    [InlineData("https://a.example/v1.2/model", ".glb")]
    [InlineData("https://a.example/model.", ".glb")]
    [InlineData("https://a.example/a.b.fbx", ".fbx")]
    [InlineData(@"https://a.example/a.\..\..\saves", ".glb")]
    public void The_kind_of_file_comes_from_the_last_name_of_the_address(string url, string? extension) =>
        Assert.Equal(extension, ServerAvatarLoader.GetExtensionFromUrl(url));

    [Fact]
    public void An_avatar_is_downloaded_once_found_again_after_a_restart_and_replaced_when_its_address_changes()
    {
        var (first, second) = (Serve("/17.glb", "1.glb"), Serve("/17.glb?v=2", "odd-parts.glb"));
        Assert.Equal("ServerAvatar_17", Load(first)!.Name);
        Assert.NotNull(Load(first));
        // The sidecar beside the model holds the address it came from, which is how a later load
        // can tell whether the file still fits.
        Assert.Equal(first, File.ReadAllText(Assert.Single(Cached, file => file.EndsWith(".glb.url", StringComparison.Ordinal))));

        Restart();
        Assert.NotNull(Load(first)!.Transform.FindChild("Renderer_Head"));
        // Three loads, one of them in a new world, have cost a single download.
        Assert.Equal(["/17.glb"], Asked);

        // "odd-parts.glb" has no part of this name, so its absence shows that the new model was
        // loaded and not the cached one.
        Assert.Null(Load(second)!.Transform.FindChild("Renderer_Head"));
        Assert.Equal(["/17.glb", "/17.glb?v=2"], Asked);
    }

    /// <summary>
    /// White space after the address is ignored, so the prepared file serves and one download is
    /// enough. Any other addition makes it a different address, and the model is fetched a second
    /// time.
    /// </summary>
    [Theory]
    [InlineData(" \n", 1)]
    [InlineData("#other", 2)]
    public void What_the_lobby_prepared_is_used_as_long_as_its_sidecar_names_the_address(string addedToSidecar, int downloads)
    {
        var url = Serve("/17.glb", "1.glb");
        Finish(ServerAvatarLoader.PrepareCachedGlbAsync(17, url));
        File.AppendAllText(ServerAvatarLoader.GetCachePath(17, url, ".glb") + ".url", addedToSidecar);

        Assert.NotNull(Load(url));
        Assert.Equal(downloads, Asked.Length);
    }

    [Fact]
    public void A_disk_that_takes_no_model_keeps_nobody_from_signing_in_or_wearing_it()
    {
        // A file with the folder's name keeps the cache folder from being created, so storing
        // fails while downloading still works.
        File.WriteAllText(Path.Combine(_dataFolder, "Avatars"), "in the way");
        var url = Serve("/17.glb", "1.glb");
        Assert.True(Finish(ServerAvatarLoader.PrepareCachedGlbAsync(17, url)).IsCompletedSuccessfully);
        Assert.NotNull(Load(url));
    }

    [Fact]
    public void A_model_in_another_format_is_read_from_its_cache_file()
    {
        // The address ends in capitals, but the cached file must end in ".fbx".
        Assert.NotNull(Load(Serve("/17.FBX", "other-format.fbx"))!.Transform.FindChild("Armature/Hips"));
        Assert.Contains(Cached, file => file.EndsWith(".fbx", StringComparison.Ordinal));
    }

    /// <summary>
    /// A web page in place of a model and a file cut off after 5000 bytes both arrive with status
    /// 200, so the damage shows only on import. The file must then be removed, or each later load
    /// would fail on it again.
    /// </summary>
    [Theory]
    [InlineData("/17.glb", false)]
    [InlineData("/17.glb", true)]
    [InlineData("/17.fbx", false)]
    public void A_damaged_model_does_not_stay_in_the_cache(string path, bool cutOff)
    {
        _answers[path] = (200, cutOff ? Figure.Served("1.glb")[..5000] : "<html>Sign in to this network</html>"u8.ToArray());
        _world.ExpectError("cannot be used");
        _world.ExpectError("Failed to import model for avatar 17");
        // Only glTF files pass through the importer that reports this additional error.
        if (path.EndsWith(".glb", StringComparison.Ordinal)) _world.ExpectError("glTF import failed for avatar 17");

        Assert.Null(Load(_server.Address + path));
        Assert.Empty(Cached);
    }

    /// <summary>
    /// An empty body counts as a failure even with status 200. The single request shows that
    /// neither the model nor the backend is asked afterwards.
    /// </summary>
    [Theory]
    [InlineData(500)]
    [InlineData(200)]
    public void An_answer_without_a_model_is_not_kept_and_not_asked_for_twice(int status)
    {
        _answers["/17.glb"] = (status, []);
        _world.ExpectError($"(HTTP {status})");

        Assert.Null(Load($"{_server.Address}/17.glb"));
        Assert.Equal(["/17.glb"], Asked);
        Assert.Empty(Cached);
    }

    /// <summary>
    /// The first address answers 404, so the backend is asked for the current one, which is then
    /// tried once. If the backend names the address that has just failed, there is no further
    /// attempt.
    /// </summary>
    [Theory]
    [InlineData("/moved.glb", true, "/17.glb", AskBackend, "/moved.glb")]
    [InlineData("/gone.glb", false, "/17.glb", AskBackend, "/gone.glb")]
    [InlineData("/17.glb", false, "/17.glb", AskBackend)]
    public void The_backend_may_leave_out_its_address_and_is_asked_once_where_a_model_is_now(string now, bool found, params string[] asked)
    {
        Serve("/moved.glb", "1.glb");
        // With three dollar signs only triple braces insert a value, so the single and double
        // braces of the JSON stay as written.
        _answers[AskBackend] = (200, Encoding.UTF8.GetBytes($$$"""{"data":{"id":17,"url":"{{{now}}}"}}"""));
        if (!found) _world.ExpectError("(HTTP 404)");

        Assert.Equal(found, Load("/17.glb") != null);
        Assert.Equal(asked, Asked);
    }

    [Fact]
    public void A_cancelled_load_lets_the_next_one_through()
    {
        var url = Serve("/17.glb", "1.glb");
        var held = new TaskCompletionSource();
        _serverMayAnswer = held.Task;
        using var cancel = new CancellationTokenSource();
        var downloading = ServerAvatarLoader.LoadAvatarRootAsync(17, url, cancel.Token);
        var waiting = ServerAvatarLoader.LoadAvatarRootAsync(18, url, cancel.Token);
        // The first load has now reached the server and hangs there, while the second has sent no
        // request of its own.
        _world.Until(() => Asked.Length == 1);

        cancel.Cancel();
        // Both must end while the server is still holding its answer, so cancelling may not wait
        // for the download.
        _world.Until(() => downloading.IsCanceled && waiting.IsCanceled);
        // Has to come before the next load, whose answer would otherwise be held back as well.
        held.SetResult();
        Assert.NotNull(Load(url));
    }

    [Fact]
    public void The_main_loop_neither_reads_nor_decodes_a_model()
    {
        var url = Serve("/17.glb", "1.glb");
        // Fills the cache, so the measured load needs no download.
        Finish(ServerAvatarLoader.PrepareCachedGlbAsync(17, url));
        // Importing another model first moves one-time allocations out of the measurement.
        Figure.Import("2.glb");

        // Memory tells which thread did the work; a clock would not on a busy machine.
        var before = GC.GetAllocatedBytesForCurrentThread();
        Assert.NotNull(Load(url));
        // Half the size of the file is the limit: reading it into an array on this thread would
        // already exceed that.
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, _answers["/17.glb"].Body.Length / 2);
    }

    [Fact]
    public void All_who_wear_one_avatar_share_its_meshes_and_materials()
    {
        var url = Serve("/17.glb", "3.glb");
        Figure[] figures = [new(), new()];
        Finish(Task.WhenAll(figures.Select(figure => ServerAvatarApplicator.ApplyFromUrlAsync(17, url, figure.Avatar, "Test"))));
        // The first two figures still wear the model, so a collection must not make the latecomer
        // load a second copy.
        GC.Collect();
        var latecomer = new Figure();
        Finish(ServerAvatarApplicator.ApplyFromUrlAsync(17, url, latecomer.Avatar, "Test"));

        // Rules out that everybody simply kept the base head, which would make the comparison
        // below pass for nothing.
        Assert.NotSame(new Figure().Head.Mesh, latecomer.Head.Mesh);
        Assert.All(figures, figure => Assert.Equal(Assets(latecomer), Assets(figure)));
        Assert.Single(Asked);

        static IEnumerable<(Mesh?, Material?)> Assets(Figure figure) => figure.Shown.Select(skin => (skin.Mesh, skin.SharedMaterial));
    }

    [Fact]
    public void The_model_of_somebody_who_left_during_the_download_does_not_stay_in_the_room()
    {
        var figure = new Figure();
        var applying = ServerAvatarApplicator.ApplyFromUrlAsync(17, Serve("/17.glb", "1.glb"), figure.Avatar, "Test");
        // The player goes while the model is still on its way, so the applicator finds its avatar
        // destroyed when it carries on.
        figure.Player.DestroyNow();
        Finish(applying);

        Assert.False(applying.Result.Success);
        // Hidden objects are searched too, since a model that was loaded but not yet shown would
        // otherwise go unnoticed.
        Assert.Empty(Search.All<SkinnedMeshRenderer>(alsoInactive: true));
    }

    /// <summary>
    /// Avatar 17 is third in the list and gets the third person; without a list it gets the first.
    /// </summary>
    [Theory]
    [InlineData(true, "person-3")]
    [InlineData(false, "person-1")]
    public void A_shipped_person_stands_in_for_an_avatar_without_a_model(bool listed, string person)
    {
        if (listed) ServerAvatarCatalog.SetEntries([new() { id = 5 }, new() { id = 9 }, new AvatarUrlEntry { id = 17 }]);
        _world.ExpectError("Status: 404");
        _world.ExpectError("get_avatar_url/17 failed");
        var figure = new Figure();
        var registry = Resources.Shipped.Load<AvatarRegistry>("AvatarRegistry");
        var applying = ServerAvatarApplicator.ApplyToAvatarAsync(17, figure.Avatar, registry, "Test");
        Finish(applying);

        Assert.True(applying.Result.Success);
        Assert.Contains(figure.Head.Mesh, Resources.Shipped.Load<Model>(person)!.Meshes);
    }

    /// <summary>
    /// Signs a user in for each world, on the same data folder and the same server.
    /// </summary>
    private TestWorld Start()
    {
        var world = new TestWorld(usual => usual with { DataFolder = _dataFolder, Backend = _server.Address });
        ClientSessionManager.CurrentUser = new User { id = 1, token = "token" };
        return world;
    }

    /// <summary>
    /// The old world is closed before the next one opens, as when the game is started again. What
    /// the new one finds must come from disk.
    /// </summary>
    private void Restart()
    {
        _world.Dispose();
        _world = Start();
    }

    private string Serve(string path, string file)
    {
        _answers[path] = (200, Figure.Served(file));
        return _server.Address + path;
    }

    private SceneObject? Load(string url) => Finish(ServerAvatarLoader.LoadAvatarRootAsync(17, url)).Result;

    /// <summary>
    /// Steps the world until the task ends, as the loading needs a running main loop. `GetResult`
    /// then rethrows a failure as it was, not wrapped in an `AggregateException`, and the task is
    /// returned so that callers can read its result.
    /// </summary>
    private T Finish<T>(T task) where T : Task
    {
        _world.Until(() => task.IsCompleted);
        task.GetAwaiter().GetResult();
        return task;
    }
}
