using System.Diagnostics;
using Kovra.API;
using Kovra.Engine;
using Kovra.Launcher;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>
/// What it feels like to enter a room that is in the cache: the client as it is, signed in at the local servers, from the
/// lobby until the user's player stands there. It should take under 2 s, without a frame over 100 ms while the room loads.
/// </summary>
internal sealed class EnteringBench(World world, string room)
{
    private const string Lobby = "Lobby_Windows";
    private const double Stall = 100;

    private readonly Stopwatch _clock = Stopwatch.StartNew();
    private readonly List<Frame> _frames = [];
    private double _begun, _drawn;

    /// <summary>Milliseconds. Drawing lasts until the next frame begins.</summary>
    private sealed record Frame(double At, double Work, double Drawing)
    {
        public double Length => Work + Drawing;
    }

    /// <summary>One room in a run: the first visit pays for all that a process does only once.</summary>
    public static void Run(string room)
    {
        var folder = Directory.CreateTempSubdirectory("kovra-bench-");
        using (var servers = new Servers(folder.FullName, throwaway: true))
        {
            var settings = new LaunchSettings
            {
                Display = DisplayKind.Offscreen,
                DataFolder = Path.Combine(folder.FullName, "client"),
                Content = servers.Addresses["KOVRA_CONTENT"],
                Backend = servers.Addresses["KOVRA_BACKEND"],
            };
            Launch.Run("client", settings, world => _ = new EnteringBench(world, room).Visit());
        }
        folder.Delete(recursive: true);
    }

    private async Task Visit()
    {
        try
        {
            _ = Window.Open(world, out var trouble) ?? throw new InvalidOperationException(trouble);
            ProgramStart.Prepare(world);
            ProgramStart.Open(world, Lobby);
            var warmUp = RoomWarmUp.Begin();
            NoteFrames();
            var (loader, address) = (AddressableSceneLoader.Instance!, $"rooms/{room.ToLowerInvariant()}");
            do await Task.Delay(TimeSpan.FromSeconds(1)); // The user reads the first page.
            while (!Screen.Current.IsSettled);
            await ChooseSpace(address);
            await Until((done, failed) => loader.EnsureInitialized(() => loader.DownloadScene(address, done, failed), failed));
            await warmUp; // A person takes longer to sign in and choose.
            foreach (var visit in new[] { "first visit", "second visit" })
            {
                await Task.Delay(TimeSpan.FromSeconds(3)); // The user looks at the list.
                await Enter(loader, address, visit);
                await Until((done, failed) => loader.ReturnToLobbyScene(Lobby, done, failed));
            }
        }
        catch (Exception failure) { Console.WriteLine($"{room} could not be entered. {failure.Message}"); }
        world.MainLoop.Quit();
    }

    private void NoteFrames()
    {
        world.On(FrameStep.Draw, () => _drawn = Now, order: int.MinValue);
        world.On(FrameStep.Receive, () =>
        {
            _frames.Add(new Frame(_begun, _drawn - _begun, Now - _drawn));
            _begun = Now;
        }, order: int.MinValue);
    }

    private static async Task ChooseSpace(string address)
    {
        await KovraApiManager.Instance.LoginAsync(DemoPerson.Mina.Number, DemoPerson.Password);
        var spaces = await KovraApiManager.Instance.LoadAllSpacesAsync();
        var space = spaces.mySpaces.Concat(spaces.teamMemberSpaces).First(space => space.assetBundleRoomId?.path == address);
        (ClientSessionManager.SceneIP, ClientSessionManager.ScenePort) = (space.server!.ip!, ushort.Parse(space.port!));
    }

    private async Task Enter(AddressableSceneLoader loader, string address, string visit)
    {
        var start = _begun;
        await Until((done, failed) => loader.DownloadAndLoadScene(address, onComplete: done, onError: failed));
        do await Task.Yield();
        while (Screen.Current.IsPreparing);
        var shown = _begun;
        while (NetworkClient.LocalPlayer == null)
        {
            if (Now - start > 60_000) throw new TimeoutException("The room server gives no player.");
            await Task.Yield();
        }
        await Task.Yield();
        var arrived = _begun;
        await Task.Delay(TimeSpan.FromSeconds(6));

        var loading = _frames.FindAll(frame => frame.At >= start && frame.At < arrived);
        var later = _frames.Where(frame => frame.At >= arrived).Max(frame => frame.Length);
        var steady = _frames.TakeLast(21).Select(frame => frame.Length).Order().ElementAt(10);
        Console.WriteLine($"{room}, {visit}: seen after {shown - start:0} ms, player after {arrived - start:0} ms; "
            + $"longest frame {loading.Max(frame => frame.Length):0} ms, afterwards {later:0} ms, a usual one in the room {steady:0} ms");
        // Those of the seconds after it too, in which bodies, light and coarser shapes come in.
        foreach (var frame in _frames.Where(frame => frame.At >= start && frame.Length > Stall))
            Console.WriteLine($"  at {frame.At - start,5:0} ms: {frame.Work:0} ms of work, {frame.Drawing:0} ms of drawing");
    }

    private double Now => _clock.Elapsed.TotalMilliseconds;

    private static Task Until(Action<Action, Action<string>> begin)
    {
        var ended = new TaskCompletionSource();
        begin(ended.SetResult, error => ended.SetException(new InvalidOperationException(error)));
        return ended.Task;
    }
}
