/*
 * Brings Mina and Jonas together in the atrium, has Jonas hold W for 0.2 seconds, then turns each
 * to the other before both views are shown; LookAt takes the looker's own player first.
 */
namespace Kovra.Launcher;

/// <summary>Two people meet, and see each other.</summary>
internal static class AtriumChapter
{
    public static void Play(Tour tour)
    {
        tour.Meet(DemoSpace.Atrium);
        var (mina, jonas) = (tour.Mina, tour.Jonas);
        tour.Show(mina, "arrival", "Mina stands in the atrium");

        jonas.Do("tap", new { key = "W", seconds = 0.2 });
        mina.LookAt(Visitor.Player(1), Visitor.Player(2));
        jonas.LookAt(Visitor.Player(2), Visitor.Player(1));
        tour.Show(mina, "mina-sees-jonas", "Jonas has come in");
        tour.Show(jonas, "jonas-sees-mina", "What he sees");
    }
}
