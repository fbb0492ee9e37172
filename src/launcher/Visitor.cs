using System.Numerics;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Kovra.Launcher;

/// <summary>A client whose mouse and keys are worked through its pilot, and the steps that a person takes with them.</summary>
public sealed class Visitor(DemoPerson person, string logFolder, IReadOnlyDictionary<string, string> settings) : IDisposable
{
    /// <summary>Seconds; a first start on a busy machine that draws in software takes its time.</summary>
    private const int Patience = 90;

    /// <summary>Mina's space, which all of her team find in their lists.</summary>
    private const string AtriumRow = "Space_1";

    public Child Process { get; } = new(person.Name.ToLowerInvariant(), logFolder,
        Programs.Command(Programs.Client, [], new Dictionary<string, string>(settings) { ["KOVRA_PILOT"] = "1" }));

    /// <summary>One of the commands in docs/pilot.md, and its value.</summary>
    public JsonNode? Do(string command, object? arguments = null)
    {
        var words = JsonSerializer.SerializeToNode(arguments ?? new { })!.AsObject();
        words["do"] = command;
        var answer = JsonNode.Parse(Process.Ask(words.ToJsonString()))!;
        return (bool)answer["ok"]! ? answer["value"] : throw Process.Failure($"cannot do {words.ToJsonString()}: {answer["error"]}");
    }

    public void WaitFor(string thing) => Do("wait", new { @object = thing, atMost = Patience });

    public void Click(string thing)
    {
        WaitFor(thing);
        Do("click", new { @object = thing });
    }

    public void Wait(double seconds) => Do("wait", new { seconds });

    /// <summary>From the first screen to the dashboard.</summary>
    public void SignIn()
    {
        Click("Login_Identifier");
        Do("type", new { text = person.Number });
        Click("Login_Password");
        Do("type", new { text = DemoPerson.Password });
        Click("Login_Button");
        WaitFor("Dashboard_Panel");
    }

    public void OpenSpaces()
    {
        Click("Spaces_Button");
        WaitFor(AtriumRow);
    }

    /// <summary>From the list of spaces into the room, until the player stands there.</summary>
    public void EnterAtrium()
    {
        Click(AtriumRow);
        Click("Button_EnterSpace");
        WaitFor("Arrival");
        Do("wait", new { @object = "Arrival", component = "Camera", member = "Enabled", @is = false, atMost = Patience });
    }

    /// <summary>The player of the first, second or a later person in the room, as clients call it.</summary>
    public static string Player(int number) => $"DesktopPlayer[{number}]";

    public Vector3 PlaceOf(string thing)
    {
        var place = Do("read", new { @object = thing, member = "Transform.Position" })!;
        return new Vector3((float)place["x"]!, (float)place["y"]!, (float)place["z"]!);
    }

    /// <summary>Turns the own player's look with the mouse, and a little downwards, so that a whole person fits the picture.</summary>
    public void LookAt(string own, string other)
    {
        const float DegreesPerPixel = 0.2f, Downwards = 8;
        var way = PlaceOf(other) - PlaceOf(own);
        var look = Do("read", new { @object = $"{own}/CameraHolder/Camera", member = "Transform.Angles" })!;
        var right = Math.IEEERemainder(float.RadiansToDegrees(MathF.Atan2(way.X, way.Z)) - (float)look["y"]!, 360);
        var down = Math.IEEERemainder(Downwards - (float)look["x"]!, 360);
        Do("mouseDown", new { button = 1 });
        Do("look", new { x = right / DegreesPerPixel, y = -down / DegreesPerPixel });
        Do("mouseUp", new { button = 1 });
    }

    public void WaitForAvatar(string player, int avatar) => Do("wait",
        new
        {
            @object = player,
            component = "Windows_NetworkCharacterController",
            member = "LoadedAvatarId",
            @is = avatar,
            atMost = Patience,
        });

    /// <summary>With the tablet, back to the lobby.</summary>
    public void Leave()
    {
        Do("tap", new { key = "T" });
        Click("Button_Leave");
        WaitFor("Dashboard_Panel");
    }

    public string SavePicture(string file) => (string)Do("screenshot", new { file })!;

    public void Dispose() => Process.Dispose();
}
