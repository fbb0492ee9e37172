/*
 * Gives the byte tests small networked classes to work on. Each synced property and call is a
 * partial declaration whose other half is generated, and a call named X runs the private method
 * RunX written here. DesktopPlayer derives from NetworkBasePlayer so that writing across two
 * classes can be checked. The public helpers at the end of the components open the inherited
 * writing and lookup methods to the tests.
 */
using System.Numerics;
using Kovra.Netcode;

// Shaped and named like classes of the program, because names are what the numbers on the wire are made of.

public partial class NetworkBasePlayer : NetworkComponent
{
    /// <summary>
    /// The place in this list is the bit in the change mask and the place in the bytes:
    /// playerUsername is bit 0, realmId bit 4. A value put in between moves those after it.
    /// </summary>
    [Synced] public partial string playerUsername { get; set; } = "";
    [Synced] public partial int syncedAvatarIndex { get; set; } = -1;
    [Synced] public partial int voiceZoneId { get; set; }
    [Synced] public partial bool voiceZoneLocked { get; set; }
    [Synced] public partial int realmId { get; set; }
    [Synced] public partial bool syncIsRoomAdmin { get; set; }
    [Synced] public partial bool realmLocked { get; set; }
    [Synced] public partial bool syncIsGrabbing { get; set; }
    [Synced] public partial float syncLocomotionSpeed { get; set; }
    [Synced] public partial int syncRideWheelId { get; set; }
    [Synced] public partial int syncRideWagonIndex { get; set; } = -1;
    [Synced] public partial Vector3 syncRideLocalOffset { get; set; }

    [Command] public partial void CmdSetUsername(string username);
    [Command] public partial void CmdSetRoomAdmin(bool isAdmin);
    [Command] public partial void CmdSetAvatarIndex(int index);
    [Command] public partial void CmdSetVoiceZone(int zoneId);
    [Command] public partial void CmdSetRealm(int id);
    /// <summary>
    /// The one call here that names the unreliable channel, where a packet may get lost; a later
    /// speed simply replaces an earlier one.
    /// </summary>
    [Command(Channel = Channel.Unreliable)] public partial void CmdSetLocomotionSpeed(float speed);
    [Command] public partial void CmdSetGrabPose(bool grabbing);
    [TargetCall] public partial void TargetRpcTeleportTo(float x, float y, float z, bool applyYaw, float yaw);

    private void RunCmdSetUsername(string username) => playerUsername = username;
    /// <summary>
    /// An empty body is enough for a call that is looked up by its number.
    /// </summary>
    private void RunCmdSetRoomAdmin(bool isAdmin) { }
    private void RunCmdSetAvatarIndex(int index) => syncedAvatarIndex = index;
    private void RunCmdSetVoiceZone(int zoneId) => voiceZoneId = zoneId;
    private void RunCmdSetRealm(int id) => realmId = id;
    private void RunCmdSetLocomotionSpeed(float speed) => syncLocomotionSpeed = speed;
    private void RunCmdSetGrabPose(bool grabbing) => syncIsGrabbing = grabbing;
    private void RunTargetRpcTeleportTo(float x, float y, float z, bool applyYaw, float yaw) { }
}

public partial class DesktopPlayer : NetworkBasePlayer
{
    /// <summary>
    /// Bit 12, because the twelve values of the base class take bits 0 to 11.
    /// </summary>
    [Synced] public partial bool isRunning { get; set; }

    public string All()
    {
        using var writer = MessageWriter.Rent();
        // One call writes both classes, base class first. The hex has to be made before the writer
        // is disposed at the end of the method.
        WriteAll(writer);
        return Convert.ToHexString(writer.Written);
    }

    /// <summary>
    /// The caller names the changed bits. They decide what is written, whether or not a value was
    /// really set: bit 4 without an assignment would write realmId as it stands.
    /// </summary>
    public string Changes(ulong changed)
    {
        using var writer = MessageWriter.Rent();
        WriteChanges(writer, changed);
        return Convert.ToHexString(writer.Written);
    }

    /// <summary>
    /// Gives null for a number that belongs to no call of the class. The name is the declared one,
    /// without the Run in front.
    /// </summary>
    public string? CallOf(ushort id) => FindCall(id)?.Name;
}

public partial class RoomResetManager : NetworkComponent
{
    [Command(FromAnyone = true)] public partial void ResetRoom();
    private void RunResetRoom() { }
    public string? CallOf(ushort id) => FindCall(id)?.Name;
}

public static partial class TokenAuthenticator
{
    [NetworkMessage] public partial struct AuthRequestMessage { public string? token; public string? username; }
    [NetworkMessage] public partial struct AuthResponseMessage { public bool success; public string? message; }
}

[NetworkMessage] public partial struct NetworkPlatformMessage { public int platform; }
