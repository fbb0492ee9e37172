using System.Runtime.InteropServices;
using System.Text;

namespace Kovra.Engine;

/// <summary>What every program of Kovra does around its own work, from the first line of Main to the exit code.</summary>
public static class Launch
{
    /// <summary>
    /// Runs a world until it is asked to end, by itself, by the pilot or by the system. The program's name tells its
    /// data folder from those of others.
    /// </summary>
    public static int Run(string program, LaunchSettings settings, Action<World> begin)
    {
        NativeHeap.GiveBackBigBlocks();
        var answers = settings.Pilot ? TakeStandardOutput() : null;

        if (settings.DataFolder == "") settings = settings with { DataFolder = DataFolder.DefaultFor(program) };
        using var world = new World(settings);
        try { Log.KeepIn(world.Data.Path); }
        catch (IOException failure)
        {
            Window.Explain(world, failure.Message);
            return 1;
        }
        foreach (var remark in settings.Remarks) Log.Warning(remark);
        Http.PlainHosts = settings.PlainHttp.Split(',', StringSplitOptions.TrimEntries | StringSplitOptions.RemoveEmptyEntries);
        if (!PictureFile.IsUsable(settings.Display != DisplayKind.None, out var trouble))
        {
            Window.Explain(world, trouble);
            return 1;
        }

        using var interrupt = EndOn(PosixSignal.SIGINT, world);
        using var terminate = EndOn(PosixSignal.SIGTERM, world);
        var pilot = answers == null ? null : new Pilot(world, new StreamReader(Console.OpenStandardInput(), Encoding.UTF8), answers);
        begin(world);
        // Not earlier: a command that is waiting already may be done at once, and has to find the first scene.
        _ = pilot?.Serve();
        world.MainLoop.Run();
        return world.MainLoop.ExitCode;
    }

    /// <summary>Standard output belongs to the pilot alone: what anybody else prints goes to standard error.</summary>
    private static StreamWriter TakeStandardOutput()
    {
        Console.SetOut(Console.Error);
        return new StreamWriter(Console.OpenStandardOutput(), new UTF8Encoding(false));
    }

    /// <summary>The first request ends the program in good order. Whoever asks twice does not want to wait.</summary>
    private static PosixSignalRegistration EndOn(PosixSignal signal, World world)
    {
        var asked = false;
        return PosixSignalRegistration.Create(signal, request =>
        {
            request.Cancel = !asked;
            asked = true;
            world.MainThread.Post(() => world.MainLoop.Quit());
        });
    }
}
