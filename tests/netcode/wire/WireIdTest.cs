/*
 * Pins the numbers that WireId derives from the names of message types and the signatures of
 * calls. They are written out here instead of computed, so a change in the derivation fails a
 * test.
 */
using Kovra.Netcode;

namespace Kovra.Tests.Wire;

public class WireIdTest
{
    /// <summary>
    /// A nested type is named as reflection does it, with a plus sign after the outer type.
    /// </summary>
    [Theory]
    [InlineData("NetworkPlatformMessage", 0x83CD)]
    [InlineData("TokenAuthenticator+AuthRequestMessage", 0xD587)]
    [InlineData("TokenAuthenticator+AuthResponseMessage", 0x2F92)]
    public void Message_types_have_their_fixed_numbers(string typeName, int id) => Assert.Equal(id, WireId.OfMessage(typeName));

    /// <summary>
    /// The text holds the return type, the declaring type, the method and the full names of the
    /// parameter types, separated by commas without spaces. Changing a parameter's type therefore
    /// changes the text that the number comes from.
    /// </summary>
    [Theory]
    [InlineData("System.Void NetworkBasePlayer::CmdSetUsername(System.String)", 0x2095)]
    [InlineData("System.Void NetworkBasePlayer::CmdSetRoomAdmin(System.Boolean)", 0x493E)]
    [InlineData("System.Void NetworkBasePlayer::CmdSetAvatarIndex(System.Int32)", 0x5247)]
    [InlineData("System.Void NetworkBasePlayer::CmdSetVoiceZone(System.Int32)", 0x8400)]
    [InlineData("System.Void NetworkBasePlayer::CmdSetRealm(System.Int32)", 0x171B)]
    [InlineData("System.Void NetworkBasePlayer::CmdSetLocomotionSpeed(System.Single)", 0x62F6)]
    [InlineData("System.Void NetworkBasePlayer::CmdSetGrabPose(System.Boolean)", 0xFACB)]
    [InlineData("System.Void NetworkBasePlayer::TargetRpcTeleportTo"
        + "(System.Single,System.Single,System.Single,System.Boolean,System.Single)", 0xC8A4)]
    [InlineData("System.Void RoomResetManager::ResetRoom()", 0x486C)]
    [InlineData("System.Void NetworkVoiceChat::CmdSendVoiceOpus(System.Byte[])", 3437)]
    [InlineData("System.Void NetworkVoiceChat::CmdSetMute(System.Boolean)", 31889)]
    [InlineData("System.Void SnapToPosition::CmdStartReturn()", 0x112B)]
    [InlineData("System.Void NetworkLoadTestBot::RpcLoadTestVoice(System.Byte[])", 0x8F22)]
    public void Calls_have_their_fixed_numbers(string signature, int id) => Assert.Equal(id, WireId.OfCall(signature));
}
