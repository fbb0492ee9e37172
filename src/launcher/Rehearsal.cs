namespace Kovra.Launcher;

/// <summary>
/// A throwaway run of all programs: under virtual screens, with fresh data in one folder, for visitors that a program
/// steers.
/// </summary>
public sealed class Rehearsal : IDisposable
{
    private readonly List<VirtualScreen> _screens = [];
    private readonly List<Visitor> _visitors = [];

    /// <param name="name">Of its folder below .build, which is emptied first.</param>
    public Rehearsal(string name)
    {
        Folder = Path.Combine(Programs.BuildFolder, name);
        if (Directory.Exists(Folder)) Directory.Delete(Folder, recursive: true);
        Servers = new Servers(Folder, throwaway: true);
    }

    public string Folder { get; }
    public Servers Servers { get; }

    /// <summary>Whoever is opened again finds what they stored. Several may be opened at once.</summary>
    /// <param name="own">Launch settings of this visitor alone, as in <c>("KOVRA_DEVICE", "Phone")</c>.</param>
    public Visitor Open(DemoPerson person, params (string Name, string Value)[] own)
    {
        var settings = new Dictionary<string, string>(Servers.Addresses)
        {
            ["KOVRA_DATA_FOLDER"] = Path.Combine(Folder, person.Name.ToLowerInvariant()),
            ["KOVRA_SOUND"] = "none",
            ["KOVRA_MICROPHONES"] = "Quiet microphone=0",
        };
        if (!own.Any(setting => setting.Name == "KOVRA_DISPLAY"))
        {
            // A screen for each, or a window that opens would take the keys from the other.
            var screen = new VirtualScreen();
            lock (_screens) _screens.Add(screen);
            foreach (var (name, value) in screen.Settings) settings[name] = value;
        }
        foreach (var (name, value) in own) settings[name] = value;
        var visitor = new Visitor(person, Folder, settings);
        lock (_visitors) _visitors.Add(visitor);
        return visitor;
    }

    /// <summary>For one whose part is over.</summary>
    public void Close(Visitor visitor)
    {
        bool wasOpen;
        lock (_visitors) wasOpen = _visitors.Remove(visitor);
        if (wasOpen) visitor.Dispose();
    }

    public void Dispose()
    {
        foreach (var visitor in _visitors) visitor.Dispose();
        foreach (var screen in _screens) screen.Dispose();
        Servers.Dispose();
    }
}
