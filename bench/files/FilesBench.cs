using System.Diagnostics;
using System.Numerics;
using Kovra.Engine;
using Kovra.Launcher;
using Kovra.Network;

namespace Kovra.Bench;

/// <summary>
/// Takes each model, avatar, film and PDF file below a folder as a client would, from a web service and while frames are drawn.
/// Tells how long it took, the longest frame meanwhile, and where it is on the contact sheets; or else what its user reads. A model
/// with bones is also worn as an avatar. At the end come all that were refused or showed nothing.
/// </summary>
internal sealed class FilesBench : IDisposable
{
    private const int PagesTurned = 20;
    private const double SecondsOfFilm = 1.5;
    private const string Nothing = "(It shows nothing, and nobody is told.)";

    private static readonly string[] Models = [".glb", ".gltf", ".fbx", ".obj"], Films = [".mp4", ".mov", ".webm", ".mkv", ".ogv", ".avi"];

    private readonly DirectoryInfo _dataFolder = Directory.CreateTempSubdirectory("kovra-bench-");
    private readonly ContactSheets _sheets = new("files");
    private readonly List<(string Name, string Words)> _troubles = [];
    private readonly string _folder, _address;
    private readonly Child _service;
    private readonly World _world;
    private readonly Window _window;
    private readonly Camera _camera;
    private double _longestFrame;
    private int _avatars;

    private FilesBench(string folder)
    {
        _folder = folder;
        _service = new Child("content", _dataFolder.FullName,
            Programs.Command(Programs.ContentService, ["--port", "0", "--end-with-input", "--folder", Path.GetFullPath(folder)]));
        _address = _service.ReadLine().Split(' ')[1];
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
        using var bench = new FilesBench(folders.FirstOrDefault()
            ?? Path.Combine(AppContext.BaseDirectory, "..", "..", "..", "content", "served"));
        bench.TryAll();
    }

    public void Dispose()
    {
        _world.Dispose();
        _service.Dispose();
        _dataFolder.Delete(recursive: true);
    }

    private void TryAll()
    {
        var count = 0;
        foreach (var path in Directory.GetFiles(_folder, "*", SearchOption.AllDirectories).Order())
        {
            var name = Path.GetRelativePath(_folder, path).Replace('\\', '/');
            var ending = Path.GetExtension(path).ToLowerInvariant();
            Func<string, string, string>? show = Models.Contains(ending) ? ShowModel
                : Films.Contains(ending) ? PlayFilm
                : ending == ".pdf" ? TurnPages
                : null;
            if (show == null) continue;
            count++;
            _longestFrame = 0;
            var address = $"{_address}/{string.Join('/', name.Split('/').Select(Uri.EscapeDataString))}";
            Console.WriteLine($"{name}: {show(name, address)}; longest frame {_longestFrame:0} ms");
        }
        _sheets.Save();
        Console.WriteLine($"This process took at most {Process.GetCurrentProcess().PeakWorkingSet64 >> 20} MB.");
        Console.WriteLine($"{_troubles.Count} of {count} were refused or showed nothing:");
        foreach (var kind in _troubles.GroupBy(trouble => trouble.Words).OrderByDescending(kind => kind.Count()))
            Console.WriteLine($"{kind.Key}\n  {string.Join("\n  ", kind.Select(trouble => trouble.Name))}");
    }

    private string Refuse(string name, string? words)
    {
        _troubles.Add((name, words ?? Nothing));
        return words ?? Nothing;
    }

    private string ShowModel(string name, string address)
    {
        using var download = new ModelDownload(address, Path.GetExtension(name));
        var reading = Await(() => download.IsDone);
        if (download.Value is not { } model) return Refuse(name, download.Error);
        var thing = model.Template.Instantiate();
        var parts = thing.FindAllInChildren<Renderer>();
        if (!parts.Exists(part => part.Bounds.Size.Length() is > NetworkModelLoader.SmallestModel and < NetworkModelLoader.LargestModel))
            return Refuse(name, ModelErrors.NothingToSee);
        var hasBones = thing.FindInChildren<SkinnedMeshRenderer>() is { Bones.Length: > 0 };
        var (place, size) = Draw(name, thing);
        thing.DestroyNow();
        return $"{place}, {size:0.00} m across, read in {reading:0} ms{(hasBones ? Wear(name, address) : "")}";
    }

