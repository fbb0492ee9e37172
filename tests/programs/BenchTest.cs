/*
 * Runs the bench program as a process of its own and judges it by its output and exit code.
 */
using System.Diagnostics;
using Kovra.Launcher;

namespace Kovra.Tests;

public sealed class BenchTest
{
    [Fact]
    public void A_measurement_whose_guests_sign_up_and_enter_a_room_comes_to_its_end()
    {
        var command = Programs.Command(Programs.Bench, ["flood", "none"]);
        command.RedirectStandardOutput = true;
        using var bench = Process.Start(command)!;
        Assert.Contains("6 of 6", bench.StandardOutput.ReadToEnd());
        // The output is read first, since a full pipe would block the program.
        bench.WaitForExit();
        Assert.Equal(0, bench.ExitCode);
    }
}
