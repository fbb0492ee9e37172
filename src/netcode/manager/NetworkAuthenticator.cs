using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// Decides who is let in. Sits on the manager's object. Both sides exchange messages of their own, whose handlers accept
/// connections that are not authenticated yet; then both accept or reject.
/// </summary>
[OnlyOne]
public abstract class NetworkAuthenticator : Behaviour
{
    /// <summary>Time to register the server's handlers.</summary>
    public virtual void OnStartServer() { }
    public virtual void OnStopServer() { }

    /// <summary>A new connection waits.</summary>
    public abstract void OnServerAuthenticate(NetworkConnection connection);

    public virtual void OnStartClient() { }
    public virtual void OnStopClient() { }

    /// <summary>The server can be reached: say who we are.</summary>
    public abstract void OnClientAuthenticate();

    /// <summary>
    /// Limits then count for this person, whatever connection they come by. Without it the connection counts for itself.
    /// </summary>
    /// <param name="who">The same text whenever it is the same person. It stands in the log.</param>
    protected void ServerIdentify(NetworkConnection connection, string who) =>
        ServerSession.Of(SceneObject.World).Identify(connection, who);

    protected void ServerAccept(NetworkConnection connection) => ServerSession.Of(SceneObject.World).Accept(connection);

    /// <summary>Closes the connection. What was sent to it before still arrives.</summary>
    protected void ServerReject(NetworkConnection connection) => connection.Disconnect();

    protected void ClientAccept() => ClientSession.Of(SceneObject.World).Accept();
    protected void ClientReject() => ClientSession.Of(SceneObject.World).Disconnect();
}
