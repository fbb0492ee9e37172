/*
 * Has ffmpeg make a film with a flash and a beep in each second, serves it from a temporary folder
 * and plays it in a world that is stepped by hand. On the main thread Measure reports the costs
 * without a film, with it in view, and with it out of view and muted. Meanwhile Listen pulls
 * blocks from the mixer on a thread of its own. Frame notes the flashes and Listen the beeps, both
 * by the same clock, and at the end each beep is compared with its nearest flash.
 */
using System.Diagnostics;
using System.Numerics;
using Kovra.Engine;
using Kovra.Launcher;

namespace Kovra.Bench;

/// <summary>
/// What a 720p film from a web service costs a client at 60 frames a second: under 25 % of a core, ffmpeg included, and under
/// 2 ms of a frame; picture and sound within 60 ms. The window is tiny, so that a frame holds all that the film costs up to
/// the GPU, and not the filling of pixels in software.
/// </summary>
internal sealed class VideoBench
{
    private const double FrameSeconds = 1 / 60.0, MeasuredSeconds = 8;

    // Noise makes it as hard to decode as a camera's film. Each second begins with a flash in the corner and a beep.
    private const string Film = "-nostdin -v error -f lavfi -i testsrc2=s=1280x720:r=30:d=30,noise=alls=12:allf=t,"
        + "drawbox=w=64:h=64:c=black:t=fill,drawbox=w=64:h=64:c=white:t=fill:enable=lt(mod(t\\,1)\\,0.2) "
        + "-f lavfi -i aevalsrc=0.5*lt(mod(t\\,1)\\,0.2)*cos(3000*t):d=30 -c:v libx264 -preset veryfast -b:v 3M -pix_fmt yuv420p";

    private readonly Stopwatch _clock = Stopwatch.StartNew();
    /// <summary>
    /// Seconds on the clock. The main thread adds the flashes and the listening thread the beeps,
    /// without a lock, so the beeps may be read only after that thread has been joined.
    /// </summary>
    private readonly List<double> _flashes = [], _beeps = [];
    private readonly World _world;
    private readonly Window _window;
    private readonly VideoPlayer _player;
    private double _lastFrame;
    /// <summary>
    /// The main thread sets it and the listening thread polls it; volatile makes sure that the
    /// change is seen.
    /// </summary>
    private volatile bool _isOver;

    private VideoBench(World world)
    {
        _world = world;
        _window = Window.Open(world, out var trouble) ?? throw new InvalidOperationException(trouble);
        new SceneObject("Camera").Add<Camera>();
        _player = new SceneObject("Player").Add<VideoPlayer>();
        _player.SoundSource = _player.SceneObject.Add<SoundSource>();
    }

    private double Now => _clock.Elapsed.TotalSeconds;

    public static void Run()
    {
        var folder = Directory.CreateTempSubdirectory("kovra-bench-");
        // The film's arguments are split at spaces, so none of them may contain one. The path is
        // added as an argument of its own and may.
        using (var ffmpeg = Process.Start("ffmpeg", [.. Film.Split(' '), Path.Combine(folder.FullName, "film.mp4")])) ffmpeg.WaitForExit();
        var serve = Programs.Command(Programs.ContentService, ["--port", "0", "--end-with-input", "--folder", folder.FullName]);
        var settings = new LaunchSettings { Display = DisplayKind.Offscreen, WindowSize = new(64, 36), DataFolder = folder.FullName };
        // The world is disposed before the service that feeds it, and the folder goes after both.
        // The second word of the service's first line is the address.
        using (var service = new Child("content", folder.FullName, serve))
        using (var world = new World(settings))
            new VideoBench(world).Measure($"{service.ReadLine().Split(' ')[1]}/film.mp4");
        folder.Delete(recursive: true);
    }

