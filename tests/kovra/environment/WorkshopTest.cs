/*
 * Plays the room "Workshop" from the first task to the running generator, with the hands, keys or
 * screen of each kind of device. Open returns a room whose script is loaded on the server, and a
 * Holder wraps a person who can take, carry and let go of things. PutInto, Press and TurnKnob are
 * the steps of the work, and they build on StandBefore and LetGoAt, which also let time pass until
 * the room has followed. Progress is read by DoneFor from the ticks on a person's own board, so
 * the checks cover what people see. Some tests send commands through the script to skip the
 * handwork or to try what the controls do not offer.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Tests.Interaction;
using Kovra.Tests.Scripting;
using Kovra.UI;

namespace Kovra.Tests.Training;

/// <summary>The shipped Workshop with its script, worked with the input of each kind of device.</summary>
public sealed class WorkshopTest
{
    private const string Board = "Board/Sheet/Contents/";

    [Fact]
    public void A_phones_list_and_its_button_make_way_for_the_tablet()
    {
        using var room = Open();
        var mina = room.Enter("Mina", DeviceKind.Phone);
        var list = mina.Find<GeneratorPlatformTaskListUI>();
        mina.Click(list.androidButton!);
        // The values say whether the tablet is out during that round. TakeOutTablet at the end of
        // a round toggles it for the next one.
        foreach (var isOut in (bool[])[false, true, false])
        {
            room.Seconds(0.5f);
            Assert.Equal((!isOut, !isOut), mina.Do(() => (IsSeen(list.checklistPanel!), IsSeen(list.androidButton!.SceneObject))));
            mina.TakeOutTablet();
        }

        // Asks whether the part has a place on the screen, not whether it is active.
        static bool IsSeen(SceneObject part) => ((RectTransform)part.Transform).ScreenPoint != null;
    }

    [Fact]
    public void Of_a_phones_list_and_the_help_that_lies_below_it_the_one_asked_for_last_is_shown()
    {
        using var room = Open();
        var mina = room.Enter("Mina", DeviceKind.Phone);
        var (list, help) = (mina.Find<GeneratorPlatformTaskListUI>(), mina.Find<FoldingHelp>());
        AssertShown(hints: true, tasks: false);
        mina.Click(list.androidButton!);
        AssertShown(hints: false, tasks: true);
        mina.Click(mina.Find<Button>("Help_Button"));
        AssertShown(hints: true, tasks: false);
        // Folds the help away first. Opening and closing the list must then leave both closed, and
        // not bring the help back.
        mina.Click(mina.Find<Button>("Help_Button"));
        mina.Click(list.androidButton!);
        mina.Click(list.androidButton!);
        AssertShown(hints: false, tasks: false);

        void AssertShown(bool hints, bool tasks)
        {
            room.Seconds(0.3f);
            Assert.Equal((hints, hints, tasks), (help.parts[0].Active, help.parts[1].Active, list.checklistPanel!.Active));
        }
    }

    /// <summary>A headset turns the knob and answers on its clipboard, and a phone on its screen.</summary>
    [Theory, InlineData(DeviceKind.Desktop), InlineData(DeviceKind.Phone), InlineData(DeviceKind.Headset)]
    public void Every_kind_of_device_can_start_the_generator(DeviceKind kind)
    {
        using var room = Open();
        var mina = Holder.Enter(room, kind);
        PutInto(room, mina, "Fuel can", "Fuel place");
        // The ticks are counted after each step, so a failure shows which task was not accepted.
        Assert.Equal(1, DoneFor(mina.Person));
        PutInto(room, mina, "Spark plug", "Plug place");
        Assert.Equal(2, DoneFor(mina.Person));

        StandBefore(room, mina, "Controls");
        // The hand turns the knob itself; the others reach the same value by pressing a button six
        // times.
        if (mina is HeadsetHolder hands) TurnKnob(room, hands);
        else
            for (var i = 0; i < 6; i++) Press(room, mina, "Panel/Controls/More");
        Assert.Equal(3, DoneFor(mina.Person));

        StandBefore(room, mina, "Contents");
        ToggleList(mina);
        // The same question is answered on the phone's list, the headset's clipboard or the
        // desktop's board. The longer paths keep the like-named buttons apart.
        Press(room, mina, kind switch
        {
            DeviceKind.Phone => "Panel/ManualContents/Answers/YesButton",
            DeviceKind.Headset => "ClipBoard/Sheet/ManualContents/Answers/YesButton",
            _ => "Sheet/Contents/Answers/YesButton",
        });
        Assert.Equal(4, DoneFor(mina.Person));
        ToggleList(mina);

        StandBefore(room, mina, "Controls");
        Press(room, mina, "Panel/Controls/Start");
        Assert.Equal(5, DoneFor(mina.Person));
        Assert.True(mina.Person.Find<SoundSource>("Generator").IsPlaying);
    }

    /// <summary>The can stands to the left of the machine, and the plug to its right.</summary>
    [Theory, InlineData(DeviceKind.Desktop), InlineData(DeviceKind.Phone)]
    public void Who_comes_slantwise_and_stops_two_steps_away_finds_the_tank_and_the_place_of_the_plug(DeviceKind kind)
    {
        using var room = Open();
        var mina = Holder.Enter(room, kind);
        // The side is the sign of the offset along X: the can is brought from lower X, the plug
        // from higher.
        foreach (var (thing, place, side) in ((string, string, int)[])[("Fuel can", "Fuel place", -1), ("Spark plug", "Plug place", 1)])
        {
            mina.Thing = thing;
            StandBefore(room, mina, thing);
            mina.Take();
            var target = mina.Person.Find<XRSnapZone>(place).SnapPosition;
            // 1.7 across and 1.1 back make a distance of about 2.0 from the place.
            StandAt(room, mina, target + new Vector3(1.7f * side, 0, -1.1f), target);
            LetGoAt(room, mina, target);
            // Asked on the server, so it is not enough that the thing looks fitted on her own
            // screen.
            Assert.True(room.Server.Find<XRSnapPlaceable>(thing).IsSnapped);
        }
    }

    [Fact]
    public void Who_starts_too_early_reads_with_all_others_what_is_missing()
    {
        using var room = Open();
        var mina = Holder.Enter(room, DeviceKind.Desktop);
        var jonas = room.Enter("Jonas");
        StandBefore(room, mina, "Controls");
        Press(room, mina, "Panel/Controls/Start");
        Assert.All([mina.Person, jonas], person => Assert.Equal("Fill the tank first", Missing(person)));
        PutInto(room, mina, "Fuel can", "Fuel place");
        // Filling the tank must also take the message away for Jonas, who did nothing.
        Assert.Null(Missing(jonas));
        StandBefore(room, mina, "Controls");
        Press(room, mina, "Panel/Controls/Start");
        Assert.Equal("Put the spark plug in first", Missing(jonas));
        // Nothing is done meanwhile, so here the message must go by time alone.
        room.Seconds(5);
        Assert.Null(Missing(jonas));

        // Null stands both for words that are not there and for words that are hidden.
        static string? Missing(Person person) =>
            person.Do(() => Search.ByPath("Generator/Panel/Controls/Start/Missing/Words")?.Find<Label>()) is { IsActive: true } words
                ? words.Text
                : null;
    }

    [Fact]
    public void A_can_that_fell_behind_the_machine_comes_back_to_the_workbench()
    {
        using var room = Open();
        var can = room.Server.Box("Fuel can");
        var bench = can.Position;
        room.Server.Do(() => can.Find<SharedBody>()!.PutAt(new Vector3(-0.75f, 1.5f, 4.2f), Quaternion.Identity));
        room.Seconds(3);
        // First makes sure that the can has come to lie on the floor, so that the return is not
        // mistaken for a can that never fell.
        Assert.InRange(can.Position.Y, 0, 0.5f);
        // Together with the three seconds above, the can has 20 seconds to be back.
        room.Seconds(17);
        Near.Equal(bench, can.Position, 0.05f);
    }

    [Fact]
    public void Nobody_deletes_a_part_that_the_others_need()
    {
        using var room = Open();
        var can = room.Server.Box("Fuel can");
        var bench = can.Position;
        var mina = new DesktopHolder(room, room.Enter()) { Thing = "Fuel can" };
        StandBefore(room, mina, "Fuel can");
        mina.Take();
        mina.Delete();
        room.Seconds(17);
        Assert.False(mina.IsHolding);

        // Somebody who enters afterwards gets the room from the server, so this also shows that
        // the can is still there for newcomers.
        var late = new PhoneHolder(room, room.Enter("Late", DeviceKind.Phone)) { Thing = "Fuel can" };
        Assert.All([mina.Person, late.Person], person => Assert.True(person.Sees(can)));
        Near.Equal(bench, late.Box.Position, 0.05f);
        StandBefore(room, late, "Fuel can");
        late.Take();
        Assert.False(late.Panel.deleteBtn!.IsActive);
        // Goes round the hidden button and asks for the deletion directly. The can must still be
        // in hand for the next step.
        late.Person.Own<Android_InteractionSystem>().TryDeleteGrabbedObject();
        PutInto(room, late, "Fuel can", "Fuel place");
        Assert.Equal(1, DoneFor(mina.Person));
    }

    [Fact]
    public void All_see_the_same_and_the_hosts_reset_begins_anew()
    {
        using var room = Open();
        var mina = Holder.Enter(room, DeviceKind.Desktop);
        var host = room.Enter("Host", admin: true);
        // The second round shows that a reset leaves a room in which the whole work can be done
        // again.
        for (var time = 0; time < 2; time++)
        {
            PutInto(room, mina, "Fuel can", "Fuel place");
            PutInto(room, mina, "Spark plug", "Plug place");
            mina.Person.Run("Network:SendCmd('CmdTurnTap', 0.7) Network:SendCmd('CmdAnswer', true)");
            room.Seconds(0.3f);
            mina.Person.Run("Network:SendCmd('CmdStart')");
            room.Seconds(0.3f);
            // Enters when everything is done and must see five ticks without having seen any step.
            // Leaves again, so that the next round has a fresh newcomer.
            var late = room.Enter("Late");
            Assert.All([mina.Person, host, late], person => Assert.Equal(5, DoneFor(person)));
            late.Leave();

            host.Do(() => NetworkAdminManager.Instance!.CmdResetScene());
            room.Seconds(2);
            Assert.All([mina.Person, host], person => Assert.Equal(0, DoneFor(person)));
            Assert.False(host.Find<SoundSource>("Generator").IsPlaying);
            Assert.Equal("0", mina.Person.Run("return Find('Knob'):GetComp('XRZelkaKnob').value"));
        }
    }

    [Fact]
    public void Who_takes_the_plug_out_stops_the_engine_and_nobody_gets_round_a_task()
    {
        using var room = Open();
        var mina = Holder.Enter(room, DeviceKind.Desktop);
        // Not a number, values below and above the range, a text and a truth value: none of them
        // may count as a turned tap.
        mina.Person.Run("for _, to in ipairs { 0 / 0, -1, 2, 'x', true } do Network:SendCmd('CmdTurnTap', to) end");
        // Good values, but sent before the tank is filled, so no tick may appear.
        mina.Person.Run("Network:SendCmd('CmdTurnTap', 0.7) Network:SendCmd('CmdAnswer', true) Network:SendCmd('CmdStart')");
        room.Seconds(0.3f);
        Assert.Equal(0, DoneFor(mina.Person));

        PutInto(room, mina, "Fuel can", "Fuel place");
        PutInto(room, mina, "Spark plug", "Plug place");
        // The tap and the answer are not sent again. Those from above count as soon as both parts
        // are in, and the call of ShowTap with 5 must not spoil them.
        mina.Person.Run("Network:SendCmd('ShowTap', 5) Network:SendCmd('CmdStart')");
        room.Seconds(0.3f);
        Assert.Equal(5, DoneFor(mina.Person));
        // The holder's thing is still the plug from the last PutInto. Without it the count falls
        // from 5 to 1: the later tasks lose their ticks too, and the fuel's stays.
        mina.Take();
        room.Seconds(0.3f);
        Assert.Equal(1, DoneFor(mina.Person));
        Assert.False(mina.Person.Find<SoundSource>("Generator").IsPlaying);
    }

    [Fact]
    public void Who_comes_back_after_a_lost_line_sees_where_the_needle_stands_now()
    {
        using var room = Open();
        var mina = room.Enter();
        var jonas = room.Enter("Jonas");
        var needle = jonas.Find<Transform>("Needle");
        jonas.Link.Set(loss: 1);
        // Waits until both ends have noticed the loss, so that the tap is turned while Jonas is
        // really away.
        room.Until(() => !jonas.IsIn && !room.Server.Sees(jonas));
        mina.Run("Network:SendCmd('CmdTurnTap', 0.7)");
        room.Seconds(1);
        jonas.Link.Set();
        // The needle goes from 120 degrees at 0 to -120 at 1, so 0.7 gives 120 - 168 = -48.
        // Difference is used because the same angle may be read as 312.
        room.Until(() => MathF.Abs(Rotation.Difference(needle.LocalAngles.Z, 120 - 240 * 0.7f)) < 1);
    }

    [Fact]
    public void A_task_that_others_do_during_the_welcome_is_not_spoken_after_it()
    {
        using var room = Open();
        var mina = room.Enter();
        // The first task has to be reported while the welcome is still being spoken, so the test
        // waits for the voice to begin.
        room.Until(() => mina.Find<SoundSource>("Voice-over").IsPlaying);
        mina.Run("ShowTasks(1, '')");
        room.Seconds(20);
        Assert.True(room.Logged("Playing task 2"));
        Assert.False(room.Logged("Playing task 1"));
    }

    private static TestRoom Open()
    {
        var room = new TestRoom(room: "Workshop");
        // Commands sent earlier would find no script on the server to answer them.
        room.Until(() => room.Server.Find<LuaEngine>().isLoaded);
        return room;
    }

    /// <summary>How many tasks have a tick on this person's board.</summary>
    private static int DoneFor(RoomPeer person) => person.Do(() =>
        Enumerable.Range(1, 5).Count(task => Search.ByPath($"{Board}Task {task}/Mark")!.Find<Label>()!.Text == "✓"));

    private static void PutInto(TestRoom room, Holder holder, string thing, string place)
    {
        // Sets what Take reaches for. It stays set afterwards, so a later Take picks up the same
        // thing again.
        holder.Thing = thing;
        StandBefore(room, holder, thing);
        holder.Take();
        StandBefore(room, holder, place);
        LetGoAt(room, holder, holder.Person.Find<XRSnapZone>(place).SnapPosition);
    }

    private static void LetGoAt(TestRoom room, Holder holder, Vector3 place)
    {
        holder.AimAt(place);
        // The held thing needs time to follow the aim before it is let go, and then time to settle
        // in its place.
        room.Seconds(0.5f);
        holder.LetGo();
        room.Seconds(1);
    }

    private static void StandBefore(TestRoom room, Holder holder, string thing)
    {
        var place = holder.Person.Find<Transform>(thing).Position;
        // Goes 1.3 from the thing towards the middle of the room: for a length of 5.2 that is a
        // quarter of the way. The thing must be further than 1.3 from the origin, or the spot
        // would lie beyond it.
        StandAt(room, holder, Vector3.Lerp(place, default, 1.3f / place.Length()), place);
    }

    private static void StandAt(TestRoom room, Holder holder, Vector3 spot, Vector3 before)
    {
        var yaw = Rotation.Looking((before - spot).Level()).ToAngles().Y;
        // The height of the spot is ignored, so callers may pass a point above the floor.
        room.Server.Do(() => holder.Person.OnServer.ServerTeleportTo(spot.X, 0.05f, spot.Z, applyYaw: true, yaw));
        room.Seconds(0.5f);
    }

    /// <param name="button">The end of its path.</param>
    private static void Press(TestRoom room, Holder holder, string button)
    {
        // Single fails unless exactly one button fits, so the end of the path must be long enough
        // to be unique.
        var widget = holder.Person.Do(() => Search.All<Button>()).Single(one => one.SceneObject.Path.EndsWith(button));
        if (holder is HeadsetHolder)
        {
            // A hand that touches something has no ray.
            holder.Person.MoveHand(holder.Person.Eyes.ToWorldPoint(new Vector3(0.2f, -0.4f, 0.1f)));
            holder.Person.RayClick(widget);
        }
        else
        {
            // A button in the world has to be looked at first; one on the screen is clicked where
            // it is.
            if (widget.Canvas!.Mode == CanvasMode.World) holder.AimAt(widget.Transform.Position);
            holder.Person.Click(widget);
        }
        room.Seconds(0.3f);
    }

    /// <summary>
    /// Opens or closes the list, depending on its state. For a desktop nothing happens, since it
    /// answers on the board itself.
    /// </summary>
    private static void ToggleList(Holder holder)
    {
        if (holder is PhoneHolder) holder.Person.Click(holder.Person.Find<Button>("Phone button"));
        if (holder is HeadsetHolder) holder.Person.PressButton();
    }

    private static void TurnKnob(TestRoom room, HeadsetHolder holder)
    {
        var knob = holder.Person.Find<XRZelkaKnob>().Transform;
        // The offset is turned with the knob, so the hand reaches its rim however it is mounted.
        holder.Reach(holder.Right, knob.Position + knob.ToWorldDirection(new Vector3(-0.05f, 0.03f, 0.05f)));
        holder.Grip(holder.Right, true);
        // Pulls sideways for a second with the grip closed; closing it before the hand moves is
        // what lets the knob follow.
        holder.Move(holder.Right, knob.Right * 0.16f, seconds: 1);
        holder.LetGo();
        room.Seconds(0.3f);
    }
}
