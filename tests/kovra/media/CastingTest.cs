/*
 * Casts documents and films to the television of a room and checks what each person gets to see,
 * from the ordinary course to failures and floods of calls. A TestRoom runs a server and the
 * clients that enter it: a person calls a Cmd method, the server decides and shares its state, and
 * every client fetches the address and shows it. AwaitPage and AwaitFilm wait until that has
 * arrived on the screens, and AssertSameMoment compares the playing times. Pages count from zero.
 */
using Kovra.Engine;
using Kovra.Network;
using static Kovra.Tests.TestPdf;

namespace Kovra.Tests.Media;

public sealed class CastingTest : IDisposable
{
    /// <summary>
    /// These are served beside the usual sample media. "half" is only the first 130,000 bytes of
    /// the film, so it starts well and then breaks off.
    /// </summary>
    private readonly LocalServer _files = MediaKit.Serve(
        ("locked", Locked()),
        ("page", "<html>Sign in</html>"u8.ToArray()),
        ("half", MediaKit.Sample("media/balloons.mp4")[..130_000]),
        ("harmful", Write([Page(contents: 4), Page()])));

    private string Slides => $"{_files.Address}/media/ten-pages.pdf";
    private string Film => $"{_files.Address}/media/balloons.mp4";

    public void Dispose() => _files.Dispose();

    [Fact]
    public void A_page_also_fills_the_rooms_own_texture_until_the_cast_ends()
    {
        using var room = new TestRoom(scene: () => MediaKit.AddTv());
        // The room's texture is read back pixel by pixel below, so this person gets a window that
        // renders off screen. If it cannot be opened, the reason becomes the message of the
        // failure.
        var mina = room.Enter(settings: usual => usual with { Display = DisplayKind.Offscreen },
            before: () => Assert.True(Window.Open(World.Current, out var trouble) != null, trouble));
        var wall = mina.Pdf().renderTexture = new RenderTexture(64, 36);
        mina.Pdf().CmdSetPdf(Slides, 10);
        AwaitPage(room, [mina], 0);
        Assert.True(IsLit());
        mina.Pdf().CmdStop();
        room.Until(() => mina.OnScreen() == null);
        Assert.False(IsLit());

        // The texture belongs to this person's world, so it is read from within it. A red above
        // 0.1 in the middle means that a page is there.
        bool IsLit() => mina.Do(() => wall.Read()!.ColorAt(32, 18).R > 0.1f);
    }

    [Theory, InlineData("Atrium"), InlineData("Garden")]
    public void Two_others_and_a_latecomer_see_the_hosts_page_and_then_the_same_moment_of_a_film(string name)
    {
        using var room = new TestRoom(room: name);
        var host = room.Enter("Mina", admin: true);
        List<Person> all = [host, room.Enter("Jonas"), room.Enter("Sara", DeviceKind.Phone)];
        // Jonas gets his messages late and unevenly, which the comparison of playing times has to
        // withstand.
        all[1].Link.Set(delaySeconds: 0.15, jitterSeconds: 0.03);

        host.Pdf().CmdSetPdf(Slides, 10);
        host.Pdf().CmdSetPage(3);
        AwaitPage(room, all, 3);
        host.Pdf().CmdNextPage();
        // Leyla enters after the page was turned, so she can know page 4 only from the shared
        // state and not from the call.
        all.Add(room.Enter("Leyla"));
        AwaitPage(room, all, 4);
        Assert.All(all, person => Assert.Equal(((Picture)host.OnScreen()!).Pixels, ((Picture)person.OnScreen()!).Pixels));
        all[2].AssertNoAllocations();

        host.Pdf().CmdStop();
        host.Find<NetworkVideoSpawner>().SpawnVideo(Film, "Balloons", null, 8);
        host.Video().CmdPlay();
        AwaitFilm(room, all);
        room.Seconds(1);
        AssertSameMoment(room, all);

        host.Video().CmdPause();
        host.Video().CmdSeek(5);
        host.Video().CmdSetVolume(0.25f);
        room.Seconds(0.6f);
        // The film is paused, so the time must be exactly 5 for each person, the delayed one
        // included.
        Assert.All(all, person => Assert.Equal((5, 0.25f), (person.Video().videoPlayer!.Time, person.Video().audioSource!.Volume)));

        host.Video().CmdSeek(1);
        host.Video().CmdPlay();
        all.Add(room.Enter("David"));
        AwaitFilm(room, all);
        AssertSameMoment(room, all);
        // The volume was set before David came, and he must get it along with the film.
        Assert.Equal(0.25f, all[^1].Video().audioSource!.Volume);

        host.Video().CmdStop();
        room.Seconds(0.6f);
        Assert.All(all, person => Assert.True(person.IsClear()));
    }

