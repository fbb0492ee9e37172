using System.Numerics;

namespace Kovra.Launcher;

/// <summary>Jonas looks what is behind the portal and comes back. Then he and Mina ride the ferris wheel together.</summary>
internal static class PlaygroundChapter
{
    private const string Mark = "Ferris wheel/Mark", Wheel = "Ferris wheel/Wheel";

    public static void Play(Tour tour)
    {
        tour.Meet(DemoSpace.Playground);
        var (mina, jonas) = (tour.Mina, tour.Jonas);
        var (hers, his) = (Visitor.Player(1), Visitor.Player(2));
        tour.Show(mina, "fair", "A fair at dusk");

        GoThrough(jonas, his, "Portals/Near portal", "Portals/Far portal/Exit");
        tour.Show(jonas, "portal", "Jonas has gone through the portal");
        GoThrough(jonas, his, "Portals/Far portal", "Portals/Near portal/Exit");

        RideTogether(tour, hers, his);
        mina.LookAt(hers, his);
        jonas.LookAt(his, hers);
        tour.Show(mina, "wheel-mina", "Mina rides the wheel with him");
        tour.Show(jonas, "wheel-jonas", "And he with her");
        // Whoever is carried stands still beside the others, on every screen.
        var (seenByHer, seenByHim) = (Way(mina, hers, his), Way(jonas, hers, his));
        if (Vector3.Distance(seenByHer, seenByHim) > 0.5f)
            throw mina.Process.Failure($"sees Jonas in the gondola at {seenByHer} from her, and he says {seenByHim}");
    }

    /// <summary>On a slow machine one of them may come too late for the other's gondola. Then both enter the room anew.</summary>
    private static void RideTogether(Tour tour, string hers, string his)
    {
        const int MostTries = 5;
        var (mina, jonas) = (tour.Mina, tour.Jonas);
        for (var tries = 0; tries < MostTries; tries++)
        {
            tour.Meet(DemoSpace.Playground);
            StepIn((mina, hers), (jonas, his));
            WaitUntil(mina, () => mina.PlaceOf(hers).Y > 5);
            if (Way(mina, hers, his).Length() < 3) return;
            mina.Leave();
            jonas.Leave();
        }
        throw mina.Process.Failure("never gets into a gondola with Jonas");
    }

    /// <summary>Both move on from one answer to the next, so the first is asked for before and after the second.</summary>
    private static Vector3 Way(Visitor viewer, string from, string to)
    {
        var before = viewer.PlaceOf(from);
        var there = viewer.PlaceOf(to);
        return there - (before + viewer.PlaceOf(from)) / 2;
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

    /// <summary>Both wait before the mark until a gondola has gone, so that the next one takes them together.</summary>
    private static void StepIn(params (Visitor Visitor, string Own)[] riders)
    {
        const double Between = 45;
        Parallel.ForEach(riders, rider => rider.Visitor.StandBefore(rider.Own, Mark, least: 2.2f, most: 3.5f));
        var strides = Array.ConvertAll(riders, SecondsToMark);
        var first = riders[0].Visitor;
        WaitUntil(first, () => (Turn() + 360) % Between is > 14 and < 26);
        // In one stride: on a slow machine, the next gondola would be there before the second one.
        Parallel.For(0, riders.Length, i => riders[i].Visitor.Do("tap", new { key = "W", seconds = strides[i] }));

        static double SecondsToMark((Visitor Visitor, string Own) rider) =>
            (Vector3.Distance(rider.Visitor.PlaceOf(rider.Own), rider.Visitor.PlaceOf(Mark)) - 1.1) / Visitor.MetresPerSecond;

        double Turn() => (double)first.Do("read", new { @object = Wheel, member = "Transform.Angles.z" })!;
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
