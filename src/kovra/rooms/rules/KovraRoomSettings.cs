using Kovra.Engine;
using Kovra.Netcode;

public enum RoomNetworkPreset { Normal = 0, Competitive = 1, Custom = 2 }

public enum RoomVoiceMode { Voice2D = 0, Voice3D = 1 }

/// <summary>The rule sheet of a room: at most one in its scene. A room without one allows everything.</summary>
[Order(-110), OpenToScripts, OpenToPacks]
public sealed class KovraRoomSettings : Behaviour
{
    /// <summary>Read only when the room is packed: sets the four rates below to 30, or to 60 for a competitive room.</summary>
    public RoomNetworkPreset networkPreset;

    /// <summary>Updates a second, from 1 to 120.</summary>
    public int serverSendRate = 30;
    public RoomPlatformGameplaySettings windows = RoomPlatformGameplaySettings.DefaultNormal;
    public RoomPlatformGameplaySettings android = RoomPlatformGameplaySettings.DefaultNormal;
    public RoomPlatformGameplaySettings headset = RoomPlatformGameplaySettings.DefaultNormal;
    public RoomContentPermissions contentPermissions = RoomContentPermissions.DefaultEveryone;

    public RoomVoiceMode voiceMode;

    /// <summary>Metres, for 3D voice: how far a voice carries, and how far it keeps its full volume.</summary>
    public float voice3DMaxDistance = 20;
    public float voice3DMinDistance = 1;

    /// <summary>Admins may fetch everybody: into this radius in metres, so many at a time, with so many seconds between.</summary>
    public bool enableAdminGatherTeleport;
    public float adminGatherTeleportRadius = 10;
    public float adminGatherTeleportCooldown = 2;
    public int adminGatherTeleportBatchSize = 5;

    public static KovraRoomSettings? Instance => SceneSingleton.Get<KovraRoomSettings>();

    public static bool AdminGatherTeleportEnabled => Instance is { enableAdminGatherTeleport: true };
    public static bool RoomDefaultIs3DVoice => Instance is { voiceMode: RoomVoiceMode.Voice3D };
    public static bool Use3DVoice => RoomDefaultIs3DVoice && !IsLocalPlayerInsideRealmZone;

    /// <summary>In a zone of the own realm that makes voices flat. Where such zones overlap, the smallest decides.</summary>
    public static bool IsLocalPlayerInsideRealmZone
    {
        get
        {
            if (!RealmRoomSettings.IsActive || !NetworkClient.Active || RealmZoneManager.Instance is not { } manager) return false;
            if (NetworkClient.LocalPlayer?.Find<NetworkBasePlayer>() is not { RealmId: > 0 } player) return false;
            var point = RealmZoneManager.GetPlayerRealmSamplePosition(player.NetworkObject);
            return RealmZone.FindSmallestAt(point, manager.Zones, player.RealmId) is { Force2DVoiceInside: true };
        }
    }

    public static RoomPlatformGameplaySettings GetForPlatform(CustomRuntimePlatform platform) => (Instance, platform) switch
    {
        ({ } room, CustomRuntimePlatform.WindowsPlayer or CustomRuntimePlatform.WindowsEditor) => room.windows,
        ({ } room, CustomRuntimePlatform.Android) => room.android,
        ({ } room, CustomRuntimePlatform.Headset) => room.headset,
        _ => RoomPlatformGameplaySettings.DefaultNormal,
    };

    public static RoomPlatformGameplaySettings GetForCurrentPlatform() => GetForPlatform(Config.currentRuntimePlatform);

    public static void ApplyServerSendRate()
    {
        if (!NetworkServer.Active || Instance is not { } room) return;
        var rate = Math.Clamp(room.serverSendRate, 1, 120);
        NetworkServer.TickRate = rate;
        MultiPlatformNetworkManager.singleton?.SendRate = rate;
        Log.Info($"[KovraRoomSettings] Server send rate set to {rate} Hz");
    }

    public static void ApplyHeadsetLocomotion()
    {
        if (Instance is { } room) HeadsetLocomotionRoomApplier.Apply(room.headset);
    }

    /// <summary>Where a room has audio settings too, they follow.</summary>
    public static void ApplyRoomVoiceMode()
    {
        if (Instance is not { } room || VoiceRoomAudioSettings.Instance is not { } audio) return;
        audio.enableSpatialVoice = Use3DVoice;
        audio.zoneVoiceIs2D = !audio.enableSpatialVoice;
        if (RoomDefaultIs3DVoice) audio.ApplyRoomSpatialDistances(room.voice3DMinDistance, room.voice3DMaxDistance);
    }

    public static void ApplyToLocalPlayer(NetworkBasePlayer? player)
    {
        if (player is not { IsLocalPlayer: true }) return;
        var settings = GetForCurrentPlatform();
        player.ApplyRoomGameplaySettings(settings);
        HeadsetLocomotionRoomApplier.Apply(settings);
        ApplyPlayerNetworkSyncRate(player.SceneObject, settings);
    }

    public static void ApplyPlayerNetworkSyncRate(SceneObject player, RoomPlatformGameplaySettings settings)
    {
        foreach (var sync in player.FindAllInChildren<NetworkTransform>(alsoInactive: true))
            sync.SyncInterval = settings.PlayerSyncInterval;
    }

    protected override void OnCreated()
    {
        if (!SceneSingleton.TryRegister(this))
        {
            Log.Warning("[KovraRoomSettings] Duplicate instance — keeping the first.");
            return;
        }
        ApplyServerSendRate();
    }

    protected override void OnStarted()
    {
        if (Instance != this) return;
        ApplyServerSendRate();
        ApplyHeadsetLocomotion();
        ApplyRoomVoiceMode();
        var room = SceneObject.World.Scenes.Active.Name;
        Log.Info($"[KovraRoomSettings] Room '{room}' preset={networkPreset} server={serverSendRate}Hz voice={voiceMode}");
    }
}
