/*
 * Checks pictures and models that guests share by address: how they are placed, fitted, carried,
 * replaced and removed, what a card says when loading fails, and how many a guest, an account or a
 * room may have. A test asks through the spawner on a client, runs the room for a moment so that
 * the object reaches the others, then waits for the download and compares the copies. The tests
 * share one file server and one room per test case, and those about accounts build a second room
 * with a backend. Commands with an empty address serve where just the number of objects matters.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using System.Text;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;
using Kovra.Tests.Interaction;
using Kovra.Tests.Network;
using Kovra.UI;

namespace Kovra.Tests.Media;

/// <summary>
/// xUnit makes a new instance for each test case, so limits used up in one do not carry over to the
/// next.
/// </summary>
public sealed class SharingTest : IDisposable
{
    /// <summary>
    /// The last name is written escaped because the server compares raw paths; the tests ask for
    /// "far a+b.obj". Its triangle lies 1000 units from the origin and measures 4 by 2 by 1, so it
    /// has to be both moved and shrunk.
    /// </summary>
    private readonly LocalServer _files = MediaKit.Serve(
        ("strip", PictureFile.ToPng(new Picture(6000, 10))),
        ("page", "<html>Sign in</html>"u8.ToArray()),
        ("endless.gltf", Encoding.ASCII.GetBytes(SailAndEndlessSail(scale: "1"))),
        ("unseen.gltf", Encoding.ASCII.GetBytes(SailAndEndlessSail(scale: "1e-5"))),
        ("far%20a%2Bb.obj", Encoding.ASCII.GetBytes("v 1000 0 0\nv 1004 0 0\nv 1000 2 1\nf 1 2 3\n")));

    private readonly TestRoom _room = new(scene: MediaKit.AddSpawners);

    public void Dispose()
    {
        _files.Dispose();
        _room.Dispose();
    }

    [Fact]
    public void A_picture_hangs_ahead_of_its_sender_for_all_and_a_latecomer_stays_when_she_leaves_and_frees_its_pixels()
    {
        var (mina, jonas) = (_room.Enter("Mina"), _room.Enter("Jonas"));
        // The picture is expected 1.5 above the sender's position and 2 ahead of it.
        var ahead = mina.Position + new Vector3(0, 1.5f, 2);
        Images(mina).SpawnImage($"{_files.Address}/media/valley.jpg", "Valley");
        _room.Seconds(0.3f);
        // The sender leaves before the latecomer enters, so the latecomer's copy has to come from
        // the room and not from her.
        mina.Leave();
        foreach (var person in (Person[])[jonas, _room.Enter("Leyla")])
        {
            var image = person.Find<NetworkImageLoader>();
            _room.Await(() => image.Picture != null);
            Assert.True(Vector3.Distance(ahead, image.Transform.Position) < 0.01f);
            // Height stays 1 and width follows the picture's shape, here 16:9, or about 1.78.
            Assert.Equal(new Vector3(16f / 9, 1, 1), image.targetRenderer!.Transform.LocalScale);
            Assert.Same(image.Picture, image.targetRenderer.SharedMaterial!.GetTexture(Material.MainTexture));
        }

        // Keeps hold of the texture itself, since the loader goes with its object and could not be
        // asked afterwards whether the pixels were freed.
        var picture = jonas.Find<NetworkImageLoader>().Picture!;
        NetworkServer.Destroy(_room.Server.Find<NetworkObject>("Image_Valley"));
        _room.Until(() => picture.IsDestroyed);
    }

    [Theory]
    [InlineData(DeviceKind.Desktop, true), InlineData(DeviceKind.Phone, true), InlineData(DeviceKind.Headset, true)]
    [InlineData(DeviceKind.Desktop, false), InlineData(DeviceKind.Phone, false), InlineData(DeviceKind.Headset, false)]
    public void Every_kind_of_device_takes_a_picture_or_a_model_leaves_it_hanging_and_deletes_it(DeviceKind device, bool isPicture)
    {
        var (mina, jonas) = (Holder.Enter(_room, device), _room.Enter("Jonas"));
        // The commands are called directly because they take a position, which lets the object
        // start at the place the carrying helpers use.
        if (isPicture) Images(mina.Person).CmdSpawnImage($"{_files.Address}/media/valley.jpg", "", Things.Start, Quaternion.Identity);
        else Models(mina.Person).CmdSpawnModel($"{_files.Address}/avatars/1.glb", "", ".glb", Things.Start, Quaternion.Identity);
        _room.Seconds(0.3f);
        // Each peer has its own copy, so each is renamed separately. Single also fails the test if
        // a peer has none or more than one thing to grab.
        foreach (var peer in (RoomPeer[])[_room.Server, mina.Person, jonas])
            peer.Do(() => Search.All<NetworkGrabbableObject>().Single().SceneObject.Name = "Box");
        var status = mina.Box.SceneObject.FindInChildren<MediaStatus>()!;
        _room.Await(() => status.Shown == MediaStatus.Kind.Content);

        mina.Take();
        mina.Carry();
        mina.LetGo();
        _room.Seconds(2);
        Things.AssertSameForAll(mina.Person, jonas, _room.Server);
        // Two seconds after being let go the object must be well away from its start and still
        // within 0.2 of its old height, so it was carried and did not fall.
        Assert.True(Vector3.Distance(Things.Start, jonas.Box().Position) > 0.5f);
        Assert.Equal(Things.Start.Y, jonas.Box().Position.Y, 0.2f);

        var seen = jonas.Box();
        if (mina is HeadsetHolder) mina.Aim();
        mina.Ask();
        // Deleting waits until ownership has been granted. A headset then throws the object away,
        // while the other devices use their delete control.
        _room.Until(() => mina.Owns);
        _room.Frames(2);
        if (mina is HeadsetHolder headset) headset.Throw(new Vector3(0, 1, 5));
        else ((ViewHolder)mina).Delete();
        _room.Until(() => !seen.Exists(), mostSeconds: 5);
    }

    [Fact]
    public void A_long_strip_of_see_through_pixels_is_scaled_down_white_and_no_wider_than_a_screen()
    {
        var mina = _room.Enter();
        Images(mina).SpawnImage($"{_files.Address}/strip", "Strip");
        _room.Seconds(0.3f);
        var image = mina.Find<NetworkImageLoader>();
        _room.Await(() => image.Picture != null);
        // The 6000 pixels of width shrink to the longest side allowed, and the transparent pixels
        // come out white.
        Assert.Equal((ImageDownload.LongestSide, Color.White), (image.Picture!.Width, image.Picture.ColorAt(0, 0)));
        // At a height of 1 a strip of 6000 by 10 would be 600 wide, so the width is held to 3
        // instead.
        Assert.Equal(3, image.targetRenderer!.Bounds.Size.X, 0.01f);
    }

    [Fact]
    public void A_model_is_fitted_into_a_metre_gives_way_to_its_senders_next_and_leaves_with_its_sender()
    {
        var (mina, jonas) = (_room.Enter("Mina"), _room.Enter("Jonas"));
        Models(jonas).SpawnModel($"{_files.Address}/avatars/2.glb", "Jonas", ".glb");
        Models(mina).SpawnModel($"{_files.Address}/avatars/1.glb", "First", ".glb");
        // Mina's second model replaces her first, which leaves two in the room with that of Jonas.
        // The space and the plus sign in its name must be escaped on the way, or the server
        // answers 404.
        Models(mina).SpawnModel($"{_files.Address}/far a+b.obj", "Far", ".obj");
        var late = _room.Enter("Leyla");

        var models = late.All<NetworkModelLoader>();
        Assert.Equal(2, models.Count);
        _room.Await(() => models.All(model => model.Model != null));
        Assert.All(models, model =>
        {
            var parts = late.Do(() => model.Model!.FindAllInChildren<Renderer>());
            // Joins the bounds of the model's parts into one box, so that the whole is measured
            // and not a single part.
            var shown = parts.Select(part => part.Bounds).Aggregate((all, part) => all.Including(part));
            // The larger of width and height becomes 1 and depth is not counted. The far triangle
            // of 4 by 2 by 1 thus ends up about 1 by 0.5 by 0.25.
            Assert.Equal(1, MathF.Max(shown.Size.X, shown.Size.Y), 0.02f);
            Assert.True(Vector3.Distance(shown.Center, model.Transform.Position) < 0.02f);
            Assert.True(Vector3.Distance(shown.Size, model.Find<BoxCollider>()!.Size) < 0.02f);
        });

        mina.Leave();
        _room.Seconds(0.3f);
        Assert.StartsWith("Model_Jonas_Player", Assert.Single(_room.Server.All<NetworkModelLoader>()).Name);
        // The list was taken before Mina left, so one of its two entries must since have been
        // destroyed on the latecomer's client too.
        Assert.Single(models, model => model.Exists());
    }

    [Fact]
    public void Two_who_share_an_account_have_a_model_each_which_goes_when_its_sender_loses_the_line()
    {
        using var backend = new LocalBackend();
        using var room = new TestRoom(MediaKit.AddSpawners, backend: backend.Address);
        // Both guests enter with the same token. If models were told apart by account, the second
        // would replace the first.
        var (one, other) = (Enter(), Enter());
        Models(one).CmdSpawnModel("", "One", ".glb", default, Quaternion.Identity);
        Models(other).CmdSpawnModel("", "Other", ".glb", default, Quaternion.Identity);
        room.Until(() => room.Server.All<NetworkModelLoader>().Count == 2);
        one.LoseLine();
        // The line drops without a goodbye, so the wait lasts until the server notices. What is
        // left must belong to the other guest, though the account is the same.
        room.Until(() => room.Server.All<NetworkModelLoader>() is [{ Name: var left }] && left.StartsWith("Model_Other_Player"));
        Assert.Single(one.All<NetworkModelLoader>());

        Person Enter() => room.Enter("Eve", token: TestSession.TokenOf(backend, TestSession.Mina));
    }

    [Theory, InlineData("avatars/1.glb", ".glb"), InlineData("far a+b.obj", ".obj")]
    public void A_model_stands_on_the_floor_for_all_and_a_latecomer(string file, string extension)
    {
        var (mina, jonas) = (_room.Enter("Mina"), _room.Enter("Jonas"));
        Models(mina).SpawnModel($"{_files.Address}/{file}", "Statue", extension);
        _room.Seconds(0.3f);
        // The sender's copy loads first and gets half a second to settle before heights are
        // compared.
        var seenByMina = mina.Find<NetworkModelLoader>();
        _room.Await(() => seenByMina.Model != null);
        _room.Seconds(0.5f);
        foreach (var person in (Person[])[mina, jonas, _room.Enter("Leyla")])
        {
            var model = person.Find<NetworkModelLoader>();
            _room.Await(() => model.Model != null);
            // The lowest edge of the model's parts has to lie at height 0 on each client, whatever
            // the shape of the file.
            Assert.Equal(0, person.Do(() => model.Model!.FindAllInChildren<Renderer>().Min(part => part.Bounds.Min.Y)), 0.01f);
        }
    }

    [Fact]
    public void A_model_that_still_loads_when_its_senders_next_is_refused_comes_to_stand_on_the_floor()
    {
        var mina = _room.Enter("Mina");
        // Uses up the spawns allowed at once, each model replacing the last, so that the next
        // request is refused while the accepted one is still loading.
        for (var i = 0; i < SharedFileSpawner.SpawnsAtOnce; i++)
            Models(mina).SpawnModel($"{_files.Address}/avatars/1.glb", "Statue", ".glb");
        Models(mina).SpawnModel($"{_files.Address}/avatars/2.glb", "Refused", ".glb");
        _room.Seconds(0.3f);
        var model = mina.Find<NetworkModelLoader>();
        _room.Await(() => model.Model != null);
        _room.Seconds(0.5f);
        Assert.Equal(0, mina.Do(() => model.Model!.FindAllInChildren<Renderer>().Min(part => part.Bounds.Min.Y)), 0.01f);
    }

    [Fact]
    public void A_part_without_end_is_not_shown_and_the_rest_of_the_model_is_fitted()
    {
        var mina = _room.Enter("Mina");
        Models(mina).SpawnModel($"{_files.Address}/endless.gltf", "Sails", ".gltf");
        _room.Seconds(0.3f);
        var model = mina.Find<NetworkModelLoader>();
        _room.Await(() => model.Model != null);
        // Parts that are switched off still turn up in the search, so they are filtered out before
        // counting.
        var shown = mina.Do(() => model.Model!.FindAllInChildren<Renderer>().Where(part => part.IsActive).ToList());
        // The remaining sail is 1 wide and 4 high, so fitting brings its height to 1. Had the
        // endless part been measured as well, the sail would have shrunk to nothing.
        Assert.Equal(1, Assert.Single(shown).Bounds.Size.Y, 0.001f);
    }

    [Fact]
    public void A_model_that_is_too_small_to_be_seen_leaves_a_card_that_says_so()
    {
        var mina = _room.Enter("Mina");
        Models(mina).SpawnModel($"{_files.Address}/unseen.gltf", "Sails", ".gltf");
        _room.Seconds(0.3f);
        var status = mina.Find<NetworkModelLoader>().status!;
        _room.Await(() => status.trouble!.Active);
        // At a scale of 1e-5 the sail is 0.00004 high, and the other part has no usable size, so
        // nothing is left to fit.
        Assert.Equal(ModelErrors.NothingToSee, status.troubleLine!.Text);
    }

    /// <summary>
    /// Writes a glTF with two triangles, of which the scale touches just the first. It is passed as
    /// text so that "1e-5" enters the JSON unchanged.
    /// </summary>
    private static string SailAndEndlessSail(string scale)
    {
        // Eighteen floats of 4 bytes make the 72 bytes of the buffer, and the second triangle
        // starts at byte 36. It runs from -3e38 to 3e38: each corner fits a float, but the width
        // of 6e38 overflows to infinity.
        float[] corners = [0, 0, 0, 1, 0, 0, 0, 4, 0, -3e38f, 0, 0, 3e38f, 0, 0, 0, 4, 0];
        return $$"""
            { "asset": { "version": "2.0" }, "scene": 0, "scenes": [{ "nodes": [0, 1] }],
              "nodes": [{ "mesh": 0, "scale": [{{scale}}, {{scale}}, {{scale}}] }, { "mesh": 1 }],
              "meshes": [{ "primitives": [{ "attributes": { "POSITION": 0 } }] }, { "primitives": [{ "attributes": { "POSITION": 1 } }] }],
              "accessors": [
                { "bufferView": 0, "componentType": 5126, "count": 3, "type": "VEC3", "min": [0, 0, 0], "max": [1, 4, 0] },
                { "bufferView": 0, "byteOffset": 36, "componentType": 5126, "count": 3, "type": "VEC3",
                  "min": [-3e38, 0, 0], "max": [3e38, 4, 0] }],
              "bufferViews": [{ "buffer": 0, "byteLength": 72 }],
              "buffers": [{ "byteLength": 72,
                "uri": "data:application/octet-stream;base64,{{Convert.ToBase64String(MemoryMarshal.AsBytes(corners.AsSpan()))}}" }] }
            """;
    }

    /// <summary>
    /// Attributes take constants only, so {0} stands for the server's address until the test runs.
    /// Picture and model share the messages about fetching and differ where the bytes arrive but
    /// cannot be read.
    /// </summary>
    [Theory]
    [InlineData("{0}/page", MediaErrors.NoPicture, ModelErrors.NoModel)]
    [InlineData("{0}/gone", MediaErrors.NotFetched, MediaErrors.NotFetched)]
    [InlineData("{0}/huge", MediaErrors.TooLarge, MediaErrors.TooLarge)]
    [InlineData("http://192.0.2.1/thing", MediaErrors.AddressRefused, MediaErrors.AddressRefused)]
    public void What_cannot_be_shown_leaves_a_card_that_says_why(string address, string onPicture, string onModel)
    {
        var mina = _room.Enter();
        // The expected errors are named before the requests, because loading may log them as soon
        // as the room runs.
        _room.ExpectError("Failed to load image");
        _room.ExpectError("Failed to load model");
        Images(mina).SpawnImage(string.Format(address, _files.Address), "Thing");
        Models(mina).SpawnModel(string.Format(address, _files.Address), "Thing", ".glb");
        _room.Seconds(0.3f);
        var (picture, model) = (mina.Find<NetworkImageLoader>().status!, mina.Find<NetworkModelLoader>().status!);
        _room.Await(() => picture.trouble!.Active && model.trouble!.Active);
        Assert.Equal((onPicture, onModel), (picture.troubleLine!.Text, model.troubleLine!.Text));
    }

    [Theory]
    [InlineData("/media/files/a.png", true), InlineData("/api/v1/userFile/12", true)]
    [InlineData("/api/v1/sendSmsVerification", false), InlineData("/media/../api/v1/sendSmsVerification", false)]
    [InlineData("/api/v1/userFile/1%2F..%2F..%2FsendSmsVerification", false), InlineData("/media/..%2Fapi/v1/getInfo", false)]
    [InlineData("9/media/files/a.png", false)]
    public void Only_the_backends_files_get_the_users_token(string path, bool getsToken)
    {
        _room.Enter();
        // The path is joined to the base address as it stands. A leading 9 without a slash
        // therefore changes the host or port, while "..", plain or escaped as %2F, can lead out of
        // the file folders.
        var request = new HttpRequest("GET", API.ApiConfig.BASE_URL + path);
        SharedAddress.AddTokenForBackendFile(request);
        Assert.Equal(getsToken, request.Headers.ContainsKey("Authorization"));
    }

    [Fact]
    public void A_guest_gets_only_so_many_pictures_at_once_and_in_all_and_is_told_so()
    {
        var (eve, jonas) = (_room.Enter("Eve"), _room.Enter("Jonas"));
        var told = new List<string>();
        Images(eve).Refused.AddListener(told.Add);
        Images(eve).CmdSpawnImage("", "Far off", new Vector3(1e30f), Quaternion.Identity);
        Images(eve).CmdSpawnImage("", "Crushed", default, default);
        _room.Seconds(0.3f);
        // A position of 1e30 and an all-zero rotation are refused, so neither request leaves a
        // picture.
        Assert.Equal(0, Count());

        Flood(eve, seconds: 1);
        Assert.Equal((SharedFileSpawner.SpawnsAtOnce, SharedFileSpawner.TooFast), (Count(), told[0]));
        Flood(eve, seconds: 25);
        // In 25 seconds enough spawns come free to reach the limit per guest, and the last message
        // changes from too fast to too many.
        Assert.Equal((Images(eve).maxImagesPerGuest, SharedFileSpawner.TooMany), (Count(), told[^1]));

        // The room's limit is set on the server's copy, two above the present number. Jonas has an
        // allowance of his own but gets just those two.
        Images(_room.Server).maxImagesInRoom = Count() + 2;
        Flood(jonas, seconds: 1);
        Assert.Equal(Images(_room.Server).maxImagesInRoom, Count());

        int Count() => jonas.Do(() => Search.All<NetworkImageLoader>().Count);
    }

    /// <summary>Each takes the place of the one before, so that their number in the room never bounds them.</summary>
    [Fact]
    public void Who_changes_a_model_without_end_has_the_others_fetch_six_and_then_one_in_15_seconds_and_is_told_so()
    {
        var (eve, jonas) = (_room.Enter("Eve"), _room.Enter("Jonas"));
        var (told, seen) = (new List<string>(), new HashSet<NetworkModelLoader>());
        Models(eve).Refused.AddListener(told.Add);
        for (var second = 0; second < 60; second++)
        {
            Models(eve).CmdSpawnModel("", "Noise", ".glb", default, Quaternion.Identity);
            _room.Seconds(1);
            // A replaced model is gone by the next look, so the set gathers the loaders seen over
            // time and not those present at once.
            seen.UnionWith(jonas.All<NetworkModelLoader>());
        }
        // Six go through at once and one more per 15 seconds, so 60 seconds allow at most 6 + 4 =
        // 10 out of 60 requests.
        Assert.InRange(seen.Count, 6, 6 + 60 / 15);
        Assert.Contains(SharedFileSpawner.TooFast, told);
    }

    [Fact]
    public void One_account_brings_no_more_pictures_from_two_devices_or_after_coming_back()
    {
        using var backend = new LocalBackend();
        using var room = new TestRoom(MediaKit.AddSpawners, backend: backend.Address);
        for (var i = 0; i < 2; i++)
        {
            var (one, other) = (Enter(), Enter());
            Flood(one, seconds: 1);
            Flood(other, seconds: 1);
            one.Leave();
            other.Leave();
        }
        // Four floods by one account share one allowance. The ten seconds added cover what comes
        // free while the guests flood, leave and return; separate allowances would end far above
        // that.
        var afterwards = SharedFileSpawner.SpawnsAtOnce + 10 / SharedFileSpawner.SecondsPerSpawn;
        Assert.InRange(room.Server.All<NetworkImageLoader>().Count, SharedFileSpawner.SpawnsAtOnce, afterwards);

        Person Enter() => room.Enter("Eve", token: TestSession.TokenOf(backend, TestSession.Mina));
    }

    [Fact]
    public void Each_of_a_class_that_shares_an_account_puts_up_a_picture_a_model_a_note_and_a_camera_also_while_one_floods()
    {
        using var backend = new LocalBackend();
        using var room = new TestRoom(MediaKit.AddSpawners, backend: backend.Address);
        var pupils = Enumerable.Range(0, 10).Select(i =>
            room.Enter($"Pupil {i}", token: TestSession.TokenOf(backend, TestSession.Mina))).ToList();
        room.Seconds(30);
        Flood(pupils[0], seconds: 1);
        for (var i = 0; i < 20; i++) PutUpTheRest(pupils[0]);
        room.Seconds(0.3f);
        // The counts are taken after the first pupil's flood, so what is added later comes from
        // the other nine.
        var (pictures, notes) = (Count<NetworkImageLoader>(), Count<NetworkNote>());

        foreach (var pupil in pupils[1..])
        {
            Images(pupil).CmdSpawnImage("", "Holiday", default, Quaternion.Identity);
            PutUpTheRest(pupil);
        }
        room.Seconds(0.3f);
        Assert.Equal((pictures + 9, notes + 9), (Count<NetworkImageLoader>(), Count<NetworkNote>()));
        // Models replace their sender's earlier one, so even the pupil who sent twenty has one,
        // which makes ten in all.
        Assert.Equal(pupils.Count, Count<NetworkModelLoader>());
        // Cameras are matched by connection, as the account is the same for the whole class.
        Assert.All(pupils[1..], pupil => Assert.Single(room.Server.All<PlacedCamera>(), camera => camera.Owner == pupil.OnServer.Owner));

        int Count<T>() where T : Component => room.Server.All<T>().Count;

        static void PutUpTheRest(Person pupil)
        {
            Models(pupil).CmdSpawnModel("", "Work", ".glb", default, Quaternion.Identity);
            pupil.Find<NetworkNoteSpawner>().CmdSpawnNote("Here", Color.White, Vector3.UnitY, Quaternion.Identity);
            pupil.Own<TabletCameraApp>().CmdSpawnCamera(Vector3.UnitY, Quaternion.Identity);
        }
    }

    /// <summary>
    /// Sends one request per frame at 60 frames a second, so one second means 60 requests. It steps
    /// the guest's own room, which lets it serve tests that build another room.
    /// </summary>
    private static void Flood(Person person, int seconds)
    {
        for (var frame = 0; frame < seconds * 60; frame++)
        {
            Images(person).CmdSpawnImage("", "Empty", default, Quaternion.Identity);
            person.Room.Frames();
        }
    }

    [Fact]
    public void A_full_room_takes_no_further_model_but_lets_a_guest_change_his_own()
    {
        var (mina, jonas) = (_room.Enter("Mina"), _room.Enter("Jonas"));
        // With a single place, Mina's second model gets in because it takes over the place of her
        // first, while Jonas has none to give up and is refused.
        Models(_room.Server).maxModelsInRoom = 1;
        foreach (var (person, name) in new[] { (mina, "First"), (mina, "Second"), (jonas, "Third") })
        {
            Models(person).CmdSpawnModel("", name, ".glb", default, Quaternion.Identity);
            _room.Seconds(0.3f);
        }
        Assert.StartsWith("Model_Second", Assert.Single(_room.Server.All<NetworkModelLoader>()).Name);
    }

    private static NetworkImageSpawner Images(RoomPeer peer) => peer.Find<NetworkImageSpawner>();

    private static NetworkModelSpawner Models(RoomPeer peer) => peer.Find<NetworkModelSpawner>();
}
