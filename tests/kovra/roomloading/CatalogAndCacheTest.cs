/*
 * Checks how the room loader gets its catalog, keeps its cache and answers questions about
 * downloads. A test runs in a LoaderWorld, which holds the loader, a local content service, the
 * lines logged and the events heard. Join and Await return the error text, or null on success, and
 * Ask returns the answer of a callback. The loader works asynchronously: callers who need the
 * catalog are queued until it has loaded or failed.
 */
using Kovra.Engine;
using static Kovra.Tests.RoomLoading.LoaderWorld;

namespace Kovra.Tests.RoomLoading;

public sealed class CatalogAndCacheTest
{
    [Fact]
    public void Callers_who_come_early_share_one_request_and_are_answered_in_turn_even_when_one_of_them_fails()
    {
        using var test = new LoaderWorld();
        test.World.ExpectError("A callback failed");
        var answered = new List<int>();
        test.Loader.EnsureInitialized(() => answered.Add(1));
        // The failing callback stands between two good ones, so the third caller is answered only
        // if the error is caught for each caller separately.
        test.Loader.EnsureInitialized(() => throw new InvalidOperationException());
        test.Loader.EnsureInitialized(() => answered.Add(2));
        test.World.Until(() => test.Loader.IsCatalogLoaded);
        // The catalog is there by now, so this caller is answered within the call. No time passes
        // before the check.
        test.Loader.EnsureInitialized(() => answered.Add(3));

        Assert.Equal([1, 2, 3], answered);
        Assert.Single(test.Lines, line => line.Contains($"Loading remote catalog: {test.Catalog.Service.Catalog}"));
    }

    [Fact]
    public void A_direct_initialisation_that_ends_first_answers_its_own_caller_and_the_queue_once_each()
    {
        using var test = new LoaderWorld();
        var answered = new List<string>();
        test.Loader.Initialize(() => answered.Add("direct"));
        test.Loader.EnsureInitialized(() => answered.Add("queued"));
        // The direct call does not share the queue's request, so two loads finish. Waiting for
        // both gives a caller who is wrongly answered twice the chance to show up in the list.
        test.World.Until(() => test.Lines.Count(line => line.Contains("loaded successfully")) == 2);
        // Sorted before comparing, because which of the two loads ends first is left open.
        Assert.Equal(["direct", "queued"], answered.Order());
    }

    [Fact]
    public void An_untrusted_certificate_fails_the_catalog_for_every_caller_and_the_next_join_tries_again()
    {
        using var test = new LoaderWorld(service: "--untrusted");
        test.World.ExpectError("Failed to load remote catalog");
        test.World.ExpectError("Troubleshooting");
        string? first = null;
        test.Loader.EnsureInitialized(onError: error => first = error);
        var second = test.Join(Hall);

        Assert.Contains("certificate of the service is not trusted", first);
        // Joining a room goes through the same catalog load and must hand on the same error text.
        Assert.Equal(first, second);
        Assert.Empty(test.Heard);

        // Serves the same folder again, this time with a certificate that is accepted. The join
        // succeeds only if the earlier failure was not kept as the final state.
        using var trusted = new LocalContent("--folder", test.Catalog.Folder);
        test.Loader.remoteCatalogUrlPattern = trusted.Catalog;
        Assert.Null(test.Join(Hall));
    }

    [Theory]
    [InlineData("", false, 0)]
    [InlineData("", true, 1)]
    [InlineData("/{0}/catalog.json", false, 1)]
    public void The_catalog_is_that_of_the_pattern_else_that_of_the_caller_else_none(string pattern, bool callerNamesOne, int catalogs)
    {
        using var test = new LoaderWorld(loader => loader.remoteCatalogUrlPattern = pattern);
        // When the pattern is set, the caller's address leads nowhere. Loading without an error
        // then proves that the pattern wins. With neither, initialisation still succeeds, with no
        // catalog at all.
        var url = callerNamesOne ? test.Catalog.Service.Catalog : pattern == "" ? null : "http://127.0.0.1:1/ignored.json";
        Assert.Null(test.Await((done, failed) => test.Loader.EnsureInitialized(done, failed, url)));
        Assert.Equal(catalogs, RemoteContent.Current.Catalogs.Count);
    }

