/*
 * Checks the tablet's camera app: which camera draws, where placed cameras stand, who may add or
 * delete them, and how photos are uploaded. The constructor brings Mina into a new TabletRoom and
 * opens the app, so each test starts on the camera page. AddCamera presses the button and returns
 * the one camera that is new, while CamerasOf lists those of all owners that a peer knows. Upload
 * tests hold back the backend's reply through UploadAnswer and so choose when and how an upload
 * ends.
 */
using System.Globalization;
using System.Numerics;
using Kovra.Engine;
using Kovra.Network;
using Kovra.UI;

namespace Kovra.Tests.Tablets;

public sealed class TabletCameraTest : IDisposable
{
    private readonly TabletRoom _place = new();
    private readonly Person _mina;

    /// <summary>
    /// The test framework makes a new instance for each test case and disposes it afterwards, so no
    /// room, camera or upload is carried over.
    /// </summary>
    public TabletCameraTest()
    {
        _mina = _place.Enter();
        _mina.OpenApp("Camera");
    }

    private TestRoom Room => _place.Room;
    private TabletCameraPage Page => _mina.Find<TabletCameraPage>();

    public void Dispose() => _place.Dispose();

    /// <summary>
    /// Jonas's camera is placed first, so it stands in Mina's world throughout and would show up in
    /// Drawing if her tablet switched on cameras of others.
    /// </summary>
    [Fact]
    public void Only_the_chosen_camera_of_the_own_tablet_draws_and_only_while_its_page_is_shown()
    {
        var jonas = _place.Enter("Jonas");
        jonas.OpenApp("Camera");
        AddCamera(jonas);
        Assert.Same(Page.backCameraObject, Drawing());
        _mina.Press("Switch");
        Assert.Same(Page.frontCameraObject, Drawing());

        var cameras = Enumerable.Range(0, 3).Select(_ => AddCamera(_mina)).ToList();
        Assert.Same(cameras[2], Drawing());
        var (eye, face) = (cameras[2].Transform, _mina.Position + 1.6f * Vector3.UnitY);
        // A dot product above 0.99 allows about 8 degrees between the view direction and the line
        // to a face 1.6 above Mina's feet.
        Assert.True(Vector3.Dot(eye.Forward, Vector3.Normalize(face - eye.Position)) > 0.99f, "It should look at whoever set it up.");
        Assert.False(Sees(cameras[2], _mina.Tablet.SceneObject), "The tablet hangs before the face on a desktop.");
        _mina.Press("Button_Home");
        Assert.Null(Drawing());
        _mina.Press("App_Camera");
        Assert.Same(Page.cameraDisplay!.Texture, Drawing()!.Target);

        foreach (var next in (Camera?[])[cameras[0], cameras[0], Page.backCameraObject])
        {
            _mina.Press("Delete");
            Room.Seconds(0.5f);
            Assert.Same(next, Drawing());
        }
        Assert.Equal(Vector3.One, Page.cameraDisplay.Transform.LocalScale);
        // Three deletions by Mina have removed her own three cameras, and the one left in Jonas's
        // view is his.
        Assert.Single(CamerasOf(jonas));

        // SingleOrDefault throws when two cameras draw into textures at once, so each call also
        // checks that there is at most one. Null means that none draws, as on the home page.
        Camera? Drawing() => _mina.Do(() => Search.All<Camera>().SingleOrDefault(camera => camera.IsActive && !camera.DrawsToScreen));
    }

    [Theory, InlineData(0.4f), InlineData(0.8f)]
    public void Close_to_a_wall_a_camera_stands_where_it_shows_the_face_and_the_shoulders(float metresToWall)
    {
        // Puts Mina at the origin, so Z can be read below as the distance from her towards the
        // wall.
        Room.Server.Do(() => _mina.OnServer.ServerTeleportTo(0, 0, 0, true, 0));
        Room.Seconds(0.5f);
        var wall = _mina.Do(() => new SceneObject("Wall").Add<BoxCollider>(box => box.Size = new Vector3(8, 6, 0.2f)));
        // The wall is 0.2 thick and placed by its middle, hence the extra 0.1: for 0.4 the middle
        // is at 0.5 and the near face at 0.4.
        wall.Transform.Position = _mina.Position + Vector3.UnitZ * (metresToWall + 0.1f);
        Room.Frames(2);

        var camera = AddCamera(_mina);
        var eyes = _mina.Do(() => Camera.Main!.Transform.Position);
        Assert.InRange(camera.Transform.Position.Z, -0.01f, metresToWall);
        foreach (var part in (Vector3[])[new(0, 0.15f, 0), new(-0.2f, -0.25f, 0), new(0.2f, -0.25f, 0)])
        {
            // In the camera's own space, height divided by depth is the tangent of the vertical
            // angle, which must stay within half the field of view. A point behind the camera has
            // a negative depth, so its ratio is negative and fails as well. Only the vertical
            // angle is tested.
            var seen = camera.Transform.ToLocalPoint(eyes + part);
            Assert.InRange(MathF.Abs(seen.Y) / seen.Z, 0, MathF.Tan(camera.FieldOfView / 2 * Rotation.ToRadians));
        }
    }

