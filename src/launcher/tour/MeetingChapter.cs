namespace Kovra.Launcher;

/// <summary>The picture of the README: two sit at the table, one shows slides and points at them, and one comes in.</summary>
internal static class MeetingChapter
{
    private const string Table = "Meeting corner/Round table", Screen = "Meeting corner/Wall screen";

    public static void Play(Tour tour)
    {
        tour.Meet(DemoSpace.Atrium);
        using var sara = tour.Stage.Open(DemoPerson.Sara);
        sara.GoTo(DemoSpace.Atrium);
        using var david = tour.Stage.Open(DemoPerson.David);
        david.GoTo(DemoSpace.Atrium);
        var (mina, jonas) = (tour.Mina, tour.Jonas);

        SitDown(jonas, Visitor.Player(2), chair: 3);
        SitDown(sara, Visitor.Player(3), chair: 7);
        mina.Do("tap", new { key = "T" });
        mina.Click("App_Files");
        mina.Click("PDFs");
        mina.Click("File_Meeting well.pdf");
        mina.WaitUntil("Slides", "TabletPdfPlayerUI", "isLoading", false);
        mina.Click("Cast");
        mina.Click("Next");
        mina.Do("tap", new { key = "T" });
        mina.WalkTo(Visitor.Player(1), Screen, metres: 2.6f);
        mina.AimAt(Visitor.Player(1), Screen);
        mina.Do("tap", new { key = "F1" });
        david.LookAt(Visitor.Player(4), Table);
        tour.Show(david, "meeting", "A meeting");
    }

    private static void SitDown(Visitor visitor, string own, int chair)
    {
        var seat = $"{Table}/Chair {chair}/Seat";
        visitor.WalkTo(own, seat, metres: 2.2f);
        visitor.AimAt(own, seat);
        visitor.Do("click");
        visitor.WaitUntil(seat, "NetworkSit", "HasOwner", true);
    }
}
