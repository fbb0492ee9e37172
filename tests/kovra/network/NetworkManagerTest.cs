/*
 * Checks which player each kind of device gets, what a second manager in a scene does, and how a
 * client comes back after its connection is lost. Most tests work on a client in a TestSession,
 * stop or start the server and then run an exact number of frames, 50 to the second, which pins
 * down the times of the countdown. EnterWithCountdown gives the client that countdown: it tries to
 * reconnect every few seconds and in the end loads the lobby. Tests in which a manager is
 * destroyed announce the error for it first.
 */
using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using static CustomRuntimePlatform;
using static Kovra.Tests.Network.TestSession;

namespace Kovra.Tests.Network;

public sealed class NetworkManagerTest(BackendFixture fixture) : IClassFixture<BackendFixture>, IDisposable
{
    private readonly TestSession _room = new(fixture.Backend.Address);

    /// <summary>
    /// Gives a new token each time it is read, so a test that compares or reuses one keeps it in a
    /// variable.
    /// </summary>
    private string Token => TokenOf(fixture.Backend, Jonas);

    public void Dispose() => _room.Dispose();

    [Theory]
    [InlineData(DeviceKind.Desktop, "Desk", "Rig", WindowsPlayer)]
    [InlineData(DeviceKind.Editor, "Desk", "Rig", WindowsPlayer)]
    [InlineData(DeviceKind.Headset, "Rig", "Desk", CustomRuntimePlatform.Headset)]
    public void Each_kind_of_device_gets_its_player_and_keeps_only_its_objects(
        DeviceKind device, string own, string other, CustomRuntimePlatform kind)
    {
        var client = _room.Enter(Token, device);
        Assert.NotNull(client.Do(() => Search.ByName($"For {own}")));
        // Inactive objects are searched too, because those of the other device have to be gone and
        // not just hidden.
        Assert.Null(client.Do(() => Search.ByName($"For {other}", alsoInactive: true)));

        // From here on the test stands in the server's world, so the static NetworkServer below is
        // that of the server.
        _room.Server.World.Enter();
        var connection = Assert.Single(NetworkServer.Connections);
        Assert.Equal($"{own} [connId=1] [Platform={kind}]", connection.Player!.Name);
        Assert.Equal(new Vector3(1, 0, 2), connection.Player.Transform.Position);
        Assert.True(new NetworkPlatformCheck(kind)[connection]);
        Assert.False(new NetworkPlatformCheck(Android)[connection]);
    }

    [Fact]
    public void A_kind_without_a_row_stays_connected_without_a_player()
    {
        _room.ExpectError("No player template exists");
        var phone = _room.Join(Token, DeviceKind.Phone);
        _room.Until(() => _room.Logged("No player template exists for platform: Android") == 1);
        // A few more frames, in which a client without a player would be dropped if the server did
        // not put up with it.
        _room.Frames(5);
        Assert.True(phone.Do(() => NetworkClient.Connected && NetworkClient.LocalPlayer == null));
    }

    /// <summary>
    /// The match goes one way only: an editor passes for the player of its own system, but a player
    /// does not pass for an editor.
    /// </summary>
    [Theory]
    [InlineData(WindowsEditor, WindowsPlayer, true)]
    [InlineData(LinuxEditor, LinuxPlayer, true)]
    [InlineData(WindowsPlayer, WindowsEditor, false)]
    [InlineData(LinuxPlayer, WindowsPlayer, false)]
    [InlineData(CustomRuntimePlatform.Headset, Android, false)]
    public void An_editor_counts_as_its_desktop_and_nothing_else_as_another_kind(
        CustomRuntimePlatform current, CustomRuntimePlatform target, bool matches) =>
        Assert.Equal(matches, NetworkPlatformCheck.MatchesPlatform(current, target));

