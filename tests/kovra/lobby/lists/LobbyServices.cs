using System.Text.Json;

namespace Kovra.Tests.Lists;

/// <summary>What the lobby talks to: the demo backend, its people, and rooms that are empty, so that they load at once.</summary>
public sealed class LobbyServices : IDisposable
{
    private readonly DemoServices _demo = new();

    public LobbyServices() =>
        Rooms.AddRoom("atrium", "objects: [{ name: Table }]").AddRoom("garden", "objects: [{ name: Tree }]").Publish();

    public LocalBackend Backend => _demo.Backend;
    public TestCatalog Rooms { get; } = new();

    /// <summary>The next request to an operation of the backend is answered with this in place of the truth.</summary>
    public void Answer(string operation, object data) =>
        Backend.Trouble(new { path = $"/api/v1/{operation}", status = 200, body = JsonSerializer.Serialize(new { success = true, data }) });

    public int Count(string operation) => Backend.Requests($"/api/v1/{operation}").Length;

    /// <summary>A space as the backend tells it.</summary>
    public static object Space(string? port = "7777", string? path = "rooms/atrium", int id = 1) =>
        new { id, name = "Odd one", port, server = new { ip = "127.0.0.9" }, assetBundleRoomId = new { id = 9, path } };

    public void Dispose()
    {
        Rooms.Dispose();
        _demo.Dispose();
    }
}