    private void Measure(string address)
    {
        var mixer = Sound.MixByHand();
        var listening = new Thread(() => Listen(mixer));
        listening.Start();
        var screen = new SceneObject("Screen").Add<MeshRenderer>();
        screen.Mesh = SimpleMesh.Wall(4, 2.25f);
        // A picture of one pixel lets the screen be drawn from the start, so that the first report
        // includes it and the later ones differ by the film.
        screen.SharedMaterial = new Material(Shaders.Unlit).SetTexture(Material.MainTexture, new Picture(1, 1));
        screen.Transform.Position = new Vector3(0, 0, 5);
        Pass(3);
        Console.WriteLine("                      client  ffmpeg  (of a core)  usual frame  mean frame  longest  allocated");
        Report("no film");

        var asked = Now;
        _player.Url = address;
        _player.Play();
        var starting = new List<(double Whole, double Running, double Waiting)>();
        while (!_player.IsPrepared && _player.Error == null) starting.Add(SplitFrame());
        var firstPicture = Now - asked;
        // The wait above also ends on an error. If there is no texture then, that error is thrown.
        screen.SharedMaterial.SetTexture(Material.MainTexture, _player.Texture ?? throw new InvalidOperationException(_player.Error));
        for (var end = Now + 3; Now < end;) starting.Add(SplitFrame());
        Report("seen and heard");
        // The film lasts 30 s. From 2.5 s on, the passes of 3, 4 and 8 s end at about 17.5 s, well
        // before it runs out.
        _player.Time = 2.5;
        Pass(3);

        // The camera stays where it is, so the screen moves from before it to behind it. The pass
        // that follows keeps the change itself out of the report.
        screen.Transform.Position = new Vector3(0, 0, -5);
        _player.SoundSource!.Mute = true;
        Pass(4);
        Report("not seen or heard");
        _isOver = true;
        listening.Join();

        // Tuples are compared by their first item, so this is the frame with the greatest Whole,
        // together with its own two other numbers.
        var longest = starting.Max();
        Console.WriteLine($"First picture after {firstPicture:F2} s. Longest frame at the start {longest.Whole:F0} ms, of which it ran "
            + $"{longest.Running:F0} and waited for a core {longest.Waiting:F0}; none ran over {starting.Max(one => one.Running):F0} ms.");
        if (_beeps.Count == 0 || _flashes.Count == 0)
        {
            Console.WriteLine("The decoder never caught up with the clock, so picture and sound cannot be compared.");
            return;
        }
        // For a beep at 12.00 s and flashes at 11.03 and 12.02 s the differences are -970 and +20
        // ms, and +20 is kept. A positive number means that the picture comes after the sound.
        var offsets = _beeps.Select(beep => _flashes.Select(flash => (flash - beep) * 1000).MinBy(Math.Abs)).ToList();
        Console.WriteLine($"Picture minus sound, over {offsets.Count} beeps and a seek: {offsets.Min():+0;-0} to {offsets.Max():+0;-0} ms");
    }

    /// <summary>
    /// Reads the counters before and after a pass and divides the differences. Processor time is
    /// that of all the process's threads per second, with ffmpeg's apart, whereas the allocated
    /// bytes are those of the main thread alone, per frame.
    /// </summary>
    private void Report(string what)
    {
        var (own, decoders, bytes) = (Environment.CpuUsage.TotalTime, DecoderTime(), GC.GetAllocatedBytesForCurrentThread());
        var frames = Pass(MeasuredSeconds);
        var allocated = (GC.GetAllocatedBytesForCurrentThread() - bytes) / frames.Count;
        var client = (Environment.CpuUsage.TotalTime - own).TotalSeconds / MeasuredSeconds;
        var ffmpeg = (DecoderTime() - decoders).TotalSeconds / MeasuredSeconds;
        Console.WriteLine($"{what,-20} {client,7:P0} {ffmpeg,7:P0} {frames.Order().ElementAt(frames.Count / 2),22:F2} ms "
            + $"{frames.Average(),8:F2} ms {frames.Max(),5:F0} ms {allocated,8} B");
    }

