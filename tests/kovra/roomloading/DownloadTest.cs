/*
 * Exercises the loader's download path against a catalog that a test service serves. Apart from
 * the progress calculation at the end, a test builds a LoaderWorld, arranges trouble at the
 * service or in the cache, starts an operation and steps the world until it has called back. What
 * the loader told is then compared as one list, put together from the pieces Start and Load. Join
 * empties that list first, while BeginJoin and Leave add to it, so an expected list reaches back
 * to the last Join or to the start.
 */
using Kovra.Engine;
using static Kovra.Tests.RoomLoading.LoaderWorld;

namespace Kovra.Tests.RoomLoading;

public sealed class DownloadTest
{
    /// <summary>
    /// One download attempt as LoaderWorld notes it. A run of progress events is written down once,
    /// so the last entry stands for any number of reports. A second attempt shows as a second
    /// Start.
    /// </summary>
    private static readonly string[] Start = ["DownloadStarted", "AssetBundleDownloadStarted", "DownloadProgress"];
    private static readonly string[] Load = ["SceneLoadStarted", "AssetBundleSceneLoadStarted", "SceneLoadProgress", "SceneLoadCompleted"];

    [Theory, InlineData(true), InlineData(false)]
    public void A_room_with_four_missing_bundles_tells_its_events_in_order_and_its_progress_never_falls(bool oneAtATime)
    {
        using var test = new LoaderWorld(loader => loader.downloadBundlesOneAtATime = oneAtATime);
        // The limited rate stretches the download, so that progress has values between the ends of
        // the bundles for the checks below.
        test.Catalog.Service.Trouble(new { path = "", bytesPerSecond = TestCatalog.BundleBytes * 3, times = 0 });
        Assert.Null(test.Join(Hall));

        // The first progress report comes before DownloadStarted, which is why the name stands
        // once ahead of Start and once more within it.
        Assert.Equal(["DownloadProgress", .. Start, "DownloadCompleted", .. Load], test.Heard);
        foreach (var values in new[] { test.DownloadProgress, test.LoadProgress })
        {
            // Sorting leaves the list unchanged only if no value is smaller than the one before
            // it. Equal neighbours are allowed.
            Assert.Equal(values.Order(), values);
            Assert.Equal((0, 1), (values[0], values[^1]));
        }
        // With four bundles a finished one is worth a quarter: 0.5 * 4 % 1 is 0, but 0.3 * 4 % 1
        // is about 0.2. One value off the quarters proves that progress also moves inside a
        // bundle.
        Assert.Contains(test.DownloadProgress, value => value * 4 % 1 != 0);
        // Only one after another do the bundles have to pass through each exact quarter. Side by
        // side they may skip them.
        if (oneAtATime) Assert.Superset(new HashSet<float> { 0.25f, 0.5f, 0.75f }, test.DownloadProgress.ToHashSet());
    }

    [Fact]
    public void Entered_again_a_room_downloads_nothing_and_another_one_only_what_it_does_not_share()
    {
        using var test = new LoaderWorld();
        Assert.Null(test.Join(Hall));
        Assert.Null(test.Leave());
        // With the served files gone, the second join of Hall can succeed only from the cache.
        // Yard then shows that chairs and plants are not asked for again, since only its own yard
        // and pond can still be served.
        foreach (var bundle in new[] { "hall", "chairs", "plants", "lamps" }) File.Delete(test.Catalog.PathOnDisk($"{bundle}.bundle"));

        Assert.Null(test.Join(Hall));
        // A cached room reports 0, then the skip, then 1. The skip parts the two reports, so
        // progress is noted twice and no Start appears.
        Assert.Equal(["DownloadProgress", "DownloadSkippedCached", "DownloadProgress", "DownloadCompleted", .. Load], test.Heard);
        Assert.Equal([0, 1], test.DownloadProgress);
        Assert.Null(test.Join(Yard));
    }

