/*
 * Holds what the sample classes write to literal hex strings and 16-bit numbers. All and Changes
 * fill a writer and give its bytes as hex, and CallOf turns a number into the name of a call.
 * Reordering the synced values of a sample therefore breaks an expectation here.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Netcode.Classes;

/// <summary>Programs of different age meet in one room, so the bytes and numbers must never change.</summary>
public sealed class SampleBytesTest : IDisposable
{
    private readonly World _world = new();

    public void Dispose() => _world.Dispose();

    [Fact]
    public void A_state_is_all_values_with_those_of_the_base_class_first()
    {
        var player = new SceneObject("Player").Add<DesktopPlayer>();
        // An int of -1 is written as 01, so the two indices that start at -1 stand out among the
        // zeros. The 24 zeros are the 12 bytes of the Vector3, and the last byte is isRunning.
        Assert.Equal("010001000000000000000000000001" + new string('0', 24) + "00", player.All());
        player.isRunning = true;
        Assert.EndsWith("01", player.All());
    }

    [Fact]
    public void A_change_is_the_whole_mask_and_the_changed_values_for_each_class()
    {
        var player = new SceneObject("Player").Add<DesktopPlayer>();
        player.realmId = 3;
        // Bit 4 is realmId, the fifth value: the mask is 0x10 and 3 is written as 06. The second
        // 10 is the mask again for DesktopPlayer, which adds no value.
        Assert.Equal("100610", player.Changes(1 << 4));
        player.isRunning = true;
        // The mask is 4096 + 16 = 4112. F9 leads two bytes that hold 4112 - 2288 = 1824 = 0x0720.
        Assert.Equal("F9" + "0720" + "06" + "F9" + "0720" + "01", player.Changes(1 << 12 | 1 << 4));
    }

    [Theory]
    [InlineData(0x2095, "CmdSetUsername")]
    [InlineData(0x493E, "CmdSetRoomAdmin")]
    [InlineData(0x5247, "CmdSetAvatarIndex")]
    [InlineData(0x8400, "CmdSetVoiceZone")]
    [InlineData(0x171B, "CmdSetRealm")]
    [InlineData(0x62F6, "CmdSetLocomotionSpeed")]
    [InlineData(0xFACB, "CmdSetGrabPose")]
    [InlineData(0xC8A4, "TargetRpcTeleportTo")]
    public void A_call_goes_by_the_number_of_its_signature(int number, string name) =>
        Assert.Equal(name, new DesktopPlayer().CallOf((ushort)number));

    [Fact]
    public void Messages_go_by_the_number_of_their_type()
    {
        Assert.Equal("ResetRoom", new RoomResetManager().CallOf(0x486C));
        Assert.Equal(0x83CD, IdOf<NetworkPlatformMessage>());
        Assert.Equal(0xD587, IdOf<TokenAuthenticator.AuthRequestMessage>());
        Assert.Equal(0x2F92, IdOf<TokenAuthenticator.AuthResponseMessage>());

        static int IdOf<T>() where T : struct, INetworkMessage<T> => T.WireId;
    }

    [Fact]
    public void A_message_is_its_fields_in_order()
    {
        using var writer = MessageWriter.Rent();
        new TokenAuthenticator.AuthRequestMessage { token = "abc", username = "Ü" }.Write(writer);
        // The length goes first, in UTF-8 bytes plus one, low byte first: "abc" gives 0400, and Ü,
        // which takes two bytes, gives 0300.
        Assert.Equal("040061626303" + "00C39C", Convert.ToHexString(writer.Written));
        var reader = new MessageReader(writer.Written);
        Assert.Equal("Ü", TokenAuthenticator.AuthRequestMessage.Read(ref reader).username);
    }
}