    /// <summary>
    /// The delay makes cameras arrive late, so placing the next one may not rely on the previous
    /// one being visible yet. The third case adds a large picture 2 ahead, which takes up the space
    /// around the usual spot.
    /// </summary>
    [Theory]
    [InlineData(0.01, false)]
    [InlineData(0.2, false)]
    [InlineData(0.01, true)]
    public void Cameras_that_are_set_up_from_one_spot_stand_beside_each_other(double delaySeconds, bool alsoBeforeLargePicture)
    {
        _mina.Link.Set(delaySeconds: delaySeconds);
        if (alsoBeforeLargePicture) _mina.Do(() =>
        {
            var picture = new SceneObject("Picture") { Layer = ProjectLayers.NumberOf(ProjectLayers.Grabbable) };
            picture.Transform.Position = _mina.Position + new Vector3(0, 1.6f, 2);
            picture.Add<BoxCollider>().Size = new Vector3(4, 3, 0.06f);
        });
        for (var count = 1; count <= 4; count++) _mina.Press("AddCamera");
        Room.Until(() => CamerasOf(_mina).Count == 4);
        var places = CamerasOf(_mina).ConvertAll(camera => camera.Transform.Position);
        Assert.All(places, here => Assert.Single(places, other => Vector3.Distance(here, other) < 0.25f));
    }

    /// <summary>
    /// Eve sends 50 rounds of two requests, through Mina's app and through her own, and gets four
    /// cameras in total. The limit thus counts per person who asks, not per tablet asked through.
    /// </summary>
    [Fact]
    public void A_guest_gets_four_cameras_through_whoevers_tablet_deletes_none_of_others_and_takes_them_along()
    {
        var hers = AddCamera(_mina).SceneObject.FindInParents<PlacedCamera>()!;
        var eve = Room.Enter("Eve");
        for (var i = 0; i < 50; i++)
            foreach (var owner in (Person[])[_mina, eve])
                eve.Copy(owner.Own<TabletCameraApp>()).CmdSpawnCamera(Vector3.UnitY, Quaternion.Identity);
        // Two requests that must have no effect: deleting Mina's camera through Mina's app, and
        // naming Eve's own player, which is no camera, as the thing to destroy.
        eve.Copy(_mina.Own<TabletCameraApp>()).CmdDestroyCamera(eve.Copy(hers).NetworkObject);
        eve.Own<TabletCameraApp>().CmdDestroyCamera(eve.Player.NetworkObject);
        Room.Seconds(1);
        // Mina's one camera plus Eve's four make five in the room, while Mina's list shows only
        // her own.
        Assert.Equal(5, CamerasOf(_mina).Count);
        Assert.Single(_mina.All<CameraListItemUI>());

        eve.Leave();
        Assert.Equal([hers], CamerasOf(_mina));
    }

    [Fact]
    public void Who_takes_out_cameras_faster_than_the_room_allows_reads_why_no_more_come()
    {
        // Each camera is deleted before the next is asked for, so never more than one stands. The
        // refusal that ends the loop therefore comes from the pace, not from the number of
        // cameras.
        while (!_mina.Reads(BoundedComponent.TooFast))
        {
            _mina.Press("AddCamera");
            Room.Until(() => CamerasOf(_mina).Count > 0 || _mina.Reads(BoundedComponent.TooFast));
            if (CamerasOf(_mina).Count > 0) _mina.Press("Delete");
            Room.Until(() => CamerasOf(_mina).Count == 0);
        }
    }

    [Theory, InlineData(false), InlineData(true)]
    public void In_a_headset_a_camera_stands_straight_ahead_and_looks_past_the_tablet_also_when_a_hand_holds_that(bool isHeld)
    {
        var sara = Room.EnterHeadset();
        sara.PressButton();
        sara.OpenApp("Camera");
        // The button is fetched while the tablet is still in its usual place and later clicked
        // directly, so the same step works when a hand holds the tablet and it has no parent.
        var add = sara.OnTablet<Button>("AddCamera");
        if (isHeld)
        {
            sara.MoveHand(sara.Player.tablet!.Position);
            sara.Grip();
            Assert.Null(sara.Player.tablet.Parent);
        }
        sara.Do(add.Click);
        Room.Seconds(0.5f);
        var camera = CamerasOf(sara).Single().SceneObject.FindInChildren<Camera>(alsoInactive: true)!;
        // Measured in the space of the headset's view, an X near 0 means straight ahead. The
        // tablet's parts are then compared with the camera's layer mask, after making sure that
        // there are any.
        Assert.InRange(sara.Do(() => Camera.Main!.Transform.ToLocalPoint(camera.Transform.Position)).X, -0.1f, 0.1f);
        var tablet = sara.Do(() => sara.Player.tablet!.SceneObject.FindAllInChildren<MeshRenderer>());
        Assert.NotEmpty(tablet);
        Assert.All(tablet, part => Assert.False(Sees(camera, part.SceneObject)));
    }

