namespace Kovra.Launcher;

/// <summary>All that a client talks to, on this machine: content service, account backend, further services, and room servers.</summary>
public sealed class Servers : IDisposable
{
    private const string Ready = "ready ";

    private static readonly Service Content = new("content", Programs.ContentService, 8100, "KOVRA_CONTENT");
    private static readonly Service Backend = new("backend", Programs.Backend, 8000, "KOVRA_BACKEND", "KOVRA_ROOM_LOOKUP=/rooms/");

    /// <summary>One line for each. They start side by side, and find the two above in their environment.</summary>
    private static readonly Service[] Further =
    [
        new("stand-ins", Programs.StandIns, 8200, "KOVRA_STAND_INS"),
    ];

    private readonly string _folder;
    private readonly bool _throwaway;
    private readonly List<Child> _services = [];
    private readonly Child _backend;

    /// <summary>Comes back when all services answer. Room servers start when somebody knocks.</summary>
    /// <param name="folder">For their logs, and the key of the room servers.</param>
    /// <param name="throwaway">With the demo data alone and on any ports, leaving the user's own accounts and usual ports alone.</param>
    /// <param name="roomOnTrial">Takes the place of the first demo room.</param>
    public Servers(string folder, bool throwaway, string? roomOnTrial = null)
    {
        _folder = folder;
        _throwaway = throwaway;
        var keyFile = Path.Combine(folder, "server-key.pem");
        Addresses["KOVRA_SERVER_KEY_FILE"] = keyFile;
        Addresses["KOVRA_SERVER_PUBLIC_KEY"] = ServerKeyFile.ReadOrMake(keyFile);
        Rooms = new RoomServers(folder, Addresses);
        try
        {
            WaitUntilReady(Content, Start(Content, []));
            _backend = Start(Backend,
            [
                "--content", Addresses["KOVRA_CONTENT"],
                "--ask-for-ports",
                .. roomOnTrial != null ? ["--try", roomOnTrial] : Array.Empty<string>(),
                .. throwaway ? ["--data", Path.Combine(folder, "backend")] : Array.Empty<string>(),
            ]);
            WaitUntilReady(Backend, _backend);
            var starting = Further.Select(service => Start(service, [])).ToList();
            foreach (var (service, child) in Further.Zip(starting)) WaitUntilReady(service, child);
            _backend.AnswerQuestions(Rooms.Answer);
        }
        catch
        {
            Dispose();
            throw;
        }
    }

    /// <summary>The launch settings with which clients and room servers find the services, and each other.</summary>
    public Dictionary<string, string> Addresses { get; } = new()
    {
        // The first guest of a space waits while its server starts, which can take long on a slow machine.
        ["KOVRA_NET_CONNECT_TIMEOUT"] = "180",
    };

    public RoomServers Rooms { get; }

    /// <summary>The backend greets with its demo accounts.</summary>
    public string Accounts => _backend.LogText.TrimEnd();

    public void Dispose() => Parallel.ForEach<IDisposable>([Rooms, .. _services], server => server.Dispose());

    private Child Start(Service service, string[] arguments)
    {
        var port = _throwaway ? 0 : Ports.FreeForService(service.UsualPort);
        var command = Programs.Command(service.Program, ["--port", $"{port}", "--end-with-input", .. arguments], Addresses);
        _services.Add(new Child(service.Name, _folder, command));
        return _services[^1];
    }

    private void WaitUntilReady(Service service, Child child)
    {
        var line = child.ReadLine();
        if (!line.StartsWith(Ready)) throw child.Failure("does not start");
        foreach (var setting in service.Settings.Select(setting => setting.Split('=', 2)))
            Addresses[setting[0]] = line[Ready.Length..] + setting.ElementAtOrDefault(1);
    }

    /// <summary>A program that takes --port and --end-with-input, and writes "ready" and its address once it listens.</summary>
    /// <param name="Settings">The launch settings that get its address; with "=/path" behind a name, that path below it.</param>
    private sealed record Service(string Name, string Program, int UsualPort, params string[] Settings);
}
