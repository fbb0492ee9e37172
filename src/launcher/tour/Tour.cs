namespace Kovra.Launcher;

/// <summary>Kovra without anybody at the keys: demo people use it, chapter by chapter, and pictures show what they saw.</summary>
public sealed class Tour : IDisposable
{
    /// <summary>One line and one file for each subject. A chapter begins with <see cref="Meet"/>, and so can be taken alone.</summary>
    private static readonly (string Name, Action<Tour> Play)[] Chapters =
    [
        ("lobby", LobbyChapter.Play),
        ("devices", DevicesChapter.Play),
        ("atrium", AtriumChapter.Play),
        ("seats", SeatsChapter.Play),
        ("things", ThingsChapter.Play),
        ("tablet", TabletChapter.Play),
        ("host", HostChapter.Play),
        ("realms", RealmsChapter.Play),
        ("voice", VoiceChapter.Play),
        ("guide", GuideChapter.Play),
        ("phone", PhoneChapter.Play),
    ];

    /// <summary>These need a quiet machine, and are taken only when asked for by name.</summary>
    private static readonly (string Name, Action<Tour> Play)[] Extras =
    [
        ("voice-minute", VoiceChapter.PlayMinute),
    ];

    private readonly Dictionary<DemoPerson, Visitor> _visitors = [];
    private string _chapter = "";
    private int _pictures;

    private Tour() { }

    /// <summary>For what a chapter needs beyond its two people: the servers, or a visitor with another kind of device.</summary>
    public Rehearsal Stage { get; } = new("tour");

    /// <summary>Her window opens when a chapter first needs it, and stays for those that follow.</summary>
    public Visitor Mina => VisitorOf(DemoPerson.Mina);

    public Visitor Jonas => VisitorOf(DemoPerson.Jonas);

    /// <summary>The chapters with these names; without any, all but the extras.</summary>
    public static int Take(params string[] names)
    {
        var all = Chapters.Concat(Extras).ToList();
        var known = all.Select(chapter => chapter.Name).ToList();
        if (names.Except(known).FirstOrDefault() is { } unknown)
            throw new LaunchException($"The tour has no chapter \"{unknown}\". It has: {string.Join(", ", known)}.");

        using var tour = new Tour();
        Console.Error.WriteLine($"\n{tour.Stage.Servers.Accounts}\n");
        foreach (var (name, play) in names.Length == 0 ? Chapters : all.Where(chapter => names.Contains(chapter.Name)))
        {
            tour._chapter = name;
            tour._pictures = 0;
            play(tour);
        }
        return 0;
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

    /// <summary>Saves what a visitor sees, as CHAPTER-NUMBER-NAME.png.</summary>
    public void Show(Visitor visitor, string name, string caption)
    {
        // For pictures that fade in, and eyes that get used to the light.
        visitor.Wait(1);
        var file = Path.Combine(Stage.Folder, $"{_chapter}-{++_pictures}-{name}.png");
        Console.WriteLine($"{caption + ":",-34} {visitor.SavePicture(file)}");
    }

    public void Dispose() => Stage.Dispose();

    private Visitor VisitorOf(DemoPerson person) =>
        _visitors.TryGetValue(person, out var visitor) ? visitor : _visitors[person] = Stage.Open(person);
}