    [Fact]
    public void Stopping_in_the_middle_of_a_download_clears_the_screen_for_good()
    {
        using var room = new TestRoom(scene: () => MediaKit.AddTv());
        var (mina, jonas) = (room.Enter("Mina"), room.Enter("Jonas"));
        var endless = $"{_files.Address}/never";
        // Both kinds of cast are stopped during their download, a document and a film, each at an
        // address named for never ending.
        Action[] casts = [() => mina.Pdf().CmdSetPdf(endless, 3), () => mina.Video().CmdSetUrl(endless, 9)];
        foreach (var cast in casts)
        {
            var before = _files.Requests.Count;
            cast();
            room.Seconds(0.5f);
            // Two more requests mean that both people have begun to fetch. Only then does the
            // reset fall into the middle of a download.
            room.Await(() => _files.Requests.Count >= before + 2);
            Assert.True(jonas.Status().busy!.Active);

            room.Server.Do(RoomTvCastHelper.ResetAllPresentationOnServer);
            room.Seconds(1);
            Assert.True(mina.IsClear() && jonas.IsClear());
        }

        // Nor does a document come back that was stopped just before it was there.
        mina.Pdf().CmdSetPdf(Slides, 10);
        // Jonas knows the address by now but may not have the document. The stop after it must
        // also discard what is still arriving, which the two seconds at the end would reveal.
        room.Until(() => jonas.Pdf().pdfUrl == Slides);
        mina.Pdf().CmdStop();
        room.Until(() => jonas.Pdf().pdfUrl == "");
        room.Seconds(2);
        Assert.True(jonas.IsClear());
    }

    [Fact]
    public void A_long_document_opens_at_its_page_after_a_short_one_and_a_claimed_count_shows_the_last_page()
    {
        using var room = new TestRoom(scene: () => MediaKit.AddTv());
        var mina = room.Enter();
        mina.Pdf().CmdSetPdf($"{_files.Address}/media/one-page.pdf", 1);
        AwaitPage(room, [mina], 0);

        mina.Pdf().CmdSetPdf(Slides, 99);
        // The page is chosen before the document can have been loaded and must still be the one
        // that opens.
        mina.Pdf().CmdSetPage(5);
        AwaitPage(room, [mina], 5);
        mina.Pdf().CmdSetPage(500);
        AwaitPage(room, [mina], 9);
        // The caster claimed 99 pages and the file has 10. The server knows only the claim and
        // limits page 500 to index 98, while the client limits that to its real last page, index
        // 9.
        Assert.Equal((98, 10), (room.Server.Pdf().currentPage, mina.Pdf().GetPageCount()));
        mina.Pdf().CmdSetPage(-5);
        // A negative page becomes the first, and going back from there stays on it.
        mina.Pdf().CmdPreviousPage();
        AwaitPage(room, [mina], 0);
    }

    [Fact]
    public void Video_and_slides_share_a_screen_and_neither_takes_the_other_away_by_mistake()
    {
        using var room = new TestRoom(scene: () => MediaKit.AddTv());
        var mina = room.Enter();
        mina.Pdf().CmdSetPdf(Slides, 10);
        AwaitPage(room, [mina], 0);
        // Stopping the video while slides are shown must not clear them, and casting the same
        // document again must not either.
        mina.Video().CmdStop();
        mina.Pdf().CmdSetPdf(Slides, 10);
        room.Seconds(0.3f);
        AwaitPage(room, [mina], 0);

        mina.Video().CmdSetUrl(Film, 8);
        AwaitFilm(room, [mina]);
        // A new film takes the screen over, so the server drops the address of the slides. The
        // late stop of the slides then has nothing to take away.
        Assert.Equal("", room.Server.Pdf().pdfUrl);
        mina.Pdf().CmdStop();
        room.Seconds(0.3f);
        mina.Do(RoomTvCastHelper.RefreshLocalTvVisibility);
        Assert.Same(mina.Video().videoPlayer!.Texture, mina.OnScreen());
    }

