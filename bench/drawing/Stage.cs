using System.Diagnostics;
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>A place on the floor, and degrees to the right.</summary>
internal sealed record Stand(float X, float Z, float Turn);

/// <summary>A shipped room as the client draws it, with people in it, but without servers and without a screen.</summary>
internal sealed class Stage : IDisposable
{
    private const float EyeHeight = 1.6f, FrameSeconds = 1 / 30f;
    private const int ShippedPeople = 6;

    private readonly DirectoryInfo _dataFolder = Directory.CreateTempSubdirectory("kovra-bench-");
    private readonly World _world;
    private readonly Window _window;
    private readonly Camera _camera;

    public Stage(string room)
    {
        _world = new World(new LaunchSettings { Display = DisplayKind.Offscreen, DataFolder = _dataFolder.FullName });
        _window = Window.Open(_world, out var trouble) ?? throw new InvalidOperationException(trouble);
        ProjectLayers.Name();
        var scene = new Resources(new FolderSource(ShippedContent.Folders("packs")), Resources.Shipped).Load<SceneDocument>(room)!;
        _world.Scenes.LoadNow(room, scene.Make);
        // The camera that the room's session brings along would draw everything a second time.
        Search.All<ArrivalView>().Single().SceneObject.Destroy();
        // Scripts and what lies over the window are for visitors.
        foreach (var scripts in Search.All<LuaEngine>()) scripts.SceneObject.Destroy();
        foreach (var canvas in Search.All<Canvas>().Where(canvas => canvas.Mode == CanvasMode.Overlay)) canvas.Enabled = false;
        _camera = new SceneObject("Camera").Add<Camera>();
    }

    public int People { get; private set; }

    public void LookFrom(Stand stand) => Put(_camera.Transform, stand, EyeHeight);

    /// <summary>The next of the shipped people, who makes one of the shipped moves.</summary>
    public void AddPerson(Stand stand, string move)
    {
        var person = Resources.Shipped.Load<Template>($"person-{People++ % ShippedPeople + 1}")!.Instantiate();
        AvatarMaterialTweaks.ApplyDownloadedAvatarDefaults(person);
        person.Add<GroundShade>();
        Put(person.Transform, stand, 0);
        var player = person.Add<ClipPlayer>(player => player.PlaysAtStart = false);
        var clip = player.Add(Resources.Shipped.Load<AnimationClip>($"moves#{move}")!);
        clip.Loop = true;
        player.Play(clip.Name);
    }

    /// <summary>Milliseconds until the whole picture is there.</summary>
    public double Frame()
    {
        var start = Stopwatch.GetTimestamp();
        _world.Step(FrameSeconds);
        _window.Show();
        return Stopwatch.GetElapsedTime(start).TotalMilliseconds;
    }

    /// <summary>Goes on until the light of the room and the coarser shapes have come in. Answers with the longest frame.</summary>
    public double Settle()
    {
        var longest = 0.0;
        for (var frame = 0; frame < 45 || !Screen.Current.IsSettled; frame++) longest = Math.Max(longest, Frame());
        return longest;
    }

    /// <summary>What a frame costs, in words. Its time is the middle one of so many.</summary>
    public string Measure(int frames)
    {
        var times = new double[frames];
        var (workBefore, bytesBefore) = (Environment.CpuUsage.TotalTime, GC.GetAllocatedBytesForCurrentThread());
        for (var i = 0; i < frames; i++) times[i] = Frame();
        var bytes = (GC.GetAllocatedBytesForCurrentThread() - bytesBefore) / frames;
        var work = (Environment.CpuUsage.TotalTime - workBefore).TotalMilliseconds / frames;
        Array.Sort(times);
        var (calls, triangles, _) = Screen.Current.Statistics;
        return $"{times[frames / 2],5:0.0} ms a frame ({work,3:0} ms on all cores), "
            + $"{calls,3} calls, {triangles,6} triangles, {bytes} bytes";
    }

    /// <summary>Into .build/pictures.</summary>
    public void SavePicture(string name)
    {
        _world.Step(FrameSeconds);
        Save(Screen.Current.Capture()!, name);
    }

    public static void Save(Picture picture, string name)
    {
        var folder = Directory.CreateDirectory(Path.Combine(AppContext.BaseDirectory, "..", "..", "..", "pictures"));
        File.WriteAllBytes(Path.Combine(folder.FullName, $"{name}.jpg"), PictureFile.ToJpeg(picture, 88));
    }

    public void Dispose()
    {
        _world.Dispose();
        _dataFolder.Delete(recursive: true);
    }

    private static void Put(Transform thing, Stand stand, float height) =>
        (thing.Position, thing.Angles) = (new Vector3(stand.X, height, stand.Z), new Vector3(0, stand.Turn, 0));
}
