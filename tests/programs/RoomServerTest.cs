/*
 * Starts the room server with different arguments and settings and judges it by its exit code and
 * its log. Two valid arguments set port and player limit, another number of them leaves the
 * defaults, and invalid values or an unknown room end it with code 1. No client takes part.
 */
using System.Diagnostics;
using Kovra.Launcher;

namespace Kovra.Tests;

public sealed class RoomServerTest
{
    [Fact]
    public void Two_arguments_are_the_port_and_the_most_players_and_a_taken_port_ends_the_server()
    {
        var port = Ports.FreeForRoom();
        using var server = new PilotedProgram("roomserver", [$"{port}", "20"]);
        // An answer to this command shows that the first server is up, so it is the second that
        // finds the port taken.
        server.Do("wait", new { seconds = 0.1 });

        using var second = new PilotedProgram("roomserver", [$"{port}", "20"]);
        Assert.Equal(1, second.WaitForEnd());
        Assert.Equal(0, server.Quit());
        Assert.Contains("Max Players: 20", server.LogText);
        Assert.Contains($"Atrium is open on port {port}.", server.LogText);
        Assert.DoesNotContain(" ERROR ", server.LogText);
    }

    /// <summary>
    /// The cases are no argument and one. A lone "5000" must not be taken for the port: the log
    /// still has to name 7777.
    /// </summary>
    [Theory]
    [InlineData]
    [InlineData("5000")]
    public void With_any_other_number_of_arguments_the_values_of_the_scene_stay(params string[] arguments)
    {
        // An address of its own, because a Kovra that runs on this machine has that port at the usual one.
        using var server = new PilotedProgram("roomserver", arguments, ("KOVRA_ROOM", "Garden"), ("KOVRA_NET_ADDRESS", "127.0.0.77"));
        server.Do("wait", new { seconds = 0.1 });
        Assert.Equal(0, server.Quit());
        Assert.Contains("Max Players: 100", server.LogText);
        Assert.Contains("Garden is open on port 7777.", server.LogText);
    }

    /// <summary>
    /// One case each for text instead of a number, a port above 65535 and a negative number of
    /// players.
    /// </summary>
    [Theory]
    [InlineData("abc", "20")]
    [InlineData("70000", "20")]
    [InlineData("7777", "-5")]
    public void An_argument_that_is_no_such_number_ends_the_server_after_five_seconds(params string[] arguments)
    {
        // The watch starts before the process, so its start-up counts too. The check is a lower
        // bound and a slow machine cannot break it.
        var watch = Stopwatch.StartNew();
        using var server = new PilotedProgram("roomserver", arguments);
        Assert.Equal(1, server.WaitForEnd());
        Assert.True(watch.Elapsed.TotalSeconds >= 5);
        Assert.Contains("Invalid args: appname -port -maxplayer", server.LogText);
        Assert.DoesNotContain("Max Players", server.LogText);
    }

    [Fact]
    public void A_misspelt_room_is_named_with_the_right_one()
    {
        using var server = new PilotedProgram("roomserver", settings: ("KOVRA_ROOM", "Atruim"));
        Assert.Equal(1, server.WaitForEnd());
        Assert.Contains("Did you mean \"rooms/atrium\"?", server.LogText);
    }
}
