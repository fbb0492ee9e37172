/*
 * Opens two clients against the same servers, Jonas's with a foreign public key and Mina's with
 * the right one. His must stop before it sends its sign-in, and hers must enter and appear in the
 * audit file. At the end, the key file itself is checked.
 */
using Kovra.Launcher;

namespace Kovra.Tests;

/// <summary>The launcher makes the key and the program reads it, and they share no code.</summary>
public sealed class ServerKeyTest
{
    private static readonly (string, string) NoWindow = ("KOVRA_DISPLAY", "None");

    [Fact]
    public void A_client_enters_the_server_that_has_its_key_and_sends_no_token_to_another()
    {
        using var stage = new Rehearsal(Path.Combine("results", "server-key"));
        // No such file exists in a fresh folder, so this makes a second key and returns its public
        // part, which does not fit the server.
        var otherKey = ServerKeyFile.ReadOrMake(Path.Combine(stage.Folder, "other-key.pem"));
        var jonas = stage.Open(DemoPerson.Jonas, NoWindow, ("KOVRA_SERVER_PUBLIC_KEY", otherKey));
        var mina = stage.Open(DemoPerson.Mina, NoWindow);

        jonas.Knock(DemoSpace.Atrium);
        jonas.WaitFor("Reason");
        Assert.StartsWith("This server could not prove who it is",
            (string?)jonas.Do("read", new { @object = "Reason", component = "Label", member = "Text" }));
        var server = stage.Servers.Rooms.OfSpace(DemoSpace.Atrium).Open();
        // Read before Mina enters, so that the log covers nothing but Jonas's attempt.
        Assert.DoesNotContain("AUTH REQUEST", server.LogText);

        mina.GoTo(DemoSpace.Atrium);
        Assert.DoesNotContain("not checked", mina.Process.LogText);
        var audit = Path.Combine(stage.Folder, "space-1-atrium", "audit.txt");
        // The log is written on a thread of its own.
        Assert.True(SpinWait.SpinUntil(() => File.Exists(audit) && File.ReadAllText(audit).Contains("Mina Rahimi came in"), 60_000));

        var keyFile = stage.Servers.Addresses["KOVRA_SERVER_KEY_FILE"];
        // Reading an existing key file must give back the public key that the clients received. A
        // newly made key would differ.
        Assert.Equal(stage.Servers.Addresses["KOVRA_SERVER_PUBLIC_KEY"], ServerKeyFile.ReadOrMake(keyFile));
        if (!OperatingSystem.IsWindows()) Assert.Equal(UnixFileMode.UserRead | UnixFileMode.UserWrite, File.GetUnixFileMode(keyFile));
    }
}
