using Kovra.Engine;
using Kovra.Netcode;

/// <summary>A client that loses its room server tries to get back in for a while, and then returns to the lobby.</summary>
public sealed class DisconnectCountdownManager : Behaviour
{
    /// <summary>Two timers that add up frame times in different order must still agree on the last attempt.</summary>
    private const float Tolerance = 0.001f;

    /// <summary>Added while a busy server still checks who the user is. Without them, it might let in somebody who has just left.</summary>
    private const float SecondsForAnswer = 5;

    /// <summary>Who is gone sooner was thrown out again; a lost line is only noticed after 5.</summary>
    private const float SecondsToStay = 4;

    public float disconnectWaitTime = 15;
    public float reconnectInterval = 5;
    public string lobbySceneName = "Lobby";

    private MultiPlatformNetworkManager? networkManager;
    private float currentTimer;
    private float reconnectTimer;
    private double _beginsAnewFrom;

    public event Action? OnCountdownStarted;

    /// <summary>The client is back in the room.</summary>
    public event Action? OnCountdownStopped;

    /// <summary>Every frame, with the seconds that are left.</summary>
    public event Action<float>? OnCountdownUpdated;

    [NotInScenes] public bool isCountingDown { get; private set; }

    public void StartCountdown()
    {
        // Who leaves the room destroys its manager, and has lost nothing.
        if (isCountingDown || networkManager is { SceneObject.IsBeingDestroyed: true }) return;
        isCountingDown = true;
        // Who is thrown out right after each return goes on counting, or would never get out.
        if (Time.UnscaledNow >= _beginsAnewFrom) (currentTimer, reconnectTimer) = (disconnectWaitTime, 0);
        OnCountdownStarted?.Invoke();
    }

    public void StopCountdown()
    {
        if (!isCountingDown) return;
        isCountingDown = false;
        _beginsAnewFrom = Time.UnscaledNow + SecondsToStay;
        OnCountdownStopped?.Invoke();
        Log.Info("Reconnected successfully! Stopping disconnect timers.");
    }

    protected override void OnStarted()
    {
        networkManager = MultiPlatformNetworkManager.singleton;
        if (networkManager == null) return;
        networkManager.OnClientDisconnectAction += StartCountdown;
        networkManager.OnClientConnectAction += StopCountdown;
    }

    protected override void Tick()
    {
        if (!isCountingDown) return;
        // In real time: a script of the room may have stopped the game's, and nobody would ever get out.
        var passed = Math.Min(SceneObject.World.Clock.UnscaledDelta, Clock.LongestFrame);
        currentTimer -= passed;
        reconnectTimer -= passed;
        OnCountdownUpdated?.Invoke(currentTimer);
        if (reconnectTimer <= Tolerance)
        {
            AttemptReconnect();
            reconnectTimer += reconnectInterval;
        }
        if (currentTimer > (NetworkClient.Authenticating ? -SecondsForAnswer : 0)) return;
        isCountingDown = false;
        ReturnToLobby();
    }

    protected override void OnDestroyed() => StopListening();

    private void AttemptReconnect()
    {
        Log.Info("Attempting to reconnect to the server...");
        // An attempt that is still under way is left to finish.
        if (networkManager.OrNone() is { SceneObject.IsBeingDestroyed: false } manager && !NetworkClient.Active) manager.StartClient();
    }

    private void ReturnToLobby()
    {
        Log.Info("15 seconds passed. Returning to Lobby...");
        Notice.AfterReturn = $"{Texts.Of("You have lost the connection to the room.")} {Search.First<DisconnectReasonLine>()?.Text}".Trim();
        // This disconnect is wanted, and must not begin another countdown.
        StopListening();
        networkManager.OrNone()?.Disconnect();
        SceneObject.World.Scenes.BeginLoad(lobbySceneName);
    }

    private void StopListening()
    {
        if (networkManager == null) return;
        networkManager.OnClientDisconnectAction -= StartCountdown;
        networkManager.OnClientConnectAction -= StopCountdown;
    }
}
