/*
 * Publishes the room server into a temporary folder and runs it there against a local backend and
 * content server. The room comes from a settings file in that folder, while port and player limit
 * are arguments. A client enters the garden, then the server is terminated and the client has to
 * learn of it quickly.
 */
using System.Diagnostics;
using Kovra.Launcher;

namespace Kovra.Tests;

/// <summary>As an operator has it: outside the checkout, with nothing but what "dotnet publish" took along.</summary>
public sealed class PublishedRoomServerTest
{
    [Fact]
    public void It_opens_the_room_of_the_settings_beside_it_and_says_goodbye_when_the_system_ends_it()
    {
        Assert.SkipWhen(OperatingSystem.IsWindows(), "Windows ends a program without a word.");
        var folder = Directory.CreateTempSubdirectory("kovra-published-").FullName;
        // The processes start inside the try, so they are disposed before the finally block
        // deletes the folder that they run and write in.
        try
        {
            Publish(folder);
            var port = Ports.FreeForRoom();
            using var content = new LocalContent();
            // The backend has to name the same port that the server gets as its argument, or
            // Mina's client would look for the garden elsewhere.
            using var backend = new LocalBackend(null, "--content", content.Address, "--room", $"Garden={port}");
            File.WriteAllLines(Path.Combine(folder, "settings.txt"), [$"KOVRA_BACKEND={backend.Address}", "KOVRA_ROOM=Garden"]);
            using var server = new PilotedProgram(Path.Combine(folder, "Kovra.RoomServer"), [$"{port}", "5"]);
            using var mina = new Visitor(DemoPerson.Mina, folder, new Dictionary<string, string>
            {
                ["KOVRA_BACKEND"] = backend.Address,
                ["KOVRA_CONTENT"] = content.Address,
                ["KOVRA_DATA_FOLDER"] = Path.Combine(folder, "mina"),
                ["KOVRA_DISPLAY"] = "None",
                ["KOVRA_SOUND"] = "none",
                ["KOVRA_MICROPHONES"] = "none",
            });
            mina.GoTo(DemoSpace.Garden);

            Assert.Equal(0, server.Terminate());
            // Without a goodbye a client notices after five seconds of silence.
            mina.Do("wait", new { @object = "Disconnect_Panel", atMost = 3 });
            Assert.DoesNotContain(" ERROR ", server.LogText);
        }
        finally { Directory.Delete(folder, recursive: true); }
    }

    private static void Publish(string folder)
    {
        // The configuration is read off the build path: a program in bin/Release/ gives "Release".
        // Because of --no-build, publishing under a configuration that was not built would fail.
        var configuration = Path.GetFileName(Path.GetDirectoryName(Repository.Program("Kovra.RoomServer")))!;
        string[] arguments = ["publish", Repository.File("src", "roomserver"), "-c", configuration, "--no-build", "-o", folder];
        using var publish = Process.Start(new ProcessStartInfo("dotnet", arguments) { RedirectStandardOutput = true })!;
        // The output is read to its end before the wait. The other way round, a full pipe would
        // block the publish and this test with it.
        var said = publish.StandardOutput.ReadToEnd();
        publish.WaitForExit();
        Assert.True(publish.ExitCode == 0, said);
    }
}
