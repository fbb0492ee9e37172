/*
 * Decides on the server who gets into a room, and remembers who is in it. A client's request
 * passes the local checks in OnAuthRequestMessage first; Confirm then asks the backend about the
 * token and ends in AcceptConnection or RejectConnection. Other connections come and go meanwhile,
 * so Confirm looks again at the connection and at duplicates after its awaits. Accepting fills
 * connectedTokens, _guests and the connection's AuthenticationData together, and
 * OnServerDisconnect starts from the last of these to undo the rest.
 */
using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;

public sealed partial class TokenAuthenticator
{
    /// <summary>
    /// What the client gets as the message of its AuthResponseMessage. It goes by the success flag
    /// and only logs the text or passes it on through Refused.
    /// </summary>
    public const string Accepted = "Authentication successful";
    public const string EmptyToken = "Invalid token: Token cannot be empty";
    public const string DuplicateToken = "Duplicate connection: A player with this token is already connected";
    public const string TokenNotAccepted = "Invalid token: The token was not accepted";
    public const string NoFurtherPlace = "Too many connections: The last places are for accounts that are not in the room";
    public const string TooManyArrivals = "Too many arrivals: This account came and went too often";

    /// <summary>A flood of strangers, each with another made-up token, must not pile up at the backend.</summary>
    private const int MostQuestionsAtOnce = 64;

    private const string ServerTag = "[TokenAuthenticator-Server]";

    /// <summary>
    /// From a token to the connection accepted with it. A token that is still being checked is not
    /// in here, so two connections can be under way with the same one.
    /// </summary>
    private readonly Dictionary<string, NetworkConnection> connectedTokens = [];
    /// <summary>
    /// Keyed by connection, not by token: a kicked connection keeps its own entry until it is
    /// reported closed, even when its token is in use again.
    /// </summary>
    private readonly Dictionary<NetworkConnection, Guest> _guests = [];

    /// <summary>Each connection is heard once, so that it never ends up with two tokens.</summary>
    private readonly HashSet<NetworkConnection> _asked = [];

    private readonly SemaphoreSlim _questions = new(MostQuestionsAtOnce);
    private readonly AccountLimits _limits = new();

    /// <summary>The backend answers later, when the quota that holds while a stranger's message is handled has ended.</summary>
    private readonly LogQuota _doorLog = new("those who are asked about or refused", linesAtOnce: 200, linesPerSecond: 5);

    /// <summary>Somebody in the room, as the backend knows them.</summary>
    private sealed record Guest(string Name, bool IsRoomAdmin);

    public bool IsTokenConnected(string token) => connectedTokens.ContainsKey(token);
    public NetworkConnection? GetConnectionByToken(string token) => connectedTokens.GetValueOrDefault(token);
    public bool IsRoomAdmin(NetworkConnection? connection) =>
        connection != null && _guests.GetValueOrDefault(connection) is { IsRoomAdmin: true };

    /// <summary>What the account is called; empty for whoever was not accepted.</summary>
    public string NameOf(NetworkConnection? connection) =>
        connection != null && _guests.TryGetValue(connection, out var guest) ? guest.Name : "";

    /// <summary>Removes a user from the room, who is told why.</summary>
    public void KickByToken(string token, string reason)
    {
        if (GetConnectionByToken(token) is not { } connection) return;
        connection.Send(new AuthResponseMessage { success = false, message = reason });
        connection.Disconnect();
        // Frees the token without waiting for OnServerDisconnect, which therefore compares
        // connections before it removes one.
        connectedTokens.Remove(token);
    }

    public override void OnStartServer()
    {
        Log.Info("[TokenAuthenticator] Server started - registering auth handlers");
        NetworkServer.RegisterHandler<AuthRequestMessage>(OnAuthRequestMessage, needsAuthentication: false);
    }

    public override void OnStopServer() => NetworkServer.UnregisterHandler<AuthRequestMessage>();

