using Kovra.Engine;
using Kovra.Launcher;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>
/// A connection of a guest who means harm, and who comes back at once whenever it is thrown out. The process writes "flooding" when
/// it begins, and answers a line on its input with how often a connection of its own has ended.
/// </summary>
internal sealed class Flooder(World world, ushort port) : IDisposable
{
    private const int Strangers = 200;
    private const int MostWaiting = 2 * MessageLimits.LongestReliable;

    private readonly List<ClientTransport> _strangers = [];
    private int _ended;

    public static IReadOnlyDictionary<string, Action<Flooder>> Kinds { get; } = new Dictionary<string, Action<Flooder>>
    {
        ["none"] = static _ => { },
        ["exact poses, 3 MB/s"] = static flooder => flooder.Send(1000, SendPose),
        ["exact poses within the budget"] = static flooder => flooder.Send(38, SendPose),
        ["the same over 13 connections"] = static flooder => flooder.Send(38, SendPose),
        ["an account for all 20 places"] = static flooder => flooder.Send(0, SendPose),
        ["commands, 3 MB/s"] = static flooder => flooder.Send(7000, static player => player.CmdToggleTablet()),
        ["commands in batches of 4 MB"] = static flooder => flooder.Send(550_000, static player => player.CmdToggleTablet()),
        ["commands within the budget"] = static flooder => flooder.Send(80, static player => player.CmdToggleTablet()),
        ["long commands, 4 MB/s"] = static flooder => flooder.Send(1, static player => player.CmdSetUsername(new string('x', 60_000))),
        ["200 silent strangers"] = static flooder => flooder.KeepStrangers(static _ => { }),
        ["200 strangers who begin 4 MB"] = static flooder => flooder.KeepStrangers(static one => one.Send(Huge, Channel.Reliable)),
        ["200 strangers who come and go"] = static flooder => flooder.KeepStrangers(static one => one.Disconnect()),
    };

    /// <summary>How often the same account signs in; once for all other kinds.</summary>
    public static IReadOnlyDictionary<string, int> SignIns { get; } = new Dictionary<string, int>
    {
        ["the same over 13 connections"] = 13,
        ["an account for all 20 places"] = 20,
    };

    private static byte[] Huge { get; } = new byte[MessageLimits.LongestReliable];

    public static void Run(string kind, ushort port)
    {
        var settings = SettingsReader.Read() with { Display = DisplayKind.None };
        var flooders = new List<Flooder>();
        for (var i = 0; i < SignIns.GetValueOrDefault(kind, 1); i++)
        {
            var world = new World(settings with { DataFolder = Path.Combine(settings.DataFolder, $"{i}") });
            flooders.Add(new Flooder(world, port));
            var entry = flooders[^1].Enter();
            FloodBench.EachFrame(() => !entry.IsCompleted, seconds => flooders.ForEach(flooder => flooder.Step(seconds)));
        }
        Console.WriteLine("flooding");

        var question = Task.Run(Console.ReadLine);
        FloodBench.EachFrame(() => !question.IsCompleted, seconds => flooders.ForEach(flooder =>
        {
            Kinds[kind](flooder);
            flooder.Step(seconds);
        }));
        Console.WriteLine(flooders.Sum(static flooder => flooder._ended));
        foreach (var flooder in flooders) flooder.Dispose();
    }

    public void Dispose()
    {
        _strangers.ForEach(static stranger => stranger.Dispose());
        world.Dispose();
    }

    private static void SendPose(Windows_NetworkCharacterController player)
    {
        var client = ClientSession.Of(World.Current);
        var pose = new Netcode.Pose(player.Transform.Position, player.Transform.WorldRotation, player.Transform.LocalScale);
        using var writer = MessageWriter.Rent();
        new ExactPose(player.Find<NetworkTransform>()!.PoseId, client.Clock.Now, IsJump: true, pose).Write(writer, client.Clock);
        client.Send(writer.Written, Channel.Reliable);
    }

    private Task Enter()
    {
        var entry = Bots.Enter(world, DemoPerson.David, port);
        MultiPlatformNetworkManager.singleton!.OnClientDisconnectAction += () => _ended++;
        // Who was refused would return to the lobby after a while.
        Search.First<DisconnectCountdownManager>()!.Destroy();
        return entry;
    }

    private void Step(float seconds) => world.Step(seconds);

    private void Send(int inEachFrame, Action<Windows_NetworkCharacterController> sendOne)
    {
        world.Enter();
        if (!NetworkClient.Active) NetworkManager.singleton!.StartClient();
        if (!NetworkClient.Connected || NetworkClient.Quality.BytesWaiting > MostWaiting) return;
        if (NetworkClient.LocalPlayer?.Find<Windows_NetworkCharacterController>() is not { } player) return;
        for (var i = 0; i < inEachFrame; i++) sendOne(player);
    }

    private void KeepStrangers(Action<ClientTransport> onConnected)
    {
        while (_strangers.Count < Strangers)
        {
            var stranger = new ClientTransport();
            stranger.Connected += () => onConnected(stranger);
            stranger.Disconnected += _ =>
            {
                _ended++;
                _strangers.Remove(stranger);
            };
            stranger.Connect("127.0.0.1", port);
            _strangers.Add(stranger);
        }
        foreach (var stranger in _strangers.ToArray())
        {
            stranger.Receive();
            stranger.Flush();
        }
    }
}
