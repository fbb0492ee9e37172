/*
 * Drives ApiEngineRunner, MediaUrlUtility and the bundle download of KovraApiManager against the
 * scripted backend of SignedInClient. A test scripts its answers, starts the work, and then steps
 * the world with World.Until or Await, since callbacks are run by the main loop. Afterwards it
 * compares what the caller was given with what the backend was asked, and the number of requests
 * tells whether a result was remembered. Errors that a test provokes are announced with
 * ExpectError before the work starts.
 */
using System.Buffers.Binary;
using System.IO.Compression;
using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.Tests.Api;

public sealed class EngineRunnerTest : SignedInClient
{
    private static ApiEngineRunner Runner => ApiEngineRunner.Instance;
    private static byte[] Png => PictureFile.ToPng(new Picture(3, 2));

    /// <summary>
    /// Split yields one piece more than there are markers, so a log without a download gives 1 - 1
    /// = 0.
    /// </summary>
    private int ImagesBegun => Heard.Text.Split("Downloading image: ").Length - 1;

    [Fact]
    public void Actions_of_eight_threads_all_run_on_the_main_loop_in_the_order_of_each_thread()
    {
        // The list has no lock. Adding to it is sound only because the actions run on one thread,
        // which the last assertion checks.
        var done = new List<(int Sender, int Number, int Thread)>();
        var senders = Enumerable.Range(0, 8).Select(sender => new Thread(() =>
        {
            foreach (var number in Enumerable.Range(0, 1000))
                ApiEngineRunner.RunOnMainThread(() => done.Add((sender, number, Environment.CurrentManagedThreadId)));
        })).ToArray();
        foreach (var sender in senders) sender.Start();
        World.Until(() => done.Count >= 8000 && !senders.Any(sender => sender.IsAlive));

        // GroupBy keeps the order of arrival within a group, so each sender must show 0 to 999 in
        // sequence, while the senders may be interleaved freely.
        Assert.All(done.GroupBy(action => action.Sender), own => Assert.Equal(Enumerable.Range(0, 1000), own.Select(one => one.Number)));
        Assert.Equal([Environment.CurrentManagedThreadId], done.Select(action => action.Thread).Distinct());
    }

    [Fact]
    public void What_an_action_queues_runs_in_the_same_frame_and_what_stands_behind_a_failure_in_the_next()
    {
        World.ExpectError("On purpose");
        var ran = "";
        // The inner action is queued while the outer one runs, and a single call of Frames has to
        // be enough for both.
        ApiEngineRunner.RunOnMainThread(() => ApiEngineRunner.RunOnMainThread(() => ran += "queued "));
        World.Frames();
        // The exception ends the work on the queue for that frame. "behind" stays queued, so the
        // text is unchanged after one call of Frames and complete after the next.
        ApiEngineRunner.RunOnMainThread(() => throw new InvalidOperationException("On purpose"));
        ApiEngineRunner.RunOnMainThread(() => ran += "behind");
        World.Frames();
        Assert.Equal("queued ", ran);
        World.Frames();
        Assert.Equal("queued behind", ran);
    }

    [Fact]
    public void Of_six_pictures_four_are_under_way_and_the_next_begins_when_one_ends()
    {
        string[] paths = [.. Enumerable.Range(1, 6).Select(number => $"/media/{number}.png")];
        var png = Png;
        // The gate has to exist before the request comes in, because the backend looks for it
        // once, on arrival. Hold returns nothing and so ends the chain.
        foreach (var path in paths) Backend.On(path, reply => reply.Send(200, png)).Hold(path);
        var pictures = paths.Select(Runner.LoadSpriteAsync).ToArray();

        for (var ended = 0; ended < paths.Length; ended++)
        {
            // With none ended 4 have begun, with one ended 5, and from two on min(ended + 4, 6)
            // stays at 6.
            var begun = Math.Min(ended + 4, paths.Length);
            World.Until(() => Backend.Requests.Count >= begun);
            // Gives a download too many the time to show itself; without this the count would be
            // checked the moment the expected number is reached.
            World.Seconds(1);
            Assert.Equal(begun, ImagesBegun);
            // Sorted, because requests that run side by side can arrive in any order. The paths
            // have one digit each, so sorting them as text keeps their numbers in order.
            Assert.Equal(paths[..begun], Backend.Endpoints.Order());
            Backend.Release(paths[ended]);
            Assert.NotNull(Await(pictures[ended]));
        }
    }

