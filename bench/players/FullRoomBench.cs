/*
 * Starts the services and a room server, then runs a drawing client in this process and prints a
 * line of costs for it alone and another with all bots in the room. Run hands the client's world
 * to Watch, which enters the room, measures, calls the bot processes through a callback and
 * measures again. Measure waits until enough players have their avatars, then collects samples
 * from two frame handlers. Quitting the main loop at the end of Watch lets Run go on to clean up.
 */
using System.Diagnostics;
using Kovra.Engine;
using Kovra.Launcher;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>
/// What a full room costs: the real room server, bots that walk in it as real clients, and in this process one client with
/// a window that stands and watches.
/// </summary>
internal sealed class FullRoomBench(World world, Child server)
{
    private const int BotProcesses = 2;
    private static readonly TimeSpan Length = TimeSpan.FromSeconds(10), Patience = TimeSpan.FromMinutes(5);

    public static void Run(int bots, DeviceKind device = DeviceKind.Desktop)
    {
        var folder = Directory.CreateTempSubdirectory("kovra-bench-");
        var children = new List<Child>();
        using (var servers = new Servers(folder.FullName, throwaway: true))
        {
            // The demo rooms let in too few.
            var port = (ushort)Ports.FreeForRoom(0);
            // One place more than there are bots, for the client that watches.
            var server = Start("room", Programs.RoomServer, $"{port}", $"{bots + 1}");
            server.Ask("""{"do": "wait", "seconds": 0.05}""");
            var settings = new LaunchSettings
            {
                Display = DisplayKind.Offscreen,
                DataFolder = Path.Combine(folder.FullName, "client"),
                Backend = servers.Addresses["KOVRA_BACKEND"],
            };
            // Nobody awaits the task of Watch, so it has to catch and report its failures itself.
            Launch.Run("client", settings, world => _ = new FullRoomBench(world, server).Watch(port, bots, CallBots));
            Parallel.ForEach(children, child => child.Dispose());

            void CallBots()
            {
                // The rounding down shares out all bots without a remainder: 25 become 12 and 13.
                for (var i = 0; i < BotProcesses; i++)
                    Start($"bots-{i}", Programs.Bench, "bots", $"{(bots + i) / BotProcesses}", $"{port}");
            }

            Child Start(string name, string program, params string[] arguments)
            {
                // A copy, so that the device set for the bots does not get into the addresses that
                // the room server and others are given.
                var variables = new Dictionary<string, string>(servers.Addresses);
                if (program == Programs.Bench) variables["KOVRA_DEVICE"] = $"{device}";
                children.Add(Bots.StartProcess(name, folder.FullName, variables, program, arguments));
                return children[^1];
            }
        }
        folder.Delete(recursive: true);
    }

    /// <summary>
    /// The upper of the two middle values if the count is even: the third of four. An empty list
    /// throws.
    /// </summary>
    private static double Median(List<double> values) => values.Order().ElementAt(values.Count / 2);

    private async Task Watch(ushort port, int bots, Action callBots)
    {
        try
        {
            _ = Window.Open(world, out var trouble) ?? throw new InvalidOperationException(trouble);
            await Bots.Enter(world, DemoPerson.Mina, port);
            Console.WriteLine("people  walking   client: work   drawing   allocated   received   server CPU");
            await Measure(people: 1);
            callBots();
            await Measure(people: bots + 1);
        }
        catch (Exception failure) { Console.WriteLine($"Nothing was measured. {failure.Message}"); }
        // Outside the try, so that the client also ends after a failure.
        world.MainLoop.Quit();
    }

    private async Task Measure(int people)
    {
        await UntilDressed(people);
        var clock = Stopwatch.StartNew();
        var work = new List<double>();
        var drawing = new List<double>();
        var allocated = new List<double>();
        var walking = new List<double>();
        // The two handlers share these three. With Receive at 100 ms, Draw at 104 and the next
        // Receive at 110, the work is 4 ms and the drawing 6.
        var begun = 0.0;
        var drawn = 0.0;
        var bytes = 0L;
        // Searched once, so the count printed is of those who were there at the start.
        var players = Search.All<NetworkBasePlayer>();
        using var begin = world.On(FrameStep.Receive, () =>
        {
            // The first frame has no Draw before it to count from.
            if (drawn > 0) drawing.Add(clock.Elapsed.TotalMilliseconds - drawn);
            walking.Add(players.Count(player => player.SyncedLocomotionSpeed > 1));
            (begun, bytes) = (clock.Elapsed.TotalMilliseconds, GC.GetAllocatedBytesForCurrentThread());
        }, order: int.MinValue);
        using var draw = world.On(FrameStep.Draw, () =>
        {
            allocated.Add(GC.GetAllocatedBytesForCurrentThread() - bytes);
            drawn = clock.Elapsed.TotalMilliseconds;
            work.Add(drawn - begun);
        }, order: int.MinValue);

        // Both counters run on from before, so only their growth during the measurement is used. 5
        // s of processor time in 10 s make 0.5 cores.
        var (processor, received) = (server.ProcessorTime, NetworkClient.BytesReceived);
        // Undoes the 10 that an earlier measurement leaves behind.
        world.MainLoop.FrameRate = 0;
        await Task.Delay(Length);
        var cores = (server.ProcessorTime - processor) / clock.Elapsed;
        var kilobytes = (NetworkClient.BytesReceived - received) / clock.Elapsed.TotalSeconds / 1000;
        Console.WriteLine($"{players.Count,6}  {Median(walking),7}  {Median(work),10:F2} ms  {Median(drawing),5:F1} ms  "
            + $"{Median(allocated),8} B  {kilobytes,4:F1} KB/s  {cores,5:F2} cores");
        world.MainLoop.FrameRate = 10; // Leaves the machine to the bots while they come in.
    }

    public static bool IsDressed(NetworkBasePlayer player) =>
        player is FirstPersonPlayer { LoadedAvatarId: > 0 } or Headset_NetworkPlayerRig { LoadedAvatarId: > 0 };

    private static async Task UntilDressed(int people)
    {
        var patience = Stopwatch.StartNew();
        // The pattern keeps the count for the message of the exception, which ends in Watch.
        while (Search.All<NetworkBasePlayer>().Count(IsDressed) is var dressed && dressed < people)
        {
            if (patience.Elapsed > Patience) throw new TimeoutException($"Only {dressed} of {people} came in and got their avatars.");
            await Task.Delay(500);
        }
        await Task.Delay(TimeSpan.FromSeconds(5)); // Until the last of the code is compiled.
    }
}
