namespace Kovra.Launcher;

/// <summary>One steps into a private circle and is gone for the other.</summary>
internal static class RealmsChapter
{
    private const string Circle = "Under the oak";

    public static void Play(Tour tour)
    {
        tour.Meet(DemoSpace.Garden);
        var (mina, jonas) = (tour.Mina, tour.Jonas);
        var (hers, his) = (Visitor.Player(1), Visitor.Player(2));
        jonas.LookAt(his, Circle, degreesDown: 0);
        tour.Show(jonas, "circle", "A private circle in the garden");

        mina.WalkTo(hers, Circle, metres: 1);
        // Without her, his own player is the first and there is no second.
        jonas.Do("wait", new { @object = his, gone = true });
        mina.LookAt(hers, "Start positions/Start 5", degreesDown: 0);
        tour.Show(mina, "inside", "Mina is in it, and alone");
    }
}
