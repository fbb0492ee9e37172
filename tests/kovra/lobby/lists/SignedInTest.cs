using System.Text.Json;

namespace Kovra.Tests.Lists;

/// <summary>A test that begins behind the sign-in. Its client ends with it, however far it came.</summary>
public abstract class SignedInTest(LobbyServices services) : IClassFixture<LobbyServices>, IDisposable
{
    protected const string Jonas = "09120000002", Sara = "09120000003", Emma = "09120000005";

    private TestLobby? _lobby;

    protected LobbyServices Services => services;

    public void Dispose()
    {
        services.Backend.EndTrouble();
        _lobby?.Dispose();
    }

    /// <summary>A new client with nothing stored, in place of the one before.</summary>
    protected TestLobby SignIn(string who = TestLobby.Mina, string endsOn = "Dashboard_Panel", Action? before = null)
    {
        _lobby?.Dispose();
        _lobby = new TestLobby(services.Backend, before, usual => usual with { Content = services.Rooms.Service.Address });
        _lobby.SignIn(who, endsOn);
        return _lobby;
    }

    /// <summary>The next request to an operation of the backend fails with the words "No OPERATION now."</summary>
    protected void Refuse(string operation)
    {
        var message = $"No {operation} now.";
        services.Backend.Trouble(new { path = $"/api/v1/{operation}", status = 400, body = JsonSerializer.Serialize(new { message }) });
        _lobby!.World.ExpectError(message);
    }
}
