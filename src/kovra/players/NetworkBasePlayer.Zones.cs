/*
 * Keeps two numbers for each player, the realm and the voice zone, each with a lock, in synced
 * fields that the server writes. A command from a client ends in its RunCmd method, which drops it
 * while the lock is set and otherwise calls the public setter with the lock off. The setters do
 * not ask for the old lock, so server code can move a locked player too. Negative ids become 0,
 * and only a real change is stored and logged; the hooks then react to it.
 */
using Kovra.Netcode;
using Kovra.Network;

// The realm and the voice zone. The owner reports where it stands, unless the server has locked the value.
public abstract partial class NetworkBasePlayer
{
    public int VoiceZoneId => voiceZoneId;
    public bool VoiceZoneLocked => voiceZoneLocked;
    public int RealmId => realmId;
    public bool RealmLocked => realmLocked;

    [Command] public partial void CmdSetVoiceZone(int zoneId);
    [Command] public partial void CmdSetRealm(int id);

    public void ServerSetRealm(int id, bool lockFromClientOverride)
    {
        if (!NetworkServer.RunsFor(typeof(NetworkBasePlayer))) return;
        // Written ahead of the comparison, so a call with the same id still changes the lock: in
        // realm 3, (3, true) moves nobody but locks.
        realmLocked = lockFromClientOverride;
        var (before, now) = (realmId, Math.Max(0, id));
        if (now == before) return;
        realmId = now;
        var place = RealmZoneManager.GetPlayerRealmSamplePosition(NetworkObject);
        RealmDebug.Log($"[Server] {Name} realm {before} -> {now} locked={realmLocked} at {place}");
        RealmVisibility.NotifyRealmChanged(NetworkObject, before, now);
    }

    public void ServerForceOpenRealm()
    {
        if (NetworkServer.RunsFor(typeof(NetworkBasePlayer))) ServerSetRealm(0, false);
    }

    public void ServerUnlockRealm()
    {
        if (NetworkServer.RunsFor(typeof(NetworkBasePlayer))) realmLocked = false;
    }

    public void ServerSetVoiceZone(int zoneId, bool lockFromClientOverride)
    {
        if (!NetworkServer.RunsFor(typeof(NetworkBasePlayer))) return;
        voiceZoneLocked = lockFromClientOverride;
        EnterVoiceZone(zoneId, $" locked={voiceZoneLocked}");
    }

    /// <summary>Leaves the lock as it is.</summary>
    public void ApplyVoiceZone(int zoneId)
    {
        if (NetworkServer.RunsFor(typeof(NetworkBasePlayer))) EnterVoiceZone(zoneId, "");
    }

    public void ServerForceOpenVoiceZone()
    {
        if (!NetworkServer.RunsFor(typeof(NetworkBasePlayer))) return;
        // ApplyVoiceZone leaves the lock alone, so it has to be opened here.
        voiceZoneLocked = false;
        ApplyVoiceZone(0);
    }

    public void ServerUnlockVoiceZone()
    {
        if (NetworkServer.RunsFor(typeof(NetworkBasePlayer))) voiceZoneLocked = false;
    }

    private void EnterVoiceZone(int zoneId, string remark)
    {
        var (before, now) = (voiceZoneId, Math.Max(0, zoneId));
        if (now == before) return;
        voiceZoneId = now;
        var place = VoiceZoneManager.GetPlayerZoneSamplePosition(NetworkObject);
        VoiceZoneDebug.Log($"[Server] {Name} voice zone {before} → {now}{remark} at {place}");
    }

    private void RunCmdSetVoiceZone(int zoneId)
    {
        if (!voiceZoneLocked) ServerSetVoiceZone(zoneId, false);
    }

    private void RunCmdSetRealm(int id)
    {
        // The id is raised to 0 just as the setter does it, so in realm 0 a report of -5 ends here
        // and takes nothing from the sender's allowance.
        if (realmLocked || Math.Max(0, id) == realmId) return;
        // An honest client sees that it was not heard, and says it again.
        if (SceneObject.World.Service<RealmChanges>().OfGuests.TryTake(Sender)) ServerSetRealm(id, false);
    }

    private void OnVoiceZoneIdChanged(int before, int now) => networkVoiceChat?.NotifyVoiceZoneChanged(before, now);

    private void OnRealmIdChanged(int before, int now)
    {
        RealmDebug.Log($"[Client] {Name} realm {before} -> {now}");
        if (!RealmRoomSettings.IsActive) return;
        // Whoever has changed realm, this client looks at all remote players again. Voice mode and
        // television follow only when its own player has moved.
        RealmVisibility.RefreshHostRealmVisibilityForAllRemotes();
        if (!IsLocalPlayer) return;
        KovraRoomSettings.ApplyRoomVoiceMode();
        RoomTvCastHelper.RefreshLocalTvVisibility();
    }

    private sealed class RealmChanges
    {
        /// <summary>Each change makes people appear and vanish in two realms.</summary>
        public readonly GuestAllowance OfGuests = new(atOnce: 10, perSecond: 2);
    }
}
