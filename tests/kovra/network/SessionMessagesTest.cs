using Kovra.Netcode;
using static TokenAuthenticator;

namespace Kovra.Tests.Network;

/// <summary>A client and a server of different builds have to agree on these.</summary>
public sealed class SessionMessagesTest
{
    // The ids are the folded FNV-1a hashes of "NetworkPlatformMessage", "TokenAuthenticator+AuthRequestMessage" and so on.
    public static TheoryData<string, int, string> Messages => new()
    {
        { OnWire(new NetworkPlatformMessage { platform = CustomRuntimePlatform.Headset }), 0x83CD, "68" },
        { OnWire(new AuthRequestMessage { token = "ab", username = null }), 0xD587, "030061620000" },
        { OnWire(new AuthResponseMessage { success = true, message = "" }), 0x2F92, "010100" },
    };

    [Theory]
    [MemberData(nameof(Messages))]
    public void A_message_keeps_its_id_and_its_bytes(string onWire, int id, string bytes) => Assert.Equal($"{id:X4} {bytes}", onWire);

    private static string OnWire<T>(T message) where T : struct, INetworkMessage<T>
    {
        var writer = new MessageWriter();
        message.Write(writer);
        return $"{T.WireId:X4} {Convert.ToHexString(writer.Written)}";
    }
}
