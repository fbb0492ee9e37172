/*
 * Tests how SpriteCache keeps pictures across restarts, when it renews them and what it does with
 * failures. Each test has its own folder and picture server, and a restart is a new TestWorld on
 * the same folder. Store plants an entry in the saves, Ask requests a picture, and the result is
 * taken either with AtOnce, which demands that it is there already, or with Await, which lets the
 * world run until it is.
 */
using Kovra.Engine;

namespace Kovra.Tests.Lists;

public sealed class SpriteCacheTest : IDisposable
{
    private const string Key = "space-1";
    /// <summary>
    /// The width tells where a picture came from: 8 is the planted one, 16 the one from the server.
    /// </summary>
    private const int Stored = 8, Served = 16;

    private readonly string _folder = Directory.CreateTempSubdirectory("kovra-thumbnails-").FullName;
    /// <summary>
    /// Every path other than these two yields a picture, so tests can make up further addresses.
    /// "/page" answers with success but sends a web page, as a sign-in page in between would.
    /// </summary>
    private readonly LocalServer _server = new((request, reply) => request.Path switch
    {
        "/page" => reply.Send(200, "<html>Sign in</html>", "Content-Type: text/html"),
        "/gone" => reply.Send(404, ""),
        _ => reply.Send(200, PictureFile.ToPng(new Picture(Served, Served))),
    });

    private TestWorld _world;

    public SpriteCacheTest() => _world = Start();

    private string Url => $"{_server.Address}/room.png";

    [Fact]
    public void Two_requests_at_once_make_one_transfer_and_the_picture_is_there_after_a_restart()
    {
        // "rooms/1", "rooms:1" and, after the restart, "rooms_1" lead to the same entry. The first
        // two are asked for before either has ended and must share one transfer and one result.
        var (first, second) = (Ask(Url, "rooms/1"), Ask(Url, "rooms:1"));
        Assert.Same(Await(first), Await(second));
        Await(Ask(Url, "avatar-2", preserveAlpha: true));
        Assert.Equal(2, _server.Requests.Count);

        Restart();
        Assert.Equal(2, SpriteCache.Instance.GetCachedSpriteCount());
        Assert.Equal(Served, AtOnce(Ask(Url, "rooms_1")).Width);
        // The picture sent is blank and so fully transparent. An alpha of 0 after the restart
        // shows that transparency survived being stored.
        Assert.Equal(0, AtOnce(Ask(Url, "avatar-2", preserveAlpha: true)).ColorAt(0, 0).A);
        Assert.Equal(2, _server.Requests.Count);
    }

    /// <summary>
    /// The old picture is given at once in both cases. At 23 hours that is all, at 24 a transfer in
    /// the background replaces it, which the width after the restart proves.
    /// </summary>
    [Theory]
    [InlineData(23, false)]
    [InlineData(24, true)]
    public void A_kept_picture_is_shown_at_once_and_renewed_when_it_is_a_day_old(int hours, bool isRenewed)
    {
        Store(hours);
        Assert.Equal(Stored, AtOnce(Ask(Url)).Width);

        // A later transfer has ended, so an earlier one would have been seen.
        Await(Ask($"{_server.Address}/other.png", "other"));
        if (isRenewed) _world.Until(() => SpriteCache.Instance.TryGetCachedSprite(Url, Key, out var shown) && shown.Width == Served);
        Restart();
        Assert.Equal(isRenewed ? Served : Stored, AtOnce(Ask(Url)).Width);
        Assert.Equal(isRenewed ? 1 : 0, _server.Requests.Count(request => request.Path == "/room.png"));
    }

    /// <summary>
    /// Where the server has nothing, the kept picture of the same key is given instead. Where it
    /// sends something that is no picture, the result is null. In both cases the stored entry
    /// survives the restart.
    /// </summary>
    [Theory]
    [InlineData("/gone", "Failed to download sprite", Stored)]
    [InlineData("/page", "content-type=text/html", null)]
    public void A_failed_download_leaves_what_was_kept(string path, string error, int? shownWidth)
    {
        _world.ExpectError(error);
        Store(hours: 1, behindAnother: true);
        Assert.Equal(shownWidth, Await(Ask(_server.Address + path))?.Width);
        Restart();
        Assert.Equal(Stored, AtOnce(Ask(Url)).Width);
    }

    [Fact]
    public void A_picture_kept_without_transparency_is_fetched_again_for_who_needs_it()
    {
        // Store writes a JPEG, which has no transparency, so a request that needs it cannot be
        // served from there even though the entry is fresh.
        Store(hours: 1, behindAnother: true);
        Assert.Equal(Served, Await(Ask(Url, preserveAlpha: true))!.Width);
    }

    [Fact]
    public void What_cannot_be_read_is_replaced()
    {
        _world.World.Data.Saves.Save(SpriteCache.CACHE_KEY, "damaged");
        Assert.Equal(Served, Await(Ask(Url))!.Width);
        Restart();
        Assert.Equal(Served, AtOnce(Ask(Url)).Width);

        // The clearing has to reach the disk too, so the size is read only after a restart.
        SpriteCache.Instance.ClearCacheForRoom(Key);
        Restart();
        Assert.Equal("0 B", SpriteCache.Instance.GetCacheSizeFormatted());
    }

    public void Dispose()
    {
        _server.Dispose();
        // The world works in the folder, so it ends before the folder is deleted.
        _world.Dispose();
        Directory.Delete(_folder, recursive: true);
    }

    private static Task<Picture?> Ask(string url, string key = Key, bool preserveAlpha = false) =>
        SpriteCache.Instance.GetOrDownloadSprite(url, key, preserveAlpha);

    /// <summary>
    /// No frame runs in here, so a picture that needs a transfer or a later frame fails the check.
    /// </summary>
    private static Picture AtOnce(Task<Picture?> picture)
    {
        Assert.True(picture.IsCompleted);
        return picture.Result!;
    }

    private Picture? Await(Task<Picture?> picture)
    {
        _world.Until(() => picture.IsCompleted);
        return picture.Result;
    }

    /// <param name="behindAnother">The cache decodes its first picture as it starts, and a decoded one is given to whoever asks.</param>
    private void Store(int hours, bool behindAnother = false)
    {
        var file = PictureFile.ToJpeg(new Picture(Stored, Stored));
        // An entry has to be planted before the first Ask in a world, as the cache reads what is
        // stored when it starts.
        var entry = new SpriteCache.SpriteData(Key, Url, DateTime.UtcNow.AddHours(-hours).Ticks, file);
        var entries = new SpriteCache.CacheCollection(behindAnother ? [entry with { roomId = "first" }, entry] : [entry]);
        _world.World.Data.Saves.Save(SpriteCache.CACHE_KEY, entries);
    }

    private TestWorld Start() => new(usual => usual with { DataFolder = _folder });

    private void Restart()
    {
        // The old world has to end before the new one opens the same folder.
        _world.Dispose();
        _world = Start();
    }
}
