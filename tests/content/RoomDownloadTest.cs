/*
 * Follows the packed rooms from LocalContent's service through RemoteContent into the bundle cache
 * and on into a loaded scene. The constructor prepares the world and loads the catalog, so a test
 * starts with known addresses. Tests then disturb one stage, such as the transfer, a cached file,
 * the disk or the size limit, and compare what BytesToFetch reports with the files in the cache
 * folder. Several end with a normal load, to show that the failure left nothing in the way.
 */
using System.Security.Cryptography;
using System.Text.Json.Nodes;
using Kovra.Engine;

namespace Kovra.Tests.Content;

/// <summary>The rooms as "./run content" packed them, on their way from the service into the cache and out of it.</summary>
public sealed class RoomDownloadTest : IDisposable
{
    private const string Atrium = "rooms/atrium", Garden = "rooms/garden";
    /// <summary>
    /// Logged when a loaded room goes away, by release or by another taking its place. Tests that
    /// do this announce it beforehand.
    /// </summary>
    private const string SessionEnded = "NetworkManager destroyed!";

    private readonly LocalContent _service = new();
    private readonly TestWorld _test = new();

    public RoomDownloadTest()
    {
        ProgramStart.Prepare(_test.World);
        _test.Finish(Content.LoadCatalog(_service.Catalog));
    }

    private static RemoteContent Content => RemoteContent.Current;
    private static BundleCache Cache => Content.Caches.Current;
    /// <summary>
    /// Looks at the disk on each use. The folder may not exist yet, and GetFiles would throw then,
    /// so that counts as no files.
    /// </summary>
    private static string[] CachedFiles => Directory.Exists(Cache.Path) ? Directory.GetFiles(Cache.Path) : [];

    public void Dispose()
    {
        _service.Dispose();
        _test.Dispose();
    }

    [Theory, InlineData(Atrium), InlineData(Garden)]
    public void A_room_is_fetched_once_with_the_checksums_of_the_catalog_and_then_loads_from_the_cache(string room)
    {
        // Must be asked before the download, since afterwards the answer is 0.
        var size = BytesToFetch(room);
        _test.Finish(Content.Download(room));
        Assert.Equal(0, BytesToFetch(room));
        Assert.Equal(size, CachedFiles.Sum(file => new FileInfo(file).Length));
        // Hashes the files themselves and sorts both sides, so neither file names nor the order of
        // arrival matter.
        Assert.Equal(
            BundlesOf(room).Select(ChecksumInCatalog).Order(),
            CachedFiles.Select(file => Convert.ToHexStringLower(SHA256.HashData(File.ReadAllBytes(file)))).Order());

        // From here the service answers with 404, so the load can succeed only with what the cache
        // holds.
        _service.Trouble(new { path = "", status = 404, times = 0 });
        var load = _test.Finish(Content.LoadScene(room));
        Assert.NotEmpty(load.Result!.Roots);
        Assert.True(Content.Caches.ClearAll());
        Assert.Empty(CachedFiles);

        _test.ExpectError(SessionEnded);
        load.Release();
        Assert.False(load.Result.IsLoaded);
    }

    [Theory, InlineData(Atrium), InlineData(Garden)]
    public void A_bundle_that_arrives_damaged_is_not_kept(string room)
    {
        // The last bundle is the damaged one, so those before it arrive whole and stay: of three,
        // two would be left. The load at the end fetches just what is missing.
        var bundle = BundlesOf(room)[^1];
        _service.Trouble(new { path = new Uri(bundle.InternalId).AbsolutePath, damage = true });
        Assert.Contains("CRC Mismatch", _test.FailureOf(Content.Download(room)).Message);
        Assert.Equal(BundlesOf(room).Length - 1, CachedFiles.Length);
        _test.Finish(Content.LoadScene(room));
    }

    [Fact]
    public void A_bundle_that_was_damaged_in_the_cache_is_fetched_again()
    {
        _test.Finish(Content.Download(Atrium));
        var (file, sound) = (CachedFiles[0], File.ReadAllBytes(CachedFiles[0]));
        // The length stays the same, so the size cannot give the damage away; the content has to
        // be checked.
        File.WriteAllBytes(file, new byte[sound.Length]);
        _test.Finish(Content.LoadScene(Atrium));
        Assert.Equal(sound, File.ReadAllBytes(file));
    }