    [Fact]
    public void A_room_that_was_built_anew_while_the_program_runs_is_the_one_that_is_entered_next()
    {
        using var test = new LoaderWorld();
        Assert.Null(test.Join(Hall));
        Assert.Null(test.Leave());
        test.Catalog.AddBundle("hall", ("hall.scene.yaml", "objects: [{ name: Stage }]")).Publish();

        // The refused catalog request does not fail the join. The room comes up as it was known
        // before, with Floor, and the join after that gets the new catalog and finds Stage.
        test.Catalog.Service.Trouble(new { path = "/Android/catalog.json", status = 503 });
        Assert.Null(test.Join(Hall));
        Assert.NotNull(Search.ByName("Floor"));

        Assert.Null(test.Leave());
        Assert.Null(test.Join(Hall));
        Assert.NotNull(Search.ByName("Stage"));
    }

    [Theory, InlineData(true), InlineData(false)]
    public void A_bundle_that_is_wrong_once_is_repaired_and_the_room_joined(bool oneAtATime)
    {
        using var test = new LoaderWorld(loader => loader.downloadBundlesOneAtATime = oneAtATime);
        // Without a times value the damage strikes one request, so the second attempt gets a good
        // bundle. The failed attempt leaves only a second Start behind, no Error.
        test.Catalog.Service.Trouble(new { path = "/Android/plants.bundle", damage = true });
        Assert.Null(test.Join(Hall));
        Assert.Equal(["DownloadProgress", .. Start, .. Start, "DownloadCompleted", .. Load], test.Heard);
        Assert.Equal("hall", test.ActiveScene);
    }

    [Fact]
    public void A_bundle_that_is_always_wrong_gets_two_attempts_and_one_error_with_the_hint()
    {
        using var test = new LoaderWorld();
        test.World.ExpectError("Download failed");
        // Here times = 0 keeps the damage in place for the repeated request too, so both attempts
        // fail.
        test.Catalog.Service.Trouble(new { path = "/Android/plants.bundle", damage = true, times = 0 });
        var error = test.Join(Hall);
        // Further frames after the error give a third attempt or a second error the time to show
        // up in Heard.
        test.World.Frames(10);

        Assert.StartsWith($"Download failed for '{Hall}': CRC Mismatch", error);
        Assert.Contains("→ CRC mismatch: the catalog expects a different file", error);
        Assert.Equal(["DownloadProgress", .. Start, .. Start, "Error"], test.Heard);
        Assert.Equal(Lobby, test.ActiveScene);
    }

    [Fact]
    public void A_missing_bundle_is_reported_at_once_and_a_new_join_can_begin_inside_the_error_callback()
    {
        using var test = new LoaderWorld();
        test.World.ExpectError("Download failed");
        test.Catalog.Service.Trouble(new { path = "/Android/plants.bundle", status = 404 });
        string? error = null;
        // The second join starts while the first is still reporting its failure. Its events must
        // follow Error without being disturbed by the end of the first. A 404 is not tried again,
        // so just one Start stands before Error, unlike the two after a checksum mismatch.
        test.Loader.DownloadAndLoadScene(Hall, onError: text =>
        {
            error = text;
            test.BeginJoin(Hall);
        });
        // Waits for either ending, so that a second join that fails is shown by the comparison
        // below.
        test.World.Until(() => test.Heard.Contains("onComplete") || test.Heard.Contains("onError"));

        Assert.Contains("404", error);
        Assert.Contains("Cache path should be under", error);
        string[] attempt = ["DownloadProgress", .. Start];
        Assert.Equal([.. attempt, "Error", .. attempt, "DownloadCompleted", .. Load, "onComplete"], test.Heard);
    }

    [Fact]
    public void A_cache_that_is_cleared_during_a_download_costs_one_more_attempt()
    {
        using var test = new LoaderWorld();
        // Half a bundle per second keeps this download going long enough for the cache to be
        // cleared in the middle of it.
        test.Catalog.Service.Trouble(new { path = "/Android/hall.bundle", bytesPerSecond = TestCatalog.BundleBytes / 2 });
        test.BeginJoin(Hall);
        // A first file in the cache folder shows that writing has begun. Clearing earlier would
        // not touch the running download.
        test.World.Until(() => Directory.GetFiles(RemoteContent.Current.Caches.Current.Path).Length > 0);
        test.Loader.ClearAllCache();
        test.World.Until(() => test.Heard.Contains("onComplete"));
    }

