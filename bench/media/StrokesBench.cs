using System.Diagnostics;
using System.Net;
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;

namespace Kovra.Bench;

/// <summary>
/// Somebody joins the Atrium with 300 strokes of 200 points and 100 notes in full view. They should have them all within 2 s,
/// in less than 100 MB, and pay less than 5 ms a frame for them without a graphics card.
/// </summary>
internal static class StrokesBench
{
    private const int Strokes = 300, Points = 200, Notes = 100;
    private const int Frames = 120;
    private const float Frame = 1f / 30;

    private static readonly Stand View = new(0, -6, 0);

    public static void Run()
    {
        var folder = Directory.CreateTempSubdirectory("kovra-bench-");
        var transport = new ServerTransport { BindAddress = IPAddress.Loopback };
        using var server = new World(new LaunchSettings { Display = DisplayKind.None, DataFolder = folder.FullName });
        ProgramStart.Prepare(server);
        server.Scenes.LoadNow("Room", _ => AddManager().NewServerTransport = () => transport);
        NetworkManager.singleton!.Port = 0;
        NetworkManager.singleton.StartServer();
        Scribble();

        using var stage = new Stage("Atrium");
        MobileQualityManager.Apply(MobileQualityManager.Tier.Low);
        Search.First<NetworkManager>()!.SceneObject.DestroyNow();
        var client = AddManager();
        stage.LookFrom(View);
        stage.Settle();
        var empty = Measure("empty");
        var memoryBefore = Megabytes();

        var clock = Stopwatch.StartNew();
        client.NetworkAddress = "127.0.0.1";
        client.Port = transport.Port;
        client.StartClient();
        while (Search.All<NeworkDrawLine>().Count < Strokes || Search.All<NetworkNote>().Count < Notes)
        {
            if (clock.Elapsed > TimeSpan.FromMinutes(1)) throw new InvalidOperationException("Strokes or notes are missing.");
            server.Step(Frame);
            stage.Frame();
        }
        Console.WriteLine($"all there and drawn after {clock.Elapsed.TotalSeconds:0.00} s, {NetworkClient.BytesReceived / 1000} KB");

        var full = Measure("full");
        Console.WriteLine($"they add {full - empty:0.0} ms to a frame, and {Megabytes() - memoryBefore:0} MB to the process");
        stage.SavePicture("strokes");
        folder.Delete(recursive: true);

        // At a walk, since lines have to be turned to an eye that moves.
        double Measure(string name)
        {
            var times = new double[Frames];
            var work = Environment.CpuUsage.TotalTime;
            for (var frame = 0; frame < Frames; frame++)
            {
                stage.LookFrom(View with { X = MathF.Sin(frame * Frame * 1.5f) });
                server.Step(Frame);
                times[frame] = stage.Frame();
            }
            var onAllCores = (Environment.CpuUsage.TotalTime - work).TotalMilliseconds / Frames;
            Array.Sort(times);
            var (calls, triangles, _) = Screen.Current.Statistics;
            Console.WriteLine($"{name,-5} {times[Frames / 2],5:0.0} ms a frame ({onAllCores:0.0} ms on all cores), "
                + $"{calls} calls, {triangles} triangles");
            return times[Frames / 2];
        }
    }

    private static NetworkManager AddManager()
    {
        var player = new ObjectPlan("Person");
        player.Add<NetworkObject>();
        var manager = new SceneObject("Manager").Add<NetworkManager>();
        manager.PlayerTemplate = new Template(player);
        manager.SpawnableTemplates.AddRange([Load("DrawLineObject"), Load("StickyNote")]);
        return manager;
    }

    /// <summary>Loops like handwriting, a centimetre from point to point, between 3 and 9 metres ahead.</summary>
    private static void Scribble()
    {
        var random = new Random(1);
        for (var stroke = 0; stroke < Strokes; stroke++)
        {
            var (middle, loops) = (Somewhere(), 2 + 3 * random.NextSingle());
            var points = new Vector3[Points];
            for (var i = 0; i < Points; i++)
            {
                var along = (float)i / Points;
                var (sin, cos) = MathF.SinCos(along * loops * MathF.Tau);
                points[i] = middle + new Vector3(0.6f * (along - 0.5f) + 0.2f * cos / loops, 0.4f * sin / loops, 0.05f * along);
            }
            var line = Load("DrawLineObject").Instantiate(middle, Quaternion.Identity);
            NetworkServer.Spawn(line);
            line.Find<NeworkDrawLine>()!.ServerInitializeLine(points, 0.02f);
        }
        for (var number = 0; number < Notes; number++)
        {
            var note = Load("StickyNote").Instantiate(Somewhere(), Quaternion.Identity);
            note.Find<NetworkNote>()!.ServerInitialize($"Idea {number}: ask the team what it needs first", Color.Parse("#FFE58A"));
            NetworkServer.Spawn(note);
        }

        Vector3 Somewhere()
        {
            var ahead = 3 + 6 * random.NextSingle();
            return new Vector3(View.X + ahead * (random.NextSingle() - 0.5f) * 1.2f, 0.6f + 2.2f * random.NextSingle(), View.Z + ahead);
        }
    }

    private static Template Load(string template) => Resources.Shipped.Load<Template>(template)!;

    private static double Megabytes()
    {
        GC.Collect(GC.MaxGeneration, GCCollectionMode.Aggressive, blocking: true, compacting: true);
        return Environment.WorkingSet / 1e6;
    }
}
