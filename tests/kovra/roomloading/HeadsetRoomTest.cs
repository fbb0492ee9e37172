/*
 * Checks the headset side of entering a room: repairing teleport targets and rays after a load,
 * reporting on them, and tuning the display. The constructor builds what a user brings along, a
 * rig and an interaction manager that are both kept across scenes. The tests then add room content
 * that does not fit them yet, run the fixer or step frames, and look at the wiring that results.
 * TryTeleport plays the stick movement and reads the outcome from the rig's position.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class HeadsetRoomTest : IDisposable
{
    /// <summary>
    /// Field initializers run before the constructor body, so the headset world is there when the
    /// constructor makes its first objects.
    /// </summary>
    private readonly TestWorld _test = new(usual => usual with { Device = DeviceKind.Headset });
    private readonly SceneObject _rig;

    public HeadsetRoomTest()
    {
        ProgramStart.Prepare(_test.World);
        // Kept across scenes, this manager competes with the one that a room brings. The tests
        // tell the two apart by name.
        new SceneObject("Old manager").Add<InteractionManager>().SceneObject.KeepAcrossScenes();
        _rig = Resources.Shipped.Load<Template>("Walking Headset Rig")!.Instantiate();
        _rig.KeepAcrossScenes();
        _rig.Find<CharacterController>()!.Enabled = false;
    }

    public void Dispose() => _test.Dispose();

    [Fact]
    public void After_the_fix_the_rays_of_a_rig_from_before_teleport_in_the_room()
    {
        InteractionManager own = null!;
        var room = _test.World.Scenes.LoadNow("Room", _ =>
        {
            own = new SceneObject("Manager").Add<InteractionManager>();
            var floor = new SceneObject("Floor") { Layer = Layers.Find(ProjectLayers.Teleport) };
            // A box one high with its centre at -0.5 has its upper face at height 0, where the rig
            // stands.
            floor.Add<BoxCollider>(box => (box.Size, box.Center) = (new Vector3(40, 1, 40), new Vector3(0, -0.5f, 0)));
            floor.Add<TeleportArea>(area => (area.Manager, area.Layers) = (own, InteractionMask.Default));
        });
        // Narrows the rays to one bit before the fix, while they also still belong to the old
        // manager. The first attempt must therefore leave the rig at 0.
        foreach (var ray in Search.All<TeleportRay>()) ray.RaycastMask = 1;
        Assert.Equal(0, TryTeleport());

        XRTeleportPostLoadFixer.FixScene(room);
        Assert.InRange(TryTeleport(), 1, 5);
        // Only the teleport rays move over to the room's manager. Other rays keep the one they
        // had.
        Assert.All(Search.All<RayInteractor>(), ray => Assert.Equal(ray is TeleportRay ? "Manager" : "Old manager", ray.Manager!.Name));
    }

    [Fact]
    public void Anchors_and_snap_volumes_get_only_what_they_lack()
    {
        var root = new SceneObject("Content");
        // One provider lies within the content and one on the rig. The bare anchor must get the
        // nearer one, and the anchor that already names the rig's must keep it.
        var (ownProvider, chosen) = (root.Add<TeleportProvider>(), _rig.FindInChildren<TeleportProvider>());
        // Inactive and disabled, so the fixer has to search inactive objects too, and must not
        // switch the anchor on while completing it.
        var bare = new SceneObject("Bare", root.Transform, active: false).Add<TeleportAnchor>(anchor => anchor.Enabled = false);
        var whole = new SceneObject("Whole", root.Transform)
            .Add<TeleportAnchor>(anchor => (anchor.Provider, anchor.Anchor) = (chosen, root.Transform));
        var empty = new SceneObject("Empty", bare.Transform).Add<SnapVolume>();
        var aimed = new SceneObject("Aimed", bare.Transform).Add<SnapVolume>(volume => volume.Interactable = whole);

        XRTeleportPostLoadFixer.FixLoadedRoot(root);
        Assert.Equal((ownProvider, bare.Transform, false, "Old manager"), (bare.Provider, bare.Anchor, bare.Enabled, bare.Manager!.Name));
        Assert.Equal((chosen, root.Transform), (whole.Provider, whole.Anchor));
        // The empty volume takes the anchor above it. The aimed one lies below the same anchor but
        // keeps its own target.
        Assert.Equal((bare, whole), (empty.Interactable, aimed.Interactable));
    }

    [Fact]
    public void The_report_names_what_is_wrong_with_an_area()
    {
        new SceneObject("Stage").Add<TeleportArea>(area => area.Layers = InteractionMask.Default);
        new SceneObject("Diagnostic").Add<XRTeleportDiagnostic>();
        var lines = new List<string>();
        // Log.Written is static and outlives the test, so the handler is taken off again once the
        // report is written.
        Log.Written += Note;
        Input.State.FeedKey(Key.D, true);
        _test.Frames(2);
        Log.Written -= Note;

        var entry = Assert.Single(lines, line => line.StartsWith("[TeleportArea] Stage"));
        Assert.Contains("❌ is 'Default', should be 'Teleport'", entry);
        Assert.Contains("❌ mask doesn't include 'Teleport'", entry);
        Assert.Contains("✅ Old manager", entry);

        void Note(LogLevel level, string text) => lines.Add(text);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void The_key_for_the_report_works_without_a_headset_and_can_be_switched_off(bool isOn)
    {
        // A second world, without the headset of the field, takes over for this test and is
        // disposed before the first one.
        using var desk = new TestWorld();
        new SceneObject("Rays").Add<TeleportRay>().SceneObject.Add<InteractionManager>();
        new SceneObject("Diagnostic").Add<XRTeleportDiagnostic>(report => report.enableKeyDiagnostic = isOn);
        var reports = 0;
        Log.Written += Count;
        Input.State.FeedKey(Key.D, true);
        desk.Frames(2);
        Log.Written -= Count;
        // The key stays down for both frames and yet gives one report, so it is the press that
        // counts and not the holding.
        Assert.Equal(isOn ? 1 : 0, reports);

        void Count(LogLevel level, string text) => reports += text.Contains("END DIAGNOSTIC") ? 1 : 0;
    }

    [Fact]
    public void The_first_tuner_waits_for_the_headset_and_a_later_one_goes()
    {
        Headset.Current.IsReady = false;
        new SceneObject("Tuner").Add<XRPerformanceTuner>();
        _test.Frames(3);
        Assert.Equal(1, Headset.Current.EyeTextureScale);

        // The first tuner was not marked to be kept, so it must see to its own survival when the
        // scene changes. Its rival asks for a scale of 1.5, which must not appear in the result
        // below.
        _test.World.Scenes.LoadNow("Room",
            _ => new SceneObject("Second").Add<XRPerformanceTuner>(tuner => tuner.eyeTextureResolutionScale = 1.5f));
        Headset.Current.IsReady = true;
        _test.Frames(3);
        Assert.Equal((0.75f, 0.9f), (Headset.Current.EyeTextureScale, Headset.Current.ViewportScale));
        Assert.Equal("Tuner", Assert.Single(Search.All<XRPerformanceTuner>()).Name);
    }

    /// <summary>Answers how far ahead the user stands afterwards.</summary>
    private float TryTeleport()
    {
        // Pushes the stick forward and then lets it go, with frames after each so that both are
        // noticed. Together they make one attempt.
        foreach (var stick in (Vector2[])[Vector2.UnitY, default])
        {
            Headset.Current.Right.FedStick = stick;
            _test.Frames(3);
        }
        return _rig.Transform.Position.Z;
    }
}
