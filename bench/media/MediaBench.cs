using System.Diagnostics;
using System.Numerics;
using Kovra.Engine;
using Kovra.Launcher;
using Kovra.Netcode;
using Kovra.Network;

namespace Kovra.Bench;

/// <summary>
/// How long it takes from a command, by way of the real room server, until a client has drawn the result, and the longest frame
/// meanwhile. A page should turn within 0.3 s, and no frame should take over 100 ms. Keeps what it saw in .build/pictures.
/// </summary>
internal sealed class MediaBench(World world, string content)
{
    private static readonly TimeSpan Patience = TimeSpan.FromMinutes(2);

    private readonly List<Frame> _frames = [];
    private int _pictures;

    /// <summary>Milliseconds: all of it, the part before drawing, and what the garbage collector took.</summary>
    private readonly record struct Frame(double Whole, double Work, double Collecting);

    /// <param name="rooms">"Atrium" or "Garden" for the TV and shared things, "Cinema" for the 360 view.</param>
    public static void Run(string[] rooms)
    {
        Console.WriteLine($"{"",-28} shown after   usual frame   longest (before drawing, GC)");
        foreach (var room in rooms.Length > 0 ? rooms : ["Atrium", "Cinema"])
            RoomVisit.Run(room, (world, content, port) => _ = new MediaBench(world, content).Watch(port));
    }

    private async Task Watch(ushort port)
    {
        try
        {
            _ = Window.Open(world, out var trouble) ?? throw new InvalidOperationException(trouble);
            await Bots.Enter(world, DemoPerson.Mina, port);
            await Until(() => NetworkClient.LocalPlayer?.Find<FirstPersonPlayer>() is { LoadedAvatarId: > 0 });
            var player = NetworkClient.LocalPlayer!.Find<NetworkBasePlayer>()!;
            var isCinema = Search.First<Cinema360Zone>() != null;
            var screen = Search.ByName("Wall screen")!.Transform;
            var before = (screen.Position - screen.Forward * 8.5f) with { Y = 0.05f };
            if (!isCinema) player.ApplyTeleport(before, applyYaw: true, screen.Angles.Y);
            await Task.Delay(TimeSpan.FromSeconds(4));
            await Until(() => Screen.Current.IsSettled);
            using var timing = TimeFrames();
            await Measure($"{world.Settings.Room}, at rest", () => { }, () => true);
            await (isCinema ? WatchInCinema(player) : WatchTv(player.Transform));
        }
        catch (Exception failure) { Console.WriteLine($"Nothing more was measured. {failure.Message}"); }
        world.MainLoop.Quit();
    }

    private async Task WatchTv(Transform player)
    {
        var (pdf, video) = (Search.First<NetworkPdfController>()!, Search.First<NetworkVideoController>()!);
        await Measure("a document opens", () => pdf.CmdSetPdf($"{content}/media/ten-pages.pdf", 10), () => pdf.ShownPage == 0);
        for (var page = 1; page <= 4; page++) await Measure("a page turns", pdf.CmdNextPage, () => pdf.ShownPage == page);
        foreach (var film in (string[])[$"{content}/media/balloons.mp4", "underwater-360.mp4"])
        {
            await Measure($"a film starts ({(film.StartsWith(content) ? 540 : 960)}p)", () =>
            {
                video.CmdSetUrl(film, 8);
                video.CmdPlay();
            }, () => video.videoPlayer is { IsPlaying: true } playing && playing.Url == film);
        }
        pdf.CmdSetPdf($"{content}/media/ten-pages.pdf", 10);
        pdf.CmdSetPage(2);
        await Until(() => pdf.ShownPage == 2);

        var place = new SceneObject("Spawn point").Transform;
        place.SetPose(player.ToWorldPoint(new Vector3(-2.2f, 1.6f, 3.8f)), player.WorldRotation);
        await Measure("a picture arrives", () => NetworkImageSpawner.Instance!.SpawnImage($"{content}/media/valley.jpg", "Valley", place),
            () => Search.First<NetworkImageLoader>()?.Picture != null);
        place.SetPose(player.ToWorldPoint(new Vector3(1.4f, 1.4f, 2.6f)), player.WorldRotation * Rotation.FromAngles(0, 200, 0));
        foreach (var file in (string[])["3.glb", "other-format.fbx"])
        {
            var before = Search.First<NetworkModelLoader>();
            await Measure($"a model arrives ({Path.GetExtension(file)})",
                () => NetworkModelSpawner.Instance!.SpawnModel($"{content}/avatars/{file}", file, Path.GetExtension(file), place),
                () => Search.First<NetworkModelLoader>() is { Model: not null } model && model != before);
        }
        var skies = NetworkSkyboxController.Instance!;
        foreach (var sky in (int[])[1, 2])
            await Measure("the sky changes", () => skies.CmdSetSkybox(sky), () => skies.CurrentSkyboxIndex == sky);
    }

    private async Task WatchInCinema(NetworkBasePlayer player)
    {
        var films = Search.First<Network360VideoController>()!;
        await Measure("the 360 view opens", () => player.TryToggle360ViewFromSeat(), () => films.IsPrepared);
        await Measure("the other film", films.RequestNextVideo, () => films is { CurrentVideoIndex: 1, IsPrepared: true });
        await Measure("the room comes back", () => player.TryToggle360ViewFromSeat(), () => true);
    }

    /// <summary>The frames of two more seconds count too: a shader may be wanted only then.</summary>
    private async Task Measure(string what, Action act, Func<bool> isShown)
    {
        await Task.Yield();
        _frames.Clear();
        var clock = Stopwatch.StartNew();
        act();
        await Until(isShown);
        var shownAfter = clock.Elapsed.TotalSeconds;
        await Task.Delay(TimeSpan.FromSeconds(2));
        var (usual, longest) = (_frames.Select(frame => frame.Whole).Order().ElementAt(_frames.Count / 2), _frames.MaxBy(one => one.Whole));
        Console.WriteLine($"{what,-28} {shownAfter,9:F2} s {usual,10:F0} ms {longest.Whole,6:F0} ms "
            + $"({longest.Work:F0}, {longest.Collecting:F0})");
        await Until(() => Screen.Current.IsSettled);
        Stage.Save(Screen.Current.Capture()!, $"media-{world.Settings.Room}-{++_pictures}");
        await Until(() => true);
    }

    /// <summary>Asks after each frame, so that what it waits for has been drawn.</summary>
    private Task Until(Func<bool> condition)
    {
        var done = new TaskCompletionSource(TaskCreationOptions.RunContinuationsAsynchronously);
        IDisposable? asking = null;
        asking = world.On(FrameStep.Receive, () =>
        {
            if (!condition() || !done.TrySetResult()) return;
            asking!.Dispose();
        }, order: int.MinValue);
        return done.Task.WaitAsync(Patience);
    }

    private IDisposable TimeFrames()
    {
        var clock = Stopwatch.StartNew();
        var work = 0.0;
        var collected = GC.GetTotalPauseDuration();
        world.On(FrameStep.Draw, () => work = clock.Elapsed.TotalMilliseconds, order: int.MinValue);
        return world.On(FrameStep.Receive, () =>
        {
            var pauses = GC.GetTotalPauseDuration();
            _frames.Add(new Frame(clock.Elapsed.TotalMilliseconds, work, (pauses - collected).TotalMilliseconds));
            collected = pauses;
            clock.Restart();
        }, order: int.MinValue);
    }
}