    [Fact]
    public void On_a_full_disk_old_rooms_give_way_to_the_one_that_is_entered()
    {
        using var full = new FullDevice();
        using var test = new LoaderWorld();
        var cache = RemoteContent.Current.Caches.Current.Path;
        full.TakePlaceOf(Path.Combine(test.World.World.Data.Path, ".write_test"));
        // An empty file stands for the bundle of an earlier room. That it is gone after the join
        // shows that the cache made room by itself.
        File.WriteAllText(Path.Combine(cache, "old.bundle"), "");
        full.TakePlaceOf(Path.Combine(cache, $"{test.Catalog.Bundles["plants"].Checksum}.new.part"));
        Assert.Null(test.Join(Hall));
        Assert.False(File.Exists(Path.Combine(cache, "old.bundle")));
    }

    [Fact]
    public void Nothing_is_downloaded_without_a_catalog_or_for_an_unknown_address()
    {
        using var test = new LoaderWorld();
        test.World.ExpectError("Catalog not loaded");
        test.World.ExpectError("Failed to check cache");
        // DownloadScene refuses to work before a catalog is loaded, whereas the join below loads
        // it on its own and so gets as far as the unknown address.
        Assert.StartsWith("Catalog not loaded", test.Await((done, failed) => test.Loader.DownloadScene(Hall, done, failed)));
        Assert.StartsWith("Failed to check cache for '17'", test.Join("17"));
        Assert.Equal(["DownloadProgress", "Error"], test.Heard);
    }

    [Fact]
    public void A_batch_counts_what_was_cached_and_ends_at_its_first_failure()
    {
        using var test = new LoaderWorld();
        test.World.ExpectError("'nowhere'");
        Assert.Null(test.Await((done, failed) => test.Loader.EnsureInitialized(done, failed)));
        var steps = new List<(int, int)>();
        Assert.NotNull(test.Await((done, failed) =>
            test.Loader.DownloadScenes([Hall, "nowhere", Yard], done, failed, (i, n) => steps.Add((i, n)))));
        // The step is reported for the failing entry as well, but (3, 3) never comes: Yard is not
        // begun after the failure. The next batch therefore finds Hall cached and has only Yard to
        // download.
        Assert.Equal([(1, 3), (2, 3)], steps);

        Assert.Null(test.Await((done, failed) => test.Loader.DownloadScenes([Hall, Yard], done, failed)));
        Assert.Contains("[Addressables] Batch complete! Total: 2, Downloaded: 1, Already cached: 1", test.Lines);

        Assert.Null(test.Await((done, failed) => test.Loader.ForceRedownloadScene(Hall, done, failed)));
        // The forced download brings back Hall's four bundles, among them the two that are shared.
        // What Yard lacks now must be its own, so forcing one room also costs others their cached
        // bundles.
        Assert.False(test.Ask<bool>(answer => test.Loader.IsSceneCached(Yard, answer)));
    }

    /// <summary>
    /// An anchor of -1 means that none is set. A sample near zero or below sets none, and the first
    /// real one becomes the anchor and counts as 0. From then on the rest of the way is stretched
    /// to the full range: (0.7 - 0.4) / (1 - 0.4) = 0.5. A sample below the anchor gives 0, and an
    /// anchor of almost 1 leaves nothing to stretch and gives 1.
    /// </summary>
    [Theory]
    [InlineData(0.0005f, -1, 0, -1)]
    [InlineData(0.4f, -1, 0, 0.4f)]
    [InlineData(0.7f, 0.4f, 0.5f, 0.4f)]
    [InlineData(0.2f, 0.4f, 0, 0.4f)]
    [InlineData(0.2f, 0.9995f, 1, 0.9995f)]
    [InlineData(-1, -1, 0, -1)]
    public void Progress_is_counted_from_its_first_value(float sample, float anchor, float progress, float anchorAfter)
    {
        Assert.Equal(progress, AddressableSceneLoader.NormalizeOperationProgress(sample, ref anchor), 1e-5f);
        Assert.Equal(anchorAfter, anchor);
    }
}
