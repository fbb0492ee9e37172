namespace Kovra.Tests;

public sealed class GalleryTest
{
    private const string Music = "Stations/Sound/Orbit/Music";
    private const int Patience = 50;

    private static readonly string[] Stations = ["People", "Materials", "Lights", "Canvas", "Effects", "Sound", "Widgets", "Gallery"];

    /// <summary>Without a display it is plain data, as on a room server.</summary>
    [Theory]
    [InlineData("Offscreen")]
    [InlineData("None")]
    public void All_its_stations_can_be_visited_without_an_error(string display)
    {
        using var client = new PilotedProgram("client", null,
            ("KOVRA_SCENE", "Gallery"), ("KOVRA_DISPLAY", display), ("KOVRA_WINDOW_SIZE", "640x360"));
        client.Do("wait", new { @object = "Screen/Tabs/Widgets", atMost = Patience });
        foreach (var station in Stations)
        {
            client.Do("click", new { @object = $"Screen/Tabs/{station}" });
            Await("Screen/Heading/Title", "Label", "Text", station);
        }
        client.Do("click", new { @object = "Screen/Switches/Debug" });
        if (display != "None") client.Do("wait", new { @object = "Debug Panels/GalleryDebugPanel", atMost = Patience });
        client.Do("click", new { @object = "Screen/Switches/Mute" });
        Await(Music, "SoundSource", "Mute", true);
        Await(Music, "SoundSource", "IsPlaying", true);

        Assert.Equal(0, client.Quit());
        Assert.DoesNotContain("ERROR", client.LogText);

        void Await(string thing, string component, string member, object value) =>
            client.Do("wait", new { @object = thing, component, member, @is = value, atMost = Patience });
    }
}
