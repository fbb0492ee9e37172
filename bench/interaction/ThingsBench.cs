using System.Diagnostics;
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>
/// A server and a client without a window, in an empty room and in one where throwable things lie about. A hundred should add
/// no traffic, and less than 0.1 ms to a frame. Drawing them is not counted.
/// </summary>
internal static class ThingsBench
{
    private const float Frame = 1f / 60;
    private const int WarmUpFrames = 20_000;
    private const int Frames = 6000;

    public static void Run(int count)
    {
        Console.WriteLine("things  server frame  client frame  allocated  sent");
        var folder = Directory.CreateTempSubdirectory("kovra-bench-");
        foreach (var things in (int[])[0, count]) Measure(things, folder.FullName);
        folder.Delete(recursive: true);
    }

    private static void Measure(int things, string folder)
    {
        using var pair = new QuietPair(folder, () => AddRoom(things));
        var (server, client) = (pair.Server, pair.Client);
        for (var frame = 0; frame < WarmUpFrames || !NetworkClient.Connected; frame++)
        {
            server.Step(Frame);
            client.Step(Frame);
        }
        if (Search.All<SharedBody>().Count(thing => thing.IsClient) != things) throw new InvalidOperationException("Things are missing.");

        var sentBefore = BytesSent(server);
        var allocatedBefore = GC.GetAllocatedBytesForCurrentThread();
        var serverTime = TimeSpan.Zero;
        var clientTime = TimeSpan.Zero;
        for (var frame = 0; frame < Frames; frame++)
        {
            serverTime += Step(server);
            clientTime += Step(client);
        }
        var allocated = GC.GetAllocatedBytesForCurrentThread() - allocatedBefore;
        Console.WriteLine($"{things,6}  {serverTime.TotalMilliseconds / Frames,9:F3} ms  {clientTime.TotalMilliseconds / Frames,9:F3} ms  "
            + $"{allocated / Frames,3} bytes  {(BytesSent(server) - sentBefore) / (Frames * Frame):F0} bytes a second");
    }

    private static void AddRoom(int things)
    {
        var player = new ObjectPlan("Person");
        player.Add<NetworkObject>();
        new SceneObject("Manager").Add<NetworkManager>().PlayerTemplate = new Template(player);
        new SceneObject("Floor").Add<BoxCollider>(floor => floor.Size = new Vector3(1000, 1, 1000));
        var template = Resources.Shipped.Load<Template>("Throwable")!;
        for (var i = 0; i < things; i++)
        {
            var thing = template.Instantiate(new Vector3(i % 20, 0.6f, i / 20), Quaternion.Identity);
            thing.Add<BoxCollider>(box => box.Size = new Vector3(0.2f));
        }
    }

    private static TimeSpan Step(World world)
    {
        var start = Stopwatch.GetTimestamp();
        world.Step(Frame);
        return Stopwatch.GetElapsedTime(start);
    }

    private static long BytesSent(World server)
    {
        server.Enter();
        return NetworkServer.BytesSent;
    }
}