    [Fact]
    public void One_picture_asked_for_ten_times_is_fetched_once_and_given_to_all_in_order()
    {
        var png = Png;
        Backend.On("/media/a.png", reply => reply.Send(200, png));
        var answers = new List<(int Asker, Picture? Picture)>();
        // Even askers give a relative path, odd ones the full address after a blank. Both must
        // come down to the same picture, or there would be a second request.
        foreach (var asker in Enumerable.Range(0, 10))
            Runner.DownloadImage(asker % 2 == 0 ? "media/a.png" : $" {Backend.Address}/media/a.png", one => answers.Add((asker, one)));
        World.Until(() => answers.Count == 10);
        // No step of the world follows, so for a picture that is already known the callback must
        // run before DownloadImage returns.
        Runner.DownloadImage("/media/a.png", known => answers.Add((10, known)));

        Assert.Equal(Enumerable.Range(0, 11), answers.Select(answer => answer.Asker));
        Assert.Equal(3, Assert.Single(answers.Select(answer => answer.Picture).Distinct())!.Width);
        Assert.Equal($"Token {Token}", Assert.Single(Backend.Requests).Headers["Authorization"]);
    }

    [Fact]
    public void A_picture_that_is_none_or_far_too_large_gets_a_second_try_and_is_not_remembered()
    {
        var (good, huge) = (Png, PngThatClaims(100_000));
        // The first body is 12 bytes with the marks of a WebP file but no picture, which gives the
        // "bytes=12" and "webp=True" of the log line below.
        foreach (var bytes in (byte[][])["RIFF0000WEBP"u8.ToArray(), huge])
        {
            Backend.On("/media/a.png", reply => reply.Send(200, bytes));
            Assert.Null(Await(Runner.LoadSpriteAsync("/media/a.png")));
        }
        // Two bad bodies with two tries each make 4 requests. The path is the same throughout, so
        // a remembered failure would have made them fewer.
        Assert.Equal(4, Backend.Requests.Count);
        Assert.Contains("Downloaded data is not a valid image (bytes=12, content-type=unknown, webp=True).", Heard.Text);

        Backend.On("/media/a.png", reply => reply.Send(200, good));
        Assert.NotNull(Await(Runner.LoadSpriteAsync("/media/a.png")));
    }

    /// <summary>
    /// {0} becomes the host and port of the backend. Scheme, host and port must all match, the
    /// scheme in any letter case. In the third address the backend is only the user name before the
    /// @, and in the last it is only part of the path.
    /// </summary>
    [Theory]
    [InlineData("HTTP://{0}/a.png", true)]
    [InlineData("https://{0}/a.png", false)]
    [InlineData("http://{0}@example.com/a.png", false)]
    [InlineData("http://127.0.0.1:1/a.png", false)]
    [InlineData("https://example.com/http://{0}", false)]
    public void Only_the_backend_is_shown_the_token(string pattern, bool isShown)
    {
        var request = new HttpRequest("GET", string.Format(pattern, new Uri(Backend.Address).Authority));
        MediaUrlUtility.ApplyAuthHeaderIfNeeded(request, request.Address);
        Assert.Equal(isShown, request.Headers.ContainsKey("Authorization"));
    }

    /// <summary>
    /// A WebP thumbnail gives way to the url, even with capitals and a query behind it, but is used
    /// when there is no url. Without links the id leads to the userFile endpoint, and id 0 leads to
    /// nothing.
    /// </summary>
    [Theory]
    [InlineData("a.WEBP?size=2", "b.png", 4, "/b.png")]
    [InlineData("a.webp", null, 4, "/a.webp")]
    [InlineData(" ", null, 4, "/api/v1/userFile/4")]
    [InlineData(null, null, 0, null)]
    public void A_file_is_previewed_by_the_best_link_that_it_has(string? thumbnail, string? url, int id, string? path) => Assert.Equal(
        path == null ? null : Backend.Address + path, new FileData { id = id, thumbnail = thumbnail, url = url }.GetImagePreviewUrl());

