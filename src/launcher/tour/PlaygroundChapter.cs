using System.Numerics;

namespace Kovra.Launcher;

/// <summary>Jonas looks what is behind the portal and comes back. Then he and Mina ride the ferris wheel together.</summary>
internal static class PlaygroundChapter
{
    private const string Mark = "Ferris wheel/Mark", Wheel = "Ferris wheel/Wheel";
    private const float MetresPerSecond = 7.5f;

    public static void Play(Tour tour)
    {
        tour.Meet(DemoSpace.Playground);
        var (mina, jonas) = (tour.Mina, tour.Jonas);
        var (hers, his) = (Visitor.Player(1), Visitor.Player(2));
        tour.Show(mina, "fair", "A fair at dusk");

        GoThrough(jonas, his, "Portals/Near portal", "Portals/Far portal/Exit");
        tour.Show(jonas, "portal", "Jonas has gone through the portal");
        GoThrough(jonas, his, "Portals/Far portal", "Portals/Near portal/Exit");

        StepIn((mina, hers), (jonas, his));
        WaitUntil(mina, () => mina.PlaceOf(hers).Y > 5);
        mina.LookAt(hers, his);
        jonas.LookAt(his, hers);
        tour.Show(mina, "wheel-mina", "Mina rides the wheel with him");
        tour.Show(jonas, "wheel-jonas", "And he with her");
        // Whoever is carried stands still beside the others, on every screen.
        var (seenByHer, seenByHim) = (mina.PlaceOf(his) - mina.PlaceOf(hers), jonas.PlaceOf(his) - jonas.PlaceOf(hers));
        if (seenByHer.Length() > 3 || Vector3.Distance(seenByHer, seenByHim) > 0.5f)
            throw mina.Process.Failure($"sees Jonas in the gondola at {seenByHer} from her, and he says {seenByHim}");
    }

    private static void GoThrough(Visitor visitor, string own, string portal, string exit)
    {
        visitor.WalkTo(own, portal, metres: 2.2f);
        visitor.Do("tap", new { key = "W", seconds = 2.2f / MetresPerSecond });
        // On a slow machine he is a few steps farther already.
        WaitUntil(visitor, () => Vector3.Distance(visitor.PlaceOf(own), visitor.PlaceOf(exit)) < 6);
        // Nobody can use a portal again at once.
        visitor.Wait(1.6);
    }

    /// <summary>Both wait before the mark until a gondola has gone, so that the next one takes them together.</summary>
    private static void StepIn(params (Visitor Visitor, string Own)[] riders)
    {
        const double Between = 45;
        Parallel.ForEach(riders, rider => rider.Visitor.WalkTo(rider.Own, Mark, metres: 2.8f));
        var first = riders[0].Visitor;
        WaitUntil(first, () => (Turn() + 360) % Between is > 14 and < 19);
        Parallel.ForEach(riders, rider => rider.Visitor.WalkTo(rider.Own, Mark, metres: 1.1f));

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
