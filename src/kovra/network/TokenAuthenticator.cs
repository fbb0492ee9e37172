using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Lets into a room who is signed in at the backend, once for each token. The client only says who it is; whether that is
/// true, and whether it is a room admin, the server learns from the backend. Tokens never reach the log.
/// </summary>
public sealed partial class TokenAuthenticator : NetworkAuthenticator
{
    [NetworkMessage]
    public partial struct AuthRequestMessage
    {
        public string? token;
        public string? username;
    }

    [NetworkMessage]
    public partial struct AuthResponseMessage
    {
        public bool success;
        public string? message;
    }

    private const string ClientTag = "[TokenAuthenticator-Client]";

    /// <summary>On a client, with the server's reason, just before the connection ends.</summary>
    public event Action<string>? Refused;

    public override void OnStartClient()
    {
        Log.Info($"{ClientTag} Client started - registering auth response handler");
        NetworkClient.RegisterHandler<AuthResponseMessage>(OnAuthResponseMessage, needsAuthentication: false);
    }

    public override void OnStopClient() => NetworkClient.UnregisterHandler<AuthResponseMessage>();

    public override void OnClientAuthenticate()
    {
        Log.Info($"{ClientTag} ===== STARTING AUTHENTICATION =====");
        var token = ClientSessionManager.GetUserToken();
        var username = ClientSessionManager.UserExist() ? ClientSessionManager.GetFullName() : "Player";
        Log.Info($"{ClientTag} Retrieved username: '{username}'");
        Log.Info($"{ClientTag} Token length: {token.Length}");
        Log.Info($"{ClientTag} Token is null or empty: {token == ""}");
        NetworkClient.Send(new AuthRequestMessage { token = token, username = username });
        Log.Info($"{ClientTag} ✓ Auth request sent to server");
    }

    private void OnAuthResponseMessage(AuthResponseMessage response)
    {
        var message = PeerText.OneLine(response.message);
        Log.Info($"{ClientTag} ===== AUTH RESPONSE RECEIVED =====");
        Log.Info($"{ClientTag} Success: {response.success}");
        Log.Info($"{ClientTag} Message: '{message}'");
        if (response.success)
        {
            Log.Info($"{ClientTag} ✓ Authentication SUCCESSFUL - calling ClientAccept()");
            ClientAccept();
            return;
        }
        Log.Error($"{ClientTag} ✗ Authentication FAILED!");
        Log.Error($"{ClientTag} Failure reason: {message}");
        Log.Error($"{ClientTag} Calling ClientReject() - will disconnect");
        Refused?.Invoke(message);
        ClientReject();
    }
}
