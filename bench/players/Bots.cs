using System.Diagnostics;
using System.Numerics;
using Kovra.API;
using Kovra.Engine;
using Kovra.Launcher;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>
/// Clients without a window, many in one process. Each signs in, enters the room and then walks in circles by its keys and
/// its mouse, or in a headset paces and gestures. They leave when standard input ends.
/// </summary>
internal static class Bots
{
    private const int FramesPerSecond = 30, RightButton = 1;
    private const string CodeOfLocalBackend = "12345";

    private static readonly int[] Avatars = [1, 2, 3, 6];

    public static void Run(int count, ushort port)
    {
        var settings = SettingsReader.Read() with { Display = DisplayKind.None };
        var worlds = new List<World>();
        var entries = new List<Task>();
        var end = Task.Run(Console.In.ReadToEnd);
        var clock = Stopwatch.StartNew();
        for (var last = TimeSpan.Zero; !end.IsCompleted;)
        {
            // One after the other, as people come.
            if (worlds.Count < count && entries.TrueForAll(entry => entry.IsCompleted))
            {
                worlds.Add(new World(settings with { DataFolder = Path.Combine(settings.DataFolder, $"{worlds.Count}") }));
                entries.Add(EnterAsNewcomer(worlds[^1], Avatars[worlds.Count % Avatars.Length], port));
            }
            var now = clock.Elapsed;
            for (var i = 0; i < worlds.Count; i++)
            {
                if (settings.XrActive) Gesture(worlds[i], i, (float)(now - last).TotalSeconds);
                else Walk(worlds[i], i, (float)(now - last).TotalSeconds);
            }
            last = now;
            var rest = now + TimeSpan.FromSeconds(1.0 / FramesPerSecond) - clock.Elapsed;
            if (rest > TimeSpan.Zero) Thread.Sleep(rest);
        }
        foreach (var world in worlds) world.Dispose();
    }

    /// <summary>The room as it is packed, without the way through the lobby. Every sign-in gives a token of its own.</summary>
    public static Task Enter(World world, DemoPerson person, ushort port) =>
        Enter(world, port, () => KovraApiManager.Instance.LoginAsync(person.Number, DemoPerson.Password));

    /// <summary>With an account of its own: a room keeps its last places for those.</summary>
    public static Task EnterAsNewcomer(World world, int avatar, ushort port) => Enter(world, port, async () =>
    {
        var (backend, number) = (KovraApiManager.Instance, $"09{Random.Shared.Next(1_000_000_000):D9}");
        await backend.RegisterAsync("Guest", number, number, DemoPerson.Password, semat: "");
        await backend.SendSmsVerificationAsync();
        await backend.SubmitSmsVerificationAsync(CodeOfLocalBackend);
        // Only now, since the profile of a newcomer names none.
        ClientSessionManager.SelectedAvatarId = avatar;
    });

    private static async Task Enter(World world, ushort port, Func<Task> signIn)
    {
        ProgramStart.Prepare(world);
        RoomServerStart.Open(world);
        await signIn();
        (ClientSessionManager.SceneIP, ClientSessionManager.ScenePort) = ("127.0.0.1", port);
        MultiPlatformNetworkManager.singleton!.ConnectSessionClient();
        while (NetworkClient.LocalPlayer == null && NetworkClient.Active) await Task.Yield();
    }

    /// <summary>A room server, or a process of this program, with a data folder and a log of its own.</summary>
    public static Child StartProcess(string name, string folder, IReadOnlyDictionary<string, string> addresses, string program,
        string[] arguments)
    {
        var variables = new Dictionary<string, string>(addresses)
        {
            ["KOVRA_NET_ADDRESS"] = "127.0.0.1",
            ["KOVRA_DATA_FOLDER"] = Path.Combine(folder, name),
            ["KOVRA_PILOT"] = "1",
        };
        return new Child(name, folder, Programs.Command(program, arguments, variables));
    }

    /// <summary>The worst case: no bone and no finger ever rests.</summary>
    public static void Gesture(World world, int number, float seconds)
    {
        world.Enter();
        var (headset, time) = (Headset.Current, (float)world.Clock.Now + number);
        var eyes = new Vector3(0.6f * MathF.Sin(time), 1.55f + 0.05f * MathF.Sin(3 * time), 0.6f * MathF.Cos(time));
        headset.Head.FedPose = new TrackedPose(eyes, Rotation.FromAngles(15 * MathF.Sin(2 * time), 60 * MathF.Sin(time), 0));
        foreach (var (hand, side) in (ReadOnlySpan<(Controller, int)>)[(headset.Left, -1), (headset.Right, 1)])
        {
            var swing = MathF.Sin(4 * time + side);
            var place = new Vector3(0.3f * side, 0.2f * swing - 0.3f, 0.35f);
            hand.FedPose = headset.Head.FedPose.ToOuter(new TrackedPose(place, Rotation.FromAngles(-30 * swing, 0, 40 * swing)));
            // Never so far that it takes a seat.
            hand.FedGrip = hand.FedTrigger = 0.25f + 0.25f * swing;
        }
        world.Step(seconds);
    }

    private static void Walk(World world, int number, float seconds)
    {
        // Straight into the room and round again, so that they do not gather in one corner.
        var pixelsPerSecond = (world.Clock.Now + number) % 2 < 0.7 ? 0 : (number % 2 == 0 ? 1 : -1) * (500 + 20 * number);
        world.Input.FeedKey(Key.W, true);
        world.Input.FeedMouseButton(RightButton, true);
        world.Input.FeedMouse(Vector2.Zero, new Vector2(pixelsPerSecond * seconds, 0));
        world.Step(seconds);
    }
}
