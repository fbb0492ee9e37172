/*
 * Sets up one scene for three people and takes a single picture of it through Sara's window. Meet
 * makes Mina player 1 and Jonas player 2, and Sara, who enters after them, is player 3. Jonas sits
 * down first, then Mina casts a slide and points at the screen.
 */
namespace Kovra.Launcher;

/// <summary>The picture of the README: one shows slides and points at them, one sits at the table, and one comes in.</summary>
internal static class MeetingChapter
{
    private const string Table = "Meeting corner/Round table", Screen = "Meeting corner/Wall screen";

    public static void Play(Tour tour)
    {
        tour.Meet(DemoSpace.Atrium);
        var (mina, jonas) = (tour.Mina, tour.Jonas);
        var (hers, his) = (Visitor.Player(1), Visitor.Player(2));
        var sara = tour.Stage.Open(DemoPerson.Sara);
        sara.GoTo(DemoSpace.Atrium);

        const string seat = $"{Table}/Chair 3/Seat";
        jonas.WalkTo(his, seat, metres: 2.2f);
        jonas.AimAt(his, seat);
        jonas.Do("click");
        // Sara's window is asked, as the picture is taken there and has to show him seated.
        sara.WaitUntil(seat, "NetworkSit", "HasOwner", true);

        mina.Do("tap", new { key = "T" });
        mina.Click("App_Files");
        mina.Click("File_Meeting well.pdf");
        // Cast and Next come only after the slides have loaded.
        mina.WaitUntil("Slides", "TabletPdfPlayerUI", "isLoading", false);
        mina.Click("Cast");
        mina.Click("Next");
        mina.Do("tap", new { key = "T" });
        mina.WalkTo(hers, "Plants/Rubber plant", metres: 1.6f); // The table is in the way.
        mina.WalkTo(hers, Screen, metres: 2.8f);
        mina.AimAt(hers, Screen);
        mina.Do("tap", new { key = "F1" });

        sara.WaitForAvatar(hers, DemoPerson.Mina.Avatar);
        sara.LookAt(Visitor.Player(3), Table, degreesDown: 0);
        tour.Show(sara, "meeting", "A meeting, as Sara comes in");
    }
}