    /// <summary>
    /// With a length of 8 the server knows when the film is over and stops playing. With 0 it does
    /// not know, so it goes on playing while the client's player rests at its end.
    /// </summary>
    [Theory, InlineData(8), InlineData(0)]
    public void A_film_stays_at_its_end_and_with_a_known_length_plays_again_from_the_start(double length)
    {
        using var room = new TestRoom(scene: () => MediaKit.AddTv());
        var mina = room.Enter();
        mina.Video().CmdSetUrl(Film, length);
        mina.Video().CmdSeek(7);
        AwaitFilm(room, [mina]);
        mina.Video().CmdPlay();
        // From second 7 a film of about 8 seconds runs out well within these 6.
        room.Seconds(6);
        var player = mina.Video().videoPlayer!;
        Assert.Equal((player.Length, false, length == 0), (player.Time, player.IsPlaying, room.Server.Video().isPlaying));
        if (length == 0) return;

        mina.Video().CmdPlay();
        room.Seconds(1);
        // One second after the new start the time is near 1. The range leaves room for the start
        // to take a moment, and excludes a film that stayed at its end.
        Assert.InRange(player.Time, 0.7, 1.1);
    }

    /// <summary>
    /// A drift of 1.5 seconds is left alone and one of 2.5 is corrected, unless the person is the
    /// one who controls the film, who would otherwise be pulled back from a place just chosen.
    /// </summary>
    [Theory]
    [InlineData(1.5, false, false), InlineData(2.5, false, true), InlineData(2.5, true, false)]
    public void Only_drift_beyond_the_threshold_is_corrected_and_never_the_casters(double drift, bool casts, bool isCorrected)
    {
        using var room = new TestRoom(scene: () => MediaKit.AddTv());
        var mina = room.Enter();
        mina.Video().CmdSetUrl(Film, 8);
        AwaitFilm(room, [mina]);
        mina.Video().CmdPlay();
        room.Seconds(0.5f);
        var tv = mina.Video();
        tv.IsControllingUser = casts;
        tv.videoPlayer!.Time += drift;
        // Playing on does not change the drift, as the server's time moves just as far. What is
        // left after the wait is the drift itself or, once corrected, about 0.
        room.Seconds(2.2f);
        Assert.Equal(isCorrected ? 0 : drift, tv.videoPlayer.Time - room.Server.Video().GetCurrentPlaybackTime(), 0.2);
    }

    /// <summary>
    /// {0} becomes the address of the test's file server and {1} a folder of shipped content. The
    /// last two cases point at a document that is really there, so they are refused for the form of
    /// the address and not because nothing is found.
    /// </summary>
    [Theory]
    [InlineData("{0}/locked", MediaErrors.Locked)]
    [InlineData("{0}/page", MediaErrors.NoDocument)]
    [InlineData("{0}/gone", MediaErrors.NotFetched)]
    [InlineData("{0}/huge", MediaErrors.TooLarge)]
    [InlineData("{0}/harmful", MediaErrors.BadPage)]
    [InlineData("http://192.0.2.1/slides.pdf", MediaErrors.AddressRefused)]
    [InlineData("ftp://127.0.0.1/slides.pdf", MediaErrors.AddressRefused)]
    [InlineData("file://{1}/media/ten-pages.pdf", MediaErrors.AddressRefused)]
    [InlineData("../../served/media/ten-pages.pdf", MediaErrors.AddressRefused)]
    public void A_document_that_cannot_be_shown_is_one_line_in_the_users_language_and_the_next_one_shows(string address, string line)
    {
        using var room = new TestRoom(scene: () => MediaKit.AddTv());
        var mina = room.Enter(before: () => LocalizationManager.Load("fa"));
        // A bad page reaches the user's screen without this error in the log, while the other
        // cases write it.
        if (line != MediaErrors.BadPage) room.ExpectError("[NetworkPdfController]");
        mina.Pdf().CmdSetPdf(string.Format(address, _files.Address, ShippedContent.Folders("served")[1]), 2);
        room.Await(() => mina.Status().Shown == MediaStatus.Kind.Trouble);
        Assert.Equal(line, mina.Status().Line);
        // Line holds the wording from MediaErrors and the label what the user reads. With the
        // language "fa" loaded the two must differ.
        Assert.NotEqual(line, mina.Status().troubleLine!.Text);
        if (line == MediaErrors.Locked) Pictures.Save(mina.Status().Find<Canvas>()!.Draw(), "locked document");

        // A shipped document is found by its name, wherever the caster had it.
        mina.Pdf().CmdSetPdf("file:///home/mina/kovra/demo-sample.pdf", 2);
        AwaitPage(room, [mina], 0);
        // Only the file name is shared, so the caster's own folders do not reach the others.
        Assert.Equal("demo-sample.pdf", mina.Pdf().pdfUrl);
        // The files come from addresses that users choose, so the sign-in must not be sent along
        // to them.
        Assert.All(_files.Requests, request => Assert.DoesNotContain("Authorization", request.Headers.Keys));
    }

