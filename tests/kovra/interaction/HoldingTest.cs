/*
 * Plays out grabbing, carrying, pushing, scaling, releasing and deleting in rooms with a server
 * and several people, mostly for more than one kind of device. A Holder supplies the input, the
 * link settings supply delay and loss, and the results are read from the holder, the server or the
 * other people. Several tests set up a clash on purpose: two grabs at once, a release before the
 * answer, or a holder who vanishes. Distances follow from the starting place of the box, 2 m ahead
 * at a height of 1.6 m.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using static Kovra.Engine.DeviceKind;

namespace Kovra.Tests.Interaction;

public class HoldingTest
{
    /// <summary>
    /// Headset is written out because the bare word would clash with the engine's Headset type.
    /// </summary>
    public static TheoryData<DeviceKind> Kinds => [Desktop, Phone, DeviceKind.Headset];

    [Theory, MemberData(nameof(Kinds))]
    public void What_one_carries_turns_and_scales_on_a_bad_link_is_the_same_for_every_kind_of_device_and_for_a_latecomer(DeviceKind kind)
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var mina = Holder.Enter(room, kind);
        // One of each kind watches besides the server. The server has no link of its own, so only
        // the people get the loss and delay.
        RoomPeer[] others = [room.Server, room.Enter("Jonas"), room.Enter("Pari", Phone), room.Enter("Hugo", DeviceKind.Headset)];
        foreach (var person in others.OfType<Person>().Append(mina.Person)) person.Link.Set(loss: 0.05, delaySeconds: 0.1);
        mina.Take();

        // The carry is level; a fall or a jump would show in any frame. A phone's swipe has up to 21 cm a frame after lost packets.
        var watches = others.Select(peer => new Watch(peer)).ToArray();
        mina.Carry();
        room.Seconds(2);
        // Leaves out the server, which comes first. The lower bound shows that the box did move
        // for each of the others.
        Assert.All(watches.Skip(1), watch => Assert.InRange(watch.LongestStep, 0.005f, 0.25f));
        Assert.All(watches, watch => Assert.InRange(watch.Lowest, 1.55f, 1.65f));
        Assert.InRange(mina.Box.Position.X, 0.9f, 1.1f);

        mina.Turn();
        // Carrying with the view has already turned the box by 30 degrees, while a hand carries it
        // without turning. Measuring from there leaves only what Turn did.
        Assert.InRange(Rotation.Angle(Rotation.FromAngles(0, mina is HeadsetHolder ? 0 : 30, 0), mina.Box.WorldRotation), 15, 90);
        mina.Enlarge();
        Assert.InRange(mina.Box.LocalScale.Y, 1.15f, 1.5f);
        room.Seconds(2);
        var duringHold = room.Enter("Late");
        room.Seconds(1);
        Things.AssertSameForAll(mina.Person, [.. others, duringHold]);
        // For those who do not hold it, a held box has no collider. The latecomer has to take this
        // from the present state, and gets the collider back after the release.
        Assert.False(duringHold.Box().Find<Collider>()!.Enabled);

        mina.LetGo();
        room.Seconds(5);
        // Half an edge is 0.1 m, and the box has grown by up to 1.5 and may lie tilted, so its
        // middle rests between 0.1 and 0.2.
        Assert.InRange(room.Server.Box().Position.Y, 0.1f, 0.2f);
        Things.AssertSameForAll(room.Server, [.. others, mina.Person, duringHold, room.Enter("Later")]);
        Assert.True(duringHold.Box().Find<Collider>()!.Enabled);
        Assert.False(mina.IsHolding);
    }

    [Theory]
    [InlineData(Desktop, Desktop)]
    [InlineData(Desktop, DeviceKind.Headset)]
    [InlineData(Phone, Desktop)]
    [InlineData(DeviceKind.Headset, Phone)]
    [InlineData(DeviceKind.Headset, DeviceKind.Headset)]
    public void Of_two_who_grab_at_once_one_holds_and_the_other_is_free_and_gets_it_next(DeviceKind quick, DeviceKind slow)
    {
        // Keeps the box where it is let go, so that the second person finds it in the air and not
        // on the floor.
        using var room = new TestRoom(scene: () => Things.AddBox().Find<NetworkGrabbableObject>()!.alwaysKinematicOnRelease = true);
        var mina = Holder.Enter(room, quick);
        var jonas = Holder.Enter(room, slow, "Jonas");
        mina.Aim();
        jonas.Aim();
        // Makes Jonas's request reach the server second. With a headset he also lifts his hand by
        // 25 cm before the refusal comes, and the box must still end where Mina has it.
        jonas.Person.Link.Set(delaySeconds: 0.2);
        mina.Ask();
        jonas.Ask();
        (jonas as HeadsetHolder)?.Move(((HeadsetHolder)jonas).Right, Vector3.UnitY / 4, seconds: 0.1f);
        room.Seconds(1.5f);

        Assert.Equal((true, true, false, false), (mina.Owns, mina.IsHolding, jonas.Owns, jonas.IsHolding));
        Things.AssertSameForAll(mina.Person, room.Server, jonas.Person);

        // After her, only a headset lets go too: its grip is still closed and has to open before
        // Take can close it. For the other kinds LetGo is the grab button itself and would grab
        // again.
        mina.LetGo();
        (jonas as HeadsetHolder)?.LetGo();
        room.Seconds(1);
        jonas.Take();
        Assert.True(jonas.IsHolding);
    }

    [Theory, MemberData(nameof(Kinds))]
    public void When_the_holder_is_killed_another_can_take_it(DeviceKind kind)
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var mina = Holder.Enter(room, kind);
        var jonas = Holder.Enter(room, kind == Phone ? Phone : Desktop, "Jonas");
        mina.Take();
        mina.Person.Kill();
        // Allows up to a minute, as a killed person does not leave in the usual way and the server
        // has to drop them first.
        room.Until(() => !room.Server.Sees(mina.Person), mostSeconds: 60);
        room.Seconds(1);
        jonas.Take();
        Assert.True(jonas.IsHolding);
    }

    [Theory, MemberData(nameof(Kinds))]
    public void A_forced_release_empties_the_hand_and_frees_the_thing_for_every_kind(DeviceKind kind)
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var mina = Holder.Enter(room, kind);
        mina.Take();
        mina.Carry();
        // The server lets go while the holder's input stays as it was, so the hand must empty
        // without a click or an open grip.
        room.Server.Find<NetworkGrabbableObject>().ServerForceRelease();
        room.Seconds(2);

        Assert.False(mina.IsHolding);
        // The box has two grabbables with a flag each, and both must be clear or one kind of
        // device would still find it taken.
        Assert.False(mina.Person.Find<NetworkGrabbableObject>().isTaken || mina.Person.Find<Android_GrabbableObject>().isTaken);
        // Half of the 0.2 m edge: the box has fallen and rests on the floor.
        Assert.InRange(mina.Box.Position.Y, 0.09f, 0.11f);
    }

    [Theory]
    [InlineData(Desktop)]
    [InlineData(DeviceKind.Headset)]
    public void What_a_script_of_the_room_hides_in_a_hand_can_be_taken_by_anybody_once_it_shows_it_again(DeviceKind kind)
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var mina = Holder.Enter(room, kind);
        var jonas = Holder.Enter(room, Desktop, "Jonas");
        RoomPeer[] peers = [room.Server, mina.Person, jonas.Person];
        mina.Take();
        // Hides the box on all peers while Mina still holds it. Nobody lets go by input, so hiding
        // has to end the hold.
        Show(false);
        Show(true);
        jonas.Take();
        Assert.True(jonas.IsHolding && !mina.IsHolding);

        void Show(bool isShown)
        {
            foreach (var peer in peers) peer.Do(() => peer.Box().SceneObject.ActiveSelf = isShown);
            room.Seconds(1);
        }
    }

    [Fact]
    public void What_is_held_into_a_seat_can_still_be_let_go()
    {
        using var room = new TestRoom(scene: () =>
        {
            Things.AddBox();
            // Starts inactive and is switched on last, so the seat only comes to life with its
            // collider and SitPoint in place.
            var seat = new SceneObject("Seat", active: false) { Layer = ProjectLayers.NumberOf(ProjectLayers.Interactable) };
            // One metre from the eyes and 30 degrees to the right, which is where Carry looks. The
            // seat then lies between the eyes and the box, and the click must let go and not sit
            // down.
            seat.Transform.Position = new Vector3(0.5f, 1.6f, 0.87f);
            seat.Add<BoxCollider>(collider => (collider.Size, collider.IsTrigger) = (new Vector3(0.3f), true));
            _ = new SceneObject("SitPoint", seat.Transform);
            seat.Add<NetworkObject>();
            seat.Add<NetworkSit>();
            seat.ActiveSelf = true;
        });
        var mina = Holder.Enter(room, Desktop);
        mina.Take();
        mina.Carry();
        Assert.True(mina.IsHolding);
        mina.LetGo();
        Assert.False(mina.IsHolding);
    }

    [Fact]
    public void What_the_wheel_has_moved_far_away_can_still_be_let_go()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var mina = Holder.Enter(room, Desktop);
        mina.Take();
        mina.Person.Hold(6, Config.moveFartherKey);
        // Six seconds of the key would take it further, but 5 m is the limit. Letting go has to
        // work at that distance.
        Assert.Equal(5, mina.Box.Position.Z, 0.01f);
        mina.LetGo();
        Assert.False(mina.IsHolding);
    }

    [Theory]
    [InlineData(Desktop)]
    [InlineData(Phone)]
    public void What_is_pushed_away_stops_at_a_wall_but_not_at_people_and_comes_back_at_once(DeviceKind kind)
    {
        using var room = new TestRoom(scene: () =>
        {
            Things.AddBox();
            Things.AddWall(new Vector3(0, 1.6f, 4), new Vector3(8, 6, 0.2f));
        });
        var mina = (ViewHolder)Holder.Enter(room, kind);
        mina.Take();
        var jonas = room.Enter("Jonas");
        // Puts Jonas at 3 m, in the path of the box, which must pass him on its way to the wall.
        room.Server.Do(() => jonas.OnServer.ServerTeleportTo(0, 0, 3, true, 0));
        room.Seconds(0.5f);

        mina.Push(2.5f);
        // The wall's near face is at 4 - 0.1 = 3.9, and half the box takes another 0.1.
        Assert.Equal(3.8f, mina.Box.Position.Z, 0.01f);
        // Pushes against the wall once more. If the wish kept growing, 2 + 2.5 + 2.5 - 2.5 = 4.5
        // would still be behind the wall and the box would not come back at once.
        mina.Push(2.5f);
        mina.Push(-2.5f);
        Assert.InRange(mina.Box.Position.Z, 0.5f, 2.9f);
    }

    [Fact]
    public void Something_large_that_is_carried_up_to_a_wall_is_not_left_behind_it()
    {
        using var room = new TestRoom(scene: () =>
        {
            // With an edge of 1.5 m the box reaches the wall long before its middle does.
            Things.AddBox().Find<BoxCollider>()!.Size = new Vector3(1.5f);
            Things.AddWall(new Vector3(4, 1.6f, 0), new Vector3(0.2f, 6, 8));
        });
        var mina = Holder.Enter(room, Desktop);
        mina.Take();
        mina.Person.Turn(0, 90);
        mina.Person.Hold(1, Key.W);
        // The wall spans 3.9 to 4.1. The middle of the box may come up to its near face but not
        // through it.
        Assert.InRange(mina.Box.Position.X, 3.5f, 3.95f);
    }

    [Theory]
    [InlineData(Desktop)]
    [InlineData(Phone)]
    public void Deleting_a_held_thing_in_a_gizmo_leaves_the_holder_able_to_look_and_grab_at_once(DeviceKind kind)
    {
        using var room = new TestRoom(scene: () =>
        {
            Things.AddBox();
            Things.AddBox(name: "Other", x: 2);
        });
        var mina = (ViewHolder)Holder.Enter(room, kind);
        var jonas = room.Enter("Jonas");
        mina.Take();
        // Opens the scale gizmo first, since deleting in the middle of a mode is where the view or
        // the grab could stay blocked.
        if (mina is PhoneHolder phone) mina.Person.Click(phone.Panel.scaleBtn!);
        else mina.Person.Tap(Config.scaleGizmoKey);
        mina.Delete();
        room.Seconds(0.1f);

        // Deleting switches the box off for the others and does not remove it, so it can still be
        // looked up.
        Assert.False(jonas.Box().SceneObject.Active);
        Assert.NotNull(jonas.Find<ParticleSystem>("DestroyEffect"));
        Assert.Empty(mina.Person.All<Renderer>().FindAll(part => part.Name.Contains("Gizmo")));
        // The other box is 2 m to the right and 2 m ahead, hence 45 degrees.
        mina.Look(0, 45);
        mina.Ask();
        // Take would wait for "Box", the default Thing, so the other one is awaited here. The
        // short limit is what checks "at once".
        room.Until(() => mina.Person.Find<SharedBody>("Other").IsOwned, mostSeconds: 0.2f);
    }

    [Fact]
    public void A_desktop_moves_and_scales_within_limits_and_three_quick_clicks_leave_nothing_stuck()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var mina = Holder.Enter(room, Desktop);
        mina.Person.Link.Set(delaySeconds: 0.1);
        // With 0.1 s of delay all three clicks come before the first answer. Either end is fine,
        // as long as the hand and the ownership agree.
        for (var click = 0; click < 3; click++) mina.Ask();
        room.Seconds(1);
        Assert.Equal(mina.IsHolding, mina.Owns);
        if (!mina.Owns) mina.Take();

        mina.Person.Input.FeedWheel(Vector2.UnitY);
        room.Frames();
        // One notch adds 0.25 m to the 2 m at the start. The key then runs into the nearest
        // distance of 0.75 m.
        Assert.Equal(2.25f, mina.Box.Position.Z, 0.01f);
        mina.Person.Hold(4, Config.moveCloserKey);
        Assert.Equal(0.75f, mina.Box.Position.Z, 0.01f);
        mina.Person.Hold(1, Config.scaleUpKey);
        Assert.Equal(1.5f, room.Server.Box().LocalScale.X, 0.02f);
        mina.Person.Hold(3, Config.scaleDownKey);
        // The smallest scale for the keys, compared exactly because the value is clamped: three
        // seconds would go below it.
        Assert.Equal(0.5f, room.Server.Box().LocalScale.X);
        // Leaves the gizmo open, so that its frames are part of the allocation check.
        mina.Person.Tap(Config.rotateKey);
        mina.Person.AssertNoAllocations();
    }

    [Fact]
    public void A_notch_of_the_wheel_does_not_undo_what_a_gizmo_has_stretched_and_flattened()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var mina = Holder.Enter(room, Desktop);
        mina.Take();
        mina.Box.LocalScale = new Vector3(6, 0.1f, 1);
        mina.Person.Input.FeedKey(Key.LeftControl, true);
        mina.Person.Input.FeedWheel(Vector2.UnitY);
        room.Frames(2);
        // A notch adds 0.15 to each axis. The 6 is already past the largest size and stays,
        // neither growing nor being cut back, and the 0.1 goes to 0.25 without jumping to the
        // smallest size of 0.5.
        Near.Equal(new Vector3(6, 0.25f, 1.15f), mina.Box.LocalScale, 0.01f);
    }

    [Fact]
    public void Something_large_that_is_held_close_does_not_stop_its_holder_from_walking()
    {
        using var room = new TestRoom(scene: () => Things.AddBox().Find<BoxCollider>()!.Size = Vector3.One);
        var mina = Holder.Enter(room, Desktop);
        mina.Take();
        // Brings the box to 0.75 m, so with an edge of 1 m its face is only 0.25 m from the eyes
        // and would block the way if it collided with the holder.
        mina.Person.Hold(3, Config.moveCloserKey);
        mina.Person.Turn(0, 90);
        mina.Person.Hold(1, Key.W);
        Assert.True(mina.Person.Position.X > 6);
    }

    [Fact]
    public void Scrolling_on_the_tablet_and_deleting_a_letter_do_nothing_to_the_held_thing()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var mina = (ViewHolder)Holder.Enter(room, Desktop);
        mina.Take();
        var before = mina.Box.Position.Z;
        mina.Person.Tap(Config.tabletKey);
        mina.Person.Input.FeedWheel(Vector2.UnitY);
        room.Frames(2);
        Assert.Equal(before, mina.Box.Position.Z, 0.01f);

        // With a text field selected, the delete key belongs to the text.
        mina.Person.Do(() => EventSystem.Current!.Selected = new SceneObject("Note").Add<TextField>().SceneObject);
        mina.Delete();
        Assert.True(mina.Owns && mina.IsHolding);
    }

    [Fact]
    public void A_headset_keeps_its_hold_when_one_of_two_hands_opens_and_when_it_grabs_again_before_the_answer()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var mina = (HeadsetHolder)Holder.Enter(room, DeviceKind.Headset);
        mina.Take();
        mina.Enlarge();
        room.Seconds(0.3f);
        Assert.True(mina.Owns);

        mina.Person.Link.Set(delaySeconds: 0.1);
        mina.LetGo();
        // Closes the hand again while the release is still under way. The late answer to that
        // release must not take the box from the new grip.
        mina.Ask();
        room.Seconds(1);
        Assert.True(mina.Owns && mina.IsHolding);
    }

    [Fact]
    public void A_latecomer_can_give_a_stretched_thing_its_first_size_back()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        // Stretched before she enters, so 3 is the first size that she sees. The limits must still
        // count from the true first size.
        room.Server.Box().LocalScale = new Vector3(3);
        var late = (HeadsetHolder)Holder.Enter(room, DeviceKind.Headset);
        late.Take();
        late.Reach(late.Left, late.Box.Position - Vector3.UnitX * 0.3f);
        late.Grip(late.Left, true);
        // The left hand goes from 0.3 to 0.1 m from the right one: a third of the distance, and 3
        // / 3 = 1.
        late.Move(late.Left, Vector3.UnitX * 0.2f, seconds: 0.5f);
        Assert.Equal(1, late.Box.LocalScale.X, 0.02f);
    }

    [Fact]
    public void A_phone_loses_its_gizmo_to_the_tablet_and_gets_the_buttons_back_without_a_mode()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var mina = (PhoneHolder)Holder.Enter(room, Phone);
        mina.Take();
        mina.Person.Click(mina.Panel.distanceButton!);
        mina.Drag(mina.Person.Input.WindowSize * 0.6f, new Vector2(0, 100));
        Assert.Equal(3, mina.Box.Position.Z, 0.01f);
        Assert.False(mina.Person.Find<Android_NetworkCharacterController>().canRotateCamera);

        var tabletButton = mina.Person.Find<Button>("Tablet_Button");
        mina.Person.Click(tabletButton);
        room.Seconds(0.5f);
        // Asks for a mode and for the panel while the tablet is open. Neither may appear until it
        // closes.
        mina.Panel.SetMode(Android_GizmoUI.GizmoMode.Rotate);
        mina.Panel.Show();
        Assert.False(mina.Panel.buttonPanel!.Active || mina.Person.Find<DistanceGizmo>().IsActive);

        mina.Person.Click(tabletButton);
        room.Seconds(0.5f);
        // The box is still held, so its buttons return, but in no mode: a mode would keep the
        // camera from turning.
        Assert.True(mina.Panel.buttonPanel.Active && mina.Panel.deleteBtn!.IsInteractable);
        Assert.Equal(Android_GizmoUI.GizmoMode.None, mina.Panel.CurrentMode);
        Assert.True(mina.Person.Own<Android_NetworkCharacterController>().canRotateCamera);
    }

    [Fact]
    public void A_thumb_that_walks_does_not_push_the_thing_away_on_a_phone()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var (person, thumbs) = room.EnterPhone();
        // Made directly and not through Enter, because the test also needs the thumbs that
        // EnterPhone returns.
        var mina = new PhoneHolder(room, person);
        mina.Take();
        person.Click(mina.Panel.distanceButton!);
        thumbs.PushStick(0, 0.5f);
        room.Seconds(0.5f);
        thumbs.ReleaseStick();
        // The person has walked, so the distance is measured from them. It would have changed had
        // the thumb on the stick counted as a distance drag.
        Assert.Equal(Things.Start.Z, mina.Box.Position.Z - person.Position.Z, 0.01f);
    }

    [Fact]
    public void A_changed_client_changes_nothing_about_a_thing_in_the_hands_of_another()
    {
        using var room = new TestRoom(scene: () =>
        {
            // A short delay, so that a return that was wrongly started would show within the
            // second of waiting below.
            Things.AddBox("SnapPiece").Find<SnapToPosition>()!.delayBeforeReturn = 0.1f;
            Things.Add("SnapZone", "Zone", Things.Start);
        });
        var mina = Holder.Enter(room, Desktop);
        var eve = room.Enter("Eve");
        mina.Take();

        for (var i = 0; i < 20; i++)
        {
            eve.Find<NetworkGrabbableObject>().CmdRelease();
            eve.Find<NetworkGrabbableObject>().CmdGrab();
            eve.Find<Android_GrabbableObject>().CmdRelease();
            eve.Find<Android_GrabbableObject>().CmdGrab();
            eve.Find<XRSnapPlaceable>().CmdRequestSnap(eve.Find<NetworkObject>("Zone").NetworkId, default, Quaternion.Identity);
            eve.Find<SnapToPosition>().CmdStartReturn();
        }
        // Moves only Eve's own copy. As she does not own the box, this must not reach the server.
        eve.Box().Position = new Vector3(50);
        mina.Carry();
        room.Seconds(1);

        Assert.True(mina.Owns);
        Assert.False(room.Server.Find<XRSnapPlaceable>().IsSnapped || room.Server.Find<SnapToPosition>().isReturning);
        Things.AssertSameForAll(mina.Person, room.Server);
    }

    [Fact]
    public void Who_takes_a_thing_and_lets_it_go_a_thousand_times_a_second_costs_the_others_little()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var eve = room.Enter("Eve");
        var jonas = Holder.Enter(room, Desktop, "Jonas");
        var before = jonas.Person.Link.FromServer.Bytes;
        for (var frame = 0; frame < 120; frame++)
        {
            for (var i = 0; i < 20; i++)
            {
                eve.Find<NetworkGrabbableObject>().CmdGrab();
                eve.Find<NetworkGrabbableObject>().CmdRelease();
            }
            room.Frames();
        }
        // 20 pairs a frame for 120 frames are 2400 grabs and releases. The limit leaves about 330
        // bytes a frame for everything Jonas receives, so not every change can be passed on.
        Assert.InRange(jonas.Person.Link.FromServer.Bytes - before, 0, 40_000);
        jonas.Take();
        Assert.True(jonas.IsHolding);
    }

    [Fact]
    public void What_is_let_go_below_the_floor_is_fetched_back_and_things_at_rest_cost_no_traffic_and_no_garbage()
    {
        using var room = new TestRoom(scene: () => Things.AddBox("Throwable"));
        var mina = (HeadsetHolder)Holder.Enter(room, DeviceKind.Headset);
        mina.Take();
        // Takes the hand from 1.6 m to 4.4 m below the floor, where falling would never end.
        mina.Move(mina.Right, Vector3.UnitY * -6, seconds: 1);
        room.Server.Find<NetworkGrabbableObject>().ServerForceRelease();
        room.Seconds(8);
        Near.Equal(Things.Start, mina.Box.Position);

        // Counted only after the box has come to rest, when no pose should be left to send.
        Assert.Equal(0, room.Server.Do(() => ServerSession.Of(room.Server.World).Poses.Busy));
        room.Server.AssertNoAllocations();
    }

    /// <summary>Looks at a peer's box after each of its frames.</summary>
    private sealed class Watch
    {
        public Watch(RoomPeer peer)
        {
            var box = peer.Box();
            var before = box.Position;
            // Compares with the frame before, starting from the place at construction, so a watch
            // has to be made before the movement it measures.
            peer.World.On(FrameStep.Draw, () =>
            {
                LongestStep = MathF.Max(LongestStep, Vector3.Distance(before, box.Position));
                Lowest = MathF.Min(Lowest, box.Position.Y);
                before = box.Position;
            });
        }

        public float LongestStep { get; private set; }
        /// <summary>
        /// Starts at the largest value, so a peer that never drew a frame fails the range check.
        /// </summary>
        public float Lowest { get; private set; } = float.MaxValue;
    }
}
