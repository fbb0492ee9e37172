/*
 * Visits each station of the Gallery scene in a running program, once as a client and once inside
 * a room server. Both tests steer a PilotedProgram by commands and share VisitAllStations, Await
 * and MuteTheMusic; the root argument adds "Hall/" where the scene hangs below a template. At the
 * end the program must quit with code 0 and have no error in its log.
 */
using System.Text.RegularExpressions;
using Kovra.Launcher;

namespace Kovra.Tests;

public sealed class GalleryTest
{
    private const string Music = "Stations/Sound/Orbit/Music";
    /// <summary>
    /// In seconds, as AwaitChange uses it.
    /// </summary>
    private const int Patience = 50;

    /// <summary>
    /// Each name serves twice: as the tab to click and as the title that must then appear.
    /// </summary>
    private static readonly string[] Stations =
        ["People", "Materials", "Lights", "Canvas", "Effects", "Sound", "Cameras", "Styles", "Pages", "Widgets", "Gallery"];

    /// <summary>The names of libraries for windows, OpenGL and sound.</summary>
    private static readonly Regex DeviceLibrary = new("SDL3|libE?GL|opengl|libX11|wayland|asound|pulse|pipewire", RegexOptions.IgnoreCase);

    /// <summary>A name and its document, in the list of a scene's own templates.</summary>
    private static readonly Regex OwnTemplate = new(@"^  (\w[\w ]*):(.*(?:\n    .*)*)", RegexOptions.Multiline);

    [Theory]
    [InlineData("Offscreen")]
    [InlineData("None")]
    public void All_its_stations_can_be_visited_without_an_error(string display)
    {
        using var client = new PilotedProgram("client", null,
            ("KOVRA_SCENE", "Gallery"), ("KOVRA_DISPLAY", display), ("KOVRA_WINDOW_SIZE", "640x360"));
        VisitAllStations(client);
        client.Do("click", new { @object = "Screen/Switches/Debug" });
        if (display != "None")
        {
            client.Do("wait", new { @object = "Debug Panels/GalleryDebugPanel", atMost = Patience });
            // This also shows that the pattern does find such libraries when they are loaded,
            // which gives weight to the opposite check on the room server.
            Assert.Contains(client.Libraries, DeviceLibrary.IsMatch);
        }
        MuteTheMusic(client);

        Assert.Equal(0, client.Quit());
        Assert.DoesNotContain("ERROR", client.LogText);
    }

    [Fact]
    public void On_a_room_server_all_of_it_lives_as_plain_data_without_a_device()
    {
        using var rooms = new TestCatalog();
        rooms.AddRoom("gallery", "objects: [ template: RoomSession, template: Hall ]").Publish();
        using var installed = new InstalledRoomServer(rooms);
        // The templates have to be in place before the server program starts below.
        OfferGallery(installed);
        // Chosen beforehand, because the port is an argument of the program and is looked for in
        // its log at the end.
        var port = Ports.FreeForRoom();
        // It is even told to use a window and loudspeakers.
        using var server = new PilotedProgram(installed.Program, [$"{port}", "20"],
            ("KOVRA_ROOM", "Gallery"), ("KOVRA_DISPLAY", "Window"), ("KOVRA_SOUND", "device"));

        VisitAllStations(server, "Hall/");
        // The bones, skin weights, particles, lines and trail must keep changing even though
        // nothing is drawn.
        AwaitChange(server, "Hall/Stations/People/Round/Mina/Armature/Hips/LeftUpLeg", "Transform", "LocalRotation");
        AwaitChange(server, "Hall/Stations/People/Round/Mina/Renderer_Head", "SkinnedMeshRenderer", "Weights");
        AwaitChange(server, "Hall/Stations/Effects/Fire/Flames", "ParticleSystem", "Count");
        AwaitChange(server, "Hall/Stations/Effects/Star", "LineRenderer", "Bounds.Size");
        AwaitChange(server, $"Hall/{Music}", "TrailRenderer", "Bounds.Size");
        Await(server, "Hall/Lake", "MeshRenderer", "SharedMaterial.Shader", "Kovra/Water");
        server.Do("click", new { @object = "Hall/Screen/Tabs/Lights" });
        Await(server, "Hall/Stations/Lights/Lamps/Spot", "Light", "Type", "Spot");
        Await(server, "Hall/Stations/Canvas/Board/Words/Title", "Label", "Text", "خوش آمدید");
        server.Do("click", new { @object = "Hall/Screen/Tabs/Widgets" });
        server.Do("click", new { @object = "Persian field" });
        // End puts the cursor behind the text already in the field, so what is typed next is added
        // to it and completes the expected sentence.
        server.Do("tap", new { key = "End" });
        server.Do("type", new { text = "ی ما" });
        Await(server, "Persian field", "TextField", "Text", "سلام دنیای ما");
        MuteTheMusic(server, "Hall/");

        Assert.DoesNotContain(server.Libraries, DeviceLibrary.IsMatch);
        Assert.Equal(0, server.Quit());
        Assert.Contains($"is open on port {port}.", server.LogText);
        Assert.DoesNotContain("ERROR", server.LogText);
    }

    /// <summary>Rooms come in packs, which have only what is offered to them: so the whole scene becomes one template that is.</summary>
    private static void OfferGallery(InstalledRoomServer server)
    {
        // Cuts the scene into its objects and its own templates. The separator, like OwnTemplate,
        // expects plain line feeds; without a match there would be no second part.
        var scene = File.ReadAllText(Repository.File("content", "resources", "gallery", "Gallery.scene.yaml")).Split("\ntemplates:\n");
        server.AddTemplate("Hall", $"offered: true\n{scene[0].Replace("objects:", "children:")}");
        // The first group is a name indented by two spaces, the second the rest of its line with
        // the lines below that are indented by four. So "  Ball:" with two such lines becomes one
        // template called Ball.
        foreach (Match template in OwnTemplate.Matches(scene[1])) server.AddTemplate(template.Groups[1].Value, template.Groups[2].Value);
    }

    private static void VisitAllStations(PilotedProgram program, string root = "")
    {
        // The tabs must be there before the first click, and loading the scene may take a while.
        program.Do("wait", new { @object = $"{root}Screen/Tabs/Widgets", atMost = Patience });
        foreach (var station in Stations)
        {
            program.Do("click", new { @object = $"{root}Screen/Tabs/{station}" });
            // Waiting for the title makes sure that one station is open before the next is
            // clicked.
            Await(program, $"{root}Screen/Heading/Title", "Label", "Text", station);
        }
    }

    private static void MuteTheMusic(PilotedProgram program, string root = "")
    {
        program.Do("click", new { @object = $"{root}Screen/Switches/Mute" });
        Await(program, root + Music, "SoundSource", "Mute", true);
        // Muting must only silence the music: the source goes on playing.
        Await(program, root + Music, "SoundSource", "IsPlaying", true);
    }

    private static void Await(PilotedProgram program, string thing, string component, string member, object value) =>
        program.Do("wait", new { @object = thing, component, member, @is = value, atMost = Patience });

    /// <summary>
    /// Await needs to know the value in advance; here only a difference counts. The first reading
    /// is the base, and later ones are compared with it as JSON text until one differs or time runs
    /// out.
    /// </summary>
    private static void AwaitChange(PilotedProgram program, string thing, string component, string member)
    {
        var first = Read();
        Assert.True(SpinWait.SpinUntil(() => Read() != first, TimeSpan.FromSeconds(Patience)), $"{member} of {thing} stays {first}.");

        string? Read() => program.Do("read", new { @object = thing, component, member })?.ToJsonString();
    }
}
