/*
 * Runs three clients side by side, one for each kind of device, and checks that what one person
 * does arrives at the others. Play opens them and passes them through Meet, UseTablet and
 * SitAndStandUp, in which Sara goes on from the place and pose the step before has left, so their
 * order matters. Places are compared by ExpectNear, which ends the chapter with a failure of the
 * client that sees something elsewhere.
 */
using System.Numerics;

namespace Kovra.Launcher;

/// <summary>
/// Mina at her desktop meets Jonas on a phone and Sara in a headset. Sara uses nothing but rays and controllers, from the first
/// screen to the way out.
/// </summary>
internal static class DevicesChapter
{
    private const string Wearer = "HeadsetPlayer", Caller = "PhonePlayer", Seat = "Meeting corner/Round table/Chair 5/Seat";

    public static void Play(Tour tour)
    {
        var stage = tour.Stage;
        var mina = stage.Open(DemoPerson.Mina);
        var jonas = stage.Open(DemoPerson.Jonas, ("KOVRA_DEVICE", "Phone"));
        var sara = stage.Open(DemoPerson.Sara, ("KOVRA_DEVICE", "Headset"));
        mina.GoTo(DemoSpace.Atrium);
        jonas.GoTo(DemoSpace.Atrium);
        sara.GoTo(DemoSpace.Atrium);
        // Meet looks up a bone inside Sara's avatar on both clients, which needs that avatar to be
        // loaded there.
        foreach (var viewer in (Visitor[])[mina, jonas])
            viewer.WaitUntil(Wearer, "Headset_NetworkPlayerRig", "LoadedAvatarId", DemoPerson.Sara.Avatar);

        Meet(tour, mina, jonas, sara);
        UseTablet(tour, mina, sara);
        SitAndStandUp(tour, mina, sara);
        sara.Leave();
    }

    private static void Meet(Tour tour, Visitor mina, Visitor jonas, Visitor sara)
    {
        // Free floor that both see from where they have come in.
        TeleportTowards(sara, new Vector3(0, 0, -0.4f));
        sara.Do("hand", new { position = (float[])[0.34f, 1.55f, 0.3f], rotation = (float[])[-80, 80, 0] });
        sara.Do("hand", new { side = "Left", position = (float[])[-0.24f, 1.36f, 0.42f], rotation = (float[])[30, 0, 0], grip = 1 });
        sara.Do("head", new { lookAt = $"{Caller}/VoiceChat" });
        mina.LookAt(Visitor.Player(1), Wearer);

        tour.Show(mina, "desktop", "Mina sees Sara wave");
        tour.Show(jonas, "phone", "So does Jonas, on his phone");
        tour.Show(sara, "headset", "What Sara sees");
        const string RightHand = "Armature/Hips/Spine/Spine1/Spine2/RightShoulder/RightArm/RightForeArm/RightHand";
        // The hand of her avatar, as each viewer sees it, against the same bone of the body in her
        // own client. She has to keep still meanwhile, since the two are read one after the other.
        foreach (var viewer in (Visitor[])[mina, jonas])
            ExpectNear(viewer, $"{Wearer}/Avatar/{RightHand}", sara.PlaceOf($"RoomSession/HeadsetRig/Body/{RightHand}"));
        StepBack(jonas);
        ExpectNear(sara, Caller, jonas.PlaceOf(Caller));
    }

    private static void UseTablet(Tour tour, Visitor mina, Visitor sara)
    {
        // Ends the wave first: the head looks straight ahead again and the left grip opens, before
        // the right hand is brought to the tablet.
        sara.Do("head", new { rotation = (float[])[0, 0, 0] });
        sara.Do("hand", new { side = "Left", grip = 0 });
        sara.Do("hand", new { position = (float[])[0.22f, 1.38f, 0.36f] });
        sara.PressButton();
        sara.Click("Button_Mute");
        // Read from Sara's player in Mina's client, so it proves that the muting has reached
        // others.
        mina.WaitUntil($"{Wearer}/VoiceChat", "NetworkVoiceChat", "IsMuted", true);
        tour.Show(sara, "tablet", "She has muted herself");
        sara.PressButton();
    }

    private static void SitAndStandUp(Tour tour, Visitor mina, Visitor sara)
    {
        // Gripping while the ray is on the chair, and letting go, seats her; the primary button,
        // pressed and released, gets her up again.
        sara.Do("hand", new { pointAt = Seat, grip = 1 });
        sara.Do("hand", new { grip = 0 });
        ExpectEyesAt(mina, height: 1.24f);
        tour.Show(sara, "seated", "She sits at the table");
        sara.Do("hand", new { primary = true });
        sara.Do("hand", new { primary = false });
        ExpectEyesAt(mina, height: 1.6f);
    }

    private static void StepBack(Visitor caller)
    {
        // Drags from the middle of the joystick to 30 below it, as one touch that begins, moves
        // and ends: from (200, 150) to (200, 120), for example.
        var middle = caller.Do("point", new { @object = "Joystick" })!;
        var (x, y) = ((float)middle["x"]!, (float)middle["y"]!);
        caller.Do("touch", new { x, y, phase = "Began" });
        caller.Do("touch", new { x, y = y - 30, phase = "Moved" });
        caller.Do("touch", new { x, y = y - 30, phase = "Ended" });
        caller.Wait(2);
    }

    /// <summary>Aims above the spot by as much as the arc sinks on the way: 3.5 m over its whole 10.</summary>
    private static void TeleportTowards(Visitor wearer, Vector3 spot)
    {
        const string Rig = "RoomSession/HeadsetRig";
        var way = spot - wearer.PlaceOf($"{Rig}/Right Controller");
        var heading = (float)wearer.Do("read", new { @object = Rig, member = "Transform.Angles.y" })!;
        // The sag grows with the square of the distance. For a spot 3 m ahead and 1 m below, the
        // squared length is 10 and the sag 0.35 m, so the hand points about 12 degrees down
        // instead of 18.
        var sag = 3.5f * way.LengthSquared() / 100;
        var down = float.RadiansToDegrees(MathF.Atan2(-way.Y - sag, MathF.Sqrt(way.X * way.X + way.Z * way.Z)));
        // Atan2 with X first gives 0 along +Z and 90 along +X. The rig's own heading is taken off,
        // as the hand is turned relative to the rig: a spot along +X needs 0 when the rig already
        // faces 90.
        var right = float.RadiansToDegrees(MathF.Atan2(way.X, way.Z)) - heading;
        wearer.Do("hand", new { rotation = (float[])[down, right, 0], stick = (float[])[0, 1] });
        wearer.Do("hand", new { stick = (float[])[0, 0] });
        wearer.Wait(1);
        ExpectNear(wearer, Wearer, spot, metres: 0.6f);
    }

    private static void ExpectEyesAt(Visitor viewer, float height)
    {
        viewer.Wait(3);
        // Only X and Z come from her player as the viewer sees it. The height is counted from zero
        // of the scene, not from her feet, so the expected values hold for a floor at that level.
        ExpectNear(viewer, $"{Wearer}/Eyes", viewer.PlaceOf(Wearer) with { Y = height }, metres: 0.15f);
    }

    private static void ExpectNear(Visitor viewer, string thing, Vector3 place, float metres = 0.1f)
    {
        var seen = viewer.PlaceOf(thing);
        if (Vector3.Distance(seen, place) > metres) throw viewer.Process.Failure($"sees {thing} at {seen}, and not at {place}");
    }
}
