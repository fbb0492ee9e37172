/*
 * Lets Mina sit down and stand up, and checks both in Jonas's window by whether the seat has an
 * owner. The pictures of her seated and risen wait for that answer.
 */
namespace Kovra.Launcher;

/// <summary>One sits down at the table and stands up again, and the other watches.</summary>
internal static class SeatsChapter
{
    private const string Seat = "Meeting corner/Round table/Chair 5/Seat";

    public static void Play(Tour tour)
    {
        tour.Meet(DemoSpace.Atrium);
        var (mina, jonas) = (tour.Mina, tour.Jonas);
        var (hers, his) = (Visitor.Player(1), Visitor.Player(2));
        mina.StandBefore(hers, Seat, least: 1.2f, most: 2.4f);
        AimAtSeat(mina, hers);
        tour.Show(mina, "aim", "Mina aims at a chair");

        mina.Do("click");
        jonas.WaitUntil(Seat, "NetworkSit", "HasOwner", true);
        tour.Show(mina, "seated", "She sits at the table");
        jonas.WalkTo(his, "Meeting corner/Round table/Chair 3/Seat", metres: 1.5f);
        jonas.LookAt(his, hers, degreesDown: 15);
        tour.Show(jonas, "jonas-sees-mina", "Jonas sees her sit");

        mina.Do("tap", new { key = "Space" });
        jonas.WaitUntil(Seat, "NetworkSit", "HasOwner", false);
        tour.Show(jonas, "stood-up", "She has stood up");
    }

    private static void AimAtSeat(Visitor visitor, string own)
    {
        const float EyesAboveCushion = 1.15f;
        var distance = (visitor.PlaceOf(Seat) - visitor.PlaceOf(own)).Length();
        // The angle down is the arctangent of eye height over distance: at a distance of 2 it is
        // that of 1.15 / 2, about 30 degrees, and it grows steeper as she comes nearer.
        visitor.LookAt(own, Seat, float.RadiansToDegrees(MathF.Atan2(EyesAboveCushion, distance)));
    }
}
