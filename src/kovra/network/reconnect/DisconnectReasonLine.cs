using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Says below the countdown why the user is not in the room, whenever the server or the connection has told.</summary>
public sealed class DisconnectReasonLine : Behaviour
{
    public Label? line;

    /// <summary>Empty while nothing has told.</summary>
    [NotInScenes] public string Text { get; private set; } = "";

    private MultiPlatformNetworkManager? _manager;
    private TokenAuthenticator? _authenticator;

    protected override void OnStarted()
    {
        Hide();
        _manager = MultiPlatformNetworkManager.singleton;
        _authenticator = _manager?.Find<TokenAuthenticator>();
        _manager?.OnClientConnectAction += Hide;
        _manager?.OnClientErrorAction += ShowError;
        _authenticator?.Refused += ShowRefusal;
    }

    protected override void OnDestroyed()
    {
        _manager?.OnClientConnectAction -= Hide;
        _manager?.OnClientErrorAction -= ShowError;
        _authenticator?.Refused -= ShowRefusal;
    }

    private void ShowError(DisconnectReason error, string message) => Show(error switch
    {
        DisconnectReason.Full => "The room is full. Try again in a few minutes.",
        DisconnectReason.NotTrusted => "This server could not prove who it is, so your sign-in was not sent. Tell your host.",
        _ => "The room cannot be reached. Check your connection.",
    });

    // The server speaks of tokens, which mean nothing to a user. The reason for a kick is shown as it was given.
    private void ShowRefusal(string reason) => Show(reason switch
    {
        TokenAuthenticator.DuplicateToken => "You are in this room already, in another window or on another device.",
        TokenAuthenticator.NoFurtherPlace => "The last places in this room are for people who are not in it yet.",
        TokenAuthenticator.TooManyArrivals => "You came and went too often. Wait a few seconds.",
        TokenAuthenticator.EmptyToken or TokenAuthenticator.TokenNotAccepted =>
            "The room could not confirm who you are. Wait a minute, or sign in again.",
        _ => reason,
    });

    private void Show(string english)
    {
        Text = Texts.Of(english);
        line?.Text = Text;
        line?.SceneObject.ActiveSelf = english != "";
    }

    private void Hide() => Show("");
}
