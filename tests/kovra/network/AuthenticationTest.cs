/*
 * Checks whom the server lets in by token, with a local backend whose answers Trouble can spoil or
 * delay. A test takes a token, sends a client to the door with Enter or Join, and reads the
 * outcome from the client, from the server's authenticator and from the number of matching log
 * lines. Time passes in frames that the test asks for, mostly through Until. A refusal or an error
 * is announced to the session before the frames in which it is logged.
 */
using System.Net;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;
using static Kovra.Tests.Network.TestSession;

namespace Kovra.Tests.Network;

/// <summary>
/// The test framework makes a new instance for each test, so each has a fresh session, while the
/// fixture's backend is shared by the whole class.
/// </summary>
public sealed class AuthenticationTest(BackendFixture fixture) : IClassFixture<BackendFixture>, IDisposable
{
    /// <summary>
    /// These two texts are written out here, so that the tests hold the wording itself.
    /// </summary>
    private const string Empty = "Invalid token: Token cannot be empty";
    private const string Duplicate = "Duplicate connection: A player with this token is already connected";

    private readonly TestSession _room = new(fixture.Backend.Address);

    private TokenAuthenticator Door => _room.Server.Authenticator;

    public void Dispose() => _room.Dispose();

    [Theory]
    [InlineData(Mina, true)]
    [InlineData(Sara, true)]
    [InlineData(Jonas, false)]
    public void The_backend_says_who_is_an_admin_and_leaving_frees_the_token(string number, bool isAdmin)
    {
        var token = Token(number);
        var client = _room.Enter(token);
        // The connection is kept in a variable because the token no longer leads to it after
        // leaving, and the same connection has to lose its admin rights.
        var connection = Door.GetConnectionByToken(token);
        Assert.Equal(isAdmin, Door.IsRoomAdmin(connection));

        client.Do(client.Manager.Disconnect);
        _room.Until(() => !Door.IsTokenConnected(token));
        Assert.False(Door.IsRoomAdmin(connection));
        Assert.Equal((1, 1), (_room.Logged(" came in"), _room.Logged(" left. 0 in the room.")));
        Assert.DoesNotContain(token, _room.LogText);
    }

    [Theory]
    [InlineData(null, Empty)]
    [InlineData("made-up", TokenAuthenticator.TokenNotAccepted)]
    [InlineData("two\r\nX-Header: lines", TokenAuthenticator.TokenNotAccepted)]
    [InlineData("نشانه", TokenAuthenticator.TokenNotAccepted)]
    public void A_wrong_token_is_refused_with_its_reason_and_disturbs_nobody(string? token, string reason)
    {
        var resident = _room.Enter(Token(Mina));
        // The name carries a line break and then what looks like an entry of the log; the last
        // check wants it not to begin a line of its own there.
        AssertRefused(_room.Join(token, name: "Eve\n12:00:00.000 Mina Rahimi left."), reason);
        Assert.True(resident.IsIn);
        // Only the pieces that begin with the server's prefix are searched, since the client may
        // log its own name as it is.
        var ofServer = _room.LogText.Split("[TokenAuthenticator-").Where(line => line.StartsWith("Server]"));
        Assert.DoesNotContain("\n12:00", string.Join('\n', ofServer));
    }

    [Fact]
    public void Who_has_not_entered_the_code_for_a_new_account_is_not_let_in() =>
        AssertRefused(_room.Join(Token(Arash)), TokenAuthenticator.TokenNotAccepted);

    [Theory]
    [InlineData("/api/v1/validateToken", 500, "")]
    [InlineData("/api/v1/validateToken", 200, """{"status":200,"valid":false}""")]
    [InlineData("/api/v1/validateToken", 200, "<html>Welcome</html>")]
    [InlineData("/api/v1/validateToken", 200, """{"status":200}""", "validateToken has no \"valid\"")]
    [InlineData("/api/v1/getInfo", 401, "")]
    [InlineData("/api/v1/getInfo", 200, """{"data":{"customer":{"user":2}}}""", "getInfo has no \"user\"")]
    public void A_backend_that_does_not_confirm_is_a_refusal(string path, int status, string body, string? lack = null)
    {
        var token = Token(Jonas);
        fixture.Backend.Trouble(new { path, status, body });
        AssertRefused(_room.Join(token), TokenAuthenticator.TokenNotAccepted);
        // A missing field has to be named in the log exactly once. In the rows without one, the
        // general complaint about the backend's answer must not appear at all.
        Assert.Equal(lack == null ? 0 : 1, _room.Logged(lack ?? "The backend's answer to"));
    }

