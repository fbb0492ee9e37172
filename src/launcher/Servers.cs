namespace Kovra.Launcher;

/// <summary>All that a client talks to, on this machine: content service, account backend, and a server for each demo room.</summary>
public sealed class Servers : IDisposable
{
    private const string Ready = "ready ";

    private readonly string _folder;
    private readonly List<Child> _running = [];

    /// <summary>Comes back when all of them answer.</summary>
    /// <param name="folder">For their logs.</param>
    /// <param name="throwaway">With the demo data alone and on any ports, leaving the user's own accounts and usual ports alone.</param>
    /// <param name="roomOnTrial">Takes the place of the first demo room.</param>
    public Servers(string folder, bool throwaway, string? roomOnTrial = null)
    {
        _folder = folder;
        try
        {
            var rooms = DemoRoom.All.ToDictionary(room => room, room => Ports.FreeForRoom(throwaway ? 0 : room.UsualPort));
            var content = StartService("content", Programs.ContentService, throwaway ? 0 : Ports.FreeForService(8100), []);
            var backend = StartService("backend", Programs.Backend, throwaway ? 0 : Ports.FreeForService(8000),
            [
                "--content", content,
                .. rooms.SelectMany(room => (string[])["--room", $"{room.Key.Name}={room.Value}"]),
                .. roomOnTrial != null ? ["--try", roomOnTrial] : Array.Empty<string>(),
                .. throwaway ? ["--data", Path.Combine(folder, "backend")] : Array.Empty<string>(),
            ]);
            Addresses = new() { ["KOVRA_CONTENT"] = content, ["KOVRA_BACKEND"] = backend, ["KOVRA_ROOM_LOOKUP"] = $"{backend}/rooms/" };
            Rooms = rooms.ToDictionary(room => room.Key.Name, room =>
                StartRoom(room.Key, room.Value, room.Key == DemoRoom.All[0] ? roomOnTrial : null));
            // A room server listens from its first frame on, and the pilot's first answer comes after that.
            foreach (var room in Rooms.Values) room.Ask("""{"do": "wait", "seconds": 0.05}""");
        }
        catch
        {
            Dispose();
            throw;
        }
    }

    /// <summary>The launch settings with which a client finds them.</summary>
    public Dictionary<string, string> Addresses { get; }

    public IReadOnlyDictionary<string, Child> Rooms { get; }

    /// <summary>The backend greets with its demo accounts.</summary>
    public string Accounts => _running[1].LogText.TrimEnd();

    public void Dispose() => Parallel.ForEach(_running, child => child.Dispose());

    private string StartService(string name, string program, int port, string[] arguments)
    {
        var service = new Child(name, _folder, Programs.Command(program, ["--port", $"{port}", "--end-with-input", .. arguments]));
        _running.Add(service);
        return service.ReadLine() is var line && line.StartsWith(Ready) ? line[Ready.Length..] : throw service.Failure("does not start");
    }

    private Child StartRoom(DemoRoom room, int port, string? instead)
    {
        var name = room.Name.ToLowerInvariant();
        var settings = new Dictionary<string, string>(Addresses)
        {
            ["KOVRA_ROOM"] = instead ?? room.Name,
            ["KOVRA_NET_ADDRESS"] = "127.0.0.1",
            ["KOVRA_DATA_FOLDER"] = Path.Combine(_folder, name),
            ["KOVRA_PILOT"] = "1",
        };
        var server = new Child(name, _folder, Programs.Command(Programs.RoomServer, [$"{port}", $"{room.MostPlayers}"], settings));
        _running.Add(server);
        return server;
    }
}
