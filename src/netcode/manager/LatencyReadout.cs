using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>Shows in a corner of the screen how long a message takes to the server and back.</summary>
public sealed class LatencyReadout : Behaviour, IDebugPanel
{
    public void ShowDebugPanel(DebugPanel panel)
    {
        if (NetworkClient.Connected) panel.Box(12, 12, 180, 36, $"Round trip {NetworkClock.RoundTrip * 1000:0} ms");
    }
}
