using System.Numerics;

namespace Kovra.Launcher;

/// <summary>Jonas looks what is behind the portal and comes back. Then he watches Mina ride the ferris wheel.</summary>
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

        jonas.WalkTo(his, Mark, metres: 14);
        // In by the gate and on to the fence, where even the longest step ends. The next gondola takes her along, however late it comes.
        mina.LookAt(hers, Mark);
        var way = Vector3.Distance(mina.PlaceOf(hers), mina.PlaceOf(Mark)) + 3;
        mina.Do("tap", new { key = "W", seconds = way / Visitor.MetresPerSecond });
        WaitUntil(jonas, () => jonas.PlaceOf(hers).Y > 5);
        mina.LookAt(hers, his, degreesDown: 25);
        tour.Show(mina, "wheel-mina", "Mina rides the wheel");
        jonas.AimAt(his, hers);
        tour.Show(jonas, "wheel-jonas", "And he sees her up there");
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
