/*
 * Joins a room as one player with a window, prints the longest frame around each use of the
 * tablet, and then the memory that a hundred more tablets take. Watch runs as a task beside the
 * main loop: it enters the room, then calls MeasureOwn and MeasureOthers in turn. Both pass their
 * actions to Time, which performs them and watches the frames that follow. At the end Watch quits
 * the main loop, after a failure too.
 */
using System.Diagnostics;
using Kovra.Engine;
using Kovra.Launcher;
using Kovra.Netcode;
using Kovra.UI;

namespace Kovra.Bench;

/// <summary>
/// A client with a window in a real room. No frame should take over 100 ms when its tablet or an app opens, and the tablets of
/// a hundred others should cost under 50 MB. Their players are not counted: "players" measures those.
/// </summary>
internal sealed class TabletBench(World world)
{
    private const int Others = 100;

    public static void Run() => RoomVisit.Run("Atrium", (world, content, port) => _ = new TabletBench(world).Watch(port));

    private async Task Watch(ushort port)
    {
        // Run drops the task, so an exception that left this method would go unseen and the main
        // loop would never be told to quit.
        try
        {
            _ = Window.Open(world, out var trouble) ?? throw new InvalidOperationException(trouble);
            await Bots.Enter(world, DemoPerson.Mina, port);
            await Task.Delay(TimeSpan.FromSeconds(8)); // Until the avatar is there, and the room's shaders.
            await MeasureOwn(NetworkClient.LocalPlayer!.Find<FirstPersonPlayer>()!);
            await MeasureOthers();
        }
        catch (Exception failure) { Console.WriteLine($"Not all was measured. {failure.Message}"); }
        world.MainLoop.Quit();
    }

    /// <summary>
    /// One command both opens the tablet and puts it away, so each label holds only as long as the
    /// calls keep this order.
    /// </summary>
    private async Task MeasureOwn(FirstPersonPlayer player)
    {
        Console.WriteLine("longest frame, with drawing, when");
        await Time("nothing happens", () => { });
        await Time("the tablet first opens", player.CmdToggleTablet);
        var tablet = Search.First<TabletNavigationManager>()!;
        foreach (var app in tablet.SceneObject.FindAllInChildren<TabletApp>(alsoInactive: true)) await Time($"{app.Name} opens", app.Open);
        tablet.GoHome();
        await Time("it is put away", player.CmdToggleTablet);
        Console.WriteLine($"  its pixels are {(tablet.Find<Canvas>()!.Picture == null ? "given back" : "KEPT")}");
        await Time("it opens again", player.CmdToggleTablet);
        await Time("it is put away", player.CmdToggleTablet);
    }

    private async Task MeasureOthers()
    {
        var template = Resources.Shipped.Load<Template>("Tablet")!;
        var eyes = Camera.Main!.Transform;
        // The heap is collected fully here and again at the end, so that the difference is what
        // the tablets keep and not their garbage. The working set has no such step and takes in
        // whatever else the process has grown by.
        var (heap, process) = (GC.GetTotalMemory(forceFullCollection: true), Environment.WorkingSet);
        await Time($"{Others} others open theirs in view", () =>
        {
            for (var i = 0; i < Others; i++)
            {
                var holder = new SceneObject("Somebody else");
                // Ten columns 0.3 apart and ten rows 0.2 apart, at depth 3 before the camera:
                // number 37 gets x 0.6 and y -0.4.
                holder.Transform.Position = eyes.ToWorldPoint(new(i % 10 * 0.3f - 1.5f, i / 10 * 0.2f - 1, 3));
                holder.Add<NetworkObject>();
                template.Instantiate(holder.Transform);
            }
        });
        // Tablets that failed to appear would make the cost look low, so too few marks end the
        // measurement.
        if (Search.All<MeshRenderer>().Count(part => part.Name == "Mark") < Others)
            throw new InvalidOperationException("Some tablets are missing.");
        Console.WriteLine($"they cost {(GC.GetTotalMemory(forceFullCollection: true) - heap) / 1e6:F1} MB of heap; "
            + $"the process has grown by {(Environment.WorkingSet - process) / 1e6:F1} MB");
    }

    /// <summary>
    /// Takes the longest time from the start of one frame to the start of the next, hence with
    /// drawing. The stopwatch starts before the action, so the action's own work counts too. At
    /// least 20 frames are watched, and usually more, since the count is looked at once a second.
    /// </summary>
    private async Task Time(string what, Action act)
    {
        var frame = Stopwatch.StartNew();
        var (longest, frames) = (TimeSpan.Zero, 0);
        using var watch = world.On(FrameStep.Receive, () =>
        {
            if (frame.Elapsed > longest) longest = frame.Elapsed;
            frames++;
            frame.Restart();
        }, order: int.MinValue);
        act();
        while (frames < 20) await Task.Delay(TimeSpan.FromSeconds(1));
        Console.WriteLine($"  {what,-32}{longest.TotalMilliseconds,6:F0} ms");
    }
}
