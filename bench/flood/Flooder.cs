using Kovra.Engine;
using Kovra.Launcher;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>
/// A guest who means harm, and comes back at once whenever it is thrown out. It writes "flooding" when it begins, and answers a
/// line on its input with how often a connection of its own has ended.
/// </summary>
internal sealed class Flooder(World world, ushort port)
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
        ["commands, 3 MB/s"] = static flooder => flooder.Send(7000, static player => player.CmdToggleTablet()),
        ["commands in batches of 4 MB"] = static flooder => flooder.Send(550_000, static player => player.CmdToggleTablet()),
        ["commands within the budget"] = static flooder => flooder.Send(80, static player => player.CmdToggleTablet()),
        ["long commands, 4 MB/s"] = static flooder => flooder.Send(1, static player => player.CmdSetUsername(new string('x', 60_000))),
        ["200 silent strangers"] = static flooder => flooder.KeepStrangers(static _ => { }),
        ["200 strangers who begin 4 MB"] = static flooder => flooder.KeepStrangers(static one => one.Send(Huge, Channel.Reliable)),
        ["200 strangers who come and go"] = static flooder => flooder.KeepStrangers(static one => one.Disconnect()),
    };

    private static byte[] Huge { get; } = new byte[MessageLimits.LongestReliable];

    public static void Run(string kind, ushort port)
    {
        using var world = new World(SettingsReader.Read() with { Display = DisplayKind.None });
        var flooder = new Flooder(world, port);
        var entry = Bots.Enter(world, DemoPerson.David, port);
        MultiPlatformNetworkManager.singleton!.OnClientDisconnectAction += () => flooder._ended++;
        FloodBench.EachFrame(() => !entry.IsCompleted, world.Step);
        Console.WriteLine("flooding");

        var question = Task.Run(Console.ReadLine);
        FloodBench.EachFrame(() => !question.IsCompleted, seconds =>
        {
            Kinds[kind](flooder);
            world.Step(seconds);
        });
        Console.WriteLine(flooder._ended);
        foreach (var stranger in flooder._strangers) stranger.Dispose();
    }

    private static void SendPose(Windows_NetworkCharacterController player)
    {
        var client = ClientSession.Of(World.Current);
        var pose = new Netcode.Pose(player.Transform.Position, player.Transform.WorldRotation, player.Transform.LocalScale);
        using var writer = MessageWriter.Rent();
        new ExactPose(player.Find<NetworkTransform>()!.PoseId, client.Clock.Now, IsJump: true, pose).Write(writer, client.Clock);
        client.Send(writer.Written, Channel.Reliable);
    }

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
