using System.Diagnostics;
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>
/// What a frame of each room costs with three people in it, seen from a standing person's eyes. Keeps what it saw in
/// .build/pictures; the first view of each room is the one in docs/pictures.
/// </summary>
internal static class RoomsBench
{
    private const float EyeHeight = 1.6f;
    private const int Frames = 20;

    /// <summary>A place on the floor, and degrees to the right.</summary>
    private sealed record Stand(float X, float Z, float Turn);

    private sealed record Tour(string Room, Stand[] People, Stand[] Views);

    private static readonly Tour[] Tours =
    [
        new("Atrium", [new(-2.1f, -1, 125), new(-1.5f, -0.1f, 165), new(-0.35f, -0.6f, 215)],
            [new(-0.3f, -4.2f, 358), new(-1.5f, -3, 0), new(3.6f, 0.6f, 45), new(-2.8f, -0.6f, 318), new(-3, 0, 225), new(2, -1, 135)]),
        new("Garden", [new(-0.5f, -3.6f, 140), new(0.35f, -3.1f, 180), new(1.2f, -3.7f, 215)],
            [new(0.5f, -7.2f, 3), new(-1.5f, -8.5f, 0), new(-2.4f, 0.8f, 337), new(0, 7, 120), new(-3, -7, 290), new(12, 4, 250)]),
    ];

    /// <param name="rooms">None for all.</param>
    public static void Run(string[] rooms)
    {
        foreach (var tour in Tours.Where(tour => rooms.Length == 0 || rooms.Contains(tour.Room))) Take(tour);
    }

    private static void Take(Tour tour)
    {
        var dataFolder = Directory.CreateTempSubdirectory("kovra-bench-");
        using (var world = new World(new LaunchSettings { Display = DisplayKind.Offscreen, DataFolder = dataFolder.FullName }))
        {
            var window = Window.Open(world, out var trouble) ?? throw new InvalidOperationException(trouble);
            var camera = Furnish(world, tour);
            // The light of the room and coarser shapes are worked out in the background.
            for (var settling = Stopwatch.StartNew(); settling.Elapsed.TotalSeconds < 12;) Frame();
            foreach (var (number, view) in tour.Views.Index())
            {
                Put(camera.Transform, view, EyeHeight);
                (Screen.Current.Quality.Level, Screen.Current.Quality.AntiAliasing, camera.Far) = (0, 0, 90);
                var before = Environment.CpuUsage.TotalTime;
                var fastest = Enumerable.Range(0, Frames).Min(_ => Frame());
                var work = (Environment.CpuUsage.TotalTime - before).TotalMilliseconds / Frames;
                var (calls, triangles, _) = Screen.Current.Statistics;
                Console.WriteLine(
                    $"{tour.Room} {number + 1}: {fastest:0} ms a frame, {work:0} ms on all cores, {calls} calls, {triangles} triangles");
                (Screen.Current.Quality.Level, Screen.Current.Quality.AntiAliasing) = (2, 4);
                world.Step(0.05f);
                var folder = Directory.CreateDirectory(Path.Combine(AppContext.BaseDirectory, "..", "..", "..", "pictures"));
                var file = Path.Combine(folder.FullName, $"{tour.Room}-{number + 1}.jpg");
                File.WriteAllBytes(file, PictureFile.ToJpeg(Screen.Current.Capture()!, 88));
            }

            double Frame()
            {
                var watch = Stopwatch.StartNew();
                world.Step(0.05f);
                Screen.Current.Capture(); // Waits until all is drawn.
                window.Show();
                return watch.Elapsed.TotalMilliseconds;
            }
        }
        dataFolder.Delete(recursive: true);
    }

    private static Camera Furnish(World world, Tour tour)
    {
        ProjectLayers.Name();
        var room = new Resources(new FolderSource(ShippedContent.Folders("packs")), Resources.Shipped).Load<SceneDocument>(tour.Room)!;
        world.Scenes.LoadNow(tour.Room, room.Make);
        foreach (var (number, stand) in tour.People.Index())
        {
            var person = Resources.Shipped.Load<Template>($"person-{number + 1}")!.Instantiate();
            Put(person.Transform, stand, 0);
            var moves = person.Add<ClipPlayer>(player => player.PlaysAtStart = false);
            var move = moves.Add(Resources.Shipped.Load<AnimationClip>(number == 1 ? "moves#Wave" : "moves#Idle")!);
            moves.ShowPose(move.Name, 0.8f);
        }
        // The camera that the room's session brings along would draw everything a second time.
        Search.All<ArrivalView>().Single().SceneObject.Destroy();
        var camera = new SceneObject("Camera").Add<Camera>();
        Put(camera.Transform, tour.Views[0], EyeHeight);
        return camera;
    }

    private static void Put(Transform thing, Stand stand, float height) =>
        (thing.Position, thing.Angles) = (new Vector3(stand.X, height, stand.Z), new Vector3(0, stand.Turn, 0));
}
