using System.Diagnostics;
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>
/// Takes each model and PDF file below a folder as a client would, while frames are drawn. Tells how long it took, the longest
/// frame meanwhile, and where it is on the contact sheets; or else why it was refused.
/// </summary>
internal sealed class FilesBench : IDisposable
{
    private const int PagesTurned = 20;
    private static readonly string[] Endings = [".glb", ".gltf", ".fbx", ".obj", ".pdf"];

    private readonly DirectoryInfo _dataFolder = Directory.CreateTempSubdirectory("kovra-bench-");
    private readonly ContactSheets _sheets = new("files");
    private readonly World _world;
    private readonly Window _window;
    private readonly Camera _camera;
    private double _longestFrame;

    private FilesBench()
    {
        var size = new PixelSize(ContactSheets.Side, ContactSheets.Side);
        _world = new World(new LaunchSettings { Display = DisplayKind.Offscreen, WindowSize = size, DataFolder = _dataFolder.FullName });
        _window = Window.Open(_world, out var trouble) ?? throw new InvalidOperationException(trouble);
        Screen.Current.Quality.RoomLight = false;
        _camera = new SceneObject("Camera").Add<Camera>();
        (_camera.Background, _camera.BackgroundColor) = (CameraBackground.Color, new Color(0.3f, 0.35f, 0.45f));
        _camera.Transform.Angles = new Vector3(20, 205, 0);
        _camera.Transform.Position = -_camera.Transform.Forward * 1.1f;
        var sun = new SceneObject("Sun").Add<Light>();
        sun.Type = LightType.Sun;
        sun.Transform.Angles = new Vector3(45, 170, 0);
        Frame(Stopwatch.GetTimestamp()); // The first one sets up the GPU, whatever the files are.
    }

    /// <param name="folders">None for what the local content service offers.</param>
    public static void Run(string[] folders)
    {
        using var bench = new FilesBench();
        var folder = folders.FirstOrDefault() ?? Path.Combine(AppContext.BaseDirectory, "..", "..", "..", "content", "served");
        foreach (var path in Directory.GetFiles(folder, "*", SearchOption.AllDirectories).Order())
            if (Endings.Contains(Path.GetExtension(path).ToLowerInvariant())) bench.Try(path, Path.GetRelativePath(folder, path));
        bench._sheets.Save();
        Console.WriteLine($"This process took at most {Process.GetCurrentProcess().PeakWorkingSet64 >> 20} MB.");
    }

    public void Dispose()
    {
        _world.Dispose();
        _dataFolder.Delete(recursive: true);
    }

    private void Try(string path, string name)
    {
        _longestFrame = 0;
        var outcome = path.EndsWith(".pdf", StringComparison.OrdinalIgnoreCase) ? TurnPages(path) : ShowModel(path);
        Console.WriteLine($"{name}: {outcome}; longest frame {_longestFrame:0} ms");
    }

    private string ShowModel(string path)
    {
        var model = Await(Model.ReadFile(path), out var reading);
        if (model == null) return $"refused after {reading:0} ms";
        var start = Stopwatch.GetTimestamp();
        var thing = model.Template.Instantiate();
        var boxes = Search.All<Renderer>().Select(renderer => renderer.Bounds).DefaultIfEmpty().ToArray();
        var box = boxes.Aggregate((all, one) => all.Including(one.Min).Including(one.Max));
        var scale = 1 / Math.Max(box.Size.Length(), 1e-6f);
        (thing.Transform.LocalScale, thing.Transform.Position) = (new Vector3(scale), -box.Center * scale);
        thing.ActiveSelf = false;
        var warmUp = Screen.Current.WarmUp(thing);
        for (Frame(start); !warmUp.IsCompleted;) Frame(Stopwatch.GetTimestamp());
        thing.ActiveSelf = true;
        Frame(Stopwatch.GetTimestamp());
        while (!Screen.Current.IsSettled) Frame(Stopwatch.GetTimestamp());
        _world.Step(0.02f);
        var place = _sheets.Add(Screen.Current.Capture()!);
        thing.DestroyNow();
        model.Destroy();
        return $"at {place}, {box.Size.Length():0.00} m across, read in {reading:0} ms";
    }

    private string TurnPages(string path)
    {
        var opened = Await(PdfDocument.Open(File.ReadAllBytes(path)), out var opening);
        if (!opened.Succeeded) return opened.Error;
        using var document = opened.Value;
        var times = new double[Math.Min(PagesTurned, document.PageCount)];
        for (var i = 0; i < times.Length; i++)
        {
            var page = Await(document.Render(i * document.PageCount / times.Length, new PixelSize(1920, 1080)), out times[i]);
            if (!page.Succeeded) return $"{page.Error} That took {times[i]:0} ms";
        }
        var small = Await(document.Render(document.PageCount / 2, new PixelSize(ContactSheets.Side, ContactSheets.Side)), out _);
        Array.Sort(times);
        return $"at {(small.Succeeded ? _sheets.Add(small.Value.Picture) : small.Error)}, {document.PageCount} pages, "
            + $"open in {opening:0} ms, a page in {times[times.Length / 2]:0} ms (at most {times[^1]:0})";
    }

    private T Await<T>(Task<T> work, out double milliseconds)
    {
        var start = Stopwatch.GetTimestamp();
        var end = work.ContinueWith(_ => Stopwatch.GetElapsedTime(start), TaskScheduler.Default);
        while (!end.Wait(20)) Frame(Stopwatch.GetTimestamp());
        milliseconds = end.Result.TotalMilliseconds;
        return work.Result;
    }

    private void Frame(long start)
    {
        _world.Step(0.02f);
        _window.Show();
        _longestFrame = Math.Max(_longestFrame, Stopwatch.GetElapsedTime(start).TotalMilliseconds);
    }
}