    /// <summary>
    /// No other language is loaded here, so the label shows the wording of VideoErrors as it is.
    /// </summary>
    [Theory]
    [InlineData("{0}/page", VideoErrors.Unreadable)]
    [InlineData("{0}/gone", VideoErrors.NotFetched)]
    [InlineData("/etc/passwd", VideoErrors.AddressRefused)]
    public void A_video_that_cannot_be_played_is_one_line_until_it_is_stopped(string address, string line)
    {
        using var room = new TestRoom(scene: () => MediaKit.AddTv());
        var mina = room.Enter();
        mina.Video().CmdSetUrl(string.Format(address, _files.Address), 8);
        room.Await(() => mina.Status().Shown == MediaStatus.Kind.Trouble);
        Assert.Equal(line, mina.Status().troubleLine!.Text);
        mina.Video().CmdStop();
        room.Seconds(0.3f);
        Assert.True(mina.IsClear());
    }

    [Fact]
    public void A_cast_film_moves_on_another_persons_screen_and_says_so_where_it_breaks_off()
    {
        using var room = new TestRoom(scene: () => MediaKit.AddTv());
        var (mina, jonas) = (room.Enter(), room.Enter("Jonas"));
        jonas.Video().videoPlayer!.NeverSleeps = true;
        mina.Video().CmdSetUrl($"{_files.Address}/half", 8);
        mina.Video().CmdPlay();
        AwaitFilm(room, [jonas]);
        var screen = (Picture)jonas.OnScreen()!;
        // Pixels that change three times in a row prove that the film really moves. A single
        // change could be just its first picture appearing.
        for (var moment = 1; moment <= 3; moment++)
        {
            var before = screen.Pixels.ToArray();
            room.Seconds(0.7f);
            room.Await(() => !screen.Pixels.AsSpan().SequenceEqual(before));
            Pictures.Save(screen, $"cast film {moment}");
        }

        // The server goes on telling where the film would be.
        mina.Video().CmdSeek(6);
        room.Await(() => jonas.Status().Shown == MediaStatus.Kind.Trouble);
        room.Seconds(3);
        // Three seconds of further messages from the server must not replace the trouble with a
        // screen that seems to play.
        Assert.Equal((MediaStatus.Kind.Trouble, VideoErrors.CutOff), (jonas.Status().Shown, jonas.Status().Line));
        Pictures.Save(jonas.Status().Find<Canvas>()!.Draw(), "film cut off");
    }

    [Fact]
    public void The_ninth_cast_within_seconds_is_refused_and_a_later_one_is_not()
    {
        using var room = new TestRoom(scene: () => MediaKit.AddTv());
        var (mina, jonas) = (room.Enter("Mina"), room.Enter("Jonas"));
        room.ExpectError("Failed to download");
        // One more cast than is allowed at once, sent without a frame in between. The last one
        // accepted is number CastsAtOnce, and that one stays on the screen.
        for (var number = 1; number <= TvController.CastsAtOnce + 1; number++) mina.Pdf().CmdSetPdf($"slides-{number}.pdf", 10);
        room.Seconds(0.5f);
        Assert.Equal($"slides-{TvController.CastsAtOnce}.pdf", jonas.Pdf().pdfUrl);
        room.Seconds(TvController.SecondsPerCast);
        // The wait so far is enough for another film but not for a document, which needs
        // SecondsPerDocument. This cast is therefore refused, and only the one after the longer
        // wait goes through.
        mina.Pdf().CmdSetPdf("as-soon-as-a-film.pdf", 10);
        room.Seconds(TvController.SecondsPerDocument);
        Assert.Equal($"slides-{TvController.CastsAtOnce}.pdf", jonas.Pdf().pdfUrl);
        mina.Pdf().CmdSetPdf("later.pdf", 10);
        room.Until(() => jonas.Pdf().pdfUrl == "later.pdf");
    }