    [Fact]
    public void Listeners_to_a_disconnect_find_the_token_forgotten_and_the_player_still_there()
    {
        var token = Token;
        var client = _room.Enter(token);
        (bool HasToken, bool HasPlayer)? seen = null;
        // Stays null if the listener is not called, which fails the check below. The expected pair
        // fixes the order on the server: first the token is freed, then the listeners run, and
        // only then is the player removed.
        _room.Server.Manager.OnServerDisconnectAction += gone =>
            seen = (_room.Server.Authenticator.IsTokenConnected(token), gone.Player != null);
        client.Do(client.Manager.Disconnect);
        _room.Frames(3);
        Assert.Equal((false, true), seen);
        Assert.Empty(_room.Server.Do(() => NetworkServer.Spawned));
    }

    [Fact]
    public void A_second_manager_goes_without_taking_the_handler_of_the_first()
    {
        _room.ExpectError("NetworkManager destroyed!");
        _room.Server.Do(() => new SceneObject("Second").Add<SimpleNetworkManager>());
        _room.Frames(2);
        _room.Enter(Token, DeviceKind.Headset);
        // Exactly one entry: none would mean that the departing manager took the handler along,
        // two that both managers had answered.
        Assert.Equal(1, _room.Logged("Spawning player for platform: Headset"));
    }

    [Fact]
    public void A_second_manager_hands_the_players_of_its_scene_to_the_first()
    {
        _room.ExpectError("NetworkManager destroyed!");
        var client = _room.Enter(Token);
        var plan = new ObjectPlan("Gardener");
        plan.Add<NetworkObject>();
        var gardener = new Template(plan);
        // Server and client each get the second manager, since the server spawns from the template
        // and the client has to know it as well.
        foreach (var peer in new[] { _room.Server, client })
            peer.Do(() => new SceneObject("Second").Add<SimpleNetworkManager>(second =>
                second.runtimePlatforms = [new() { runtimePlatform = CustomRuntimePlatform.WindowsPlayer, playerTemplate = gardener }]));
        _room.Server.Do(() => _room.Server.Manager.ServerChangeScene("Garden"));
        // The change of scene gives the client a new player. While there is none, the comparison
        // is simply false and the wait goes on.
        _room.Until(() => client.Do(() => NetworkClient.LocalPlayer?.SceneObject.Template) == gardener);
    }

    [Fact]
    public void Without_a_session_connection_a_client_is_its_own_host()
    {
        var host = _room.Add(token: Token);
        host.Manager.useSessionConnection = false;
        // A network of its own keeps this host away from the session's server, whose list of
        // connections must stay empty.
        host.Manager.NewServerTransport = () => new LocalNetwork().Server;
        _room.Until(() => host.IsIn);
        Assert.True(host.Do(() => NetworkServer.Active));
        Assert.Empty(_room.Server.Do(() => NetworkServer.Connections));
    }

    [Fact]
    public void A_client_that_loses_its_server_gets_back_in_with_the_next_attempt()
    {
        var (client, countdown) = EnterWithCountdown();
        _room.Server.Do(_room.Server.Manager.StopServer);
        // The server is back after 3 seconds, but the next attempt comes 5 seconds after the loss.
        // At 240 frames, 4.8 seconds, the client still counts down; at 255 the attempt has begun.
        _room.Frames(150);
        _room.Server.Do(_room.Server.Manager.StartServer);
        _room.Frames(90);
        Assert.True(countdown.isCountingDown);
        _room.Frames(15);
        _room.Until(() => client.IsIn);
        Assert.False(countdown.isCountingDown);
    }

    [Theory]
    [InlineData(1)]
    [InlineData(0)]
    public void A_server_that_stays_away_is_tried_four_times_and_then_the_lobby_loads(float timeScaleOfRoom)
    {
        _room.ExpectError("NetworkManager destroyed!");
        var (client, countdown) = EnterWithCountdown();
        // With a scale of 0 the time of the room stands still, and the countdown has to run all
        // the same.
        client.World.Clock.Scale = timeScaleOfRoom;
        var panel = countdown.Find<DisconnectUI>()!;
        _room.Server.Do(_room.Server.Manager.StopServer);
        // 390 frames are 7.8 seconds. Of 15 seconds 7.2 are left, shown rounded up as 8, while the
        // bar shows the part that has passed.
        _room.Frames(390);
        Assert.Equal("Disconnected! Returning to lobby in 8 ...", panel.whiteText!.Text);
        Assert.Equal(7.8f / 15, panel.fillImage!.FillAmount, 0.01f);
        // Together 760 frames, or 15.2 seconds, just past the end of the countdown.
        _room.Frames(370);
        _room.Until(() => client.World.Scenes.Active.Name == "Lobby_Windows");
        Assert.Equal(4, _room.Logged("Attempting to reconnect"));
        Assert.False(client.Do(() => NetworkClient.Started));
        Assert.StartsWith("You have lost the connection to the room.", client.Do(() => Notice.AfterReturn));
    }

