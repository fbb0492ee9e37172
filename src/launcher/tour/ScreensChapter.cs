/*
 * Shows that what Mina casts from her tablet reaches the wall screen in Jonas's window. Each cast
 * waits twice: in her window until the file is ready, then in his until the TV has it. The tablet
 * is taken out once and stays out, since Open starts from its home button.
 */
namespace Kovra.Launcher;

/// <summary>Mina casts slides and then a film from her tablet, and Jonas watches the wall screen.</summary>
internal static class ScreensChapter
{
    private const string Screen = "Meeting corner/Wall screen", Tv = $"{Screen}/TV";

    public static void Play(Tour tour)
    {
        tour.Meet(DemoSpace.Atrium);
        var (mina, jonas) = (tour.Mina, tour.Jonas);
        jonas.WalkTo(Visitor.Player(2), "Meeting corner/Round table/Chair 5/Seat", metres: 2.2f);
        jonas.AimAt(Visitor.Player(2), Screen);
        mina.Do("tap", new { key = "T" });

        Open(mina, "PDFs", "Meeting well.pdf");
        mina.WaitUntil("Slides", "TabletPdfPlayerUI", "isLoading", false);
        mina.Click("Cast");
        mina.Click("Next");
        // Pages count from zero, so 1 after a single Next is the second slide.
        jonas.WaitUntil(Tv, "NetworkPdfController", "ShownPage", 1);
        tour.Show(jonas, "slides", "Jonas sees her second slide");

        Open(mina, "Videos", "Balloons.mp4");
        mina.WaitUntil("Video", "VideoPlayer", "IsPlaying", true);
        mina.Click("Cast");
        jonas.WaitUntil(Tv, "VideoPlayer", "IsPrepared", true);
        tour.Show(jonas, "film", "Then her film");

        mina.Click("Clear");
        // The idle picture in his window shows that her Clear has reached him.
        jonas.WaitFor($"{Screen}/Picture/Idle");
    }

    private static void Open(Visitor visitor, string kind, string file)
    {
        visitor.Click("Button_Home");
        visitor.Click("App_Files");
        visitor.Click(kind);
        visitor.Click($"File_{file}");
    }
}
