namespace Kovra.Tests.Lists;

/// <summary>A test that begins behind the sign-in. Its client ends with it, however far it came.</summary>
public abstract class SignedInTest(LobbyServices services) : IClassFixture<LobbyServices>, IDisposable
{
    protected const string Jonas = "09120000002", Sara = "09120000003", Emma = "09120000005";

    private TestLobby? _lobby;

    protected LobbyServices Services => services;

    public void Dispose() => _lobby?.Dispose();

    /// <summary>A new client with nothing stored, in place of the one before.</summary>
    protected TestLobby SignIn(string who = TestLobby.Mina, string endsOn = "Dashboard_Panel", Action? before = null)
    {
        Dispose();
        _lobby = new TestLobby(services.Backend, before, usual => usual with { Content = services.Rooms.Service.Address });
        _lobby.SignIn(who, endsOn);
        return _lobby;
    }
}
