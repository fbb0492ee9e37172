using Kovra.Engine;
using Kovra.Netcode;

/// <summary>The voice of one player. So far only what face and name tag read of it: no sound travels yet.</summary>
public sealed class NetworkVoiceChat : NetworkComponent
{
    /// <summary>How loud the voice is, and its low, middle and high shares; each from 0 to 1.</summary>
    [NotInScenes] public float LipSyncLevel { get; set; }
    [NotInScenes] public float LipSyncLowBand { get; set; }
    [NotInScenes] public float LipSyncMidBand { get; set; }
    [NotInScenes] public float LipSyncHighBand { get; set; }

    [NotInScenes] public bool IsMuted { get; private set; }

    public SceneEvent<bool> OnMuteStateChanged { get; } = new();

    public static void RefreshAllSpatialSettingsInScene() { }

    public void EnsureRemotePlaybackReady() { }

    public void NotifyVoiceZoneChanged(int oldValue, int newValue) { }
}