    /// <summary>
    /// Joined to the data folder, these names would mean that folder itself or its parent:
    /// "kept/.." goes in and straight back out. They must all give way to the default folder name,
    /// or clearing would delete foreign files.
    /// </summary>
    [Theory]
    [InlineData("")]
    [InlineData(" ")]
    [InlineData(".")]
    [InlineData("..")]
    [InlineData("kept/..")]
    public void Clearing_the_cache_never_deletes_more_than_the_cache(string folderName)
    {
        using var test = new LoaderWorld(loader => loader.cacheFolderName = folderName);
        var data = test.World.World.Data.Path;
        // Stands for foreign data right beside the cache and must survive the clearing.
        File.WriteAllText(Path.Combine(data, "precious"), "");
        Assert.Null(test.Join(Hall));
        Assert.Equal(4, Directory.GetFiles(Path.Combine(data, "AddressablesCache")).Length);

        Assert.True(test.Ask<bool>(test.Loader.ClearAllCache));
        Assert.Empty(Directory.GetFiles(Path.Combine(data, "AddressablesCache")));
        Assert.True(File.Exists(Path.Combine(data, "precious")));
    }

    [Fact]
    public void A_cache_folder_that_cannot_be_made_gives_way_to_the_default_cache()
    {
        using var test = new LoaderWorld(loader => loader.cacheFolderName = "in-use"); // A file of the data folder.
        // The folder cannot be made because a file has its name. That must not stop the user from
        // joining.
        Assert.Null(test.Join(Hall));
        Assert.Same(RemoteContent.Current.Caches.Default, RemoteContent.Current.Caches.Current);
    }

    /// <summary>
    /// 100 MiB is raised to 1 GiB, while 512 MiB is enough and stays. A limit of 0 is left alone
    /// and not treated as too small.
    /// </summary>
    [Theory]
    [InlineData(100L << 20, 1L << 30)]
    [InlineData(512L << 20, 512L << 20)]
    [InlineData(0, 0)]
    public void A_cache_limit_too_small_for_rooms_is_raised(long limit, long after)
    {
        using var test = new LoaderWorld();
        RemoteContent.Current.Caches.Current.MaximumBytes = limit;
        // The limit is corrected during this call, so no waiting is needed before it is read.
        test.Loader.ClearAllCache();
        Assert.Equal(after, RemoteContent.Current.Caches.Current.MaximumBytes);
    }

    /// <summary>
    /// A unit starts exactly at its power of 1024: 1023 is still written in bytes, 1024 as 1.0 KB.
    /// Zero means that nothing is left to download, and a negative size is unknown.
    /// </summary>
    [Theory]
    [InlineData(-5, "Unknown")]
    [InlineData(0, "0 B (cached)")]
    [InlineData(1023, "1023 B")]
    [InlineData(1024, "1.0 KB")]
    [InlineData(1_048_576, "1.00 MB")]
    [InlineData(1_073_741_824, "1.00 GB")]
    public void Sizes_are_written_in_the_unit_that_fits(long bytes, string text) =>
        Assert.Equal(text, AddressableSceneLoader.FormatBytes(bytes));

    [Fact]
    public void Questions_wait_for_the_catalog_and_answer_also_for_rooms_that_do_not_exist()
    {
        using var test = new LoaderWorld();
        test.World.ExpectError("for 'nowhere'");
        // Asked before anything has loaded the catalog, so the question itself must start the load
        // and wait for it.
        Assert.False(test.Ask<bool>(answer => test.Loader.IsSceneCached(Hall, answer)));
        Assert.Null(test.Await((done, failed) => test.Loader.DownloadScene(Hall, done, failed)));
        // Forgets the events of the download, so that the last check shows that questions alone
        // raise none.
        test.Heard.Clear();
        string[] rooms = [Hall, Yard, Yard, "nowhere"];
        // The yard needs a second bundle, the pond, and its size must include both.
        var missing = test.Catalog.Bundles["yard"].Bytes + test.Catalog.Bundles["pond"].Bytes;

        Assert.Equal(new() { [Hall] = true, [Yard] = false, ["nowhere"] = false },
            test.Ask<Dictionary<string, bool>>(answer => test.Loader.GetCacheStatus(rooms, answer)));
        Assert.Equal(new() { [Hall] = 0, [Yard] = missing, ["nowhere"] = -1 },
            test.Ask<Dictionary<string, long>>(answer => test.Loader.GetDownloadSizes(rooms, answer)));
        // The yard is listed twice but counted once, and the -1 of the unknown room is not taken
        // off the sum.
        Assert.Equal(missing, test.Ask<long>(answer => test.Loader.GetTotalDownloadSize(rooms, answer)));
        Assert.Equal(0, test.Ask<long>(answer => test.Loader.GetTotalDownloadSize([], answer)));

        test.Loader.DebugSceneStatusReport(rooms);
        Assert.Contains($"  ✅ '{Hall}' — Valid key, CACHED (no download needed)", test.Lines);
        Assert.Contains(test.Lines, line => line.StartsWith($"  📦 '{Yard}' — Valid key, NOT cached (download: 39."));
        Assert.Contains("  ❌ 'nowhere' — Key NOT FOUND in catalog!", test.Lines);
        Assert.Empty(test.Heard);
    }
}