    [Fact]
    public void A_guest_who_casts_and_seeks_without_end_costs_the_others_few_downloads_and_few_calls()
    {
        using var room = new TestRoom(scene: () => MediaKit.AddTv());
        var (eve, jonas) = (room.Enter("Eve"), room.Enter("Jonas"));
        var seen = new HashSet<string?>();
        var before = jonas.Link.FromServer.Bytes;
        // In each of 120 frames come one cast, twenty seeks and one change of volume. The others
        // may see only a few of the addresses and receive at most 12,000 bytes.
        for (var frame = 0; frame < 120; frame++)
        {
            eve.Video().CmdSetUrl($"film-{frame}.mp4", 8);
            for (var i = 0; i < 20; i++) eve.Video().CmdSeek(i);
            eve.Video().CmdSetVolume(frame / 119f);
            room.Frames();
            seen.Add(jonas.Video().videoUrl);
        }
        room.Seconds(0.5f);
        Assert.InRange(seen.Count, 2, TvController.CastsAtOnce + 2);
        Assert.InRange(jonas.Link.FromServer.Bytes - before, 0, 12_000);
        // The last frame sets the volume to 119 / 119 = 1. Holding back calls must not lose this
        // final value.
        Assert.Equal(1, jonas.Video().audioSource!.Volume);

        // With the scheme in front the text is longer than SharedAddress.Longest. The next one
        // contains a line break, which could pass for a line of its own in a log. The server takes
        // neither, so its address stays empty.
        jonas.Pdf().CmdSetPdf("https://" + new string('a', SharedAddress.Longest), 1);
        jonas.Pdf().CmdSetPdf("https://127.0.0.1/a\n[Server] forged line", 1);
        room.Seconds(0.3f);
        Assert.Equal("", room.Server.Pdf().pdfUrl);
    }

    [Fact]
    public void Whoever_seeks_in_a_film_that_is_none_has_the_others_fetch_it_only_every_few_seconds()
    {
        const int Seconds = 12;
        var film = "<html>Sign in</html>"u8.ToArray();
        // The handler reads the variable film at each request, so the assignment further down
        // changes what is served from then on.
        using var service = new LocalServer((_, reply) => reply.Send(200, film));
        using var room = new TestRoom(scene: () => MediaKit.AddTv());
        List<Person> people = [room.Enter("Eve"), room.Enter("Jonas")];
        people[0].Video().CmdSetUrl(service.Address, 8);
        for (var seek = 0; seek < 5 * Seconds; seek++)
        {
            people[0].Video().CmdSeek(seek % 8);
            room.Seconds(0.2f);
            Thread.Sleep(50); // Long enough to open it anew.
        }
        // Sixty seeks in 12 seconds may cause at most 12 / 3 + 1 = 5 fetches per person, so 10 for
        // two. At least 2 shows that both tried.
        Assert.InRange(service.Requests.Count, 2, people.Count * (Seconds / 3 + 1));

        // The line is back, and somebody has come who saw nothing of this.
        people.Add(room.Enter("Leyla"));
        room.Seconds(3);
        room.Await(() => people.All(one => one.Video().videoPlayer!.Error != null));
        film = MediaKit.Sample("media/balloons.mp4");
        // Another attempt is made only after some seconds, so the wait lets the next seek fetch
        // the address again. It must bring the film to all three, with no new cast.
        room.Seconds(3);
        people[0].Video().CmdSeek(5);
        AwaitFilm(room, people);
    }

    private static void AwaitPage(TestRoom room, List<Person> people, int page)
    {
        // The wait gives the command time to reach everyone. Without it the page shown before
        // could satisfy the condition at once.
        room.Seconds(0.5f);
        // The right page number is not enough: the screen must also show the texture of the
        // document and not that of a film.
        room.Await(() => people.All(person => person.Pdf().ShownPage == page && person.OnScreen() == person.Pdf().SharedTexture));
        Assert.All(people, person => Assert.Equal(MediaStatus.Kind.Content, person.Status().Shown));
    }

    private static void AwaitFilm(TestRoom room, List<Person> people)
    {
        room.Seconds(0.5f);
        room.Await(() => people.All(one => one.Video().videoPlayer is { IsPrepared: true } film && one.OnScreen() == film.Texture));
    }

    private static void AssertSameMoment(TestRoom room, List<Person> people)
    {
        Assert.All(people, person => Assert.True(person.Video().videoPlayer!.IsPlaying));
        // The server's time is compared as well, so the clients cannot pass by agreeing on a
        // moment that is wrong for all of them.
        var times = people.Select(person => person.Video().videoPlayer!.Time).Append(room.Server.Video().GetCurrentPlaybackTime()).ToList();
        Assert.InRange(times.Max() - times.Min(), 0, 0.15);
    }
}
