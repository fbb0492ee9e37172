namespace Kovra.Launcher;

/// <summary>Mina takes a picture of herself while Jonas has his camera open too, hangs it up, and writes a note.</summary>
internal static class TabletChapter
{
    public static void Play(Tour tour)
    {
        tour.Meet(DemoSpace.Atrium);
        var (mina, jonas) = (tour.Mina, tour.Jonas);
        jonas.LookAt(Visitor.Player(2), Visitor.Player(1));
        mina.Do("tap", new { key = "T" });
        mina.Click("Button_Home");
        tour.Show(mina, "home", "Mina's tablet");

        jonas.Do("tap", new { key = "T" });
        Open(jonas, "Camera");
        Open(mina, "Camera");
        mina.Click("Switch");
        tour.Show(mina, "selfie", "Her camera shows herself");
        tour.Show(jonas, "camera", "His shows her with the tablet");
        PutAway(jonas);

        mina.Click("Capture");
        Open(mina, "Files");
        mina.Click("File_Screenshot");
        tour.Show(mina, "files", "The picture is among her files");
        jonas.WaitFor("SharedImage");

        Open(mina, "Notes");
        mina.Click("NoteText");
        mina.Type("Say cheese!");
        mina.Click("AddNote");
        jonas.WaitFor("StickyNote");
        PutAway(mina);
        tour.Show(mina, "room", "Picture and note in the room");
    }

    private static void Open(Visitor visitor, string app)
    {
        visitor.Click("Button_Home");
        visitor.Click($"App_{app}");
    }

    /// <summary>The tablet takes the pointer with it, and a right click brings that back.</summary>
    private static void PutAway(Visitor visitor)
    {
        visitor.Click("Button_Home");
        visitor.Do("tap", new { key = "T" });
        visitor.Do("wait", new { @object = "Button_Home", gone = true });
        visitor.Do("click", new { button = 1 });
    }
}