    public override void OnServerAuthenticate(NetworkConnection connection) =>
        Log.Info($"[TokenAuthenticator] OnServerAuthenticate called for connection {connection.Id} - waiting for auth request");

    /// <summary>The network manager tells of every connection that closes; only then is its token free again.</summary>
    public void OnServerDisconnect(NetworkConnection connection)
    {
        Log.Info($"{ServerTag} ===== CLIENT DISCONNECTED =====");
        Log.Info($"{ServerTag} Connection ID: {connection.Id}");
        _asked.Remove(connection);
        // Only AcceptConnection sets this, so whoever was refused or left during the check ends
        // here, with nothing else to clear.
        if (connection.AuthenticationData is not string token)
        {
            Log.Warning($"{ServerTag} No authenticationData found for connection {connection.Id}");
            return;
        }
        // After a kick the same user may be back already, on another connection.
        if (GetConnectionByToken(token) == connection)
        {
            connectedTokens.Remove(token);
            _limits.NoteGone(token);
            Log.Info($"{ServerTag} ✓ Token removed from connectedTokens. Remaining: {connectedTokens.Count}");
        }
        else Log.Warning($"{ServerTag} The token of connection {connection.Id} was not in connectedTokens");
        // Somebody whom ServerAccept turned away has an entry here too, but is not authenticated
        // and gets no line about leaving.
        if (_guests.Remove(connection, out var guest) && connection.IsAuthenticated)
            Log.Audit($"{guest.Name} left. {_guests.Count} in the room.");
    }

    private void OnAuthRequestMessage(NetworkConnection connection, AuthRequestMessage request)
    {
        if (!_asked.Add(connection)) return;
        Log.Info($"{ServerTag} ===== AUTH REQUEST RECEIVED =====");
        Log.Info($"{ServerTag} Connection ID: {connection.Id}");
        Log.Info($"{ServerTag} Username: '{PeerText.OneLine(request.username)}'");
        Log.Info($"{ServerTag} Token Length: {request.token?.Length ?? 0}");
        Log.Info($"{ServerTag} Currently connected tokens: {connectedTokens.Count}");
        // The checks that need no backend come first, so that a bad token costs no question. One
        // such as "abc\n" is refused for its line break before it can reach the header.
        if (string.IsNullOrEmpty(request.token))
        {
            Log.Error($"{ServerTag} REJECTING - Token is null or empty!");
            RejectConnection(connection, EmptyToken);
        }
        // It goes into a header of the request to the backend.
        else if (request.token.Any(char.IsControl)) RejectConnection(connection, TokenNotAccepted);
        else if (_limits.FindFreshRefusal(request.token) is { } reason) RejectConnection(connection, reason);
        else if (!RejectDuplicate(connection, request.token)) _ = Confirm(connection, request.token);
    }

    private async Task Confirm(NetworkConnection connection, string token)
    {
        UserData? user = null;
        await _questions.WaitAsync();
        try
        {
            // The connection may have closed while it waited for a place; then the question is
            // spared and user stays null.
            if (connection.IsOpen) user = await AskBackend(token);
        }
        finally { _questions.Release(); }
        // Must come before anything is recorded, or a token could be held by a connection with
        // nobody behind it.
        if (!connection.IsOpen) return;
        if (user == null)
        {
            RejectConnection(connection, TokenNotAccepted);
            return;
        }
        // Another connection with the same token may have had its answer first.
        if (RejectDuplicate(connection, token)) return;
        if (user.id > 0) ServerIdentify(connection, $"account {user.id}");
        if (_limits.FindReasonAgainst(connection, token) is { } reason) RejectConnection(connection, reason);
        else
        {
            Log.Info($"{ServerTag} Token validation PASSED - accepting connection");
            // Missing roles give null, which does not equal true, so the guest is no admin.
            // Spelling counts: "VIP Admin" matches, "Vip Admin" does not.
            var isAdmin = user.roles?.Any(RoomPermissionHelper.AdminRoles.Contains) == true;
            var name = PeerText.OneLine($"{user.first_name} {user.last_name}").Trim();
            // A name of only spaces, digits or signs is replaced: account 42 becomes "Guest 42",
            // and an id of 0 on connection 7 gives "Guest 7".
            if (!PeerText.HasLetters(name)) name = $"Guest {(user.id > 0 ? user.id : connection.Id)}";
            AcceptConnection(connection, token, new Guest(name, isAdmin));
        }
    }

