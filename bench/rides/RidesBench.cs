/*
 * Steps a server world and a client world in turn on one thread and prints what share of a core
 * each takes, first for an empty room and then with the rides. Measure builds the pair, waits for
 * the local player and times it far from the rides and then among them. AddRoom lays the player
 * template and the ground, and AddFair adds the rides on top. The difference between the two
 * printed lines is the cost of the fair.
 */
using System.Diagnostics;
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>
/// An empty room and one with a large fair: what it costs the server, which should stay below 0.05 of a core, and a client whose
/// user stands in it or far away, where it should cost next to nothing. Drawing is not counted.
/// </summary>
internal static class RidesBench
{
    private const int FramesPerSecond = 60;
    /// <summary>
    /// At 60 frames per second these are 50 s of simulated time.
    /// </summary>
    private const int Frames = 3000;
    private const int OfEachKind = 10;

    /// <summary>
    /// The rows of rides have their centers from x = -15 to 12 and z = 0 to 16, so Here is in their
    /// midst and FarAway almost 500 from the nearest.
    /// </summary>
    private static readonly Vector3 Here = new(0, 0, 5), FarAway = new(500, 0, 0);

    public static void Run()
    {
        Console.WriteLine("share of a core       server  client, far  client, near");
        var folder = Directory.CreateTempSubdirectory("kovra-bench-");
        Measure("empty room", () => { }, folder.FullName);
        Measure("with a fair", AddFair, folder.FullName);
        folder.Delete(recursive: true);
    }

    private static void Measure(string name, Action addScene, string folder)
    {
        using var pair = new QuietPair(folder, () => AddRoom(addScene));
        var (server, client) = (pair.Server, pair.Client);
        while (NetworkClient.LocalPlayer == null) Step(server, client);

        NetworkClient.LocalPlayer.Transform.Position = FarAway;
        Step(server, client, Frames); // For the runtime to settle.
        // The server's share comes from this run; that of the near run is dropped.
        var (ofServer, far) = Step(server, client, Frames);
        // NetworkClient is static and names no world, and the server's world was stepped too, so
        // the client's is entered before its player is moved.
        client.Enter();
        NetworkClient.LocalPlayer.Transform.Position = Here;
        var (_, near) = Step(server, client, Frames);
        Console.WriteLine($"{name,-20}  {ofServer:F4}  {far,11:F4}  {near,12:F4}");
    }

    private static void AddRoom(Action addScene)
    {
        var player = new ObjectPlan("Person");
        player.Add<NetworkObject>();
        player.Add<NetworkTransform>();
        new SceneObject("Manager").Add<NetworkManager>().PlayerTemplate = new Template(player);
        AddBox("Ground", -Vector3.UnitY, new Vector3(1000, 1, 1000));
        addScene();
    }

    private static void AddFair()
    {
        AddWheel();
        for (var i = 0; i < OfEachKind; i++)
        {
            var place = new Vector3(3 * i - 15, 1, 0);
            AddLift($"Lift {i}", place);
            AddBox($"Roundabout {i}", place + Vector3.UnitZ * 4, new Vector3(2, 0.2f, 2)).Add<RotationScript>();
            AddBox($"Bar {i}", place + Vector3.UnitZ * 8, new Vector3(0.3f, 0.3f, 3)).Add<ObstacleKnockback>();
            var spinner = AddBox($"Spinner {i}", place + Vector3.UnitZ * 12, new Vector3(0.3f, 0.3f, 3));
            spinner.Add<RotationScript>();
            spinner.Add<RotatingKnockbackPlatform>();
            new SceneObject($"Ball {i}").Add<BallObstacle>().Transform.Position = place + Vector3.UnitZ * 16;
        }
    }

    private static void AddWheel()
    {
        var wheel = new SceneObject("Wheel");
        wheel.Transform.Position = new Vector3(0, 10, 20);
        var (pivots, wagons) = (new List<Transform>(), new List<Transform>());
        for (var i = 0; i < OfEachKind; i++)
        {
            pivots.Add(new SceneObject($"Pivot {i}", wheel.Transform).Transform);
            // 36 degrees times 10 pivots close the circle, so the angle must change with
            // OfEachKind. Pivot 0 is at (8, 0, 0), pivot 5 opposite at (-8, 0, 0).
            pivots[i].LocalPosition = Vector3.Transform(Vector3.UnitX * 8, Rotation.About(Vector3.UnitZ, 36 * i));
            // Wagons are no children of the wheel. They go to the rotator in the order of the
            // pivots, so the same index belongs together.
            wagons.Add(AddBox($"Wagon {i}", default, new Vector3(2, 0.1f, 2)).Transform);
        }
        wheel.Add<FerrisWheelRotator>(rotator => (rotator.pivots, rotator.wagons) = ([.. pivots], [.. wagons]));
    }

    private static void AddLift(string name, Vector3 place)
    {
        // Stays inactive until its last component is added and set up.
        var lift = AddBox(name, place, new Vector3(2, 0.2f, 2), active: false);
        lift.Add<NetworkObject>();
        lift.Add<NetworkTransform>();
        lift.Add<RigidBody>(body => (body.IsKinematic, body.UsesGravity, body.IsSmooth) = (true, false, true));
        lift.Add<PlatformSurface>();
        // The lift has no parent, so its local positions equal those in the world: it gets the
        // ends y = 1 and y = 5.
        lift.Add<PongPong>(mover => (mover.localPositionA, mover.localPositionB) = (place, place + Vector3.UnitY * 4));
        lift.ActiveSelf = true;
    }

    private static SceneObject AddBox(string name, Vector3 place, Vector3 size, bool active = true)
    {
        var box = new SceneObject(name, active: active);
        box.Transform.Position = place;
        box.Add<BoxCollider>(collider => collider.Size = size);
        return box;
    }

    /// <summary>Shares of a core.</summary>
    private static (double Server, double Client) Step(World server, World client, int frames = 1)
    {
        var (ofServer, ofClient) = (0L, 0L);
        for (var frame = 0; frame < frames; frame++)
        {
            var start = Stopwatch.GetTimestamp();
            server.Step(1f / FramesPerSecond);
            var between = Stopwatch.GetTimestamp();
            client.Step(1f / FramesPerSecond);
            ofServer += between - start;
            ofClient += Stopwatch.GetTimestamp() - between;
        }
        // Measured against simulated time, since the loop runs without pauses: 3000 frames stand
        // for 50 s, so 0.5 s spent in the server's steps is a share of 0.01.
        var ticksOfCore = (double)frames / FramesPerSecond * Stopwatch.Frequency;
        return (ofServer / ticksOfCore, ofClient / ticksOfCore);
    }
}
