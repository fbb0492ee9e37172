namespace Kovra.Launcher;

/// <summary>Kovra without anybody at the keys: demo people use it, chapter by chapter, and pictures show what they saw.</summary>
public sealed class Tour : IDisposable
{
    /// <summary>One line and one file for each subject. Each chapter has servers and people of its own, so none leans on another.</summary>
    private static readonly (string Name, Action<Tour> Play)[] Chapters =
    [
        ("lobby", LobbyChapter.Play),
        ("plan", PlanChapter.Play),
        ("devices", DevicesChapter.Play),
        ("atrium", AtriumChapter.Play),
        ("seats", SeatsChapter.Play),
        ("things", ThingsChapter.Play),
        ("tools", ToolsChapter.Play),
        ("tablet", TabletChapter.Play),
        ("host", HostChapter.Play),
        ("realms", RealmsChapter.Play),
        ("voice", VoiceChapter.Play),
        ("guide", GuideChapter.Play),
        ("phone", PhoneChapter.Play),
        ("cinema", CinemaChapter.Play),
        ("screens", ScreensChapter.Play),
        ("playground", PlaygroundChapter.Play),
        ("load-test", LoadTestChapter.Play),
        ("workshop", WorkshopChapter.Play),
    ];

    /// <summary>These need a quiet machine, and are taken only when asked for by name.</summary>
    private static readonly (string Name, Action<Tour> Play)[] Extras =
    [
        ("voice-minute", VoiceChapter.PlayMinute),
        ("load-test-panel", LoadTestChapter.PlayPanel),
        ("meeting", MeetingChapter.Play),
    ];

    private readonly Dictionary<DemoPerson, Visitor> _visitors = [];
    private int _pictures;

    private Tour(string chapter) => Stage = new Rehearsal(Path.Combine("tour", chapter));

    /// <summary>For what a chapter needs beyond its two people: the servers, or a visitor with another kind of device.</summary>
    public Rehearsal Stage { get; }

    /// <summary>Her window opens when the chapter first needs it.</summary>
    public Visitor Mina => VisitorOf(DemoPerson.Mina);

    public Visitor Jonas => VisitorOf(DemoPerson.Jonas);

    /// <summary>The chapters with these names; without any, all but the extras.</summary>
    public static int Take(params string[] names)
    {
        var all = Chapters.Concat(Extras).ToList();
        var known = all.Select(chapter => chapter.Name).ToList();
        if (names.Except(known).FirstOrDefault() is { } unknown)
            throw new LaunchException($"The tour has no chapter \"{unknown}\". It has: {string.Join(", ", known)}.");

        var failed = new List<string>();
        foreach (var (name, play) in names.Length == 0 ? Chapters : all.Where(chapter => names.Contains(chapter.Name)))
        {
            try
            {
                using var tour = new Tour(name);
                play(tour);
            }
            // What two people do at once fails in a wrapping of its own.
            catch (Exception failure) when ((failure is AggregateException ? failure.InnerException : failure) is LaunchException reason)
            {
                Console.Error.WriteLine(reason.Message);
                failed.Add(name);
            }
        }
        return failed.Count == 0 ? 0 : throw new LaunchException($"These chapters failed: {string.Join(", ", failed)}.");
    }

    /// <summary>
    /// Brings Mina and then Jonas into a space, from wherever they are; if both are there, they stay where they stand.
    /// Her player is <c>Visitor.Player(1)</c> and his <c>Visitor.Player(2)</c>.
    /// </summary>
    public void Meet(int space)
    {
        var (mina, jonas) = (Mina, Jonas);
        if (mina.Space == space && jonas.Space == space) return;
        if (jonas.Space != null) jonas.Leave();
        mina.GoTo(space);
        jonas.GoTo(space);
        mina.WaitForAvatar(Visitor.Player(2), DemoPerson.Jonas.Avatar);
        jonas.WaitForAvatar(Visitor.Player(1), DemoPerson.Mina.Avatar);
    }

    /// <summary>Saves what a visitor sees, as NUMBER-NAME.png in the chapter's folder.</summary>
    /// <param name="atOnce">For what is gone in a second.</param>
    public void Show(Visitor visitor, string name, string caption, bool atOnce = false)
    {
        // For pictures that fade in, and eyes that get used to the light.
        if (!atOnce) visitor.Wait(1);
        var file = Path.Combine(Stage.Folder, $"{++_pictures}-{name}.png");
        Console.WriteLine($"{caption + ":",-34} {visitor.SavePicture(file)}");
    }

    public void Dispose() => Stage.Dispose();

    private Visitor VisitorOf(DemoPerson person) =>
        _visitors.TryGetValue(person, out var visitor) ? visitor : _visitors[person] = Stage.Open(person);
}
