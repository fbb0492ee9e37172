/*
 * Takes Sara on a phone through sign-in, a jump, a seat, speech and the way back to the lobby.
 * Fingers does what she does, while Visitor is asked for places and states, waits and takes
 * pictures. The steps build on each other: Enter ends when the jump button is there, Sit leaves
 * her seated for the talk, and she stands up again before the tablet comes out.
 */
using System.Numerics;

namespace Kovra.Launcher;

/// <summary>Sara comes with a phone, and uses nothing but touches from the first screen to the last.</summary>
internal static class PhoneChapter
{
    private const string PlayerClass = "Android_NetworkCharacterController";

    public static void Play(Tour tour)
    {
        var sara = tour.Stage.Open(DemoPerson.Sara, ("KOVRA_DEVICE", "Phone"));
        var fingers = new Fingers(sara);
        Enter(tour, sara, fingers);
        tour.Show(sara, "arrival", "She has arrived");

        Jump(sara, fingers);
        Sit(sara, fingers);
        // She is unmuted only while the button is held, so one check sits inside the hold and the
        // other after it.
        fingers.Hold("Talk_Button", () =>
        {
            sara.WaitUntil($"{Fingers.Player}/VoiceChat", "NetworkVoiceChat", "IsMuted", false);
            tour.Show(sara, "talking", "She sits and talks");
        });
        sara.WaitUntil($"{Fingers.Player}/VoiceChat", "NetworkVoiceChat", "IsMuted", true);
        fingers.Tap("Sit_Button");
        sara.WaitFor("Jump_Button");

        fingers.Tap("Tablet_Button");
        sara.WaitFor("Button_Leave");
        tour.Show(sara, "tablet", "Her tablet");
        fingers.Tap("Button_Leave");
        sara.WaitFor("Dashboard_Panel");
        tour.Show(sara, "dashboard", "Back in the lobby");
    }

    private static void Enter(Tour tour, Visitor sara, Fingers fingers)
    {
        fingers.Fill("Login_Identifier", DemoPerson.Sara.Number);
        fingers.Fill("Login_Password", DemoPerson.Password);
        tour.Show(sara, "sign-in", "Sara signs in on a phone");
        fingers.Tap("Login_Button");
        fingers.Tap("Spaces_Button");
        fingers.Tap($"Space_{DemoSpace.Atrium}");
        fingers.Tap("Button_EnterSpace");
        sara.WaitFor("Jump_Button");
    }

    private static void Jump(Visitor sara, Fingers fingers)
    {
        // The floor is measured before the first tap; each try then taps again and compares the
        // new height with it.
        var floor = sara.PlaceOf(Fingers.Player).Y;
        Expect(sara, "is in the air", () =>
        {
            fingers.Tap("Jump_Button");
            return sara.PlaceOf(Fingers.Player).Y > floor + 0.2f;
        });
    }

    // She steers with one thumb while the other walks.
    private static void Sit(Visitor sara, Fingers fingers)
    {
        var seat = Enumerable.Range(1, 10)
            .Select(number => sara.PlaceOf($"Meeting corner/Round table/Chair {number}/Seat") + 0.4f * Vector3.UnitY)
            .MinBy(place => Vector3.Distance(place, sara.PlaceOf(Fingers.Player)));
        fingers.LookAt(seat + Vector3.UnitY);
        // Expect runs while she walks: each try turns her towards the seat again, until she is
        // nearer to it than 4.
        fingers.Walk(0.15f, () => Expect(sara, "is near the table", () =>
        {
            fingers.SwipeTowards(seat);
            return Vector3.Distance(seat, sara.PlaceOf(Fingers.Player)) < 4;
        }));
        fingers.LookAt(seat);
        fingers.Tap("Sit_Button");
        sara.WaitUntil(Fingers.Player, PlayerClass, "canMove", false);
    }

    private static void Expect(Visitor visitor, string what, Func<bool> isSo)
    {
        // There is no pause between tries, so the condition itself has to act or take time. The
        // 302nd no in a row throws.
        for (var tries = 0; !isSo(); tries++)
            if (tries > 300) throw visitor.Process.Failure($"never {what}");
    }
}
