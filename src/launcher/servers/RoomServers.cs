using System.Text.Json;

namespace Kovra.Launcher;

/// <summary>A space, or a meeting outside a space, as the backend describes it when it asks for a port.</summary>
/// <param name="Name">As in "space-1" or "meeting-3".</param>
/// <param name="Scene">The address of its room in the catalog.</param>
public sealed record Venue(string Name, string Scene, int Capacity);

/// <summary>Gives each venue a port of its own, with a room server behind it whenever somebody is there.</summary>
public sealed class RoomServers(string folder, IReadOnlyDictionary<string, string> settings) : IDisposable
{
    private readonly List<RoomDoor> _doors = [];
    private bool _isDisposed;

    /// <summary>
    /// How long an empty room keeps what was left in it, before its server ends. Longer than a lunch break: whoever comes back
    /// expects to find the notes of the morning.
    /// </summary>
    public TimeSpan IdleTime { get; set; } = TimeSpan.FromHours(3);

    /// <summary>Of all venues that the backend has listed to somebody.</summary>
    public IReadOnlyList<RoomDoor> Doors
    {
        get { lock (_doors) return [.. _doors]; }
    }

    /// <summary>A space has its door from the moment that the backend first lists it to somebody.</summary>
    public RoomDoor OfSpace(int id)
    {
        lock (_doors)
            return _doors.FindLast(door => door.Venue.Name == $"space-{id}") ?? throw new LaunchException($"Nobody has seen space {id}.");
    }

    /// <summary>The backend writes a venue as a line of JSON, and reads its port.</summary>
    public string Answer(string question)
    {
        var venue = JsonSerializer.Deserialize<Venue>(question, JsonSerializerOptions.Web)!;
        lock (_doors)
        {
            if (_isDisposed) return "";
            if (_doors.Find(door => door.Venue == venue) is { } known) return $"{known.Port}";

            // To the system, the port of a server that is just starting looks free.
            var bell = Ports.Hold(except: port => _doors.Exists(door => door.Port == port));
            _doors.Add(new RoomDoor(venue, bell, folder, settings, () => IdleTime));
            return $"{_doors[^1].Port}";
        }
    }

    public void Dispose()
    {
        lock (_doors) _isDisposed = true;
        Parallel.ForEach(_doors, door => door.Dispose());
    }
}
