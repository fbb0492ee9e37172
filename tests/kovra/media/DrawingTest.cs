/*
 * Follows a pen stroke from the hand to the lines that hang in the room. While a person draws,
 * only a local preview exists; when the stroke ends, the server gets it and the peers show it as a
 * NeworkDrawLine. The tests therefore look at Previews on the drawer's side, at the server for
 * what was accepted, and at other persons for what arrived. Later tests skip the pen and call the
 * spawner directly, to send what no hand would draw and to reach the limits on size, number and
 * painted area.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Network;
using Kovra.Tests.Interaction;

namespace Kovra.Tests.Media;

public class DrawingTest
{
    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Headset)]
    public void A_stroke_is_a_preview_until_it_ends_and_then_hangs_at_the_same_place_for_everybody(DeviceKind device)
    {
        using var room = new TestRoom();
        var mina = room.Enter("Mina", device);
        var jonas = room.Enter("Jonas", DeviceKind.Phone);
        // Mina's line loses packets and is slow, so the stroke has to arrive whole in spite of
        // that.
        mina.Link.Set(loss: 0.05, delaySeconds: 0.1);
        mina.TakePen();
        mina.DrawStroke(finishes: false);
        // Copied now, because the preview is gone once the stroke ends and these points are what
        // the viewers are compared with.
        Vector3[] drawn = [.. Assert.Single(Previews(mina)).Points];
        Assert.True(drawn.Length > 15);
        Assert.Empty(jonas.All<NeworkDrawLine>());

        mina.Input.FeedMouseButton(0, false);
        if (mina.WearsHeadset) mina.Trigger(false);
        room.Seconds(1);
        Assert.Empty(Previews(mina));
        // The list is built before the loop runs, so the latecomer enters after the stroke has
        // ended and can only know it from the state of the room.
        foreach (var viewer in (Person[])[mina, jonas, room.EnterHeadset("Late")])
            AssertShows(drawn, Assert.Single(viewer.All<NeworkDrawLine>()));

        mina.DrawStroke();
        room.Seconds(1);
        Assert.Equal(2, jonas.All<NeworkDrawLine>().Count);
        // The server holds both lines without an owner, the drawer included.
        Assert.All(room.Server.All<NeworkDrawLine>(), line => Assert.Null(line.Owner));
    }

    [Fact]
    public void A_desktop_draws_two_metres_ahead_and_neither_with_a_click_nor_after_its_key()
    {
        using var room = new TestRoom();
        var mina = room.Enter();
        // Drawn before the pen is taken. This stroke and the click below are judged by the last
        // assertion, which wants no line on the server at all.
        mina.DrawStroke();
        mina.TakePen();
        mina.Click(mina.Input.WindowSize / 2);
        mina.DrawStroke(finishes: false);
        var eyes = mina.Do(() => Camera.Main!.Transform.Position);
        Assert.All(Previews(mina)[0].Points, point => Assert.Equal(2, Vector3.Distance(eyes, point), 0.06f));

        // The pen's key is pressed in the middle of the stroke. The preview must vanish, and
        // letting the button go afterwards must not send what was drawn.
        mina.Tap(Config.penDrawKey);
        mina.Input.FeedMouseButton(0, false);
        room.Seconds(0.5f);
        Assert.Empty(Previews(mina));
        Assert.Empty(room.Server.All<NeworkDrawLine>());
    }

    [Fact]
    public void A_drag_on_the_tablet_leaves_no_ink_in_the_room_and_the_pen_draws_again_afterwards()
    {
        using var room = new TestRoom();
        var mina = room.Enter();
        mina.TakePen();
        mina.TakeOutTablet();
        mina.DrawStroke(finishes: false);
        Assert.Empty(Previews(mina));

        mina.TakeOutTablet();
        // The unfinished drag still holds the button down. It has to be released before the next
        // stroke can begin with a press of its own.
        mina.Input.FeedMouseButton(0, false);
        room.Frames();
        Assert.True(mina.HasCursor);
        mina.DrawStroke();
        // Exactly one line: the stroke after the tablet. A second one would mean that the drag on
        // the tablet had left ink after all.
        Assert.Single(room.Server.All<NeworkDrawLine>());
    }

    [Fact]
    public void A_headset_draws_with_a_fresh_trigger_alone_and_keeps_the_stroke_if_the_pen_is_let_go_but_not_if_it_is_thrown()
    {
        using var room = new TestRoom();
        var sara = room.EnterHeadset();
        var pen = sara.Own<Headset_PenHandler>();
        // The trigger is already down when the hand takes the pen, and such a pull must not start
        // a stroke.
        sara.Trigger(true, HandSide.Left);
        sara.TakeTool("Pen_Button", pen.penObject!, HandSide.Left);
        sara.Trigger();
        Assert.False(pen.IsCurrentlyDrawing);

        room.Seconds(2.2f);
        sara.MoveHand(sara.Hand(HandSide.Left).Position + new Vector3(0, 0.2f, 0), HandSide.Left, seconds: 0.5f);
        // The grip opens while the stroke is under way and after a slow move of 0.2 metres, so the
        // pen is let go rather than thrown, and the stroke is kept.
        sara.Grip(false, HandSide.Left);
        room.Seconds(0.5f);
        Assert.Single(room.Server.All<NeworkDrawLine>());

        sara.Trigger(false);
        sara.Do(() => pen.SetToolActive(false));
        sara.TakePen();
        sara.DrawStroke(finishes: false);
        // Makes sure that a stroke is really under way; otherwise the unchanged count below would
        // prove nothing.
        Assert.True(pen.IsCurrentlyDrawing);
        sara.Do(pen.ToggleTool);
        room.Seconds(0.5f);
        // Still the one line from the pen that was let go: putting the tool away in mid-stroke
        // discards the stroke and its preview.
        Assert.Single(room.Server.All<NeworkDrawLine>());
        Assert.Empty(Previews(sara));

        sara.Trigger(false);
        sara.Grip(false);
        sara.TakePen();
        sara.DrawStroke(finishes: false);
        Assert.True(pen.IsCurrentlyDrawing);
        sara.ThrowTool();
        Assert.Single(room.Server.All<NeworkDrawLine>());
        Assert.Empty(Previews(sara));
    }

    [Fact]
    public void A_very_long_stroke_goes_on_as_a_second_one_without_a_gap()
    {
        using var room = new TestRoom();
        var mina = room.Enter();
        mina.TakePen();
        // Runs 50 steps of 10 pixels to the right, jumps back and climbs a pixel every 5 steps:
        // step 49 is at (790, 209), step 50 at (300, 210). Neighbouring points thus stay far
        // enough apart for each to be recorded.
        for (var step = 0; step < NeworkDrawLine.MostPoints + 50; step++) mina.DragTo(new Vector2(300 + step % 50 * 10, 200 + step / 5));
        mina.Input.FeedMouseButton(0, false);
        room.Seconds(0.5f);

        var lines = room.Server.All<NeworkDrawLine>().OrderByDescending(line => line.PointCount).ToList();
        // The second line repeats the last point of the first, which closes the gap: 50 points
        // left over and 1 shared make 51.
        Assert.Equal([NeworkDrawLine.MostPoints, 51], lines.Select(line => line.PointCount));
        Assert.Equal(lines[0].GetWorldPoints()[^1], lines[1].GetWorldPoints()[0]);
    }

    /// <summary>
    /// Zero, negative and NaN widths fall back to 0.02. The box is twice as thick as the line but
    /// at least 0.05: 0.02 would give 0.04 and is raised, 0.1 gives 0.2.
    /// </summary>
    [Theory]
    [InlineData(0, 0.02f, 0.05f)]
    [InlineData(-1, 0.02f, 0.05f)]
    [InlineData(float.NaN, 0.02f, 0.05f)]
    [InlineData(0.1f, 0.1f, 0.2f)]
    public void A_line_has_the_width_that_was_asked_for_and_a_box_around_it(float asked, float width, float thickness)
    {
        using var room = new TestRoom();
        var mina = room.Enter();
        mina.Find<NetworkObjectSpawner>().SpawnDrawLine("DrawLineObject", Vector3.One, Quaternion.Identity, [new(0, 1, 1), new(1)], asked);
        room.Seconds(0.3f);

        var line = mina.Find<NeworkDrawLine>();
        Assert.Equal(width, line.SceneObject.FindInChildren<LineRenderer>()!.StartWidth);
        // The points lie 1 metre apart along X and the box reaches one width beyond each end: 1.04
        // metres for a width of 0.02.
        Near.Equal(new Vector3(1 + 2 * width, thickness, thickness), line.Find<BoxCollider>()!.Size, metres: 0.001f);
        // The box is local to the line, which hangs at (1, 1, 1). The middle of the points is
        // (0.5, 1, 1), hence -0.5 along X.
        Near.Equal(new Vector3(-0.5f, 0, 0), line.Find<BoxCollider>()!.Center, metres: 0.001f);
    }

    /// <summary>
    /// Each row breaks one rule: too many points, coordinates near the end of the float range, NaN,
    /// a huge width, and a place far away. In the last row the points lie at that same place, so
    /// their distance from it cannot be the reason for refusal.
    /// </summary>
    [Theory]
    [InlineData(NeworkDrawLine.MostPoints + 1, 1, 0.02f, 0)]
    [InlineData(2, 3e38f, 0.02f, 0)]
    [InlineData(2, float.NaN, 0.02f, 0)]
    [InlineData(2, 1, 500, 0)]
    [InlineData(2, 1e9f, 0.02f, 1e9f)]
    public void An_absurd_stroke_reaches_nobody(int points, float coordinate, float width, float place)
    {
        using var room = new TestRoom();
        var mina = room.Enter("Mina");
        room.Enter("Eve").Find<NetworkObjectSpawner>().CmdSpawnDrawLine("DrawLineObject", new Vector3(place), Quaternion.Identity,
            [.. Enumerable.Repeat(new Vector3(coordinate), points)], width);
        room.Seconds(1);
        Assert.Empty(room.Server.All<NeworkDrawLine>());
        Assert.Empty(mina.All<NeworkDrawLine>());
    }

    [Fact]
    public void A_guest_gets_80_of_the_longest_strokes_however_fast_they_were_drawn_and_the_pen_says_when_that_is_all()
    {
        using var room = new TestRoom(framesPerSecond: 10);
        var eve = room.Enter("Eve");
        eve.TakePen();
        Vector3[] points = [.. Enumerable.Range(0, NeworkDrawLine.MostPoints).Select(i => new Vector3(i / 20f, 1, 3))];
        // 85 strokes of full length ask for more than a guest may have. The sum must then meet the
        // allowance exactly, so drawing at this pace may cost none of it.
        for (var second = 0; second < 85; second++)
        {
            eve.Find<NetworkObjectSpawner>().SpawnDrawLine("DrawLineObject", points[0], Quaternion.Identity, points, 0.02f);
            room.Seconds(1);
        }
        Assert.Equal(NetworkObjectSpawner.ThingsPerGuest * NetworkObjectSpawner.PointsPerThing,
            room.Server.All<NeworkDrawLine>().Sum(line => line.PointCount));
        Assert.Contains(eve.All<Label>(), label => label.Text == BoundedComponent.TooMany);
    }

    /// <summary>
    /// The rows reach a large area in different ways: long zigzags, the fallback width, steps of a
    /// millimetre with a broad line, and many strokes of a single segment. In the last row one
    /// stroke covers 3 * 0.2 = 0.6 square metres, so the 200 sent would make 120.
    /// </summary>
    [Theory]
    [InlineData(NeworkDrawLine.MostPoints, 3, 0.2f)]
    [InlineData(NeworkDrawLine.MostPoints, 3, 0)] // As wide as a line is that has no width.
    [InlineData(NeworkDrawLine.MostPoints, 0.001f, 0.2f)]
    [InlineData(2, 3, 0.2f)]
    public void Whoever_paints_to_and_fro_before_the_eyes_of_others_covers_only_so_much(int points, float metres, float width)
    {
        using var room = new TestRoom(framesPerSecond: 10);
        var eve = room.Enter("Eve");
        Vector3[] stroke = [.. Enumerable.Range(0, points).Select(i => new Vector3(i % 2 * metres, 1.5f, 2))];
        for (var second = 0; second < 40; second++)
        {
            for (var i = 0; i < 5; i++)
                eve.Find<NetworkObjectSpawner>().CmdSpawnDrawLine("DrawLineObject", stroke[0], Quaternion.Identity, stroke, width);
            room.Seconds(1);
        }
        // A segment counts as at least half a width long, since a broad line covers ground even
        // where it hardly moves: steps of 0.001 metres at width 0.2 count as 0.1. The width comes
        // from the line itself, because an asked width of 0 is replaced.
        var painted = room.Server.All<NeworkDrawLine>().Sum(line => (points - 1) * MathF.Max(metres, width / 2) * line.syncedLineWidth);
        Assert.InRange(painted, 0, 80); // Square metres: eight times what a desktop sees two metres ahead.
    }

    [Theory]
    [InlineData(DeviceKind.Desktop, true)]
    [InlineData(DeviceKind.Desktop, false)]
    [InlineData(DeviceKind.Phone, true)]
    [InlineData(DeviceKind.Phone, false)]
    [InlineData(DeviceKind.Headset, true)]
    [InlineData(DeviceKind.Headset, false)]
    public void A_stroke_or_note_is_carried_off_hangs_there_for_a_latecomer_and_is_deleted(DeviceKind device, bool isStroke)
    {
        using var room = new TestRoom();
        var holder = Holder.Enter(room, device);
        var place = new Vector3(0, 1.5f, 1.5f);
        Vector3[] points = [place - new Vector3(0.2f, 0.2f, 0), place + new Vector3(0.2f, 0.2f, 0)];
        if (isStroke) holder.Person.Find<NetworkObjectSpawner>().SpawnDrawLine("DrawLineObject", place, Quaternion.Identity, points, 0);
        else holder.Person.Find<NetworkNoteSpawner>().CmdSpawnNote("Take me", Color.White, place, Quaternion.Identity);
        room.Seconds(0.3f);
        holder.Person.Find<SharedBody>().SceneObject.Name = "Box";

        holder.Take();
        holder.Carry();
        room.Seconds(0.3f);
        // Remembered before the thing is let go, so that any drift in the 2 seconds afterwards
        // shows up as a difference for the latecomer.
        var carriedTo = holder.Box.Position;
        holder.LetGo();
        room.Seconds(2);
        var late = room.Enter("Late");
        // Guards the comparison below, which would also hold if the thing had never been moved.
        Assert.True(Vector3.Distance(place, carriedTo) > 0.4f);
        Near.Equal(carriedTo, late.Find<SharedBody>().Transform.Position, metres: 0.01f);
        // Subtracting the place makes the points local, which works because the line was spawned
        // unrotated: (-0.2, 1.3, 1.5) becomes (-0.2, -0.2, 0). The carried body then gives their
        // new place, turn included.
        if (isStroke) AssertShows([.. points.Select(point => holder.Box.ToWorldPoint(point - place))], late.Find<NeworkDrawLine>());

        // The latecomer deletes it, not the one who made and carried it, and it must vanish for
        // the holder too.
        late.Own<Windows_InteractionSystem>().CmdDestroyObject(late.Find<SharedBody>().NetworkObject);
        room.Seconds(0.3f);
        Assert.Empty(holder.Person.All<SharedBody>());
    }

    /// <summary>
    /// Finished lines have a LineRenderer as well, so the end of the name is what tells a preview
    /// from them.
    /// </summary>
    private static List<LineRenderer> Previews(Person person) =>
        person.All<LineRenderer>().FindAll(line => line.Name.EndsWith("PreviewLine"));

    /// <summary>
    /// Compares in world space and in order, because the renderer keeps its points local to a
    /// transform that may have been moved.
    /// </summary>
    private static void AssertShows(Vector3[] points, NeworkDrawLine line)
    {
        var shown = line.SceneObject.FindInChildren<LineRenderer>()!;
        Assert.Equal(points.Length, shown.PointCount);
        for (var i = 0; i < points.Length; i++) Near.Equal(points[i], shown.Transform.ToWorldPoint(shown.Points[i]), metres: 0.005f);
    }
}