    [Fact]
    public void When_the_backend_stops_nobody_gets_in_and_nobody_is_thrown_out()
    {
        // This test stops its backend halfway, so it needs one of its own; the fixture's still has
        // to serve the other tests.
        var backend = new LocalBackend();
        using var room = new TestSession(backend.Address);
        // Both tokens are fetched now, because a stopped backend can hand out none.
        var (resident, token) = (room.Enter(TokenOf(backend, Mina)), TokenOf(backend, Jonas));
        backend.Dispose();

        // There is one log, and both rooms hear it.
        foreach (var listener in (TestSession[])[room, _room]) listener.ExpectRefusal(TokenAuthenticator.TokenNotAccepted);
        var late = room.Join(token);
        room.Until(() => late.Losses > 0);
        Assert.Equal(1, room.Logged($"Failure reason: {TokenAuthenticator.TokenNotAccepted}"));
        Assert.True(resident.IsIn);
    }

    [Fact]
    public void A_token_that_is_in_the_room_is_refused_a_second_time()
    {
        var token = Token(Mina);
        var first = _room.Enter(token);
        AssertRefused(_room.Join(token), Duplicate);
        Assert.True(first.IsIn && Door.IsTokenConnected(token));
    }

    [Fact]
    public void Of_two_who_come_at_the_same_moment_with_one_token_exactly_one_gets_in()
    {
        var token = Token(Mina);
        // The delay keeps both questions open at once, so neither client is in when the other is
        // first checked for a duplicate.
        fixture.Backend.Trouble(new { path = "/api/v1/validateToken", delay = 0.3, times = 2 });
        _room.ExpectRefusal(Duplicate);
        Peer[] both = [_room.Join(token), _room.Join(token)];
        _room.Until(() => both.All(peer => peer.IsIn || peer.Losses > 0));
        // Two entries with 0 prove that both passed the first check, so the duplicate was found
        // only after the backend had answered.
        Assert.Equal(2, _room.Logged("Currently connected tokens: 0"));
        Assert.Single(both, peer => peer.IsIn);
        Assert.Equal(1, _room.Logged($"Failure reason: {Duplicate}"));
    }

    [Fact]
    public void A_class_may_share_an_account_but_the_last_quarter_of_the_places_is_for_others()
    {
        _room.Server.Manager.MaxConnections = 8;
        // Of 8 places a quarter, 2, is kept for others, so one account can hold 6 and its seventh
        // client is refused though two places are free.
        for (var i = 0; i < 6; i++) _room.Enter(Token(Jonas));
        var token = Token(Jonas);
        AssertRefused(_room.Join(token), TokenAuthenticator.NoFurtherPlace);
        var questions = _room.Logged("/validateToken");
        // A second try with the refused token must not cost the backend another question.
        // AssertRefused does not fit here, as it wants the reason logged exactly once.
        var again = _room.Join(token);
        _room.Until(() => again.Losses > 0);
        Assert.Equal(questions, _room.Logged("/validateToken"));
        _room.Enter(Token(Mina));
    }

    [Fact]
    public void Whoever_of_a_class_that_shares_an_account_goes_for_a_moment_comes_back_before_any_newcomer_of_it()
    {
        // Of 4 places one is kept for others, so these three pupils use up the share of their
        // account.
        _room.Server.Manager.MaxConnections = 4;
        var pupils = Enumerable.Range(0, 3).Select(_ => _room.Enter(Token(Jonas))).ToList();
        pupils[0].Do(pupils[0].Manager.Disconnect);
        _room.Until(() => _room.Logged(" left. 2 in the room.") == 1);
        // One pupil has gone, yet a newcomer with a fresh token is still refused: the place is
        // held for the token that left, which gets in below.
        AssertRefused(_room.Join(Token(Jonas)), TokenAuthenticator.NoFurtherPlace);

        pupils[0].Do(pupils[0].Manager.ConnectSessionClient);
        _room.Until(() => pupils[0].IsIn);
        _room.Enter(Token(Mina));
    }

