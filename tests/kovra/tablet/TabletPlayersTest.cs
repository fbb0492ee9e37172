/*
 * Drives the tablet's slide and film apps by presses and checks what reaches the shared screen.
 * The presses go to a person's own tablet, the casts travel over that person's line to the server,
 * and the results are read from Room.Server, from another person's copy or from the labels on a
 * tablet. Because answers take time, a test waits for a state with Await or Until, or lets a fixed
 * time pass before it checks that something did not happen.
 */
using Kovra.Engine;
using Kovra.Network;
using Kovra.Tests.Media;
using Kovra.UI;

namespace Kovra.Tests.Tablets;

/// <summary>
/// xUnit builds a new instance for each case, so a cast or a used-up allowance of one test never
/// reaches the next.
/// </summary>
public sealed class TabletPlayersTest : IDisposable
{
    private readonly TabletRoom _place = new();
    private readonly Person _mina;

    public TabletPlayersTest() => _mina = _place.Enter();

    private TestRoom Room => _place.Room;

    public void Dispose() => _place.Dispose();

    /// <summary>
    /// Pages count from zero. Previous on the first page changes nothing, and two rounds with two
    /// presses of Next each lead to page 4, which the tablet writes as "5 / 10".
    /// </summary>
    [Fact]
    public void Slides_are_cast_from_the_page_in_hand_and_stopped_twice()
    {
        var jonas = Room.Enter("Jonas");
        _place.OpenSlides(_mina);
        _mina.Press("Previous");
        // The first round casts at page 1 and turns to 2. The second turns to 3 while nothing is
        // cast, so the new cast must begin there and not where the last one ended.
        for (var page = 1; page < 4; page += 2)
        {
            _mina.Press("Next");
            _mina.Press("Cast");
            Room.Await(() => jonas.Pdf().ShownPage == page);
            _mina.Press("Next");
            Room.Await(() => jonas.Pdf().ShownPage == page + 1);
            _mina.Press("Cast");
            Room.Until(jonas.IsClear);
        }
        Assert.True(_mina.Reads("5 / 10"));
    }

    [Theory]
    [InlineData("Slides", "Agenda.pdf", "Balloons.mp4")]
    [InlineData("Video", "Balloons.mp4", "Agenda.pdf")]
    public void An_app_without_a_file_offers_those_that_it_can_open(string app, string offered, string other)
    {
        _mina.OpenApp(app);
        _mina.Press("OpenFiles");
        // The offered file has to be there first: in a list that is still empty the other one
        // would be missing anyway.
        Room.Await(() => _mina.Reads(offered));
        Assert.False(_mina.Reads(other));
    }

    [Fact]
    public void The_demo_files_reach_others_by_their_names_alone()
    {
        _place.OpenFiles(_mina);
        _mina.Press("Demo");
        _mina.Press("File_Demo PDF");
        Room.Await(() => _mina.Reads("1 / 4"));
        _mina.Press("Cast");
        // The server holds the bare name, without the address of a backend in front of it.
        Room.Until(() => Room.Server.Pdf().pdfUrl == "demo-sample.pdf");

        // Back leads to the list of demo files, so Demo need not be pressed a second time.
        _mina.Press("Back");
        _mina.Press("File_Demo Video");
        Room.Await(() => _mina.Find<VideoPlayer>("Video").IsPlaying);
        _mina.Press("Cast");
        Room.Until(() => Room.Server.Video().videoUrl == "underwater-360.mp4");
    }

    [Fact]
    public void A_download_that_is_left_or_fails_leaves_the_former_document_to_be_cast()
    {
        var slides = _place.OpenSlides(_mina);
        // Open returns at once, whereas OpenSlides would wait for the loading to end. Opening the
        // next file below is what leaves this download.
        _place.Open(_mina, "Slow.pdf");
        Room.Await(() => slides.progressFill is { IsActive: true, FillAmount: > 0.4f });
        _mina.SaveTabletPicture("slides loading");

        Room.ExpectError("The document is not valid");
        // The backend answers this one with bytes that are no PDF, so the download succeeds and
        // the reading of the document fails.
        _place.Open(_mina, "گزارش فصل.pdf");
        Room.Await(() => _mina.Reads("This file is damaged"));
        _mina.Press("Cast");
        // The address begins with that of the backend, so its end is compared; it is the document
        // opened first, not one of the two that came after.
        Room.Until(() => Room.Server.Pdf().pdfUrl?.EndsWith("ten-pages.pdf") == true);
    }