    [Fact]
    public void An_upload_is_a_form_of_a_name_and_a_file()
    {
        Backend.Say("uploadUserFile", "Kept.");
        (bool, string)? told = null;
        Runner.UploadFile("Sunset", "pixels"u8.ToArray(), "screenshot.jpg", "image/jpeg", (ok, text) => told = (ok, text));
        World.Until(() => told != null);

        Assert.Equal((true, "Kept."), told);
        Assert.Equal($"Token {Token}", Backend.Requests[0].Headers["Authorization"]);
        // (?s) lets the dots run across line breaks, so the name has to come before the file, and
        // \s+ covers the blank line between the headers of a part and its content.
        Assert.Matches("""(?s)name="name".*Sunset.*name="file"; filename="screenshot.jpg".*image/jpeg\s+pixels""",
            Backend.Requests[0].Text);
    }

    [Fact]
    public void A_room_is_looked_up_by_its_name_without_the_token()
    {
        World.ExpectError("[AddressableService] Parse error");
        Backend.Say("/rooms/Atrium", """{"scene_address":"rooms/atrium"}""").Say("/rooms/Attic", "<html>");
        var told = new List<string?>();
        foreach (var room in (string[])["Atrium", "Attic"])
            Runner.GetAddressableByRoomName(room, found => told.Add(found.scene_address), told.Add);
        World.Until(() => told.Count == 2);

        // Equivalent ignores the order, since either lookup may be answered first.
        Assert.Equivalent((string[])["rooms/atrium", "Failed to parse room data"], told);
        // The lookup address lies on the scripted backend itself, the same host that is shown the
        // token for pictures.
        Assert.All(Backend.Requests, request => Assert.DoesNotContain("Authorization", request.Headers.Keys));
    }

    [Fact]
    public void The_bundle_of_a_space_is_fetched_once_for_each_space_and_a_broken_one_is_not_kept()
    {
        World.ExpectError("AssetBundle download failed");
        World.ExpectError("No AssetBundle URL for space");
        Assert.Null(FilesOfBundle(1, ""));
        Backend.Say("/room.bundle", "no archive");
        Assert.Null(FilesOfBundle(1, "room.bundle"));

        var bytes = new MemoryStream();
        // The archive must be closed before its bytes are taken, because the zip directory is
        // written only then.
        using (var archive = new ZipArchive(bytes, ZipArchiveMode.Create)) archive.CreateEntry("room.scene.yaml");
        Backend.On("/room.bundle", reply => reply.Send(200, bytes.ToArray()));
        foreach (var space in (int[])[1, 1, 2]) Assert.Equal(["room.scene.yaml"], FilesOfBundle(space, "room.bundle")!);
        // The broken bundle, space 1 and space 2 account for one request each. The empty url and
        // the second call for space 1 send none.
        Assert.Equal(3, Backend.Requests.Count);
    }

    /// <summary>
    /// Turns the callback into a task that Await can step towards. The bundle is disposed on
    /// return, so the list of files has to stay readable after that.
    /// </summary>
    private IReadOnlyCollection<string>? FilesOfBundle(int spaceId, string url)
    {
        var done = new TaskCompletionSource<Bundle?>();
        var space = new UserSpace { id = spaceId, assetBundleRoomId = new() { android = url } };
        KovraApiManager.Instance.DownloadSpaceAssetBundle(space, done.SetResult);
        using var bundle = Await(done.Task);
        return bundle?.Files;
    }

    /// <summary>With a right checksum over its head, so that a reader believes the size.</summary>
    private static byte[] PngThatClaims(int side)
    {
        // In a PNG the width stands at byte 16 and the height at 20. The checksum at 29 covers
        // bytes 12 to 28, the chunk type and its 13 bytes of data.
        var png = Png;
        BinaryPrimitives.WriteInt32BigEndian(png.AsSpan(16), side);
        BinaryPrimitives.WriteInt32BigEndian(png.AsSpan(20), side);
        var sum = uint.MaxValue;
        foreach (var part in png[12..29])
        {
            sum ^= part;
            // Shifts the lowest bit out and mixes the constant in only if that bit was 1: a sum of
            // 2 becomes 1, a sum of 1 becomes 0xEDB88320.
            for (var bit = 0; bit < 8; bit++) sum = (sum >> 1) ^ (sum & 1) * 0xEDB88320;
        }
        BinaryPrimitives.WriteUInt32BigEndian(png.AsSpan(29), ~sum);
        return png;
    }
}
