using Kovra.Engine;

/// <summary>Divides a room into realms, whose people see and hear only each other. Without it, realm zones do nothing.</summary>
[Order(-100), OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class RealmRoomSettings : Behaviour
{
    public bool enableRealmMultiplayer = true;

    /// <summary>The log tells every step over a border.</summary>
    public bool debugRealms;

    public static RealmRoomSettings? Instance => SceneSingleton.Get<RealmRoomSettings>();

    public static new bool IsActive => Instance is { enableRealmMultiplayer: true };

    protected override void OnCreated()
    {
        if (!SceneSingleton.TryRegister(this))
        {
            Log.Warning("[RealmRoomSettings] Duplicate instance — keeping the first.");
            return;
        }
        RealmDebug.SetEnabled(debugRealms);
        RealmZoneRuntimeBootstrap.Apply();
    }

    protected override void OnStarted()
    {
        if (Instance != this) return;
        RealmZoneRuntimeBootstrap.Apply();
        RealmDebug.Log($"Realm room started: enabled={enableRealmMultiplayer}");
        RealmDebug.Log($"Scene has {Search.All<RealmZone>().Count} RealmZone component(s).");
        RealmZoneManager.Instance?.OnRoomSceneReady();
    }
}
