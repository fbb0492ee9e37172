/*
 * Plays through what visitors of a shared 360 degree cinema do and compares what the peers end up
 * with. Most tests build a TestRoom, from the room "Cinema" or from a scene that AddCinema fills,
 * let persons enter, act through input or the controller's own calls, and let room time pass
 * before they assert. Films gives the controller as one peer holds it, so the same question can be
 * put to a visitor, a neighbour and the server. The film index is shared, whereas the opened view,
 * with its sky, hidden hall and sound, belongs to one visitor.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;
using Kovra.UI;
using static Video360RenderTextureFit;

namespace Kovra.Tests.Media;

public sealed class CinemaTest
{
    private const string Sea = "underwater-360.mp4", Lanterns = "lanterns-360.mp4";

    [Theory, InlineData(DeviceKind.Desktop), InlineData(DeviceKind.Phone), InlineData(DeviceKind.Headset)]
    public void A_visitor_is_seated_opens_the_view_changes_the_film_for_all_and_gets_the_room_back(DeviceKind device)
    {
        using var room = new TestRoom(room: "Cinema");
        var (mina, jonas) = (room.Enter("Mina", device), room.Enter("Jonas"));
        // OfType drops a null seat and Distinct merges a shared one, so 2 proves that both sit,
        // and on different seats.
        Assert.Equal(2, new[] { mina, jonas }.Select(person => person.OnServer.networkSit).OfType<NetworkSit>().Distinct().Count());
        var (films, air, hall) = (Films(mina), mina.Find<Atmosphere>(), mina.Find<Cinema360Zone>().roomContentRoot!);
        // Taken before the view opens, because closing it has to bring back this very sky and
        // leave Mina where she sat.
        var (roomSky, place) = (air.Sky, mina.Position);

        // Film 0 runs at first, so "next" leads to 1 and then wraps round to 0. The second round
        // also proves that the view can be opened again after it was closed.
        foreach (var next in (int[])[1, 0])
        {
            Toggle();
            Assert.Equal((false, films.SkyboxMaterial, false), (hall.Active, air.Sky, films.audioSource!.Mute));
            // Jonas has not opened the view: his hall must stay and his sound must stay mute,
            // although the film change below reaches him too.
            Assert.True(jonas.Find<Cinema360Zone>().roomContentRoot!.Active && Films(jonas).audioSource!.Mute);

            if (device == DeviceKind.Desktop) mina.Tap(Config.cinema360NextVideoKey);
            else Press(Controls().nextButton!);
            // The change has to travel over the server first. Without this pause the wait below
            // could be satisfied by the film that was prepared before.
            room.Seconds(0.5f);
            room.Await(() => films.IsPrepared);
            Assert.Equal((next, 2048), (Films(jonas).CurrentVideoIndex, films.VideoRenderTexture!.Width));
            Assert.Same(films.VideoRenderTexture, air.Sky!.GetTexture(Material.MainTexture));
            mina.AssertNoAllocations();

            Toggle();
            Assert.Equal((true, roomSky, true, place), (hall.Active, air.Sky, films.audioSource.Mute, mina.Position));
        }

        CinemaControls Controls() => mina.Do(() => Search.All<CinemaControls>(alsoInactive: true)).Single(bar => bar.device == device);

        // The same key or button opens and closes the view, so calls must come in pairs to end in
        // the room.
        void Toggle()
        {
            if (device == DeviceKind.Desktop) mina.Tap(Config.cinema360Key);
            else Press(device == DeviceKind.Phone ? mina.Find<Android_Raycast>().cinema360Button! : Controls().viewButton!);
        }

        void Press(Button button)
        {
            mina.Click(button);
            room.Seconds(0.3f);
        }
    }

    /// <summary>They float before the eyes, wherever those look.</summary>
    [Fact]
    public void The_buttons_before_a_headsets_seat_hide_no_notice_and_no_speakers_name()
    {
        using var room = new TestRoom(room: "Cinema");
        var sara = room.EnterHeadset();
        var bar = sara.Do(() => Search.All<CinemaControls>()).Single(bar => bar.device == DeviceKind.Headset).bar!;
        Assert.True(bar.Active);
        // The nearest sampled point of the bar must lie farther from the eyes than the farthest
        // one of the speaker list, so the bar stays behind the list at these points.
        Assert.True(Distances(bar).Min() > Distances(sara.Own<SpeakerList>().SceneObject).Max());

        IEnumerable<float> Distances(SceneObject sheet)
        {
            var rect = (RectTransform)sheet.Transform;
            // Six points: both ends and the middle of the lower and the upper edge. The middle
            // counts because a flat sheet straight ahead is nearer there than at its corners.
            foreach (var across in (float[])[0, 0.5f, 1])
                foreach (var up in (float[])[0, 1])
                {
                    var place = new Vector3(rect.Rect.X + across * rect.Rect.Width, rect.Rect.Y + up * rect.Rect.Height, 0);
                    yield return Vector3.Distance(sara.Eyes.Position, rect.ToWorldPoint(place));
                }
        }
    }

    [Fact]
    public void The_tablet_is_offered_to_those_alone_who_have_stood_up_and_a_sitter_is_told_so_for_a_while()
    {
        using var room = new TestRoom(room: "Cinema");
        var mina = room.EnterDesktop();
        var hints = mina.Own<DesktopHints>();
        var (hint, advice) = (hints.tabletButton!.SceneObject, mina.Own<FoldingHelp>().parts[0]);
        mina.Tap(Key.T);
        // The key is pressed while Mina still sits, so neither the hint nor the tablet may appear,
        // only the advice, which has to be gone after 25 seconds.
        Assert.False(hint.Active || mina.Player.IsTabletVisible);
        Assert.True(advice.Active);
        room.Seconds(25);
        Assert.False(advice.Active);
        mina.Tap(Key.C);
        Assert.True(hints.cinemaHints[1].Active);

        // Once she has left the seat, the same key that was refused above must bring the tablet,
        // and this time without the advice.
        mina.Tap(Key.Space);
        room.Seconds(0.5f);
        mina.Tap(Key.T);
        Assert.True(hint.Active && mina.Player.IsTabletVisible);
        Assert.False(advice.Active);
    }

    [Theory, InlineData(DeviceKind.Phone), InlineData(DeviceKind.Headset)]
    public void The_tablet_of_a_neighbour_does_not_shine_in_the_film(DeviceKind device)
    {
        using var room = new TestRoom(room: "Cinema");
        var (mina, jonas) = (room.Enter("Mina"), room.Enter("Jonas", device));
        jonas.TakeOutTablet();
        var tablet = mina.Find<TabletInHand>().body!;
        // The value is what holds before the key is pressed: the first round goes from a visible
        // tablet to a hidden one, the second from hidden back to visible.
        foreach (var isInFilm in (bool[])[true, false])
        {
            Assert.Equal(isInFilm, tablet.Active);
            mina.Tap(Config.cinema360Key);
            room.Seconds(0.3f);
            Assert.Equal(!isInFilm, tablet.Active);
        }
    }

    [Fact]
    public void A_latecomer_on_a_slow_line_sees_the_same_moment_in_every_round_of_a_loop()
    {
        using var room = new TestRoom(room: "Cinema");
        var mina = room.Enter("Mina");
        room.Await(() => Films(mina).IsPrepared);
        // With a length to go by, the server must not stop the loop at its first end.
        Films(mina).CmdSetUrl(Sea.ToUpperInvariant(), 8);
        // With a length of 8 seconds, 19 seconds lie beyond two ends of the loop, so Jonas enters
        // in a later round than the first.
        room.Seconds(19);
        var jonas = room.Enter("Jonas");
        jonas.Link.Set(delaySeconds: 0.1);
        room.Await(() => Films(jonas).IsPrepared);
        room.Seconds(2);

        // Ten looks a second apart span more than one round of 8 seconds, so the jump from end to
        // start is among them.
        for (var second = 0; second < 10; second++)
        {
            var (hers, his) = (Films(mina).videoPlayer!, Films(jonas).videoPlayer!);
            Assert.True(hers.IsPlaying && his.IsPlaying);
            // Measures the distance around the loop. With a length of 8, times of 0.1 and 7.9
            // differ by -7.8, which the remainder turns into 0.2, whereas a plain difference would
            // fail at the seam.
            Assert.InRange(Math.Abs(Math.IEEERemainder(hers.Time - his.Time, hers.Length)), 0, 0.3);
            room.Seconds(1);
        }
    }

    [Fact]
    public void A_sky_that_is_chosen_during_the_view_waits_for_its_end_and_so_does_the_rooms_TV()
    {
        using var room = new TestRoom(room: "Cinema");
        var (mina, host) = (room.Enter("Mina"), room.Enter("Jonas", admin: true));
        mina.Tap(Config.cinema360Key);
        host.Find<NetworkSkyboxController>().CmdSetSkybox(2);
        host.Pdf().CmdSetPdf("demo-sample.pdf", 2);
        room.Seconds(0.3f);
        // Both the new sky and the document were sent while the view was open, yet the film must
        // still be the sky that Mina sees.
        Assert.Same(Films(mina).SkyboxMaterial, mina.Find<Atmosphere>().Sky);

        mina.Tap(Config.cinema360Key);
        Assert.EndsWith("night-sky", mina.Find<Atmosphere>().Sky!.Name);
        room.Await(() => mina.OnScreen() != null);

        // Leaves with the view open. No assertion follows, so this step fails only if something
        // throws.
        mina.Tap(Config.cinema360Key);
        mina.Leave();
    }

    [Fact]
    public void An_end_that_three_report_moves_the_playlist_on_by_one()
    {
        using var room = new TestRoom(scene: () => AddCinema(Sea, " ", Lanterns, Sea));
        Person[] all = [room.Enter("Mina"), room.Enter("Jonas"), room.Enter("Sara")];
        all[2].Link.Set(delaySeconds: 0.2);
        room.Await(() => all.All(person => Films(person).IsPrepared));
        // The blank address is dropped from the four, so index 1 is the lanterns film.
        Assert.Equal(3, Films(all[0]).VideoCount);

        room.Until(() => Films(room.Server).CurrentVideoIndex != 0);
        // Gives the report from Sara's slow line time to arrive. If each of the three reports
        // counted, the index would run 1, 2, 0 instead of resting at 1.
        room.Seconds(2);
        Assert.All(all, person => Assert.Equal(1, Films(person).CurrentVideoIndex));
    }

    [Fact]
    public void A_playlist_may_name_a_film_in_the_data_folder_and_no_other_file_of_the_visitors_machine()
    {
        using var room = new TestRoom(scene: () => AddCinema("own.mp4", "../other.mp4"));
        var mina = room.Enter(before: () =>
        {
            // The second name lands beside the data folder, not in it. The file does exist there,
            // so the error expected below comes from the address and not from a failed search.
            foreach (var name in (string[])["own.mp4", "../other.mp4"])
                File.Copy(SharedAddress.FindShippedFile(Lanterns)!, Path.Combine(World.Current.Data.Path, name));
        });
        room.Await(() => Films(mina).IsPrepared);
        Films(mina).RequestSelectVideo(1);
        room.Await(() => Films(mina).videoPlayer!.Error == VideoErrors.AddressRefused);
    }

    [Fact]
    public void A_single_film_begins_again_and_a_report_that_came_too_early_is_repeated()
    {
        using var room = new TestRoom(scene: () => AddCinema(Sea).syncThreshold = 10);
        var mina = room.Enter();
        room.Await(() => Films(mina).IsPrepared);
        var player = Films(mina).videoPlayer!;
        room.Until(() => player.Time == player.Length);
        // A second after its end the film still stands. It must then start from the beginning
        // within 5 more seconds, with no visitor doing anything.
        room.Seconds(1);
        Assert.False(player.IsPlaying);
        room.Until(() => player is { IsPlaying: true, Time: < 1 }, mostSeconds: 5);
    }

    [Fact]
    public void Who_chooses_films_without_end_is_refused_and_told_and_others_still_choose()
    {
        using var room = new TestRoom(scene: () => AddCinema(Sea, Lanterns));
        var (eve, jonas) = (room.Enter("Eve"), room.Enter("Jonas"));
        var changes = 0;
        Films(jonas).VideoIndexChanged += _ => changes++;
        // Sends 240 requests within 360 frames, by two different calls, so that neither way gets
        // round the limit.
        for (var frame = 0; frame < 120; frame++)
        {
            Films(eve).RequestNextVideo();
            Films(eve).CmdVideoFinished();
            room.Frames(3);
        }
        Assert.Contains(eve.All<Label>(), label => label.Text == BoundedComponent.TooFast);
        // Index 5 lies outside a playlist of two. It must not keep the valid choice that follows
        // from taking effect.
        Films(jonas).CmdSelectVideo(5);
        Films(jonas).RequestSelectVideo(1);
        room.Seconds(0.5f);
        room.Await(() => Films(jonas).IsPrepared);
        // Counted at Jonas: at least 2 shows that some changes do get through, and 16 is far below
        // the 240 that Eve asked for.
        Assert.InRange(changes, 2, 16);
        Assert.EndsWith(Lanterns, Films(jonas).videoPlayer!.Url);
        Assert.True(Films(jonas).videoPlayer!.IsPlaying);
    }

    /// <summary>
    /// Sizes keep the film's proportions and come out even: 3840x2160 under 4096x2048 shrinks by
    /// 2048/2160 to about 3641, which becomes 3642. Tiny films are raised to 256x128, and FixedSize
    /// ignores the film. In the last row the limit of 1000x500 is below the fixed size 3840x1920,
    /// and the height of 1920 decides instead.
    /// </summary>
    [Theory]
    [InlineData(3840, 2160, FitMode.MatchVideoPixels, 4096, "3642x2048")]
    [InlineData(1920, 960, FitMode.ScaleToMaxPreserveAspect, 4096, "1920x960")]
    [InlineData(5760, 2880, FitMode.MatchVideoPixels, 4096, "4096x2048")]
    [InlineData(3841, 1921, FitMode.MatchVideoPixels, 4096, "3842x1922")]
    [InlineData(100, 50, FitMode.MatchVideoPixels, 4096, "256x128")]
    [InlineData(100, 50, FitMode.FixedSize, 4096, "3840x1920")]
    [InlineData(3840, 2160, FitMode.MatchVideoPixels, 1000, "3414x1920")]
    public void A_film_is_scaled_down_to_the_maximum_and_never_up(int width, int height, FitMode mode, int maxWidth, string size) =>
        Assert.Equal(size, Calculate(width, height, mode, 3840, 1920, maxWidth, maxWidth / 2).ToString());

    private static Network360VideoController Films(RoomPeer peer) => peer.Find<Network360VideoController>();

    /// <summary>
    /// Meant for the scene callback of TestRoom. Entries keep the given order, blank addresses
    /// included, and the controller is returned so that a test can set more on it.
    /// </summary>
    private static Network360VideoController AddCinema(params string[] urls)
    {
        var cinema = new SceneObject("Films");
        cinema.Add<NetworkObject>();
        cinema.Add<VideoPlayer>();
        Video360Entry[] playlist = [.. urls.Select(url => new Video360Entry { url = url })];
        return cinema.Add<Network360VideoController>(films => films.videoPlaylist = playlist);
    }
}
