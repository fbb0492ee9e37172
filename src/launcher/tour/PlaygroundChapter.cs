using System.Numerics;

namespace Kovra.Launcher;

/// <summary>Jonas looks what is behind the portal and comes back. Then he meets Mina before the ferris wheel.</summary>
internal static class PlaygroundChapter
{
    private const string Mark = "Ferris wheel/Mark";

    public static void Play(Tour tour)
    {
        tour.Meet(DemoSpace.Playground);
        var (mina, jonas) = (tour.Mina, tour.Jonas);
        var (hers, his) = (Visitor.Player(1), Visitor.Player(2));
        tour.Show(mina, "fair", "A fair at dusk");

        GoThrough(jonas, his, "Portals/Near portal", "Portals/Far portal/Exit");
        tour.Show(jonas, "portal", "Jonas has gone through the portal");
        GoThrough(jonas, his, "Portals/Far portal", "Portals/Near portal/Exit");

        // Nobody rides here: where a gondola is when a long frame ends cannot be foreseen. In the room kit, time waits for the riders.
        mina.WalkTo(hers, Mark, metres: 6);
        jonas.WalkTo(his, hers, metres: 4);
        mina.LookAt(hers, Mark, degreesDown: -25);
        tour.Show(mina, "wheel", "Mina stands before the wheel");
        jonas.LookAt(his, hers);
        tour.Show(jonas, "meeting", "And Jonas has found her there");
    }

    private static void GoThrough(Visitor visitor, string own, string portal, string exit)
    {
        WaitUntil(visitor, () =>
        {
            // On a slow machine he is a step farther already.
            if (Vector3.Distance(visitor.PlaceOf(own), visitor.PlaceOf(exit)) < 6) return true;
            visitor.StepTowards(own, portal, metres: 0);
            return false;
        });
        // Nobody can use a portal again at once.
        visitor.Wait(1.6);
    }

    private static void WaitUntil(Visitor visitor, Func<bool> isSo)
    {
        const int MostSteps = 150;
        for (var step = 0; step < MostSteps; step++)
        {
            if (isSo()) return;
            visitor.Wait(0.2);
        }
        throw visitor.Process.Failure("has waited for something in the playground that does not happen");
    }
}