    [Fact]
    public void Who_comes_and_goes_without_end_has_to_wait_and_does_not_fill_the_audit()
    {
        var token = Token(Jonas);
        var client = _room.Enter(token);
        // Counting begins at 1 because Enter above was the first arrival. The loop uses up the
        // rest of the allowance, and the next attempt is the first one too many.
        for (var i = 1; i < AccountLimits.ArrivalsAtOnce; i++)
        {
            Leave();
            client.Do(client.Manager.ConnectSessionClient);
            _room.Until(() => client.IsIn);
        }
        Leave();
        // Taken after the last leaving, so that only the refusal that follows can end the wait.
        var losses = client.Losses;
        _room.ExpectRefusal(TokenAuthenticator.TooManyArrivals);
        client.Do(client.Manager.ConnectSessionClient);
        _room.Until(() => client.Losses > losses);
        Assert.Equal(AccountLimits.ArrivalsAtOnce, _room.Logged(" came in"));

        // Fifty frames make a second, so this waits one second longer than it takes to earn a
        // further arrival.
        _room.Frames(50 * (AccountLimits.SecondsPerArrival + 1));
        _room.Enter(token);

        void Leave()
        {
            client.Do(client.Manager.Disconnect);
            // Coming back before the server has freed the token would be refused as a duplicate.
            _room.Until(() => !Door.IsTokenConnected(token));
        }
    }

    [Fact]
    public void Who_finds_the_last_place_taken_was_never_in_the_room()
    {
        var transport = new ServerTransport { BindAddress = IPAddress.Loopback };
        var server = _room.Server.Manager;
        _room.Server.Do(() =>
        {
            // The server is stopped while its port, places and transport are exchanged. Port 0
            // lets the system choose a free one, which the transport can tell once the server has
            // started.
            server.StopServer();
            (server.Port, server.MaxConnections, server.NewServerTransport) = (0, 1, () => transport);
            server.StartServer();
        });
        // Both clients wait here for their second answer, so both tokens are found valid before
        // either client takes the only place.
        fixture.Backend.Trouble(new { path = "/api/v1/getInfo", delay = 0.5, times = 2 });
        var both = Array.ConvertAll([Mina, Jonas], number =>
        {
            var peer = _room.Add(token: Token(number));
            peer.Manager.NewClientTransport = static () => new ClientTransport();
            ClientSessionManager.ScenePort = transport.Port;
            peer.Manager.ConnectSessionClient();
            return peer;
        });
        _room.Until(() => both.Count(peer => peer.IsIn) == 1 && both.Sum(peer => peer.Losses) == 1);
        Assert.Equal(2, _room.Logged("Token validation PASSED"));
        // The loser must leave no trace as a visitor: neither an arrival nor a departure is
        // logged.
        Assert.Equal((1, 0), (_room.Logged(" came in"), _room.Logged(" left. ")));
    }

    [Fact]
    public void A_connection_is_heard_once_whatever_it_sends_afterwards()
    {
        var (own, other) = (Token(Jonas), Token(Mina));
        var client = _room.Enter(own);
        // The client is already in and now sends its own token and a foreign one. Neither may be
        // handled, so the count of requests stays at the one from entering.
        foreach (var token in (string[])[own, other])
            client.Do(() => NetworkClient.Send(new TokenAuthenticator.AuthRequestMessage { token = token }));
        _room.Frames(5);
        Assert.Equal(1, _room.Logged("AUTH REQUEST RECEIVED"));
        Assert.True(client.IsIn);
    }

    [Fact]
    public void Who_leaves_while_the_backend_answers_does_not_keep_the_token()
    {
        var token = Token(Jonas);
        fixture.Backend.Trouble(new { path = "/api/v1/getInfo", delay = 0.3 });
        var hasty = _room.Join(token);
        // Once this question is logged the token has been validated, and the client leaves while
        // the answer is still held back.
        _room.Until(() => _room.Logged("/getInfo") == 1);
        hasty.Do(hasty.Manager.Disconnect);
        // The two successes are the answers to validateToken and getInfo. Without waiting for the
        // second, the check would run before the late answer could do any harm.
        _room.Until(() => _room.Logged("[API Success]") == 2);
        _room.Frames(5);
        Assert.False(Door.IsTokenConnected(token));
    }

    [Fact]
    public void Who_is_kicked_learns_why_and_may_come_back()
    {
        var token = Token(Jonas);
        var client = _room.Enter(token);
        // A token that nobody holds must move nobody; otherwise the reason checked below would be
        // this one.
        _room.Server.Do(() => Door.KickByToken("nobody's", "Not you"));
        _room.Server.Do(() => Door.KickByToken(token, "Too loud"));
        AssertRefused(client, "Too loud");
        _room.Enter(token);
        Assert.True(Door.IsTokenConnected(token));
    }