    /// <summary>
    /// Only processes that started after this one count, which leaves out any ffmpeg that was
    /// already running on the machine.
    /// </summary>
    private static TimeSpan DecoderTime() => Process.GetProcessesByName("ffmpeg")
        .Where(ffmpeg => ffmpeg.StartTime > Process.GetCurrentProcess().StartTime)
        .Aggregate(TimeSpan.Zero, (sum, ffmpeg) => sum + ffmpeg.TotalProcessorTime);

    /// <summary>
    /// The list gets its full size at once, about 480 places for 8 s, so that its growth does not
    /// add to the bytes that Report counts.
    /// </summary>
    private List<double> Pass(double seconds)
    {
        var frames = new List<double>((int)(seconds / FrameSeconds) + 1);
        for (var end = Now + seconds; Now < end;) frames.Add(Frame());
        return frames;
    }

    /// <summary>Milliseconds of the main loop.</summary>
    private double Frame()
    {
        // The next frame is due a sixtieth of a second after the last one began. A late frame is
        // not made up for: the world is stepped by the time that really passed. A flash counts
        // only at the change from dark to bright, and is timed once the window has been shown.
        SleepUntil(_lastFrame + FrameSeconds);
        var (begun, wasBright) = (Now, IsBright);
        _world.Step((float)(begun - _lastFrame));
        _window.Show();
        _lastFrame = begun;
        if (IsBright && !wasBright) _flashes.Add(Now);
        return (Now - begun) * 1000;
    }

    /// <summary>Milliseconds of a frame, and how many of them the main thread ran and waited for a core, where Linux tells it.</summary>
    private (double Whole, double Running, double Waiting) SplitFrame()
    {
        const string Statistics = "/proc/thread-self/schedstat";
        // Sleeping before the first reading leaves Frame next to nothing to wait for, so both
        // readings enclose work and not sleep.
        SleepUntil(_lastFrame + FrameSeconds);
        var before = Read();
        var whole = Frame();
        var after = Read();
        return (whole, after[0] - before[0], after[1] - before[1]);

        // The first two numbers are the nanoseconds that the thread ran and waited for a core,
        // here turned into milliseconds. Without the file both are 0, and so are the differences.
        static double[] Read() =>
            File.Exists(Statistics) ? [.. File.ReadAllText(Statistics).Split(' ').Select(nanos => long.Parse(nanos) / 1e6)] : [0, 0];
    }

    /// <summary>
    /// Without a texture the comparison is with null, which gives false: dark.
    /// </summary>
    private bool IsBright => _player.Texture?.ColorAt(8, 8).R > 0.5f;

    /// <summary>As a sound device without delay of its own would.</summary>
    private void Listen(Mixer mixer)
    {
        var block = new float[2 * Sound.BlockFrames];
        var lastLoud = 0.0;
        // The due time grows by exactly one block, whatever the sleep did, so a late block is
        // followed by shorter sleeps and the delays do not add up.
        for (var due = Now; !_isOver; due += (double)Sound.BlockFrames / Sound.Rate)
        {
            SleepUntil(due);
            mixer.Mix(block);
            if (Array.FindIndex(block, static sample => sample > 0.1f) is not (>= 0 and var first)) continue;
            // A beep spans many blocks, and only a loud one after more than half a second without
            // any starts a new beep. Two samples make a frame: at a rate of 48,000, index 960 is
            // 10 ms into the block.
            if (due - lastLoud > 0.5) _beeps.Add(due + first / 2.0 / Sound.Rate);
            lastLoud = due;
        }
    }

    /// <summary>
    /// Rounded up to whole milliseconds, so as not to wake early. A moment that has passed gives 0.
    /// </summary>
    private void SleepUntil(double moment) => Thread.Sleep((int)Math.Ceiling(Math.Max(0, moment - Now) * 1000));
}
