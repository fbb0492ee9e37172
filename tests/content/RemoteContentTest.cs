/*
 * Drives RemoteContent against a small catalog that TestCatalog writes to disk and serves, and
 * checks loading, downloading, caching, scene changes and catalog updates. A test edits the
 * catalog's records or files, publishes them, starts an operation on Content, and lets the world
 * step until it finishes or fails. The order matters: an edit to Bundles reaches Content through
 * Publish and a following LoadCatalog, so tests that tamper with the records do so before they
 * load. Both the catalog and the world are made anew for each test case.
 */
using System.IO.Compression;
using System.Net;
using System.Net.Http.Headers;
using Kovra.Engine;

namespace Kovra.Tests.Content;

/// <summary>Catalogs and what they offer besides rooms, with a small catalog that the tests can change.</summary>
public sealed class RemoteContentTest : IDisposable
{
    private const string Room = "objects: [{ name: Floor }]";

    private readonly TestCatalog _catalog = new();
    private readonly TestWorld _test = new();

    /// <summary>
    /// Both rooms need the same "chairs", so there are three bundles for two rooms, which the tests
    /// of sharing and clearing count on. The catalog is published here but not loaded, so a test
    /// can still change it or start counting requests first.
    /// </summary>
    public RemoteContentTest() => _catalog.AddRoom("hall", Room, "chairs").AddRoom("yard", Room, "chairs").Publish();

    private static RemoteContent Content => RemoteContent.Current;

    public void Dispose()
    {
        _catalog.Dispose();
        _test.Dispose();
    }

    [Theory]
    [InlineData("../chairs.bundle")]
    [InlineData("..\\chairs.bundle")]
    [InlineData("/etc/passwd")]
    [InlineData("below/chairs.bundle")]
    [InlineData("https://elsewhere.example/chairs.bundle")]
    [InlineData("C:chairs.bundle")]
    [InlineData("..")]
    [InlineData("")]
    public void A_name_with_a_path_part_is_refused_with_its_whole_catalog(string name)
    {
        var honest = _catalog.Bundles["chairs"];
        // Each turn forges one field of an otherwise honest record, so a refusal can be put down
        // to that field.
        foreach (var forged in new[] { honest with { File = name }, honest with { Name = name }, honest with { Checksum = name } })
        {
            // A forged file or checksum also gets a name of its own, as otherwise two records
            // would both be called "chairs" and that could be the cause of the failure. The key
            // stays "forged", so each turn replaces the forgery before it.
            _catalog.Bundles["forged"] = forged.Name == honest.Name ? forged with { Name = "forged" } : forged;
            _catalog.Publish();
            Assert.IsType<InvalidDataException>(_test.FailureOf(Content.LoadCatalog(_catalog.Service.Catalog)));
        }
        // The honest bundles in the same catalog are not taken over either.
        Assert.Empty(Content.Catalogs);
    }

    [Theory]
    [InlineData("<html>", "no catalog")]
    [InlineData("null", "no catalog")]
    [InlineData("""{"format": 1}""", "no catalog")]
    [InlineData("""{"format": 2, "bundles": [], "entries": []}""", "format 2")]
    [InlineData("""{"format": 1, "bundles": [null], "entries": []}""", "gap")]
    [InlineData("""{"format": 1, "bundles": [], "entries": [{"address":"a","kind":"","file":"a","labels":[],"bundles":["b"]}]}""",
        "missing")]
    public void A_catalog_that_does_not_fit_together_says_why(string text, string reason)
    {
        // Writes over the catalog that the constructor published, so the service hands out this
        // text as it stands.
        File.WriteAllText(_catalog.PathOnDisk("catalog.json"), text);
        Assert.Contains(reason, _test.FailureOf(Content.LoadCatalog(_catalog.Service.Catalog)).Message);
    }

    [Fact]
    public void A_bundle_may_be_named_in_any_script()
    {
        // The space and the "#" matter as much as the script: in a URL an unescaped "#" begins the
        // fragment, and the rest of the name would not reach the service.
        _catalog.AddRoom("اتاق من #1", Room).Publish();
        LoadCatalog();
        _test.Finish(Content.Download("rooms/اتاق من #1"));
    }

    [Fact]
    public void An_unknown_address_has_no_size_and_is_told_the_nearest_one()
    {
        LoadCatalog();
        // A lookup by size fails and suggests "rooms/hall" for the missing letter, while Locate
        // answers the same address with an empty result.
        Assert.Contains("rooms/hall", _test.FailureOf(Content.GetDownloadSize("rooms/hal")).Message);
        Assert.Empty(Content.Locate("rooms/hal"));
    }

