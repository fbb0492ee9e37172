/*
 * Plays desktop players in a TestRoom who click, hold and delete things, and compares what the
 * player, the server and the others then have. The scene callback lays out the boxes, the test
 * enters a person, feeds mouse and keys, and reads the counters of two components of its own: Bell
 * counts uses, Parcel counts releases. Parcel never asks the server for ownership, so Grab clicks
 * first and then hands it over on the server. A change made on the server needs some time in the
 * room before a client's copy shows it.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Tests.Interaction;
using Kovra.Tests.Network;

namespace Kovra.Tests.Players;

/// <summary>A box floats before the eyes of whoever enters.</summary>
public class DesktopInteractionTest
{
    /// <summary>
    /// A place in the window without meaning: a click in the room goes by the dot in the middle of
    /// the view, not by the pointer.
    /// </summary>
    private static readonly Vector2 Anywhere = new(400, 200);

    [Fact]
    public void A_click_goes_through_a_plain_collider_to_the_nearest_thing_and_a_double_click_counts_once()
    {
        using var room = new TestRoom(scene: () =>
        {
            // Same layer as the bells and nearer, but with nothing on it that can be used, so the
            // search must not stop at the first collider.
            AddBox("Glass", 1, ProjectLayers.Interactable);
            AddBox("Near", 2, ProjectLayers.Interactable).Add<Bell>();
            AddBox("Far", 2.8f, ProjectLayers.Interactable).Add<Bell>();
        });
        var mina = room.EnterDesktop();
        mina.Click(Anywhere);
        // Follows the first click with no waiting in between; both together have to leave the
        // count at 1.
        mina.Click(Anywhere);
        Assert.Equal((1, 0), (mina.Find<Bell>("Near").Rings, mina.Find<Bell>("Far").Rings));

        // With the tablet out, even a click in the corner of the window, off the tablet, must not
        // reach the bell, so the count stays at 1.
        mina.Tap(Key.T);
        mina.Click(new Vector2(5, 5));
        Assert.Equal(1, mina.Find<Bell>("Near").Rings);
    }

    [Fact]
    public void The_click_that_brings_the_window_to_the_front_presses_buttons_but_uses_nothing_in_the_room()
    {
        using var room = new TestRoom(scene: () => AddBox("Near", 2, ProjectLayers.Interactable).Add<Bell>());
        var mina = room.EnterDesktop();
        // Mina's next click comes straight after the focus does, as it does when somebody clicks
        // on a window to bring it up.
        Return();
        mina.Click(Anywhere);
        Assert.Equal(0, mina.Find<Bell>("Near").Rings);

        // The pause separates the click from the return of the focus. The same click now counts,
        // so the earlier zero came from the focus and not from a bad aim.
        room.Seconds(1);
        mina.Click(Anywhere);
        Assert.Equal(1, mina.Find<Bell>("Near").Rings);

        // Buttons are exempt: the window has only just come back, and the click on the hint still
        // has to open the tablet.
        Return();
        mina.Click(mina.Player.SceneObject.FindInChildren<DesktopHints>()!.tabletButton!);
        room.Until(() => mina.Player.IsTabletVisible);

        void Return()
        {
            mina.Input.FeedFocus(false);
            room.Seconds(1);
            mina.Input.FeedFocus(true);
        }
    }

    [Fact]
    public void A_click_uses_what_the_dot_is_on_wherever_the_pointer_stands_and_advice_follows_one_that_did_nothing()
    {
        using var room = new TestRoom(scene: () =>
        {
            AddBox("Aimed", 2, ProjectLayers.Interactable).Add<Bell>();
            // One to the side at a distance of 2 is atan(1/2), about 26.6 degrees to the right of
            // the dot.
            AddBox("Pointed", 2, ProjectLayers.Interactable).Add<Bell>().Transform.Position += Vector3.UnitX;
            // Two to the left at a distance of 6 is atan(2/6), about 18.4 degrees; the test turns
            // by that angle further down.
            AddBox("Far", 6, ProjectLayers.Interactable).Add<Bell>().Transform.Position -= 2 * Vector3.UnitX;
        });
        var mina = room.EnterDesktop();
        mina.Click(PlaceOf("Pointed"));
        // The pointer is on one box and the dot on another: the dot wins, and a click that did
        // something brings no advice (null).
        Assert.Equal((1, 0, null), (Rings("Aimed"), Rings("Pointed"), AdministrationTest.Told(mina)));

        // About half way between Aimed at 0 and Pointed at 26.6 degrees. A box 0.3 wide covers
        // less than 5 degrees to either side at this distance, so the dot is on neither.
        mina.Turn(0, 13);
        mina.Click(PlaceOf("Pointed"));
        Assert.Equal((0, "Hold the right button and look at it"), (Rings("Pointed"), AdministrationTest.Told(mina)));

        room.Seconds(3);
        // Takes back the 13 degrees and goes on to Far, so that the dot is on it and distance
        // alone keeps the click from working.
        mina.Turn(0, -13 - 18.4f);
        mina.Click(PlaceOf("Far"));
        Assert.Equal((0, "Go nearer to it"), (Rings("Far"), AdministrationTest.Told(mina)));

        int Rings(string bell) => mina.Find<Bell>(bell).Rings;
        // Worked out anew at each call, because a box moves across the window when the view turns.
        Vector2 PlaceOf(string bell) => mina.Player.playerCamera!.ToScreen(mina.Find<Bell>(bell).Transform.Position).AsVector2();
    }

    [Fact]
    public void A_click_drops_the_held_thing_when_it_is_aimed_at_or_the_right_button_is_held_but_not_during_a_gizmo()
    {
        using var room = new TestRoom(scene: () => AddParcel());
        var (mina, hand, parcel) = Grab(room);
        // A visible gizmo needs the clicks for itself: the thing stays in the hand and the camera
        // stands still.
        parcel.IsRotationGizmoVisible = true;
        mina.Click(Anywhere);
        Assert.True(hand.IsHoldingObject && !mina.Player.canRotateCamera);

        parcel.IsRotationGizmoVisible = false;
        room.Frames();
        // Turns the dot away from the parcel, so that this click is not aimed at the held thing
        // and must not drop it.
        mina.Turn(0, 40);
        mina.Click(Anywhere);
        Assert.True(hand.IsHoldingObject);

        // The view still points away. The held right button alone makes the difference between
        // this click and the one before, and OnGrabEnd runs once.
        mina.Input.FeedMouseButton(Person.RightButton, true);
        mina.Click(Anywhere);
        Assert.Equal((false, false, 1), (hand.IsHoldingObject, mina.Player.IsGrabbing, parcel.Releases));
    }

    /// <summary>
    /// The number is how often OnGrabEnd runs. It is 0 where the thing disappears or the server
    /// takes it back, and 1 where the delete request leaves it in the room and the hand just lets
    /// go.
    /// </summary>
    [Theory]
    [InlineData("deleted by the holder", 0)]
    [InlineData("destroyed", 0)]
    [InlineData("taken back", 0)]
    [InlineData("not deletable", 1)]
    public void However_a_hold_ends_the_hand_is_free_and_the_view_turns_again(string end, int releases)
    {
        using var room = new TestRoom(scene: () => AddParcel(end == "not deletable" ? ProjectLayers.Interactable : null));
        var (mina, hand, parcel) = Grab(room);
        // Fetched while the parcel still exists, since two of the cases remove it before the
        // server's copy is looked at again.
        var onServer = room.Server.Copy(parcel).NetworkObject!;
        // A visible gizmo blocks the camera, so the turn by 40 degrees below succeeds only if the
        // end of the hold lifts that block too.
        parcel.IsRotationGizmoVisible = true;
        room.Frames();

        if (end == "destroyed") NetworkServer.Destroy(onServer);
        else if (end == "taken back") onServer.TakeBack();
        else new DesktopHolder(room, mina).Delete();
        room.Seconds(0.3f);
        mina.Turn(0, 40);

        Assert.Equal((false, false, releases), (hand.IsHoldingObject, mina.Player.IsGrabbing, parcel.Releases));
        Assert.Equal(40, mina.Player.playerCamera!.Transform.Angles.Y, 0.5f);
        // Still on the server in the two cases that only end the hold, gone in the two that remove
        // the thing.
        Assert.Equal(end is "taken back" or "not deletable", onServer.IsServer);
    }

    /// <summary>
    /// The hand closes on the click, before the server has agreed. Here ownership never comes and
    /// the thing reports another owner, so the hand has to be empty in the end, with no server
    /// message to tell it so.
    /// </summary>
    [Fact]
    public void Whoever_was_too_slow_for_a_thing_does_not_go_on_holding_it()
    {
        using var room = new TestRoom(scene: () => AddParcel());
        var mina = room.EnterDesktop();
        mina.Click(Anywhere);
        var hand = mina.Own<Windows_InteractionSystem>();
        Assert.True(hand.IsHoldingObject);
        mina.Find<Parcel>().HasOwner = true;
        room.Seconds(1);
        mina.Click(Anywhere);
        Assert.False(hand.IsHoldingObject);
    }

    [Fact]
    public void The_delete_key_removes_what_the_dot_is_on_for_everybody_at_once()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var mina = room.EnterDesktop();
        // Taken before the key is pressed, because afterwards the box could no longer be found
        // through Jonas.
        var seen = room.Enter("Jonas").Box().SceneObject;
        mina.Tap(Config.deleteKey);
        Assert.False(seen.Active);
    }

    [Fact]
    public void Nobody_deletes_what_another_holds_or_a_player()
    {
        using var room = new TestRoom(scene: () => AddParcel());
        var (mina, _, parcel) = Grab(room);
        var eve = room.EnterDesktop("Eve");
        // Calls the command directly, past the aiming and the keys, so that the server's own
        // answer is tested: for a thing in Mina's hand, for Mina herself and for null. Eve must
        // still be in the room after all three.
        foreach (var target in (NetworkObject?[])[eve.Copy(parcel).NetworkObject, mina.SeenBy(eve).NetworkObject, null])
            eve.Own<Windows_InteractionSystem>().CmdDestroyObject(target);
        room.Seconds(0.3f);
        Assert.True(eve.Sees(parcel) && eve.Sees(mina) && eve.IsIn);
    }

    internal static void AddParcel(string? layer = null) => AddBox("Parcel", 2, layer ?? ProjectLayers.Grabbable).Add<Parcel>();

    private static SceneObject AddBox(string name, float distance, string layer)
    {
        var box = new SceneObject(name) { Layer = ProjectLayers.NumberOf(layer) };
        // On the Z axis at a height of 1.6, straight ahead of somebody who has just entered and
        // has not turned.
        box.Transform.Position = new Vector3(0, 1.6f, distance);
        box.Add<BoxCollider>(collider => collider.Size = new Vector3(0.3f));
        box.Add<NetworkObject>();
        return box;
    }

    /// <summary>
    /// Leaves Mina holding the parcel with the server's consent. The click closes the hand on her
    /// side, GiveTo makes her the owner, and the 0.3 seconds let that reach her. The parcel
    /// returned is her copy, not the server's.
    /// </summary>
    private static (Person<Windows_NetworkCharacterController>, Windows_InteractionSystem, Parcel) Grab(TestRoom room)
    {
        var mina = room.EnterDesktop();
        mina.Click(Anywhere);
        room.Server.Find<Parcel>().NetworkObject!.GiveTo(mina.OnServer.Owner!);
        room.Seconds(0.3f);
        var hand = mina.Own<Windows_InteractionSystem>();
        Assert.True(hand.IsHoldingObject && mina.Player.IsGrabbing);
        return (mina, hand, mina.Find<Parcel>());
    }

    private sealed class Bell : Windows_InteractableObject
    {
        public int Rings { get; private set; }

        protected override void OnInteract(NetworkObject? player) => Rings++;
    }

    /// <summary>Asks the server for nothing: the test hands it over.</summary>
    private sealed class Parcel : NetworkComponent, Windows_IGrabbable, IGrabbableWithGizmos
    {
        public int Releases { get; private set; }
        public Transform GrabPoint => Transform;
        public bool HasOwner { get; set; }
        public bool IsGizmoDragging => false;
        public bool IsRotationGizmoVisible { get; set; }
        public bool IsScaleGizmoVisible => false;

        public void OnGrabStart(Windows_InteractionSystem interactor) { }
        /// <summary>
        /// Called while the hand holds the thing, so a hand that goes on after the thing is
        /// destroyed fails the test here.
        /// </summary>
        public void OnGrabUpdate(Windows_InteractionSystem interactor) => Assert.False(IsDestroyed);
        public void OnGrabEnd(Windows_InteractionSystem interactor) => Releases++;
    }
}
