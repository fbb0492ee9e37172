/*
 * Lets a test drive a second operating system process through its standard input and output. The
 * constructor starts the same executable with the word "peer", which makes Main run a world
 * instead of the tests. Ask writes one line and waits for one line back; in the peer, Listen reads
 * it, finds the step by name and has the main thread run it. Closing the input ends the peer.
 */
using System.Diagnostics;
using System.Reflection;
using Kovra.Engine;

namespace Kovra.Tests.Netcode.Processes;

/// <summary>
/// The test program once more, as a server or client of its own. It does what the test asks for: public methods of
/// <see cref="PeerSteps"/>, by name.
/// </summary>
public sealed class PeerProcess : IDisposable
{
    private readonly Process _process = Process.Start(new ProcessStartInfo(Environment.ProcessPath!, ["peer"])
    {
        RedirectStandardInput = true,
        RedirectStandardOutput = true,
    })!;

    public string Ask(string step, params string[] words)
    {
        // The bar separates step and words, so no word may contain one, nor a line break.
        _process.StandardInput.WriteLine(string.Join('|', [step, .. words]));
        return _process.StandardOutput.ReadLine() ?? throw new InvalidOperationException($"The peer ended over {step}.");
    }

    public void Until(string answer, string step, params string[] words)
    {
        var last = Ask(step, words);
        // Repeats the step until it gives the answer, so a step used here should be harmless to
        // repeat.
        Patience.Until(() => last == answer, () => last = Ask(step, words),
            $"{step} says \"{answer}\"", () => $"At last it was \"{last}\".");
    }

    public void Dispose()
    {
        // The peer's ReadLine then returns null and its loop quits. One that does not end within
        // five seconds is killed.
        _process.StandardInput.Close();
        if (!_process.WaitForExit(TimeSpan.FromSeconds(5))) _process.Kill();
        _process.Dispose();
    }

    /// <summary>Stands in for the generated start of a test program.</summary>
    public static async Task<int> Main(string[] words)
    {
        if (words is not ["peer"]) return await Xunit.Runner.InProc.SystemConsole.ConsoleRunner.Run(words);
        using var world = new World();
        // ReadLine blocks, so it gets a thread of its own; as a background thread it does not keep
        // the process alive.
        new Thread(() => Listen(world)) { IsBackground = true }.Start();
        world.MainLoop.FrameRate = 100;
        world.MainLoop.Run();
        return 0;
    }

    private static void Listen(World world)
    {
        while (Console.ReadLine() is { } line)
        {
            var words = line.Split('|');
            var step = typeof(PeerSteps).GetMethod(words[0], BindingFlags.Static | BindingFlags.Public)!;
            // Steps touch the world and so run on its main thread. A void step returns null, which
            // becomes "done", so that Ask gets its line.
            world.MainThread.Post(() => Console.WriteLine(step.Invoke(null, words[1..]) ?? "done"));
        }
        world.MainThread.Post(() => world.MainLoop.Quit());
    }
}
