/*
 * Checks that work handed to a child process can neither outlive its limits nor harm the process
 * that asked. Rogue runs in the child and misbehaves as the request's text tells it; the tests
 * start it with GuardedProcess.Start, send requests with Ask and expect an answer or an exception
 * with one readable line. Files reach the child only through the callback given to Ask, which two
 * tests also use as a signal that the child is about to spin. Where a process must be gone,
 * AwaitEnd polls the system by its id.
 */
using System.Diagnostics;
using System.Runtime.InteropServices;
using System.Text;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class GuardedProcessTest
{
    /// <summary>
    /// 200 &lt;&lt; 20 bytes are the 200 MB that the message for the request "grow" names.
    /// </summary>
    private static readonly GuardLimits Roomy = new(TimeSpan.FromMinutes(1), 200 << 20);

    /// <summary>Does on request what a library might do with a harmful file.</summary>
    private sealed class Rogue : IGuardedWorker
    {
        private GuardedProcess? _child;
        /// <summary>
        /// Counts refused requests too, which shows that a refusal does not restart the worker.
        /// </summary>
        private int _requests;

        public byte[] Answer(byte[] request, Func<string, byte[]?> readFile)
        {
            _requests++;
            switch (Encoding.UTF8.GetString(request))
            {
                case "count": return [(byte)_requests];
                case "read": return [.. readFile("given")!, .. readFile("secret") ?? []];
                case "print":
                    Console.WriteLine("A library's own remark");
                    return [];
                case "refuse": throw new InvalidDataException("It is upside down.");
                case "recurse": return [(byte)Depth()];
                case "sleep":
                    Thread.Sleep(Timeout.Infinite);
                    return [];
                case "grow":
                    // Filling each megabyte makes the system really provide it; memory that is
                    // only reserved might not count towards the limit.
                    for (var i = 0; i < 1000; i++) unsafe { NativeMemory.Fill(NativeMemory.Alloc(1 << 20), 1 << 20, 1); }
                    goto case "sleep";
                case "have a stuck child":
                    // The field keeps hold of the child after this request has been answered.
                    _child = GuardedProcess.Start<Rogue>(Roomy);
                    var isStuck = new ManualResetEventSlim();
                    Task.Run(() => _child.Ask("spin"u8.ToArray(), _ =>
                    {
                        isStuck.Set();
                        return null;
                    }));
                    // Waits until the grandchild has asked for its file, so its id is handed out
                    // only once it is about to spin.
                    isStuck.Wait();
                    return BitConverter.GetBytes(_child.Id);
                default:
                    readFile("about to spin");
                    while (true) Thread.SpinWait(1000);
            }
        }

        /// <summary>
        /// Both results are needed after the calls return, so this can't be turned into a loop. The
        /// stack overflows, which .NET cannot catch, and the process dies.
        /// </summary>
        private static int Depth() => Depth() ^ Depth();
    }

    [Fact]
    public void A_worker_remembers_between_requests_also_after_a_refusal_and_gets_only_the_files_it_is_given()
    {
        using var child = GuardedProcess.Start<Rogue>(Roomy);
        Assert.Equal([7], child.Ask("read"u8.ToArray(), name => name == "given" ? [7] : null));
        Assert.Equal("It is upside down.", Assert.Throws<InvalidDataException>(() => Ask(child, "refuse")).Message);
        Assert.Empty(Ask(child, "print"));
        // The requests were read, refuse, print and count, so the same worker has seen four.
        Assert.Equal(4, Ask(child, "count")[0]);
    }

    [Theory]
    [InlineData("spin", 0.5, 60, "Reading it takes too long.")]
    [InlineData("sleep", 60, 0.5, "Reading it takes too long.")]
    [InlineData("grow", 60, 60, "Reading it takes more than 200 MB of memory.")]
    [InlineData("recurse", 60, 60, "It is damaged: its reader crashed.")]
    public void A_worker_that_goes_wrong_is_ended_and_is_one_line(string harm, double processorSeconds, double seconds, string line)
    {
        // Spinning uses up processor time and sleeping only clock time, so each case makes one
        // limit tight and leaves the other at 60 seconds.
        var limits = Roomy with { ProcessorTime = TimeSpan.FromSeconds(processorSeconds), ClockTime = TimeSpan.FromSeconds(seconds) };
        using var child = GuardedProcess.Start<Rogue>(limits);
        var id = child.Id;
        Assert.Equal(line, Assert.Throws<InvalidDataException>(() => Ask(child, harm)).Message);
        Assert.False(child.IsRunning);
        AwaitEnd(id);
    }

    [Fact]
    public void Cancelling_ends_the_child()
    {
        using var child = GuardedProcess.Start<Rogue>(Roomy);
        using var cancellation = new CancellationTokenSource();
        var id = child.Id;
        Assert.ThrowsAny<OperationCanceledException>(() => child.Ask("spin"u8.ToArray(), _ =>
        {
            // Cancels from inside the callback, when the request is certain to be under way in the
            // child.
            cancellation.Cancel();
            return null;
        }, cancellation.Token));
        AwaitEnd(id);
    }

    [Fact]
    public void A_stuck_child_ends_when_its_parent_is_killed()
    {
        using var parent = GuardedProcess.Start<Rogue>(Roomy);
        var id = BitConverter.ToInt32(Ask(parent, "have a stuck child"));
        Assert.False(HasEnded(id));
        // Only the parent is killed, not its tree, so the child's end can't come from this call.
        Process.GetProcessById(parent.Id).Kill(entireProcessTree: false);
        AwaitEnd(id);
    }

    internal static void AwaitEnd(int id) => Assert.True(SpinWait.SpinUntil(() => HasEnded(id), 60_000), $"Process {id} lives on.");

    /// <summary>An orphan that nobody has collected yet is still listed, but has no memory.</summary>
    private static bool HasEnded(int id)
    {
        try
        {
            // Throws ArgumentException when no process has this id; InvalidOperationException
            // comes when it ends between the two calls. Both mean that it is gone.
            using var process = Process.GetProcessById(id);
            return process.WorkingSet64 == 0;
        }
        catch (Exception gone) when (gone is ArgumentException or InvalidOperationException) { return true; }
    }

    private static byte[] Ask(GuardedProcess child, string request) => child.Ask(Encoding.UTF8.GetBytes(request));
}
