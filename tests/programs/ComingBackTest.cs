/*
 * Drives a client program through its screens as a user would, then quits and starts it again for
 * the same person. The reply to "devices" is the measure: it is taken before and after the
 * settings change, and once more after the restart. The helper methods click through panels by
 * object path and rely on the client being in the lobby.
 */
using System.Text.Json.Nodes;
using Kovra.Launcher;

namespace Kovra.Tests;

/// <summary>The second time: the lobby after rooms, and the client after a restart. Logs stay in .build/results/coming-back.</summary>
public sealed class ComingBackTest
{
    private const string Settings = "Canvas/Screen/Settings_Panel/Body/Sections", Form = "Canvas/Screen/AddRoomSpace_Panel";
    private const string Notice = "Canvas/Screen/Notice/Text";

    [Fact]
    public void After_three_rooms_the_lobby_works_as_before_and_a_new_start_has_its_settings()
    {
        using var stage = new Rehearsal(Path.Combine("results", "coming-back"));
        var speaker = Path.Combine(stage.Folder, "speaker.wav");
        var mina = stage.Open(DemoPerson.Mina, ("KOVRA_SOUND", speaker));
        mina.SignIn();
        for (var visit = 0; visit < 3; visit++)
        {
            mina.GoTo(DemoSpace.Atrium);
            mina.Leave();
        }

        CreateSpace(mina, "Studio");
        var usual = mina.Do("devices")!;
        ChangeSettings(mina);
        var chosen = mina.Do("devices")!;
        Assert.Equal((speaker, true), ((string?)chosen["speaker"], (bool)chosen["fullScreen"]!));
        // Each setting must really have changed, or the comparison after the restart would prove
        // nothing.
        Assert.All(["volume", "speaker", "fullScreen"], setting => Assert.False(JsonNode.DeepEquals(usual[setting], chosen[setting])));
        // The lookahead lets one error line pass, the one about the destroyed NetworkManager;
        // another " ERROR " fails the test.
        Assert.DoesNotMatch(" ERROR (?!NetworkManager destroyed!)", mina.Process.LogText);
        mina.Do("quit");
        // The first program has to be gone before the second one starts.
        Assert.Equal(0, mina.Process.WaitForEnd());

        mina = stage.Open(DemoPerson.Mina, ("KOVRA_SOUND", speaker));
        mina.SignIn();
        Assert.Equal(chosen.ToJsonString(), mina.Do("devices")!.ToJsonString());
    }

    private static void CreateSpace(Visitor visitor, string name)
    {
        visitor.OpenSpaces();
        visitor.Click("Button_AddSpace");
        visitor.Click("Template_1");
        visitor.Click($"{Form}/Input/Name/Input");
        visitor.Do("type", new { text = name });
        // Reading the name back shows that the typing went into this field before the form is
        // sent.
        var typed = visitor.Do("read", new { @object = $"{Form}/Input/Name/Input", component = "TextField", member = "Text" });
        Assert.Equal(name, (string?)typed);
        visitor.Click($"{Form}/Input/Capacity/Input");
        visitor.Do("type", new { text = "4" });
        visitor.Click($"{Form}/Button_Register");
        const string Created = "Space created successfully.";
        // Returning only after this notice means that the space exists when the settings are
        // changed.
        visitor.Do("wait", new { @object = Notice, component = "Label", member = "Text", @is = Created, atMost = 90 });
    }

    private static void ChangeSettings(Visitor visitor)
    {
        visitor.Click("Settings");
        OpenSection(visitor, "Sound");
        visitor.Click($"{Settings}/Left/Sound/Output/Choice/Next");
        var middle = visitor.Do("point", new { @object = $"{Settings}/Left/Sound/Volume/Slider" })!;
        // Clicking 80 to the left of the point reported for the slider picks another volume, which
        // the test later compares with the usual one.
        visitor.Do("click", new { x = (float)middle["x"]! - 80, y = (float)middle["y"]! });
        OpenSection(visitor, "Display");
        visitor.Click($"{Settings}/Right/Display/FullScreen/Switch");
    }

    private static void OpenSection(Visitor visitor, string name)
    {
        visitor.Click($"{name}_Button");
        visitor.Wait(0.5); // It slides in, below Left and Right in turn.
    }
}