    [Fact]
    public void Whoever_has_lost_the_screen_to_another_host_no_longer_turns_its_pages()
    {
        var hers = _place.OpenSlides(_mina, "Agenda.pdf");
        _mina.Press("Cast");
        var sara = _place.Enter("Sara");
        _place.OpenSlides(sara);
        // Sara casts from page 1, which Mina's document of a single page does not have. A page
        // that came from Mina would therefore show in the last check.
        sara.Press("Next");
        sara.Press("Cast");
        Room.Until(() => !hers.isCasting, mostSeconds: 1);
        Assert.True(_mina.Reads("Your cast has ended"));
        _mina.Press("Previous");
        // Gives a wrongly sent turn of the page time to arrive before the page is compared.
        Room.Seconds(0.5f);
        Assert.Equal(1, Room.Server.Pdf().currentPage);
    }

    /// <summary>
    /// The first case fails by its address, which is longer than SharedAddress.Longest. The second
    /// uses up the casts allowed at once, so that the press of Cast is the one too many.
    /// </summary>
    [Theory]
    [InlineData("Signed.pdf", 0, "The address of this file is too long")]
    [InlineData("Agenda.pdf", TvController.CastsAtOnce, BoundedComponent.TooFast)]
    public void A_cast_that_no_screen_takes_ends_at_once_and_the_presenter_alone_is_told_why(string file, int castsBefore, string reason)
    {
        var sara = _place.Enter("Sara");
        var slides = _place.OpenSlides(_mina, file);
        for (var cast = 0; cast < castsBefore; cast++) _mina.Pdf().CmdSetPdf("demo-sample.pdf", 2);
        _mina.Press("Cast");
        Room.Until(() => !slides.isCasting && _mina.Reads(reason), mostSeconds: 1);
        Assert.False(sara.Reads(reason));
    }