    [Theory]
    [InlineData(-1000)]
    [InlineData(+1000)]
    public void A_bundle_of_another_size_than_the_catalog_says_does_not_enter_the_cache(int difference)
    {
        // Just the size in the record changes, by 1000 bytes either way, so it no longer agrees
        // with the bundle. The failure is worded like a wrong checksum.
        _catalog.Bundles["hall"] = _catalog.Bundles["hall"] with { Bytes = _catalog.Bundles["hall"].Bytes + difference };
        _catalog.Publish();
        LoadCatalog();
        Assert.Contains("CRC Mismatch", _test.FailureOf(Content.Download("rooms/hall")).Message);
        Assert.Empty(Directory.GetFiles(Content.Caches.Current.Path));
    }

    [Fact]
    public void A_small_bundle_cannot_unpack_to_more_than_a_device_can_hold()
    {
        var path = Path.Combine(_catalog.Folder, "zeros.bundle");
        // Both streams must be closed before the bundle is opened, because a zip archive writes
        // its directory when it is disposed.
        using (var archive = new ZipArchive(File.Create(path), ZipArchiveMode.Create))
        using (var file = archive.CreateEntry("zeros.txt", CompressionLevel.Fastest).Open())
        {
            var megabyte = new byte[1 << 20];
            // 300 times 1 MiB makes 314,572,800 bytes of zeros, which pack into a small file.
            // Making the Bundle must succeed, and the refusal comes when the entry is opened.
            for (var i = 0; i < 300; i++) file.Write(megabyte);
        }
        using var bundle = new Bundle(path, checksum: null);
        Assert.Throws<InvalidDataException>(() => bundle.Open("zeros.txt"));
    }

    [Fact]
    public void Two_who_want_the_same_bundle_at_once_fetch_it_once()
    {
        LoadCatalog();
        var requests = 0;
        // Set after the catalog has loaded, so that request is not counted. Interlocked keeps the
        // number right even if requests begin on different threads.
        Content.BeforeRequest = _ => Interlocked.Increment(ref requests);
        // Both downloads start before either is waited for. Three requests are hall, yard and one
        // for the shared chairs; without sharing there would be four.
        var (hall, yard) = (Content.Download("rooms/hall"), Content.Download("rooms/yard"));
        _test.Finish(hall);
        _test.Finish(yard);
        Assert.Equal(3, requests);
    }

    [Fact]
    public void A_cache_that_is_emptied_during_a_download_is_named_as_the_cause()
    {
        LoadCatalog();
        // Slows the transfer, so that Until can see some progress and the folder can be deleted
        // while the download is still under way.
        _catalog.Service.Trouble(new { path = "/Android/hall.bundle", bytesPerSecond = TestCatalog.BundleBytes / 2 });
        var download = Content.Download("rooms/hall");
        _test.Until(() => download.Progress > 0);
        Directory.Delete(Content.Caches.Current.Path, recursive: true);
        Assert.Contains("cache folder", _test.FailureOf(download).Message);
    }

    [Fact]
    public void Only_what_is_older_than_the_given_time_is_cleared()
    {
        LoadCatalog();
        _test.Finish(Content.Download("rooms/hall"));
        // Ages hall and chairs alike by two days. The next download then renews the chairs, and
        // hall alone stays older than the 3600 seconds.
        foreach (var file in Directory.GetFiles(Content.Caches.Current.Path)) File.SetLastWriteTimeUtc(file, DateTime.UtcNow.AddDays(-2));
        _test.Finish(Content.Download("rooms/yard")); // Uses the chairs again.

        Assert.True(Content.Caches.Current.ClearOlderThan(seconds: 3600));
        // Exactly the bytes of hall are missing. Had the chairs been cleared too, their bytes
        // would be added here and yard would not be at 0.
        Assert.Equal(_catalog.Bundles["hall"].Bytes, _test.Finish(Content.GetDownloadSize("rooms/hall")).Result);
        Assert.Equal(0, _test.Finish(Content.GetDownloadSize("rooms/yard")).Result);
    }

