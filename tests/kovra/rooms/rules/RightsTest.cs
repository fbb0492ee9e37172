/*
 * Tests that the server itself decides who may use a command, and that a client's own test comes
 * to the same answer. Acts holds a row for each command, with the right it needs, how to send it
 * and how to see on the server that it worked. Try builds a fresh room for a row, notes what an
 * honest client would offer, then breaks the client's own rules and sends the command anyway. The
 * theory runs Try for guests and admins, with the right withheld and granted. Withholding and
 * IsOffered translate a Right into room settings and into the client's question, so the three have
 * to stay in step.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;
using Kovra.Tests.Interaction;
using Kovra.Tests.Media;
using Kovra.UI;

namespace Kovra.Tests.Network;

/// <summary>
/// A changed client skips its own test and sends the command anyway. Every command that needs a right has a row in
/// <see cref="Acts"/>, and is tried by a guest and by an admin, in a room that grants the right and in one that does not.
/// </summary>
public class RightsTest
{
    /// <summary>
    /// A new right needs a row in Acts, an arm in IsOffered and, if a room can withhold it, a line
    /// in Withholding. Without the arm it would be taken for the admin role.
    /// </summary>
    public enum Right { ControlTv, Spawn, Grab, Laser, Confetti, Theme, Administer }

    /// <param name="Send">Sends the command itself, not what a button would call before it.</param>
    /// <param name="Happened">Looks at the server, given with the sender.</param>
    /// <param name="Scene">What the room needs for it.</param>
    /// <param name="Spawnable">What the server may spawn for it.</param>
    /// <param name="Before">What happens in the room before the sender comes.</param>
    private sealed record Act(Right Needs, Action<Person> Send, Func<RoomPeer, Person, bool> Happened,
        DeviceKind Device = DeviceKind.Desktop, Action? Scene = null, Func<Template[]>? Spawnable = null,
        Action<TestRoom>? Before = null);

    /// <summary>
    /// The rows hold functions and no objects, since every try has its own room and looks things up
    /// there. Happened must be false before the command is sent, or a refusal could not be told
    /// from a success. That is why "reset of poses" doubles the size of the box beforehand and then
    /// looks for a scale of 1, and why "reset" starts with a box that floats.
    /// </summary>
    private static readonly Dictionary<string, Act> Acts = new()
    {
        ["desktop laser"] = new(Right.Laser,
            eve => Desktop(eve.Player).CmdToggleLaserPointer(),
            (_, eve) => Desktop(eve.OnServer).IsLaserVisible),
        ["headset laser tool"] = new(Right.Laser,
            eve => eve.Own<Headset_LaserHandler>().CmdSetToolActive(true),
            (server, _) => server.Find<Headset_LaserHandler>().isToolActive, DeviceKind.Headset),
        ["headset beam"] = new(Right.Laser,
            eve => eve.Own<Headset_LaserHandler>().CmdSetBeamActive(true),
            (server, _) => server.Find<Headset_LaserHandler>().isActive, DeviceKind.Headset),
        ["headset beam's ends"] = new(Right.Laser,
            eve => eve.Own<Headset_LaserHandler>().CmdUpdateLaserPositions(Vector3.UnitY, Vector3.One),
            (server, _) => server.Find<Headset_LaserHandler>().syncedEndPosition == Vector3.One, DeviceKind.Headset),
        ["headset popper"] = new(Right.Confetti,
            eve => eve.Own<Headset_NetworkPlayerRig>().CmdSetConfettiToolActive(true),
            (server, _) => server.Find<Headset_ConfettiHandler>().isToolActive, DeviceKind.Headset),
        ["headset blast"] = new(Right.Confetti,
            eve => eve.Own<Headset_NetworkPlayerRig>().CmdSpawnConfetti("ConfettiBlast", default, Quaternion.Identity),
            (_, _) => Search.First<ShortLived>() != null, DeviceKind.Headset),
        ["blast"] = new(Right.Confetti,
            eve => eve.Find<NetworkObjectSpawner>().CmdSpawnObject("ConfettiBlast", default, Quaternion.Identity),
            (_, _) => Search.First<ShortLived>() != null),
        ["template by name"] = new(Right.Spawn,
            eve => eve.Find<NetworkObjectSpawner>().CmdSpawnObject("DrawLineObject", default, Quaternion.Identity),
            (_, _) => Search.First<NeworkDrawLine>() != null),
        ["stroke"] = new(Right.Spawn,
            eve => eve.Find<NetworkObjectSpawner>().CmdSpawnDrawLine("DrawLineObject", default, Quaternion.Identity, [default, new(1)], 0),
            (_, _) => Search.First<NeworkDrawLine>() != null),
        ["note"] = new(Right.Spawn,
            eve => eve.Find<NetworkNoteSpawner>().CmdSpawnNote("Mine", Color.White, default, Quaternion.Identity),
            (_, _) => Search.ByName("Note_Mine") != null),
        ["desktop confetti"] = new(Right.Confetti,
            eve => Desktop(eve.Player).CmdToggleConfetti(),
            (_, eve) => Desktop(eve.OnServer).isConfettiVisible),
        ["desktop delete"] = new(Right.Grab,
            eve => eve.Own<Windows_InteractionSystem>().CmdDestroyObject(eve.Find<NetworkObject>("Parcel")),
            (_, _) => Search.ByName("Parcel") == null,
            Scene: () => Players.DesktopInteractionTest.AddParcel()),
        ["grab"] = Taking<NetworkGrabbableObject>(thing => thing.CmdGrab()),
        ["phone grab"] = Taking<Android_GrabbableObject>(thing => thing.CmdGrab()),
        ["headset grab"] = Taking<Headset_NetworkObjects>(thing => thing.CmdGrab()),
        ["animated grab"] = Taking<NetworkedXRGrab>(thing => thing.CmdRequestAuthority()),
        ["change of owner"] = Taking<OwnershipManager>(thing => thing.CmdChangeOwnerx()),
        ["snap"] = new(Right.Grab,
            eve => eve.Find<XRSnapPlaceable>().CmdRequestSnap(0, default, Quaternion.Identity),
            (server, _) => server.Find<XRSnapPlaceable>().IsSnapped,
            Scene: () =>
            {
                Things.AddBox("SnapPiece");
                Things.Add("SnapZone", "Zone", Things.Start);
            }),
        ["return to start"] = new(Right.Grab,
            eve => eve.Find<SnapToPosition>().CmdStartReturn(),
            (server, _) => server.Find<SharedBody>().IsPlaced,
            Scene: () => Things.AddBox().Add<SnapToPosition>().delayBeforeReturn = 0),
        ["lock"] = Administering(admin => admin.CmdToggleLock(), server => server.Box().Find<SharedBody>()!.IsLocked),
        ["delete all"] = Administering(admin => admin.CmdDeleteAllGrabbables(), _ => Search.ByName("Box") == null),
        ["reset"] = Administering(admin => admin.CmdResetScene(), server => !server.Box().Find<SharedBody>()!.Floats),
        ["gather"] = new(Right.Administer,
            eve => eve.Find<NetworkAdminManager>().CmdGatherPlayersToAdmin(),
            (_, _) => Search.ByName("Far")!.Transform.Position.Length() < 10,
            Before: room => AdministrationTest.EnterFarAway(room, "Far").OnServer.SceneObject.Name = "Far"),
        ["reset of poses"] = new(Right.Administer,
            eve => eve.Find<RoomResetManager>().ResetRoom(),
            (server, _) => server.Box().LocalScale.X == 1,
            Scene: () => Things.AddBox(),
            Before: room => room.Server.Box().LocalScale *= 2),
        ["removal mode"] = new(Right.Administer,
            eve => eve.Find<NetworkThrowableManager>().MarkAsDestroy(eve.Find<NetworkThrowableObject>()),
            (server, _) => server.Find<NetworkThrowableObject>().CurrentMode == NetworkThrowableObject.RemovalMode.Destroy,
            Scene: () => ThrowingTest.AddManager(ThrowingTest.AddBall(default))),
        ["reactivation"] = new(Right.Administer,
            eve => eve.Find<NetworkThrowableManager>().CmdReactivateAll(),
            (server, _) => server.Find<NetworkThrowableObject>().syncedKinematic,
            Scene: () => ThrowingTest.AddManager(ThrowingTest.AddBall(default))),

        ["cast a video"] = OnTv(eve => eve.Video().CmdSetUrl("talk.mp4", 60), server => server.Video().videoUrl == "talk.mp4"),
        ["play the video"] = OnTv(eve => eve.Video().CmdPlay(), server => server.Video().isPlaying),
        ["seek in the video"] = OnTv(eve => eve.Video().CmdSeek(5), server => server.Video().GetCurrentPlaybackTime() == 5),
        ["turn the video down"] = OnTv(eve => eve.Video().CmdSetVolume(0), server => server.Video().currentVolume == 0),
        ["cast a document"] = OnTv(eve => eve.Pdf().CmdSetPdf("demo-sample.pdf", 3), server => server.Pdf().serverPageCount == 3),

        ["share a picture"] = new(Right.Spawn,
            eve => eve.Find<NetworkImageSpawner>().CmdSpawnImage("", "Empty", default, Quaternion.Identity),
            (_, _) => Search.First<NetworkImageLoader>() != null,
            Scene: MediaKit.AddSpawners),
        ["share a model"] = new(Right.Spawn,
            eve => eve.Find<NetworkModelSpawner>().CmdSpawnModel("", "Empty", ".glb", default, Quaternion.Identity),
            (_, _) => Search.First<NetworkModelLoader>() != null,
            Scene: MediaKit.AddSpawners),

        ["choose the sky"] = new(Right.Theme,
            eve => eve.Find<NetworkSkyboxController>().CmdSetSkybox(1),
            (server, _) => server.Find<NetworkSkyboxController>().CurrentSkyboxIndex == 1,
            Scene: MediaKit.AddEmptyThemes),
        ["choose the cube map"] = new(Right.Theme,
            eve => eve.Find<NetworkSkyboxController>().CmdSetCubemap(1),
            (server, _) => server.Find<NetworkSkyboxController>().CurrentCubemapIndex == 1,
            Scene: MediaKit.AddEmptyThemes),
    };

    /// <summary>
    /// Hands out names and not rows, because Act is private and holds functions. A name also lets
    /// the test runner list and run each command on its own.
    /// </summary>
    public static TheoryData<string> ActNames => [.. Acts.Keys];

    /// <summary>
    /// Each name leads to two or three tries, each in its own room: a guest and an admin where the
    /// right is withheld, and a guest where it is granted, if a room can grant it.
    /// </summary>
    [Theory, MemberData(nameof(ActNames))]
    public void The_server_refuses_whoever_lacks_the_right(string name)
    {
        var act = Acts[name];
        // These rights are kept for admins when a room withholds them, so an admin still gets
        // through. Laser, confetti and theme are switched off for everybody: with "desktop laser"
        // withheld, the admin's try must fail as well.
        var isForAdmins = act.Needs is Right.ControlTv or Right.Spawn or Right.Grab or Right.Administer;
        Assert.False(Try(act, withheld: true, admin: false), "A guest got through.");
        Assert.Equal(isForAdmins, Try(act, withheld: true, admin: true));
        // Administer has no switch in the room's settings, so there is no room in which a guest
        // may do it.
        if (act.Needs != Right.Administer) Assert.True(Try(act, withheld: false, admin: false), "The room allows it.");
    }

    /// <summary>
    /// Except leaves the rights that no row names, so a value added to Right without a command to
    /// try makes this fail.
    /// </summary>
    [Fact]
    public void Every_right_has_a_row() => Assert.Empty(Enum.GetValues<Right>().Except(Acts.Values.Select(act => act.Needs)));

    /// <summary>
    /// One fitting role among several is enough. Another case, a space at the end or no role at all
    /// is not; the last row passes an empty array.
    /// </summary>
    [Theory]
    [InlineData(true, "Member", "VIP Admin")]
    [InlineData(false, "vip admin")]
    [InlineData(false, "VIP Admin ")]
    [InlineData(false)]
    public void A_client_offers_the_admins_buttons_only_for_a_role_in_its_exact_spelling(bool offered, params string[] roles)
    {
        // The TV has to be withheld here. In an open room the answer would be yes whatever the
        // roles are.
        using var room = new TestRoom(scene: () => AddSettings(Withholding(Right.ControlTv)));
        room.Enter();
        ClientSessionManager.CurrentUser = new() { token = "any", roles = [.. roles] };
        Assert.Equal(offered, RoomPermissionHelper.LocalUserCanControlTv());
    }

    /// <summary>
    /// Missing settings and default settings are two different cases, and they differ in the TV: it
    /// is open without a sheet and for admins with one. Administer is offered in neither.
    /// </summary>
    [Fact]
    public void A_room_without_settings_leaves_its_TVs_to_everybody_and_one_with_the_usual_settings_to_admins()
    {
        using var room = new TestRoom();
        room.Enter();
        Assert.All(Enum.GetValues<Right>(), right => Assert.Equal(right != Right.Administer, IsOffered(right)));
        // Added to the running room with its default values, so the second check sees what a sheet
        // brings when nobody fills it in.
        new SceneObject("Rules").Add<KovraRoomSettings>();
        Assert.All(Enum.GetValues<Right>(), right => Assert.Equal(right is not (Right.Administer or Right.ControlTv), IsOffered(right)));
    }

    private static bool Try(Act act, bool withheld, bool admin)
    {
        // A new room for each try keeps the trace of an earlier success, such as a spawned object
        // or a box already deleted, from counting for this one.
        using var room = new TestRoom(spawnable: act.Spawnable, scene: () =>
        {
            // For Administer this gives the same sheet as withholding nothing, so for those rows
            // the outcome depends on the sender's role alone.
            AddSettings(Withholding(withheld ? act.Needs : null));
            act.Scene?.Invoke();
        });
        // Has to come before the sender enters: "gather" needs a second person far away, and
        // "reset of poses" a box that has already been changed.
        act.Before?.Invoke(room);
        var eve = room.Enter("Eve", act.Device, admin);
        // Asked before the client's rules are overwritten below. Afterwards the client would offer
        // nearly everything, and the comparison with the server would mean nothing.
        var isOffered = eve.Do(() => IsOffered(act.Needs));

        // The changed client believes in no rule, and calls itself an admin.
        eve.Find<KovraRoomSettings>().contentPermissions = Withholding(null);
        // The claim goes to the server as a command of its own. The guest's tries fail the test if
        // the server lets it count as a right.
        eve.Player.CmdSetRoomAdmin(true);
        eve.Do(() => act.Send(eve));
        // Gives the command time to reach the server and take effect there. Without the wait a
        // command that is allowed would look refused.
        room.Seconds(0.3f);

        // Runs in the server's world, so the rows that use Search find the server's objects and
        // not the sender's.
        var happened = room.Server.Do(() => act.Happened(room.Server, eve));
        // Holds for every try, whichever answer the caller expects. A guest without the laser must
        // get false twice, an admin at a withheld TV true twice.
        Assert.True(isOffered == happened, "An honest client would offer what the server refuses, or hide what it allows.");
        return happened;
    }

    /// <summary>
    /// Has to run inside the person's Do, as the helper answers for the local user. The last arm
    /// serves Administer.
    /// </summary>
    private static bool IsOffered(Right right) => right switch
    {
        Right.ControlTv => RoomPermissionHelper.LocalUserCanControlTv(),
        Right.Spawn => RoomPermissionHelper.LocalUserCanSpawnContent(),
        Right.Grab => RoomPermissionHelper.LocalUserCanGrabItems(),
        Right.Laser => RoomPermissionHelper.LocalUserCanUseLaser(),
        Right.Confetti => RoomPermissionHelper.LocalUserCanUseConfetti(),
        Right.Theme => RoomPermissionHelper.LocalUserCanSetTheme(),
        _ => RoomPermissionHelper.LocalUserHasAdminRole(),
    };

    /// <summary>
    /// The first three flags limit a right to admins and the other three allow it, hence the
    /// opposite comparisons. Null withholds nothing: the first three are false and the rest true.
    /// Right.Laser changes allowLaser alone.
    /// </summary>
    private static RoomContentPermissions Withholding(Right? right) => new()
    {
        tvContentAdminOnly = right == Right.ControlTv,
        spawnContentAdminOnly = right == Right.Spawn,
        grabItemsAdminOnly = right == Right.Grab,
        allowLaser = right != Right.Laser,
        allowConfetti = right != Right.Confetti,
        allowSetTheme = right != Right.Theme,
    };

    private static void AddSettings(RoomContentPermissions permissions) => new SceneObject("Rules").Add<KovraRoomSettings>(rules =>
    {
        rules.contentPermissions = permissions;
        // Switched on in every room, so that for "gather" the right decides and not this setting.
        rules.enableAdminGatherTeleport = true;
    });

    /// <summary>
    /// The floating box serves all three rows: it is there to be locked, to be deleted, and to stop
    /// floating at a reset.
    /// </summary>
    private static Act Administering(Action<NetworkAdminManager> send, Func<RoomPeer, bool> happened) => new(Right.Administer,
        eve => send(eve.Find<NetworkAdminManager>()),
        (server, _) => happened(server),
        Scene: () => Things.AddBox().Find<SharedBody>()!.Floats = true);

    /// <summary>
    /// The thing starts without an owner, and Eve is the only person in the room, so any owner at
    /// all shows that her request got through.
    /// </summary>
    private static Act Taking<T>(Action<T> ask) where T : NetworkComponent, new() => new(Right.Grab,
        eve => ask(eve.Find<T>()),
        (server, _) => server.Find<T>().Owner != null,
        Scene: () => HeadsetOwnershipTest.AddBare().Add<T>());

    /// <summary>The commands that need something on the screen are tried in <see cref="TvRulesTest"/>.</summary>
    private static Act OnTv(Action<Person> send, Func<RoomPeer, bool> happened) =>
        new(Right.ControlTv, send, (server, _) => happened(server), Scene: () => MediaKit.AddTv());

    /// <summary>
    /// The cast throws for the player of another device, so rows that use this have to keep the
    /// default, DeviceKind.Desktop.
    /// </summary>
    private static Windows_NetworkCharacterController Desktop(NetworkBasePlayer player) => (Windows_NetworkCharacterController)player;
}
