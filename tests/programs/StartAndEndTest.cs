/*
 * Starts real client processes in good and bad surroundings and checks how they end. A client that
 * runs is quit and must return 0, while one that lacks its data folder, a display or fonts must
 * end by itself with 1 and give the reason in its log. Settings are passed as environment
 * variables, and tests that depend on Linux skip themselves elsewhere.
 */
namespace Kovra.Tests;

public sealed class StartAndEndTest
{
    [Fact]
    public void The_client_starts_answers_and_ends_when_asked()
    {
        // The short wait is a command that the client has to answer, so the test does not quit a
        // process that never came up.
        using var program = new PilotedProgram("client");
        program.Do("wait", new { seconds = 0.1 });
        Assert.Equal(0, program.Quit());
    }

    [Fact]
    public void A_second_process_is_told_that_the_data_folder_is_taken()
    {
        var folder = Directory.CreateTempSubdirectory("kovra-shared-");
        try
        {
            using var first = new PilotedProgram("client", settings: ("KOVRA_DATA_FOLDER", folder.FullName));
            // The answer shows that the first client is running and holds the folder before the
            // second one asks for it.
            first.Do("tree");
            using var second = new PilotedProgram("client", settings: ("KOVRA_DATA_FOLDER", folder.FullName));
            Assert.Equal(1, second.WaitForEnd());
            Assert.Contains("Give this one its own with KOVRA_DATA_FOLDER", second.LogText);
            Assert.Equal(0, first.Quit());
        }
        finally { folder.Delete(recursive: true); }
    }

    [Fact]
    public void A_client_that_is_given_no_data_folder_uses_the_one_of_its_user()
    {
        Assert.SkipUnless(OperatingSystem.IsLinux(), "Elsewhere a test cannot choose the folder of the user.");
        var home = Directory.CreateTempSubdirectory("kovra-home-");
        try
        {
            // XDG_DATA_HOME points into a temporary folder, so the test leaves the real user's
            // data alone and can look for the in-use file at Kovra/client below it.
            using var client = new PilotedProgram("client",
                settings: [("KOVRA_DATA_FOLDER", ""), ("XDG_DATA_HOME", home.FullName), ("KOVRA_SCENE", "Benchmark")]);
            // Without a data folder, the load test would not know where its reports go.
            Assert.Equal("http://127.0.0.1:8200/api/v1/benchmark/results/", (string?)client.Do("read",
                new { @object = "Manager", component = "NetworkRoomLoadTestRunner", member = "benchmarkApiUrl" }));
            Assert.Equal(0, client.Quit());
            Assert.True(File.Exists(Path.Combine(home.FullName, "Kovra", "client", "in-use")));
        }
        finally { home.Delete(recursive: true); }
    }

    [Fact]
    public void Without_a_display_the_client_says_so_and_ends()
    {
        Assert.SkipUnless(OperatingSystem.IsLinux(), "Other systems always have a display.");
        // A window is asked for explicitly, and both variables that could lead to a display, for
        // X11 and for Wayland, are emptied.
        using var client = new PilotedProgram("client", settings: [("KOVRA_DISPLAY", "Window"), ("DISPLAY", ""), ("WAYLAND_DISPLAY", "")]);
        Assert.Equal(1, client.WaitForEnd());
        Assert.Contains("Kovra finds no display for its window", client.LogText);
    }

    [Fact]
    public void Without_any_font_the_client_says_so_in_one_sentence_and_ends()
    {
        Assert.SkipUnless(OperatingSystem.IsLinux(), "Elsewhere a test cannot take the fonts away.");
        var noFonts = Path.GetTempFileName();
        // A fontconfig file without any directory in it makes the system's fonts invisible to this
        // one process.
        File.WriteAllText(noFonts, "<fontconfig/>");
        using var client = new PilotedProgram("client", settings: ("FONTCONFIG_FILE", noFonts));
        Assert.Equal(1, client.WaitForEnd());
        // The log must be this one line: a stack trace, a second message or even a line break at
        // the end would give Split more than one part.
        Assert.EndsWith("Kovra finds no font on this machine; on Debian and Ubuntu, fonts-noto-core brings one.",
            Assert.Single(client.LogText.Split('\n')));
        File.Delete(noFonts);
    }

    [Fact]
    public void A_misspelt_setting_is_named_with_the_right_one()
    {
        // An unknown setting is reported but does not stop the client, so it still ends with 0.
        using var client = new PilotedProgram("client", settings: ("KOVRA_NETLOSS", "5"));
        Assert.Equal(0, client.Quit());
        Assert.Contains("KOVRA_NETLOSS, which does not exist. Did you mean \"KOVRA_NET_LOSS\"?", client.LogText);
    }
}