    [Fact]
    public void A_stranger_at_the_door_does_not_keep_the_screens_on_when_everybody_has_left()
    {
        _room.Server.Do(() => new SceneObject("Reset").Add<RoomAutoReset>());
        var client = _room.Enter(Token(Mina));
        // The stranger connects but sends no token, so it is a connection of the server without
        // being anybody in the room.
        using var stranger = _room.NewTransport();
        stranger.Connect("127.0.0.1", 7777);
        _room.Frames(2);
        client.Do(client.Manager.Disconnect);
        _room.Until(() => _room.Logged("Room empty.") == 1);
        // The stranger is still connected although the room was reported empty, so connections
        // that were not let in do not count.
        Assert.Single(_room.Server.Do(() => NetworkServer.Connections));
    }

    [Fact]
    public void A_flood_of_strangers_does_not_pile_up_at_the_backend_and_who_has_gone_is_not_asked_about()
    {
        using var backend = new ScriptedBackend();
        backend.Say("validateToken", """{"valid":false}""").Hold("validateToken");
        using var room = new TestSession(backend.Address);
        var strangers = SendStrangers(room);
        // All 100 requests arrive, but only 64 questions are put to the backend at a time; the
        // other 36 wait.
        Assert.Equal((100, 64), (room.Logged("AUTH REQUEST RECEIVED"), room.Logged("[API Post]")));

        strangers.ForEach(static stranger => stranger.Dispose());
        room.Frames();
        backend.Release("validateToken");
        room.Until(() => room.Logged("[API Success]") == 64);
        room.Frames(3);
        // The answers made room for the 36 that waited, but their strangers have gone, so the
        // number of questions must not grow.
        Assert.Equal(64, room.Logged("[API Post]"));
    }

    [Fact]
    public void Made_up_tokens_do_not_fill_the_log()
    {
        using var backend = new ScriptedBackend();
        backend.Say("validateToken", """{"valid":false}""");
        using var room = new TestSession(backend.Address);
        // There is one log, and both rooms hear it.
        foreach (var listener in (TestSession[])[room, _room]) listener.ExpectError("[TokenAuthenticator-Server]");
        SendStrangers(room);
        // No connection left means that each of the 100 has been refused, so the counts below are
        // final.
        room.Until(() => room.Server.Do(() => NetworkServer.Connections.Count == 0));
        // The log must mention the refusals, but with at most 50 entries for 100 strangers.
        Assert.InRange(room.Logged("REJECTING CONNECTION"), 1, 50);
        Assert.InRange(room.Logged("[API Success]"), 1, 50);
    }

    private static List<IClientTransport> SendStrangers(TestSession room)
    {
        var strangers = Enumerable.Range(0, 100).Select(_ => room.NewTransport()).ToList();
        foreach (var (number, stranger) in strangers.Index())
        {
            stranger.Connect("127.0.0.1", 7777);
            // Each stranger has a token of its own, so none is turned away as a duplicate of
            // another.
            stranger.Send(BytesOf(new TokenAuthenticator.AuthRequestMessage { token = $"made-up {number}" }), Channel.Unreliable);
        }
        room.Frames(2);
        return strangers;
    }

    private static byte[] BytesOf<T>(T message) where T : struct, INetworkMessage<T>
    {
        using var writer = MessageWriter.Rent();
        // A bare transport adds no message id, so it is written here ahead of the fields. The
        // bytes are copied out because the rented writer is given back on return.
        writer.WriteUShort(T.WireId);
        message.Write(writer);
        return writer.Written.ToArray();
    }

    /// <summary>
    /// Each call gives a new token, which is how several clients of one account can be in at once.
    /// A test that needs the same token twice has to keep it.
    /// </summary>
    private string Token(string number) => TokenOf(fixture.Backend, number);

    /// <summary>
    /// Takes a client whose refusal is still to come and that has lost no connection yet. The
    /// reason is announced before Until runs the frames in which it is logged. It must be logged
    /// exactly once, so a test can use this only once for each reason.
    /// </summary>
    private void AssertRefused(Peer client, string reason)
    {
        _room.ExpectRefusal(reason);
        _room.Until(() => client.Losses > 0);
        Assert.Equal(1, _room.Logged($"Failure reason: {reason}"));
        Assert.False(client.IsIn);
    }
}
