using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.LoadTest;

internal static class LoadTestKit
{
    /// <summary>A room server that was started for load tests.</summary>
    public static TestRoom NewRoom() => new(settings: static usual => usual with { LoadTest = true });

    public static NetworkRoomLoadTestRunner Runner(this RoomPeer peer) => peer.Find<NetworkRoomLoadTestRunner>();

    public static List<NetworkLoadTestBot> Bots(this RoomPeer peer) => peer.Do(() => Search.All<NetworkLoadTestBot>());

    /// <summary>Sends a request and gives the server's answer.</summary>
    public static string Ask<T>(this Person person, T request) where T : struct, INetworkMessage<T>
    {
        person.Do(() => NetworkClient.Send(request));
        person.Room.Seconds(0.5f);
        return person.Runner().Status;
    }

    /// <summary>The usual steps, in a few seconds and without an upload.</summary>
    public static NetworkRoomLoadTestRunner Hurry(this NetworkRoomLoadTestRunner runner)
    {
        (runner.warmupSeconds, runner.sampleSeconds, runner.cooldownSeconds, runner.spawnSettleSeconds) = (0.2f, 3, 0.1f, 0.1f);
        runner.uploadToDocsApi = false;
        return runner;
    }
}
