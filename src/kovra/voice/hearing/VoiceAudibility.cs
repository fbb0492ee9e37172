using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Whom the person at this client hears. The server relays to everybody, so each listener decides alone.</summary>
public static class VoiceAudibility
{
    /// <summary>For the party game: its host, in this zone, talks with each role that is awake, and not with those asleep.</summary>
    public const int MafiaGodZoneId = 90;
    public const int MafiaNightRoleZoneMin = 100;
    public const int MafiaSleepZoneBase = 200;

    public static bool CanHear(NetworkVoiceChat? speaker)
    {
        if (speaker == null || speaker.IsLocalPlayer) return false;
        if (NetworkVoiceChat.Local is not { } listener) return true;
        return RealmVisibility.CanLocalPlayerHear(speaker.PlayerRoot)
            && ShouldZonesAllowHearing(listener.VoiceZoneId, speaker.VoiceZoneId)
            && IsWithinVoice3DRange(speaker);
    }

    /// <summary>For scripts that cannot wait until each voice asks with its next packet.</summary>
    public static void RefreshAllForLocalListener()
    {
        foreach (var speaker in Search.All<NetworkVoiceChat>(alsoInactive: true)) speaker.RefreshPlaybackPermissionForLocalListener();
    }

    public static bool ShouldZonesAllowHearing(int listenerZoneId, int speakerZoneId) =>
        VoiceRoomAudioSettings.Instance is not { ShouldUseZoneFiltering: true }
        || Math.Max(listenerZoneId, 0) == Math.Max(speakerZoneId, 0)
        || IsGodNightBridge(listenerZoneId, speakerZoneId);

    public static bool IsGodNightBridge(int zoneA, int zoneB) =>
        Math.Min(zoneA, zoneB) == MafiaGodZoneId && Math.Max(zoneA, zoneB) is >= MafiaNightRoleZoneMin and < MafiaSleepZoneBase;

    public static bool IsWithinVoice3DRange(NetworkVoiceChat speaker)
    {
        if (!VoiceSpace.Is3D || KovraRoomSettings.Instance is not { } room) return true;
        return Vector3.Distance(GetLocalListenerWorldPosition(), GetSpeakerWorldPosition(speaker)) <= room.voice3DMaxDistance;
    }

    public static Vector3 GetLocalListenerWorldPosition()
    {
        var player = NetworkClient.LocalPlayer;
        if (player?.Find<IHeadsetBody>()?.CameraAnchor is { } anchor) return anchor.Position;
        // Asked for with every packet in a 3D room, and the way to the ears leads through all bones of the avatar.
        var ears = World.Current.Service<OwnEars>();
        ears.Listener = ears.Listener.OrNone() ?? player?.SceneObject.FindInChildren<SoundListener>(alsoInactive: true);
        if (ears.Listener is { Enabled: true } own) return own.Transform.Position;
        if (Search.First<SoundListener>() is { Enabled: true } other) return other.Transform.Position;
        return VoiceZoneManager.GetPlayerZoneSamplePosition(player);
    }

    public static Vector3 GetSpeakerWorldPosition(NetworkVoiceChat speaker) =>
        speaker.NetworkObject is { } identity ? VoiceZoneManager.GetPlayerZoneSamplePosition(identity) : speaker.Transform.Position;

    private sealed class OwnEars
    {
        public SoundListener? Listener;
    }
}