    [Fact]
    public void A_server_that_is_still_answering_when_the_countdown_ends_lets_its_client_in()
    {
        var (client, countdown) = EnterWithCountdown();
        fixture.Backend.Trouble(new { path = "/api/v1/validateToken", delay = 2 });
        _room.Server.Do(_room.Server.Manager.StopServer);
        _room.Frames(450);
        _room.Server.Do(_room.Server.Manager.StartServer);
        // 9 seconds without a server and 8 more make 17, past the usual 15. A client whose answer
        // is still under way must not be sent to the lobby.
        _room.Frames(400);
        _room.Until(() => !countdown.isCountingDown);
        Assert.True(client.Do(() => NetworkClient.Connected));
    }

    [Fact]
    public void A_server_that_never_answers_keeps_its_client_for_five_seconds_more_and_then_the_lobby_loads()
    {
        _room.ExpectError("NetworkManager destroyed!");
        var (client, countdown) = EnterWithCountdown();
        fixture.Backend.Trouble(new { path = "/api/v1/validateToken", delay = 600 });
        _room.Server.Do(_room.Server.Manager.StopServer);
        _room.Frames(450);
        _room.Server.Do(_room.Server.Manager.StartServer);
        // 990 frames are 19.8 seconds, just short of the 15 of the countdown and the 5 of grace;
        // the next 20 frames pass that limit.
        _room.Frames(540);
        Assert.True(countdown.isCountingDown);
        _room.Frames(20);
        _room.Until(() => client.World.Scenes.Active.Name == "Lobby_Windows");
    }

    [Fact]
    public void Whoever_is_thrown_out_each_time_right_after_arriving_gets_to_the_lobby_in_the_usual_time()
    {
        _room.ExpectError("NetworkManager destroyed!");
        var (client, countdown) = EnterWithCountdown();
        // Throws each guest out as soon as it is ready, so every attempt succeeds for a moment and
        // fails again.
        _room.Server.Manager.OnServerReadyAction += guest => guest.Disconnect();
        _room.Server.Do(() => NetworkServer.Connections[0].Disconnect());
        for (var attempt = 1; attempt <= 3; attempt++)
        {
            // The first loss came from the server's disconnect above, so attempt 1 waits for the
            // second loss. If such short returns began the countdown anew, the lobby would never
            // load.
            _room.Until(() => client.Losses > attempt);
            _room.Frames(250);
        }
        _room.Until(() => client.World.Scenes.Active.Name == "Lobby_Windows");
        Assert.Equal(4, _room.Logged("Attempting to reconnect"));
    }

    [Theory]
    [InlineData(3, 10)]
    [InlineData(5, 15)]
    public void Only_a_return_that_has_lasted_begins_the_next_countdown_anew(int secondsInRoom, int secondsLeft)
    {
        var (client, countdown) = EnterWithCountdown();
        _room.Server.Do(_room.Server.Manager.StopServer);
        _room.Frames(200);
        _room.Server.Do(_room.Server.Manager.StartServer);
        // The client gets back in just after 5 seconds, with 10 left. After 3 seconds in the room
        // the next loss goes on from 10; after 5 it begins again at 15.
        _room.Frames(51);
        _room.Until(() => client.IsIn);
        _room.Frames(50 * secondsInRoom);
        _room.Server.Do(_room.Server.Manager.StopServer);
        _room.Frames();
        Assert.Equal($"Disconnected! Returning to lobby in {secondsLeft} ...", countdown.Find<DisconnectUI>()!.whiteText!.Text);
    }