    [Fact]
    public void The_scene_that_was_asked_for_last_stays_although_an_earlier_one_arrives_after_it()
    {
        LoadCatalog();
        // Holds back the bundle of the first scene, so that the second one, asked for later,
        // arrives before it.
        _catalog.Service.Trouble(new { path = "/Android/hall.bundle", delay = 0.5 });
        var (hall, yard) = (Content.LoadScene("rooms/hall"), Content.LoadScene("rooms/yard"));
        _test.Finish(yard);
        Assert.IsType<OperationCanceledException>(_test.FailureOf(hall));
        Assert.Equal("yard", _test.World.Scenes.Active.Name);
    }

    [Fact]
    public void A_scene_that_another_replaces_is_released_and_leaves_nothing_behind()
    {
        LoadCatalog();
        var hall = _test.Finish(Content.LoadScene("rooms/hall"));
        var yard = _test.Finish(Content.LoadScene("rooms/yard", activate: false));
        // The test never releases hall itself: loading yard in its place ends the handle. The list
        // below must then hold yard and the persistent scene and nothing else.
        Assert.False(hall.IsValid);
        Assert.Equal([yard.Result!, _test.World.Scenes.Persistent], _test.World.Scenes.Loaded);
        Assert.False(yard.Result!.Roots.Single().Active);
    }

    [Fact]
    public void A_changed_catalog_is_noticed_and_takes_the_place_of_the_old_one()
    {
        LoadCatalog();
        Assert.Empty(_test.Finish(Content.CheckForUpdates()).Result!);
        _catalog.AddRoom("attic", Room).Publish();
        // The check returns what LoadCatalog takes, so the result can be passed straight on. One
        // catalog afterwards shows that the new one replaced the old instead of joining it.
        _test.Finish(Content.LoadCatalog(Assert.Single(_test.Finish(Content.CheckForUpdates()).Result!)));
        Assert.Contains("rooms/attic", Assert.Single(Content.Catalogs).Keys);
    }

    [Fact]
    public void A_room_server_uses_the_bundles_where_they_lie_and_says_which_one_is_gone()
    {
        // Opens the catalog by its path on disk, with no LoadCatalog before it. The other room is
        // then known too, has nothing to download, and no cache folder comes into being.
        PackedScene.Open(_test.World, _catalog.PathOnDisk("catalog.json"), "rooms/hall");
        Assert.Equal(0, _test.Finish(Content.GetDownloadSize("rooms/yard")).Result);
        _test.Finish(Content.LoadScene("rooms/yard", SceneLoadMode.Add)).Release();
        Assert.False(Directory.Exists(Content.Caches.Current.Path));

        File.Delete(_catalog.PathOnDisk("yard.bundle"));
        // The failure is logged as well as returned, so it must be announced before the load or
        // the log would fail the test.
        _test.ExpectError("yard.bundle");
        Assert.Contains(_catalog.PathOnDisk("yard.bundle"), _test.FailureOf(Content.LoadScene("rooms/yard", SceneLoadMode.Add)).Message);

        // A missing bundle is no change of the catalog, so the check stays empty until Publish
        // writes a new one.
        Assert.Empty(_test.Finish(Content.CheckForUpdates()).Result!);
        _catalog.AddRoom("attic", Room).Publish();
        _test.Finish(Content.LoadCatalog(Assert.Single(_test.Finish(Content.CheckForUpdates()).Result!)));
        Assert.Contains("rooms/attic", Assert.Single(Content.Catalogs).Keys);
    }

    [Fact]
    public void The_service_sends_byte_ranges_and_nothing_from_outside_its_folder()
    {
        using var client = new HttpClient();
        using var request = new HttpRequestMessage(HttpMethod.Get, $"{_catalog.Service.Address}/Android/hall.bundle");
        // A byte range includes both ends, so 100 to 199 is 100 bytes, the same as [100..200] in
        // C#, which leaves out its end.
        request.Headers.Range = new RangeHeaderValue(100, 199);
        using var answer = client.Send(request);
        Assert.Equal(File.ReadAllBytes(_catalog.PathOnDisk("hall.bundle"))[100..200], answer.Content.ReadAsByteArrayAsync().Result);
        // The slashes are escaped because the client would resolve a plain "../" itself, and the
        // service would never see it.
        Assert.Equal(HttpStatusCode.NotFound, client.GetAsync($"{_catalog.Service.Address}/..%2f..%2fetc/passwd").Result.StatusCode);
    }

    private void LoadCatalog() => _test.Finish(Content.LoadCatalog(_catalog.Service.Catalog));
}