    /// <summary>
    /// The reply is withheld while Mina moves to the files page, so the upload is surely still
    /// running when its page closes. Status 200 must add the picture to the list, and 500 must tell
    /// her that it was not saved.
    /// </summary>
    [Fact]
    public void An_upload_outlives_its_page_and_the_picture_is_among_the_files()
    {
        var shutter = _mina.Find<TabletShutter>();
        _ = _mina.Do(() => shutter.Upload(new Picture(8, 8)));
        _place.OpenFiles(_mina);
        Assert.True(shutter.isProcessing);
        _place.UploadAnswer.SetResult(200);
        Room.Await(() => _mina.Reads("Screenshot"));
        Assert.False(shutter.isProcessing);

        Room.ExpectError("Upload failed");
        // A completed answer cannot be set again, so the second upload needs a new one.
        _place.UploadAnswer = new();
        _place.UploadAnswer.SetResult(500);
        _ = _mina.Do(() => shutter.Upload(new Picture(8, 8)));
        Room.Await(() => _mina.Reads("The picture was not saved"));
    }

    /// <summary>
    /// The reply is set beforehand, so both uploads finish without being held up. The newest photo
    /// comes first: with n files before, the rows show seconds n + 1 and n.
    /// </summary>
    [Fact]
    public void Photos_have_one_name_and_the_list_tells_them_apart_by_the_time_at_the_backend()
    {
        _place.UploadAnswer.SetResult(200);
        var before = _place.Files.Count;
        var shutter = _mina.Find<TabletShutter>();
        for (var photo = 0; photo < 2; photo++)
        {
            _ = _mina.Do(() => shutter.Upload(new Picture(8, 8)));
            Room.Await(() => !shutter.isProcessing);
        }
        _place.OpenFiles(_mina);
        var photos = _mina.All<FileItemUI>().Take(2).Select(row => (row.fileNameText!.Text, row.fileTimeText!.Text));
        Assert.Equal([("Screenshot", TimeOf(before + 1)), ("Screenshot", TimeOf(before))], photos);
        _mina.SaveTabletPicture("photos");

        // Builds the expected text from the backend's UTC time, turned into local time as the list
        // shows it. The argument is used as the seconds, so it must stay below 60.
        string TimeOf(int second) => new DateTime(2026, 6, 28, 14, 30, second, DateTimeKind.Utc)
            .ToLocalTime().ToString("d MMM HH:mm:ss", CultureInfo.InvariantCulture);
    }

    /// <summary>
    /// Going home in the middle of a capture must both clear the processing flag, or no further
    /// photo could be started, and return the display to white.
    /// </summary>
    [Fact]
    public void A_capture_that_is_cut_short_leaves_the_camera_ready_and_bright()
    {
        var shutter = _mina.Find<TabletShutter>();
        _mina.Press("Capture");
        _mina.Do(shutter.OnCaptureButtonClicked);
        Assert.True(shutter.isProcessing);
        _mina.Do(_mina.Tablet.GoHome);
        Assert.False(shutter.isProcessing);
        Assert.Equal(Color.White, Page.cameraDisplay!.Color);
    }

    /// <summary>
    /// Shifts the mask right by the layer's number and reads the lowest bit: layer 3 is seen when
    /// the mask contains 8. It says nothing about direction or things in between.
    /// </summary>
    private static bool Sees(Camera camera, SceneObject thing) => (camera.LayerMask >> thing.Layer & 1) != 0;

    private static List<PlacedCamera> CamerasOf(RoomPeer peer) => peer.All<PlacedCamera>();

    /// <summary>
    /// Compares the lists before and after, because cameras of others may stand there already.
    /// Single fails if none or several came within half a second. The camera is searched also among
    /// inactive objects, since only a chosen one is switched on.
    /// </summary>
    private Camera AddCamera(Person person)
    {
        var before = CamerasOf(person);
        person.Press("AddCamera");
        Room.Seconds(0.5f);
        return CamerasOf(person).Except(before).Single().SceneObject.FindInChildren<Camera>(alsoInactive: true)!;
    }
}