    [Fact]
    public void A_wanted_disconnect_is_caught_by_the_countdown_but_leaving_the_room_is_not()
    {
        _room.ExpectError("NetworkManager destroyed!");
        var (client, countdown) = EnterWithCountdown();
        client.Do(client.Manager.Disconnect);
        // No frame has run since the disconnect, so the countdown begins within that call.
        Assert.True(countdown.isCountingDown);
        _room.Until(() => client.IsIn);

        client.Do(LobbyNetworkManagerCleanup.DestroyAllNetworkManagers);
        _room.Frames(5);
        Assert.False(countdown.isCountingDown);
        Assert.False(client.Do(() => NetworkClient.Started));
    }

    [Fact]
    public void Who_is_refused_reads_why_until_the_room_lets_them_in()
    {
        _room.ExpectRefusal(TokenAuthenticator.DuplicateToken);
        var first = _room.Enter(Token);
        // The second client borrows the token of the first and gets its countdown before it
        // connects, so that its very first refusal is seen.
        var (second, countdown) = WithCountdown(_room.Add(token: first.Do(ClientSessionManager.GetUserToken)));
        var line = countdown.Find<DisconnectReasonLine>()!.line!;
        second.Do(second.Manager.ConnectSessionClient);
        // The first loss is the attempt made here, the second the countdown's own. The reason has
        // to stay readable through both.
        _room.Until(() => second.Losses == 2);
        Assert.True(line.SceneObject.Active);
        Assert.StartsWith("You are in this room already", line.Text);

        first.Do(first.Manager.Disconnect);
        // Just over 5 seconds, when the next attempt is due and the token is free again.
        _room.Frames(255);
        _room.Until(() => second.IsIn);
        Assert.False(line.SceneObject.ActiveSelf);
    }

    [Theory]
    [InlineData(0, false, "The room is full.")]
    [InlineData(1, true, "This server could not prove who it is")]
    public void Who_finds_the_room_full_or_an_impostor_is_told_so(int places, bool expectsKey, string words)
    {
        // Only the real transport counts places and checks keys.
        using var key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        // The client expects a key made just now, which the server cannot have, so its proof must
        // fail.
        var settings = new LaunchSettings { ServerPublicKey = expectsKey ? Convert.ToBase64String(key.ExportSubjectPublicKeyInfo()) : "" };
        var (server, port) = (_room.Server.Manager, FreePort());
        _room.Server.Do(server.StopServer);
        server.Port = port;
        server.MaxConnections = places;
        server.NewServerTransport = () => new ServerTransport(World.Current.Settings);
        _room.Server.Do(server.StartServer);

        var (late, countdown) = WithCountdown(_room.Add());
        (late.Manager.NetworkAddress, late.Manager.Port) = ("127.0.0.1", port);
        late.Manager.NewClientTransport = () => new ClientTransport(settings);
        late.Do(late.Manager.StartClient);
        _room.Until(() => late.Losses > 0);
        Assert.StartsWith(words, countdown.Find<DisconnectReasonLine>()!.line!.Text);
        // Both refusals come from the transport, before any token has been sent.
        Assert.Equal(0, _room.Logged("AUTH REQUEST RECEIVED"));
    }

    private static ushort FreePort()
    {
        // Port 0 makes the system pick a free port. The socket is closed on return, so that the
        // server can take it.
        using var socket = new UdpClient(0);
        return (ushort)((IPEndPoint)socket.Client.LocalEndPoint!).Port;
    }

    private (Peer, DisconnectCountdownManager) EnterWithCountdown() => WithCountdown(_room.Enter(Token));

    private (Peer, DisconnectCountdownManager) WithCountdown(Peer client)
    {
        // Made inside the client's world, so that it watches this client; the frame after it lets
        // it start before a test goes on.
        var countdown = client.Do(() => Resources.Shipped.Load<Template>("DisconnectCountdown")!.Instantiate());
        _room.Frames();
        return (client, countdown.Find<DisconnectCountdownManager>()!);
    }
}