    /// <summary>Whose token it is; nobody's unless the backend says so.</summary>
    private async Task<UserData?> AskBackend(string token)
    {
        // A client of its own: the shared one speaks for whoever is signed in here, which on a host is somebody else.
        var backend = new KovraApi(new ApiClient(token, _doorLog));
        var validity = await backend.ValidateTokenAsync(token, CancellationToken.None);
        // The user is only asked for once the token is valid; otherwise info stays null and the
        // method goes on to the warnings.
        var info = validity.Data is { valid: true } ? await backend.GetUserInfoAsync(CancellationToken.None) : null;
        if (info?.Data?.user is { } user) return user;
        using var quota = _doorLog.Apply(SceneObject.World.Clock.UnscaledNow);
        // Warns only of answers that succeeded and yet lack the expected field. A plain "valid":
        // false is an ordinary refusal and passes without a warning.
        if (info is { IsSuccess: true }) Log.Warning($"{ServerTag} The backend's answer to getInfo has no \"user\"");
        else if (validity.IsSuccess && validity.RawContent?.Contains("\"valid\"") != true)
            Log.Warning($"{ServerTag} The backend's answer to validateToken has no \"valid\"");
        return null;
    }

    /// <summary>
    /// True when it has refused the connection, so that the caller stops; the holder keeps its
    /// place. It is called before the backend is asked, to save the question, and again after the
    /// answer.
    /// </summary>
    private bool RejectDuplicate(NetworkConnection connection, string token)
    {
        if (GetConnectionByToken(token) is not { } holder) return false;
        Log.Warning($"{ServerTag} REJECTING - Duplicate token detected!");
        Log.Warning($"{ServerTag} The token is in use by connection {holder.Id}");
        RejectConnection(connection, DuplicateToken);
        return true;
    }

    private void AcceptConnection(NetworkConnection connection, string token, Guest guest)
    {
        Log.Info($"{ServerTag} ===== ACCEPTING CONNECTION =====");
        Log.Info($"{ServerTag} Connection ID: {connection.Id}");
        // Overwrites without a look, which relies on Confirm having just ruled out another holder,
        // with no await in between.
        connectedTokens[token] = connection;
        Log.Info($"{ServerTag} Token added to connectedTokens. Total: {connectedTokens.Count}");
        connection.AuthenticationData = token;
        Log.Info($"{ServerTag} Token stored in connection.authenticationData");
        _guests[connection] = guest;
        connection.Send(new AuthResponseMessage { success = true, message = Accepted });
        Log.Info($"{ServerTag} Success response sent to client");
        ServerAccept(connection);
        // The last place may have gone to somebody else while the backend was asked.
        if (connection.IsAuthenticated)
            Log.Audit($"{guest.Name} came in{(guest.IsRoomAdmin ? " as an admin" : "")}. {_guests.Count} in the room.");
    }

    /// <summary>
    /// Leaves connectedTokens alone, so that refusing a newcomer does not free the token of the one
    /// who holds it.
    /// </summary>
    private void RejectConnection(NetworkConnection connection, string reason)
    {
        using var quota = _doorLog.Apply(SceneObject.World.Clock.UnscaledNow);
        Log.Error($"{ServerTag} ===== REJECTING CONNECTION =====");
        Log.Error($"{ServerTag} Connection ID: {connection.Id}");
        Log.Error($"{ServerTag} Reason: {reason}");
        connection.Send(new AuthResponseMessage { success = false, message = reason });
        Log.Info($"{ServerTag} Sent rejection message to client");
        ServerReject(connection);
    }
}
