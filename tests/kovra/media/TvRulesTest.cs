/*
 * Checks who may work a TV, which realm a cast belongs to, and how skies change the light.
 * Commands go out from a guest's client or through tablet buttons, the room is run forward, and
 * the outcome is read on the server or on another guest's screen. Several tests teleport a guest
 * into the Garden's private circle and back, since control and view of a TV depend on the realm a
 * guest stands in.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;
using Kovra.Tests.Tablets;

namespace Kovra.Tests.Media;

public sealed class TvRulesTest
{
    private const string Slides = "demo-sample.pdf";

    [Fact]
    public void A_guest_without_the_right_cannot_turn_pause_or_stop_what_the_host_shows()
    {
        using var room = new TestRoom(room: "Garden");
        var (host, eve) = (room.Enter("Mina", admin: true), room.Enter("Eve"));
        // Confirms the starting point: without this difference in rights, the attempts below would
        // prove nothing.
        Assert.True(host.Do(RoomTvCastHelper.LocalUserCanCastPdf) && !eve.Do(RoomTvCastHelper.LocalUserCanCastPdf));
        host.Pdf().CmdSetPdf(Slides, 9);
        host.Pdf().CmdSetPage(1);
        var hers = eve.Pdf();
        // Page 1 of 9 has neighbours on both sides, so next, previous, a jump to 2 or a stop would
        // each show up as a changed page.
        Action[] attempts = [hers.CmdNextPage, hers.CmdPreviousPage, () => hers.CmdSetPage(2), hers.CmdStop];
        foreach (var attempt in attempts)
        {
            eve.Do(attempt);
            room.Seconds(0.3f);
            Assert.Equal(1, room.Server.Pdf().currentPage);
        }

        host.Video().CmdSetUrl("underwater-360.mp4", 8);
        host.Video().CmdPlay();
        room.Seconds(0.3f);
        eve.Video().CmdPause();
        eve.Video().CmdStop();
        room.Seconds(0.3f);
        Assert.True(room.Server.Video().isPlaying);
    }

    [Fact]
    public void A_TV_in_a_realm_is_worked_and_seen_there_and_each_comes_back_for_who_returns()
    {
        // This spot lies inside the circle, so the TV placed here gets realm 1 while the stage's
        // TV keeps realm 0.
        var teaCorner = new Vector3(-11, 0.05f, -2);
        using var room = new TestRoom(room: "Garden", scene: () => MediaKit.AddTv("Tea TV", teaCorner));
        var (mina, jonas) = (room.Enter("Mina", admin: true), room.Enter("Jonas", admin: true));
        var outside = mina.Position;
        var changes = 0;
        mina.Do(() => RoomTvCastHelper.CastAvailabilityChanged.AddListener(() => changes++));
        Assert.Equal((1, 0), (room.Server.Pdf("Tea TV").TvRealmId, room.Server.Pdf("TV").TvRealmId));
        // Jonas stays outside throughout, so his slides keep the stage's TV in use while Mina
        // comes and goes.
        jonas.Pdf("TV").CmdSetPdf(Slides, 3);

        for (var time = 0; time < 2; time++)
        {
            Go(teaCorner, "Tea TV");
            Assert.True(mina.Pdf("TV").status!.idle!.Active, "The stage's screen stays where it is, with nothing on it.");
            Assert.False(room.Server.Do(() => RoomTvCastHelper.ConnectionCanControlTv(mina.OnServer.Owner, 0)));
            // Slides are cast on the first visit alone. On the second they have to come back from
            // what the room remembers.
            if (time == 0) mina.Pdf("Tea TV").CmdSetPdf(Slides, 3);
            room.Await(() => mina.Pdf("Tea TV").ShownPage == 0);
            // Jonas is in the other realm, so his copy of this TV must not even learn the address
            // of the slides.
            Assert.Null(jonas.Pdf("Tea TV").pdfUrl);

            Go(outside, "TV");
            room.Await(() => mina.Pdf("TV").ShownPage == 0);
            Assert.Null(mina.Pdf("Tea TV").tvScreen!.Texture);
        }

        void Go(Vector3 place, string target)
        {
            // The count starts afresh for each move, so an earlier change of realm cannot pass for
            // this one.
            changes = 0;
            mina.Player.ApplyTeleport(place, false, 0);
            room.Seconds(1);
            // Exactly one TV is on offer at a time, the one in the realm the guest has just
            // entered.
            Assert.Equal(target, Assert.Single(mina.Do(RoomTvCastHelper.GetPdfControllersForLocalPlayer)).Name);
            Assert.True(changes > 0);
        }
    }

    [Theory]
    [InlineData("Next", 1)]
    [InlineData("Cast", -1)]
    public void What_the_caster_does_to_slides_in_another_realm_reaches_the_screen_when_they_are_back(string button, int page)
    {
        using var place = new TabletRoom("Garden");
        var (room, mina) = (place.Room, place.Enter());
        var jonas = room.Enter("Jonas");
        place.OpenSlides(mina);
        mina.Press("Cast");
        room.Await(() => jonas.Pdf().ShownPage == 0);
        var outside = mina.Position;

        PressInCircle(mina, button);
        // The press was made in the circle, so the screen outside still shows the first page until
        // Mina returns.
        Assert.Equal(0, jonas.Pdf().ShownPage);

        mina.Player.ApplyTeleport(outside, false, 0);
        room.Await(() => jonas.Pdf().ShownPage == page);
    }

    /// <summary>
    /// Play pauses the film and a second Cast ends the showing, but both keep its address; Clear
    /// empties it.
    /// </summary>
    [Theory]
    [InlineData("Play", true)]
    [InlineData("Cast", true)]
    [InlineData("Clear", false)]
    public void What_the_caster_does_to_a_film_in_another_realm_reaches_the_screen_when_they_are_back(string button, bool staysOn)
    {
        using var place = new TabletRoom("Garden");
        var (room, mina) = (place.Room, place.Enter());
        var tv = room.Server.Video();
        place.OpenVideo(mina);
        mina.Press("Cast");
        room.Until(() => tv.isPlaying);
        var outside = mina.Position;

        PressInCircle(mina, button);
        Assert.True(tv.isPlaying);

        mina.Player.ApplyTeleport(outside, false, 0);
        // The held-back press must take effect within a second of the return, without another
        // press.
        room.Until(() => !tv.isPlaying, mostSeconds: 1);
        Assert.Equal(staysOn, tv.videoUrl != "");
        // The tablet was put away in the circle, so this takes it out again, which must not
        // restart or reset the film.
        mina.TakeOutTablet();
        room.Seconds(1);
        // A film that was kept must also keep its position beyond half a second, while a cleared
        // one has none.
        Assert.Equal(staysOn, room.Server.Do(tv.GetCurrentPlaybackTime) > 0.5);
    }

    [Theory]
    [InlineData("Slides", "Next")]
    [InlineData("Video", "Play")]
    public void A_cast_also_ends_the_other_kind_on_screens_for_that_alone_however_soon_the_next_press_comes(string app, string button)
    {
        using var place = new TabletRoom(scene: () =>
        {
            // Each of these screens has one kind of controller, so nothing on the screen itself
            // can end its show when the other kind is cast.
            new SceneObject("Films").Add<NetworkObject>().SceneObject.Add<NetworkVideoController>();
            new SceneObject("Papers").Add<NetworkObject>().SceneObject.Add<NetworkPdfController>();
        });
        var (room, mina) = (place.Room, place.Enter());
        if (app == "Slides") place.OpenSlides(mina);
        else place.OpenVideo(mina);
        mina.Video("Films").CmdSetUrl("underwater-360.mp4", 9);
        mina.Pdf("Papers").CmdSetPdf(Slides, 4);
        room.Seconds(0.3f);

        // With a delay of 0.1 seconds the second press comes before the server can have answered
        // the first.
        mina.Link.Set(delaySeconds: 0.1);
        mina.Press("Cast");
        mina.Press(button);
        room.Seconds(1);
        var (film, slides) = (room.Server.Video("Films").videoUrl, room.Server.Pdf("Papers").pdfUrl);
        // Casting slides must empty the film screen and leave the slides on theirs, and the other
        // way round for a film.
        Assert.Equal((app == "Video", app == "Slides"), (film != "", slides != ""));
    }

    [Fact]
    public void A_sky_changes_the_light_for_all_and_a_latecomer_and_the_first_one_brings_the_room_back()
    {
        using var room = new TestRoom(room: "Atrium");
        var (mina, jonas) = (room.Enter("Mina"), room.Enter("Jonas"));
        var day = LightOf(jonas);
        Skies(mina).CmdSetSkybox(2);
        Skies(mina).CmdSetCubemap(1);
        // The room has skies 0 to 2, so -1 and 3 lie just outside and must leave the night sky in
        // place.
        foreach (var index in (int[])[-1, 3]) Skies(mina).CmdSetSkybox(index);
        var late = room.Enter("Leyla");

        Assert.All([mina, jonas, late], person =>
        {
            Assert.EndsWith("night-sky", LightOf(person).Sky);
            Assert.True(LightOf(person).Sun < day.Sun / 2);
            var evening = Skies(person).skyboxItems[1].material!.GetTexture("_Tex");
            // The reflection in the glass comes from sky 1 although sky 2 is shown, so the two
            // choices are kept apart. It is set as an override on this renderer.
            Assert.Same(evening, person.Find<MeshRenderer>("Glass").Overrides!.Textures["_Cube"]);
        });
        // The server keeps the choice for latecomers but leaves its own light as it was.
        Assert.Equal(day, LightOf(room.Server));

        Skies(late).CmdSetSkybox(0);
        room.Seconds(0.3f);
        Assert.All([jonas, late], person => Assert.Equal(day, LightOf(person)));

        static NetworkSkyboxController Skies(RoomPeer peer) => peer.Find<NetworkSkyboxController>();

        static (string Sky, float Sun, Color Fill) LightOf(RoomPeer peer) =>
            (peer.Find<Atmosphere>().Sky!.Name, peer.Find<Light>("Sun").Intensity, peer.Find<Atmosphere>().FillLight);
    }

    /// <summary>In the Garden's private circle. The tablet is put away afterwards, as people do before they walk on.</summary>
    private static void PressInCircle(Person person, string button)
    {
        person.Player.ApplyTeleport(new Vector3(-11, 0.05f, -2), false, 0);
        // The guest needs a moment in the circle for the change of realm to arrive before the
        // button is pressed.
        person.Room.Seconds(1);
        person.Press(button);
        person.TakeOutTablet();
        person.Room.Seconds(1);
    }
}