    private string Wear(string name, string address)
    {
        var body = Resources.Shipped.Load<Template>("BaseAvatar")!.Instantiate();
        var dressing = ServerAvatarApplicator.ApplyFromUrlAsync(++_avatars, address, body, "Bench");
        var time = Await(() => dressing.IsCompleted);
        var outcome = dressing is { IsCompletedSuccessfully: true, Result.Success: true }
            ? $"worn {Draw($"{name}, worn", body).Place} after {time:0} ms"
            : Refuse($"{name}, worn", dressing.Exception?.InnerException?.Message);
        body.DestroyNow();
        return $"; {outcome}";
    }

    /// <summary>Where it is on the sheets, and its size in metres.</summary>
    private (string Place, float Size) Draw(string name, SceneObject thing)
    {
        var start = Stopwatch.GetTimestamp();
        var boxes = thing.FindAllInChildren<Renderer>().Select(renderer => renderer.Bounds).DefaultIfEmpty().ToArray();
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
        return (Keep(name, Screen.Current.Capture()!), box.Size.Length());
    }

    private string Keep(string name, Picture picture)
    {
        var pixels = System.Runtime.InteropServices.MemoryMarshal.Cast<byte, uint>(picture.Pixels);
        var isPlain = !pixels.ContainsAnyExcept(pixels[0]);
        return $"at {_sheets.Add(picture)}{(isPlain ? $" {Refuse(name, null)}" : "")}";
    }

    /// <summary>A picture from its middle, and then its last second, which shows whether it ends as it should.</summary>
    private string PlayFilm(string name, string address)
    {
        var screen = new SceneObject("Film");
        var player = screen.Add<VideoPlayer>();
        player.NeverSleeps = true;
        player.LongestSide = ContactSheets.Side;
        player.Url = address;
        player.Prepare();
        var opening = Await(() => player.IsPrepared || player.Error != null);
        var outcome = "";
        if (player.Error == null)
        {
            player.Time = player.Length / 2;
            player.Play();
            var start = Stopwatch.GetTimestamp();
            Await(() => player.Error != null || Stopwatch.GetElapsedTime(start).TotalSeconds > SecondsOfFilm);
            outcome = $"{Keep(name, player.Texture!)}, {player.Length:0.0} s, open in {opening:0} ms";
            player.Time = Math.Max(0, player.Length - 1);
            player.Play();
            Await(() => !player.IsPlaying);
        }
        if (player.Error != null) outcome += Refuse(name, player.Error);
        screen.DestroyNow();
        return outcome;
    }

    private string TurnPages(string name, string address)
    {
        using var download = new PdfDownload(address);
        var opening = Await(() => download.IsDone);
        if (download.Value is not { } document) return Refuse(name, download.Error);
        var times = new double[Math.Min(PagesTurned, document.PageCount)];
        for (var i = 0; i < times.Length; i++)
        {
            var page = Render(i * document.PageCount / times.Length, new PixelSize(1920, 1080), out times[i]);
            if (!page.Succeeded) return $"{Refuse(name, MediaErrors.BadPage)} {page.Error} That took {times[i]:0} ms";
        }
        var small = Render(document.PageCount / 2, new PixelSize(ContactSheets.Side, ContactSheets.Side), out _);
        Array.Sort(times);
        return $"{(small.Succeeded ? Keep(name, small.Value.Picture) : small.Error)}, {document.PageCount} pages, "
            + $"open in {opening:0} ms, a page in {times[times.Length / 2]:0} ms (at most {times[^1]:0})";

        ReadResult<PdfPage> Render(int page, PixelSize size, out double milliseconds)
        {
            var work = document.Render(page, size);
            milliseconds = Await(() => work.IsCompleted);
            return work.Result;
        }
    }

    /// <summary>The milliseconds that it took.</summary>
    private double Await(Func<bool> isDone)
    {
        var start = Stopwatch.GetTimestamp();
        while (!isDone())
        {
            Frame(Stopwatch.GetTimestamp());
            Task.Delay(1).Wait();
        }
        return Stopwatch.GetElapsedTime(start).TotalMilliseconds;
    }

    private void Frame(long start)
    {
        _world.Step(0.02f);
        _window.Show();
        _longestFrame = Math.Max(_longestFrame, Stopwatch.GetElapsedTime(start).TotalMilliseconds);
    }
}