    [Fact]
    public void Whoever_has_lost_the_right_to_cast_since_they_signed_in_is_told_though_the_server_says_nothing()
    {
        // The rules are added in the server's world and not in that of Jonas, so his tablet still
        // lets him cast. As no refusal comes back, the tablet has to give up by itself, within six
        // seconds.
        Room.Server.Do(() => new SceneObject("Rules").Add<KovraRoomSettings>());
        var jonas = _place.Enter("Jonas", admin: false);
        var slides = _place.OpenSlides(jonas);
        jonas.Press("Cast");
        Room.Until(() => !slides.isCasting && jonas.Reads("The screen did not take your cast"), mostSeconds: 6);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Of_slides_and_a_film_that_two_people_cast_at_the_same_moment_the_later_one_is_seen(bool isFilmLater)
    {
        var sara = _place.Enter("Sara");
        _place.OpenSlides(_mina);
        _place.OpenVideo(sara);
        // With the same delay on both lines the casts arrive in the order of the presses, and
        // neither person has heard of the other's cast when pressing.
        foreach (var person in (Person[])[_mina, sara]) person.Link.Set(delaySeconds: 0.1);
        foreach (var person in isFilmLater ? (Person[])[_mina, sara] : [sara, _mina]) person.Press("Cast");
        Room.Seconds(1);
        // The pair tells whether slides and whether a film are on the screen. For a later film it
        // must be (false, true): the earlier cast is gone, not merely covered.
        Assert.Equal((!isFilmLater, isFilmLater), (Room.Server.Pdf().pdfUrl != "", Room.Server.Video().videoUrl != ""));
    }

    [Fact]
    public void Slides_that_are_stopped_and_at_once_cast_again_still_turn_on_a_slow_line()
    {
        _place.OpenSlides(_mina);
        _mina.Link.Set(delaySeconds: 0.5);
        _mina.Press("Cast");
        // Longer than the way there and back at half a second each, so the first cast is confirmed
        // before it is stopped.
        Room.Seconds(1.5f);
        _mina.Press("Cast");
        // Follows the stop without a wait, so the server's answer to the stop comes back when the
        // new cast has already begun. Taken for the end of that one, it would keep Next from
        // turning the page.
        _mina.Press("Cast");
        Room.Seconds(1.5f);
        _mina.Press("Next");
        Room.Until(() => Room.Server.Pdf().currentPage == 1, mostSeconds: 1);
    }

    [Theory]
    [InlineData("Slides")]
    [InlineData("Video")]
    public void A_refused_cast_leaves_alone_what_somebody_else_shows(string app)
    {
        var (tv, sara) = (Room.Server.Video(), _place.Enter("Sara"));
        if (app == "Slides") _place.OpenSlides(_mina);
        else _place.OpenVideo(_mina);
        // OpenVideo returns while the film runs, so this press pauses it.
        if (app == "Video") _mina.Press("Play");
        // Slides and films are both used up, so the same loop serves either case.
        for (var cast = 0; cast < TvController.CastsAtOnce; cast++)
        {
            _mina.Pdf().CmdSetPdf("demo-sample.pdf", 2);
            _mina.Video().CmdSetUrl("underwater-360.mp4", 9);
        }
        // Lets Mina's casts arrive first; otherwise one of them could replace what Sara shows.
        Room.Seconds(0.2f);
        sara.Video().CmdSetUrl("talk.mp4", 600);
        sara.Video().CmdSeek(300);
        sara.Video().CmdPlay();
        Room.Until(() => _mina.Video().isPlaying);

        _mina.Press("Cast");
        Room.Until(() => _mina.Reads(BoundedComponent.TooFast), mostSeconds: 1);
        Assert.Equal(("talk.mp4", true), (tv.videoUrl, tv.isPlaying));
        // Sara began at 300 seconds. A range from there shows that her film was neither rewound
        // nor replaced, while it may have run on during the test.
        Assert.InRange(Room.Server.Do(tv.GetCurrentPlaybackTime), 300, 310);
    }

    [Fact]
    public void A_presenter_who_is_back_from_a_lost_line_opens_the_slides_at_the_first_page_and_casts_anew()
    {
        Room.Enter("Jonas");
        _place.OpenSlides(_mina);
        _mina.Press("Next");
        _mina.Press("Cast");
        Room.Until(() => Room.Server.Pdf().currentPage == 1);
        _mina.LoseLine();
        _mina.TakeOutTablet();
        _mina.OpenApp("Slides");
        Assert.True(_mina.Reads("No document is open"));
        _place.OpenSlides(_mina);
        Assert.True(_mina.Reads("1 / 10"));
        // Two presses bring the tablet to page 2, while the server still has page 1 from before
        // the line was lost. That tells a tablet that turns alone from one that still casts.
        _mina.Press("Next");
        _mina.Press("Next");
        Room.Seconds(0.5f);
        Assert.Equal(1, Room.Server.Pdf().currentPage);
        _mina.Press("Cast");
        Room.Until(() => Room.Server.Pdf().currentPage == 2);
    }

    [Fact]
    public void A_guest_watches_alone_and_is_told_why()
    {
        var jonas = _place.Enter("Jonas", admin: false);
        // Here the rules are in Jonas's own world, so his tablet refuses at once and no wait is
        // needed.
        jonas.Do(() => new SceneObject("Rules").Add<KovraRoomSettings>());
        var slides = _place.OpenSlides(jonas);
        jonas.Press("Cast");
        Assert.True(jonas.Reads("Only hosts can cast"));
        // Calls the method past the button, which shows that the refusal does not depend on the
        // button alone.
        jonas.Do(slides.CastToTv);
        Assert.False(slides.isCasting);
    }

    [Fact]
    public void A_cast_video_follows_pause_seek_and_volume_and_is_heard_on_the_tablet_again_afterwards()
    {
        var player = _place.OpenVideo(_mina);
        var tv = Room.Server.Video();
        _mina.Press("Cast");
        Room.Until(() => tv.isPlaying);
        // While the film is cast, the tablet is silent and the sound comes from the screen.
        Assert.True(player.SoundSource!.Mute);

        _mina.Press("Play");
        // A press on a slider hits its middle: 4 of the film's 8 seconds here, and 0.5 for Level
        // below.
        _mina.Press("Time");
        _mina.Press("Sound");
        _mina.Press("Level");
        Room.Seconds(0.3f);
        Assert.False(tv.isPlaying);
        // The tolerance is smaller than the 0.3 seconds waited, so a film that ran on after the
        // seek would fail here.
        Assert.Equal(4, Room.Server.Do(tv.GetCurrentPlaybackTime), 0.1);
        Assert.Equal(0.5, tv.currentVolume, 0.02);

        _mina.Press("Play");
        Room.Until(() => tv.isPlaying);
        _mina.Press("Cast");
        Room.Until(() => !tv.isPlaying, mostSeconds: 1);
        Assert.False(player.SoundSource.Mute || _mina.Video().IsControllingUser);
        // The volume set during the cast is kept for the tablet's own sound.
        Assert.Equal(tv.currentVolume, player.SoundSource.Volume);

        // Its last picture still hangs there.
        _mina.Press("Clear");
        Room.Seconds(0.5f);
        Assert.True(_mina.IsClear());
    }

    [Fact]
    public void A_video_that_is_cast_while_it_still_loads_comes_to_the_screen()
    {
        _place.Open(_mina, "Balloons.mp4");
        _mina.Press("Cast");
        // Proves that the press really came before the film was ready; otherwise the test would
        // say nothing about loading.
        Assert.False(_mina.Find<VideoPlayer>("Video").IsPrepared);
        Room.Await(() => Room.Server.Video().isPlaying);
        Assert.Equal(8, Room.Server.Video().serverVideoDuration, 0.1);
    }

    [Fact]
    public void A_video_that_has_run_out_begins_anew_for_the_room()
    {
        var player = _place.OpenVideo(_mina);
        // Waits for the film to reach its end. A cast from that place would have nothing left to
        // show, so it must begin near zero.
        Room.Until(() => !player.IsPlaying);
        _mina.Press("Cast");
        Room.Until(() => Room.Server.Video().isPlaying, mostSeconds: 1);
        Assert.InRange(Room.Server.Do(Room.Server.Video().GetCurrentPlaybackTime), 0, 1);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_video_goes_on_where_it_was_put_away_or_where_the_screen_has_come_to(bool casts)
    {
        var player = _place.OpenVideo(_mina);
        Room.Seconds(1);
        if (casts) _mina.Press("Cast");
        _mina.Press("Button_Home");
        // Taken when the app has just been left. Without a cast the film resumes here, at about 1
        // second; with one the screen has gone on for 2 seconds, and the tablet must join it at
        // about 3.
        var left = player.Time;
        Room.Seconds(2);
        _mina.Press("App_Video");
        Room.Await(() => player.IsPlaying);
        Assert.Equal(casts ? Room.Server.Do(Room.Server.Video().GetCurrentPlaybackTime) : left, player.Time, 0.3);
    }

    [Fact]
    public void Opening_another_video_ends_the_cast()
    {
        _place.OpenVideo(_mina);
        _mina.Press("Cast");
        Room.Until(() => Room.Server.Video().isPlaying);
        // Even the same file counts as another video: opening it gives up the control of the
        // screen.
        _place.OpenVideo(_mina);
        Room.Until(() => !Room.Server.Video().isPlaying, mostSeconds: 1);
        Assert.False(_mina.Video().IsControllingUser);
    }

    [Fact]
    public void However_often_somebody_clicks_in_their_own_film_the_last_place_is_soon_seen()
    {
        var player = _place.OpenVideo(_mina);
        player.NeverSleeps = true;
        _mina.Press("Play");
        // Thirty jumps between second 1 and second 7, a quarter of a second apart. If they were
        // worked off one by one, the last place would be seen late.
        for (var click = 0; click < 30; click++)
        {
            player.Time = click % 2 == 0 ? 1 : 7;
            Room.Seconds(0.25f);
        }
        // ToArray takes a copy, as the comparison below needs the old picture even if the texture
        // is written in place.
        var (before, clickedAt) = (player.Texture!.Pixels.ToArray(), _mina.World.Clock.UnscaledNow);
        _mina.Press("Time");
        Room.Seconds(0.2f);
        Room.Await(() => !player.Texture!.Pixels.AsSpan().SequenceEqual(before));
        Assert.InRange(_mina.World.Clock.UnscaledNow - clickedAt, 0, 1);
    }

    [Fact]
    public void The_tutorial_waits_for_a_press_seeks_while_paused_and_is_prepared_once()
    {
        _mina.OpenApp("Tutorial");
        var player = _mina.Own<TutorialVideoPlayerUI>().Find<VideoPlayer>()!;
        Room.Await(() => player.IsPrepared);
        _mina.Press("Time");
        Assert.False(player.IsPlaying);
        Assert.Equal(player.Length / 2, player.Time, 0.1);

        _mina.Press("Play");
        // OpenApp goes by way of the home page, so the running film is left and found again. No
        // wait follows: it must still be prepared, and paused.
        _mina.OpenApp("Tutorial");
        Assert.True(player is { IsPrepared: true, IsPlaying: false });
        _mina.Press("Play");
        Room.Until(() => !player.IsPlaying);
        // The slider runs from 0 to 1 and must stand at its very end when the film is over.
        Assert.Equal(1, _mina.OnTablet<Slider>("Time").Value);
    }

    /// <summary>
    /// Fractions are cut and not rounded, so 75.9 gives 01:15. 3725 is one hour, two minutes and
    /// five seconds, and 90000 stays at 25 hours instead of becoming a day.
    /// </summary>
    [Theory]
    [InlineData(75.9, "01:15")]
    [InlineData(3725, "1:02:05")]
    [InlineData(90000, "25:00:00")]
    public void The_tutorial_shows_hours_only_when_there_are_any(double seconds, string expected) =>
        Assert.Equal(expected, TutorialVideoPlayerUI.FormatTime(seconds));
}
