/*
 * Plays whole sessions in a TabletRoom, a test room with its own server, and checks the tablet's
 * apps from the user's side. A test lets a person open an app and press controls by name, lets
 * room time run with Seconds, Until or Await, and then reads the tablet, the person's own view or
 * the server's state. Changes arrive over the network, so a check on a spawned thing comes after a
 * wait; dropping one makes the test depend on timing. Most placement tests build on WriteNote,
 * which only sends the note and leaves the waiting to its caller.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;
using Kovra.Tests.Interaction;
using Kovra.Tests.Media;
using Kovra.UI;

namespace Kovra.Tests.Tablets;

/// <summary>Every app, by the means of every kind of device.</summary>
public sealed class TabletAppsTest
{
    /// <summary>
    /// Walks one person through the apps in a single session, so later pages start from what
    /// earlier ones left behind, such as a cast file or a placed camera. The order matters: the
    /// empty pages of Slides and Video are looked at before any file has been opened.
    /// </summary>
    [Theory]
    [InlineData(DeviceKind.Desktop, "en")]
    [InlineData(DeviceKind.Phone, "fa")]
    [InlineData(DeviceKind.Headset, "fa")]
    public void Every_app_can_be_used_and_has_room_for_its_words_and_for_a_thumb(DeviceKind device, string language)
    {
        using var place = new TabletRoom("Atrium");
        var (room, mina) = (place.Room, place.Enter(device: device));
        mina.Do(() => LocalizationManager.Load(language));
        Look("home");
        foreach (var app in (string[])["Slides", "Video"])
        {
            mina.OpenApp(app);
            Look($"{app} empty");
            mina.Press("OpenFiles");
        }
        place.OpenFiles(mina);
        Look("files");

        place.OpenSlides(mina);
        mina.Press("Cast");
        mina.Press("Next");
        // The page change has to come back before the picture is taken; otherwise Look could show
        // the page before it.
        room.Await(() => mina.Pdf().ShownPage == 1);
        Look("slides");

        place.OpenVideo(mina);
        mina.Press("Cast");
        mina.Press("Sound");
        // Both halves are needed: the video must play on the server, and casting it must have
        // emptied the address of the slides cast before.
        room.Until(() => room.Server.Video().isPlaying && room.Server.Pdf().pdfUrl == "");
        Look("video");
        mina.Press("Clear");

        mina.OpenApp("Camera");
        Look("camera");
        mina.Press("AddCamera");
        room.Until(() => mina.Do(() => Search.First<CameraListItemUI>()) != null);
        Look("camera placed");

        mina.OpenApp("Notes");
        mina.Press("AddNote");
        Look("notes empty");
        room.Seconds(4);
        mina.Do(() => mina.OnTablet<TextField>("NoteText").Text = language == "fa" ? "ناهار ساعت دوازده" : "Lunch at noon?");
        mina.Press("Colour");
        mina.Press("Yellow");
        mina.Press("Colour");
        Look("notes");
        // Opening Notes afresh has to leave the colour panel inactive, whatever the presses on
        // Colour did to it before.
        mina.OpenApp("Notes");
        Assert.False(mina.Own<TabletNotesApp>().colorPickerPanel!.Active, "The colours would lie over the next note.");

        mina.OpenApp("Sky");
        mina.Press("Btn_Skybox_1");
        mina.Press("Btn_Cubemap_2");
        // The numbers at the end of the button names are the indices the server must hold, here
        // sky 1 and cubemap 2.
        room.Until(() => room.Server.Find<NetworkSkyboxController>() is { CurrentSkyboxIndex: 1, CurrentCubemapIndex: 2 });
        room.Seconds(0.2f);
        Look("sky");

        mina.OpenApp("Tutorial");
        var tutorial = mina.Own<TutorialVideoPlayerUI>().Find<VideoPlayer>()!;
        // Play is pressed only once the clip is prepared, because the next line expects it to be
        // playing without any further wait.
        room.Await(() => tutorial.IsPrepared);
        mina.Press("Play");
        Assert.True(tutorial.IsPlaying);
        Look("tutorial");

        // Runs on each page reached: it waits a moment, saves a picture named after device and
        // page, and then looks for cut text. Scroll bars are left out of that search, and the
        // thumb rule is applied on phones only.
        void Look(string page)
        {
            room.Seconds(0.2f);
            mina.SaveTabletPicture($"{device} {page}");
            var controls = mina.Tablet.SceneObject.FindAllInChildren<Control>().Where(control => control is not ScrollBar);
            Assert.DoesNotContain(controls, control => control.IsTextCut);
            if (device == DeviceKind.Phone) Assert.Empty(mina.Do(ThumbRule.Offenders));
        }
    }

    /// <summary>
    /// Combines each device with each thing, so the theory below runs 3 × 3 = 9 times.
    /// </summary>
    public static MatrixTheoryData<DeviceKind, string> Things =>
        new([DeviceKind.Desktop, DeviceKind.Phone, DeviceKind.Headset], ["Valley.jpg", "Mina.glb", "note"]);

    /// <summary>
    /// Follows one thing through its life: put up by somebody who is no admin, seen by a second
    /// person, picked up, and deleted by the means of the device. It passes only when the copies of
    /// both people are gone.
    /// </summary>
    [Theory, MemberData(nameof(Things))]
    public void A_thing_from_the_tablet_is_seen_by_all_taken_and_deleted(DeviceKind device, string thing)
    {
        using var place = new TabletRoom();
        var (room, mina) = (place.Room, place.Enter(device: device, admin: false));
        if (thing != "note") place.Open(mina, thing);
        else WriteNote(mina, "Lunch?");
        // Jonas enters only after the server has the thing, so he must receive it as a latecomer
        // and not through the spawning he would otherwise have witnessed.
        room.Until(() => room.Server.Do(() => Search.First<SharedBody>()) != null);
        var jonas = room.Enter("Jonas");
        var (own, seen) = (mina.Find<SharedBody>(), jonas.Find<SharedBody>());
        // The status is looked up also when inactive, and its absence is accepted. Where there is
        // one, the content must have loaded before anybody reaches for the thing.
        if (own.SceneObject.FindInChildren<MediaStatus>(alsoInactive: true) is { } status)
            room.Await(() => status.Shown == MediaStatus.Kind.Content);
        mina.TakeOutTablet();

        // Null stands for the headset, where the hand does the work; the two checks for null below
        // rely on that.
        ViewHolder? view = device switch
        {
            DeviceKind.Phone => new PhoneHolder(room, mina),
            DeviceKind.Headset => null,
            _ => new DesktopHolder(room, mina),
        };
        if (view == null)
        {
            mina.PointAt(own.Transform.Position);
            mina.Grip();
        }
        else
        {
            if (thing == "Mina.glb") view.AimAt(own.Transform.Position); // A model stands on the floor.
            view.Ask();
        }
        // Ownership is granted over the network, so deleting or throwing has to wait until Mina's
        // copy says that it is hers.
        room.Until(() => own.IsOwned);
        room.Seconds(0.5f);

        // In a headset a throw deletes: the hand covers 0.6 m in 0.15 s, which is 4 m/s, and lets
        // go at the end. A slower movement might count as putting the thing down.
        if (view == null) mina.MoveHand(mina.Hand().Position + Vector3.UnitZ * 0.6f, seconds: 0.15f, letsGo: true);
        else view.Delete();
        room.Until(() => own.IsDestroyed && seen.IsDestroyed, mostSeconds: 3);
    }

    /// <summary>
    /// Compares heights on the screen: the prompt must have a smaller Y than the lower edge of the
    /// paper as the main camera projects it.
    /// </summary>
    [Fact]
    public void A_note_that_the_dot_is_on_is_not_covered_by_the_words_for_a_click()
    {
        using var place = new TabletRoom();
        var mina = place.Enter();
        WriteNote(mina, "Lunch at noon?");
        place.Room.Seconds(0.5f);
        mina.TakeOutTablet();
        place.Room.Seconds(0.5f);

        var words = mina.Own<DesktopAim>().clickPrompt!;
        Assert.Equal("Click to pick up", words.Text);
        var paper = mina.Find<NetworkNote>().background!.Rect;
        // The centre minus half the size is the corner with the smallest X and Y; a paper of 2 × 1
        // around zero gives (-1, -0.5). That corner is then carried from the paper's own space
        // into the world.
        var lowerEdge = paper.ToWorldPoint(new Vector3(paper.Rect.Center - paper.Rect.Size / 2, 0));
        Assert.True(words.Rect.ScreenPoint!.Value.Y < mina.Do(() => Camera.Main!.ToScreen(lowerEdge)).Y);
    }

    /// <summary>
    /// Runs once with a wall on layer 0 and once with one that rays ignore, so finding the wall may
    /// not depend on its layer.
    /// </summary>
    [Theory, InlineData(0), InlineData(Layers.IgnoredByRays)]
    public void Notes_hang_side_by_side_on_this_side_of_a_wall_and_keep_their_colour(int layerOfWall)
    {
        // The box is 0.2 deep around Z = 0.9, so its near face lies at 0.8. Notes between 0.4 and
        // 0.75 therefore hang in front of it, neither inside nor behind.
        using var place = new TabletRoom(scene: () => new SceneObject("Wall") { Layer = layerOfWall }
            .Add<BoxCollider>(box => (box.Size, box.Center) = (new(9, 9, 0.2f), new(0, 0, 0.9f))));
        var mina = place.Enter();
        mina.OpenApp("Notes");
        mina.Press("Colour");
        mina.Press("Blue");
        // The text of blanks must yield no note, which is why three entries end in two notes. Blue
        // is chosen once, before the loop, and has to last for both.
        foreach (var text in (string[])["One", "  ", "Two"])
        {
            WriteNote(mina, text);
            place.Room.Seconds(0.3f);
        }
        var notes = mina.All<NetworkNote>();
        Assert.Equal(2, notes.Count);
        Assert.All(notes, note => Assert.Equal(new Color(0.8f, 0.8f, 1), note.background!.Color));
        Assert.All(notes, note => Assert.InRange(note.Transform.Position.Z, 0.4f, 0.75f));
        Assert.True(Vector3.Distance(notes[0].Transform.Position, notes[1].Transform.Position) > 0.2f);
        Assert.Equal("", mina.OnTablet<TextField>("NoteText").Text);
    }

    /// <summary>
    /// Waits until the picture is reported as present, because only then can the note be expected
    /// to avoid it.
    /// </summary>
    [Fact]
    public void A_note_hangs_beside_a_picture_that_was_put_up_just_before_and_not_before_it()
    {
        using var place = new TabletRoom();
        var mina = place.Enter();
        place.Open(mina, "Valley.jpg");
        place.Room.Await(() => mina.Reads("It is in the room"));
        WriteNote(mina, "A fine day");
        place.Room.Seconds(0.3f);

        var (eyes, note) = (mina.Do(() => Camera.Main!.Transform.Position), mina.Find<NetworkNote>().Transform);
        // Three lines of sight, to the middle of the note and 13 cm to either side, must meet no
        // picture. A single ray through the middle would miss one that covers just an edge.
        foreach (var side in (float[])[-0.13f, 0, 0.13f])
        {
            var sight = new Ray(eyes, note.Position + new Vector3(side, 0, 0) - eyes);
            Assert.DoesNotContain(mina.Do(() => Seen(sight)), thing => thing.Find<NetworkImageLoader>() != null);
        }
        Assert.InRange(MathF.Abs(note.Position.X), 0, 1);

        // Returns what a ray meets within 5 units, triggers included. RayCastAll fills the buffer
        // and returns the number of hits, so Take cuts off the unused slots; at most eight hits
        // are seen.
        static IEnumerable<SceneObject> Seen(Ray sight)
        {
            var hits = new RayHit[8];
            return hits.Take(Physics.RayCastAll(sight, hits, length: 5, Layers.All, alsoTriggers: true)).Select(hit => hit.SceneObject);
        }
    }

    /// <summary>
    /// The reverse order of the test above: the note hangs first, and the picture must end up more
    /// than 1 to its side.
    /// </summary>
    [Fact]
    public void A_picture_hangs_beside_a_note_that_would_cover_its_middle()
    {
        using var place = new TabletRoom();
        var mina = place.Enter();
        WriteNote(mina, "A fine day");
        place.Room.Seconds(2);
        place.Open(mina, "Valley.jpg");
        place.Room.Await(() => mina.Reads("It is in the room"));
        Assert.True(MathF.Abs(mina.Find<NetworkImageLoader>().Transform.Position.X - mina.Find<NetworkNote>().Transform.Position.X) > 1);
    }

    [Fact]
    public void Pictures_that_are_put_up_one_after_the_other_hang_beside_each_other()
    {
        using var place = new TabletRoom();
        place.Files.Add(TabletRoom.Describe("Tiles.png", "image", "media/tiles.png"));
        var mina = place.Enter();
        for (var count = 1; count <= 4; count++)
        {
            place.Open(mina, "Tiles.png");
            place.Room.Until(() => mina.All<NetworkImageLoader>().Count == count);
            place.Room.Await(() => mina.Reads("It is in the room"));
            place.Room.Seconds(4);
        }
        var places = mina.All<NetworkImageLoader>().Select(picture => picture.Transform.Position).ToArray();
        // Each place is at distance 0 from itself, so exactly one match within 0.5 means that no
        // other picture is that close. The same idiom serves for the notes and cameras in other
        // tests.
        Assert.All(places, here => Assert.Single(places, other => Vector3.Distance(here, other) < 0.5f));
    }

    /// <summary>
    /// Notes are written a second apart, and each must keep at least 0.28 from the others. The
    /// count is checked first, since a missing note would otherwise make the spacing easier to
    /// meet.
    /// </summary>
    [Fact]
    public void Fifteen_notes_from_one_seat_can_all_be_read()
    {
        using var place = new TabletRoom();
        var mina = place.Enter();
        for (var count = 1; count <= 15; count++)
        {
            WriteNote(mina, $"Idea {count}");
            place.Room.Seconds(1);
        }
        var notes = mina.All<NetworkNote>().ConvertAll(note => note.Transform.Position);
        Assert.Equal(15, notes.Count);
        Assert.All(notes, here => Assert.Single(notes, other => Vector3.Distance(here, other) < 0.28f));
    }

    [Fact]
    public void A_note_hangs_where_the_room_wants_it()
    {
        using var place = new TabletRoom();
        var mina = place.Enter();
        var spawner = mina.Find<NetworkNoteSpawner>();
        (spawner.spawnDistance, spawner.spawnOffset) = (4, new Vector3(0, 3, 0));
        WriteNote(mina, "Up here");
        place.Room.Seconds(0.3f);
        Near.Equal(mina.Position + new Vector3(0, 3, 4), mina.Find<NetworkNote>().Transform.Position, 0.1f);
    }

    [Fact]
    public void A_note_that_the_room_refuses_does_not_have_to_be_written_again()
    {
        using var place = new TabletRoom();
        var mina = place.Enter();
        mina.OpenApp("Notes");
        mina.Do(() =>
        {
            // Uses up what the room takes at once by calling the spawner directly, so the press on
            // AddNote is the one too many. The text must still be in the field after the refusal.
            for (var i = 0; i < NetworkNoteSpawner.NotesAtOnce; i++) NetworkNoteSpawner.Instance!.SpawnNote("One of many", Color.White);
            mina.OnTablet<TextField>("NoteText").Text = "All that was said today";
        });
        mina.Press("AddNote");
        place.Room.Until(() => mina.Reads("Try again in a few seconds"));
        Assert.Equal("All that was said today", mina.OnTablet<TextField>("NoteText").Text);
    }

    [Fact]
    public void Sky_buttons_keep_the_places_of_their_themes_and_follow_the_choice_of_somebody_else()
    {
        using var place = new TabletRoom(scene: () =>
        {
            var sky = new Material(Shaders.GradientSky) { Name = "Plain blue" };
            // The middle entry is empty and gets no button, yet the third stays number 2, since
            // the number is the index sent to the server. The third also has no name, so the name
            // of its material is shown.
            new SceneObject("Skies").Add<NetworkObject>().SceneObject.Add<NetworkSkyboxController>().skyboxItems =
                [new() { name = "Noon", material = sky }, new(), new() { material = sky, previewImage = new Picture(2, 2) }];
            new SceneObject("Window").Add<MeshRenderer>().SharedMaterial = new Material("Custom/CubemapUnlit");
        });
        var (mina, jonas) = (place.Enter(), place.Enter("Jonas", admin: false));
        mina.OpenApp("Sky");
        var picker = mina.Find<CubemapPickerPanel>();
        Assert.Equal(["Btn_Cubemap_0", "Btn_Cubemap_2"], picker.buttonsContainer!.Children.Select(child => child.Name));
        Assert.True(mina.Reads("Plain blue"));
        Assert.False(picker.currentCubemapImage!.Enabled);

        jonas.OpenApp("Sky");
        jonas.Press("Btn_Cubemap_2");
        place.Room.Until(() => picker.currentCubemapImage.Enabled);

        // Ten direct requests for the current cubemap exhaust the allowance, so the press on
        // button 0 is refused. The mark must follow what the room holds, not what was pressed.
        for (var choice = 0; choice < 10; choice++) mina.Find<NetworkSkyboxController>().CmdSetCubemap(2);
        mina.Press("Btn_Cubemap_0");
        place.Room.Until(() => mina.Reads(BoundedComponent.TooFast));
        Assert.True(picker.currentCubemapImage.Enabled, "What the room still has is marked.");
    }

    /// <summary>
    /// The counterpart of the test above, whose scene has a renderer with the cubemap shader; here
    /// the scene gets themes only.
    /// </summary>
    [Fact]
    public void A_room_without_a_sky_window_offers_no_view_for_it()
    {
        using var place = new TabletRoom(scene: MediaKit.AddEmptyThemes);
        var mina = place.Enter();
        mina.OpenApp("Sky");
        Assert.False(mina.Reads("Sky window"));
    }

    /// <summary>
    /// Jonas is no admin, so both rules hit him: the sky is missing from what he reads, and his
    /// note is refused with a reason while his text stays. The refusal is read without waiting, so
    /// it has to appear at once.
    /// </summary>
    [Fact]
    public void A_room_with_strict_rules_offers_no_sky_and_says_why_a_note_does_not_come()
    {
        using var place = new TabletRoom(scene: () =>
        {
            MediaKit.AddEmptyThemes();
            new SceneObject("Rules").Add<KovraRoomSettings>(rules =>
                rules.contentPermissions = new RoomContentPermissions { allowSetTheme = false, spawnContentAdminOnly = true });
        });
        var jonas = place.Enter("Jonas", admin: false);
        Assert.False(jonas.Reads("Sky"));
        WriteNote(jonas, "Hello");
        Assert.True(jonas.Reads("Only hosts can put"));
        Assert.Equal("Hello", jonas.OnTablet<TextField>("NoteText").Text);
    }

    /// <summary>
    /// Opens the app, fills the field and presses the button, without waiting for the note. A
    /// caller that needs the note must let time pass; it may also be refused or, for blanks, never
    /// come.
    /// </summary>
    private static void WriteNote(Person person, string text)
    {
        person.OpenApp("Notes");
        person.Do(() => person.OnTablet<TextField>("NoteText").Text = text);
        person.Press("AddNote");
    }
}