    [Fact]
    public void A_full_disk_fails_the_download_and_leaves_no_half_file()
    {
        using var full = new FullDevice();
        // The name under which the first bundle is written while it arrives. The folder is made
        // here because nothing has been cached yet.
        var unfinished = Path.Combine(
            Directory.CreateDirectory(Cache.Path).FullName, $"{ChecksumInCatalog(BundlesOf(Garden)[0])}.new.part");
        full.TakePlaceOf(unfinished);

        Assert.Contains("No space left", _test.FailureOf(Content.Download(Garden)).Message);
        Assert.Empty(CachedFiles);
        // The full device still exists at this point, so the load works only if it does not meet
        // it again under that name.
        _test.Finish(Content.LoadScene(Garden));
    }

    [Fact]
    public void A_cache_folder_that_cannot_be_made_is_named_as_the_cause()
    {
        // A file where the folder should be keeps it from being created.
        File.WriteAllText(Cache.Path, "in the way");
        Assert.Contains("cache folder", _test.FailureOf(Content.Initialize()).Message);
        Assert.Contains("cache folder", _test.FailureOf(Content.Download(Atrium)).Message);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void A_cancelled_load_leaves_the_scene_that_is_there_and_calls_nobody(bool cached)
    {
        var garden = _test.Finish(Content.LoadScene(Garden)).Result!;
        if (cached) _test.Finish(Content.Download(Atrium));
        else _service.Trouble(new { path = "", bytesPerSecond = 100 });

        var (load, called) = (Content.LoadScene(Atrium), false);
        load.WhenDone(() => called = true);
        // Waits for a file that is not yet a finished bundle, so the release falls into the middle
        // of a transfer. When all is cached, the release comes right after the start instead.
        if (!cached) _test.Until(() => CachedFiles.Any(file => !file.EndsWith(".bundle", StringComparison.Ordinal)));
        load.Release();
        _test.Until(() => load.IsDone);

        Assert.False(called);
        Assert.True(garden.IsLoaded);
        Assert.All(CachedFiles, file => Assert.EndsWith(".bundle", file));
        _test.ExpectError(SessionEnded);
        _test.Finish(Content.LoadScene(Atrium));
    }

    [Fact]
    public void At_the_limit_of_the_cache_what_is_not_in_use_makes_room()
    {
        // Room for the larger of the two but not for both: with 6 and 4 MB the limit would be 6.
        Cache.MaximumBytes = Math.Max(BytesToFetch(Atrium), BytesToFetch(Garden));
        // Released, because a download that is still held keeps its bundles in use and they could
        // not make room.
        _test.Finish(Content.Download(Atrium)).Release();
        _test.Finish(Content.Download(Garden));

        Assert.Equal(0, BytesToFetch(Garden));
        // Not compared with the full size, as bundles that both rooms use may remain.
        Assert.NotEqual(0, BytesToFetch(Atrium));
        Assert.InRange(CachedFiles.Sum(file => new FileInfo(file).Length), 1, Cache.MaximumBytes);
    }

    [Fact]
    public void A_loaded_room_keeps_its_bundles_whatever_the_limit()
    {
        // One byte is less than any room needs. The scene holds the one room and the unreleased
        // download the other, so both stay over the limit.
        Cache.MaximumBytes = 1;
        _test.Finish(Content.LoadScene(Atrium));
        _test.Finish(Content.Download(Garden));
        Assert.Equal(0, BytesToFetch(Atrium) + BytesToFetch(Garden));
    }

    private long BytesToFetch(string room) => _test.Finish(Content.GetDownloadSize(room)).Result;

    /// <summary>
    /// Keeps the order of Locate, on which the tests rely when they pick the first or the last
    /// bundle.
    /// </summary>
    private static ContentLocation[] BundlesOf(string room) => [.. Content.Locate(room).Where(place => place.ResourceType == "Bundle")];

    private static string ChecksumInCatalog(ContentLocation bundle)
    {
        var catalog = JsonNode.Parse(File.ReadAllText(Repository.File(".build", "content", "served", "Android", "catalog.json")))!;
        // Reads the checksum from the served file and not through Content, so the comparison is
        // independent. The slash before the name keeps "a.bundle" from matching "xa.bundle", and
        // Single throws unless exactly one fits.
        return (string)catalog["bundles"]!.AsArray().Single(known => bundle.InternalId.EndsWith($"/{known!["file"]}"))!["checksum"]!;
    }
}
