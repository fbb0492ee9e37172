using System.Numerics;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Kovra.Launcher;

/// <summary>A client whose mouse and keys are worked through its pilot, and the steps that a person takes with them.</summary>
public sealed class Visitor(DemoPerson person, string logFolder, IReadOnlyDictionary<string, string> settings) : IDisposable
{
    /// <summary>Seconds; on a busy machine that draws in software, the first start of a room and its server takes its time.</summary>
    private const int Patience = 240;

    /// <summary>Of somebody who walks.</summary>
    public const float MetresPerSecond = 7.5f;

    private readonly bool _wearsHeadset = "Headset".Equals(settings.GetValueOrDefault("KOVRA_DEVICE"), StringComparison.OrdinalIgnoreCase);
    private bool _isSignedIn;
    private bool _seesSpaces;

    public Child Process { get; } = new(person.Name.ToLowerInvariant(), logFolder,
        Programs.Command(Programs.Client, [], new Dictionary<string, string>(settings) { ["KOVRA_PILOT"] = "1" }));

    /// <summary>Where <see cref="GoTo"/> has led; null in the lobby.</summary>
    public int? Space { get; private set; }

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
        Do(_wearsHeadset ? "rayClick" : "click", new { @object = thing });
    }

    /// <summary>In a headset key by key with the ray, and so only what the first page of its keyboard has.</summary>
    public void Type(string text)
    {
        if (!_wearsHeadset) Do("type", new { text });
        else
            foreach (var sign in text) Click($"Key {sign}");
    }

    /// <summary>Of the left controller.</summary>
    public void PressButton()
    {
        Do("hand", new { side = "Left", primary = true });
        Do("hand", new { side = "Left", primary = false });
    }

    public void WaitUntil(string thing, string component, string member, object value) =>
        Do("wait", new { @object = thing, component, member, @is = value, atMost = Patience });

    public void Wait(double seconds) => Do("wait", new { seconds });

    /// <summary>To the dashboard. Whoever is still signed in from last time comes there without the form.</summary>
    public void SignIn()
    {
        const string Form = "SignIn";
        WaitFor(Form);
        Wait(0.2); // Once the lobby has begun to ask the backend about the last sign-in, the form is locked until the answer.
        WaitUntil(Form, "OpacityGroup", "Interactable", true);
        if ((bool)Do("read", new { @object = "Login_Identifier", member = "Active" })!)
        {
            FillInForm();
            WaitFor("Dashboard_Panel");
        }
        _isSignedIn = true;
    }

    public void OpenSpaces()
    {
        Click("Spaces_Button");
        WaitFor($"Space_{DemoSpace.Atrium}");
        _seesSpaces = true;
    }

    /// <summary>From the first screen, the dashboard, the list of spaces or another room, until the player stands in this one.</summary>
    public void GoTo(int space)
    {
        if (Space == space) return;
        Knock(space);
        Arrive();
        Space = space;
    }

    /// <summary>The same way, until the room is loaded. Whether its server lets the visitor in is still open.</summary>
    public void Knock(int space)
    {
        if (!_isSignedIn) SignIn();
        if (Space != null) Leave();
        if (!_seesSpaces) OpenSpaces();
        ScrollTo($"Space_{space}");
        Click($"Space_{space}");
        Click("Button_EnterSpace");
        _seesSpaces = false;
        WaitFor("Arrival");
    }

    /// <summary>After the click that leads into a room, until the player stands in it.</summary>
    public void Arrive()
    {
        WaitFor("Arrival");
        WaitUntil("Arrival", "Camera", "Enabled", false);
    }

    /// <summary>The player of the first, second or a later person in the room, as clients call it.</summary>
    public static string Player(int number) => $"DesktopPlayer[{number}]";

    public Vector3 PlaceOf(string thing)
    {
        var place = Do("read", new { @object = thing, member = "Transform.Position" })!;
        return new Vector3((float)place["x"]!, (float)place["y"]!, (float)place["z"]!);
    }

    /// <summary>Turns the own player's look with the mouse, and a little downwards, so that a whole person fits the picture.</summary>
    public void LookAt(string own, string other, float degreesDown = 8, float degreesToTheLeft = 0)
    {
        const float DegreesPerPixel = 0.2f;
        var way = PlaceOf(other) - PlaceOf(own);
        var look = Do("read", new { @object = $"{own}/CameraHolder/Camera", member = "Transform.Angles" })!;
        var right = Math.IEEERemainder(float.RadiansToDegrees(MathF.Atan2(way.X, way.Z)) - degreesToTheLeft - (float)look["y"]!, 360);
        var down = Math.IEEERemainder(degreesDown - (float)look["x"]!, 360);
        Do("mouseDown", new { button = 1 });
        Do("look", new { x = right / DegreesPerPixel, y = -down / DegreesPerPixel });
        Do("mouseUp", new { button = 1 });
    }

    /// <summary>Puts the dot in the middle of the view on the thing's origin.</summary>
    public void AimAt(string own, string thing)
    {
        var way = PlaceOf(thing) - PlaceOf($"{own}/CameraHolder/Camera");
        LookAt(own, thing, float.RadiansToDegrees(MathF.Asin(-way.Y / way.Length())));
    }

    /// <summary>In a straight line and in ever shorter steps, until the own player is no farther from the thing than so much.</summary>
    public void WalkTo(string own, string thing, float metres)
    {
        const int MostSteps = 40;
        for (var step = 0; step < MostSteps; step++)
            if (!StepTowards(own, thing, metres)) return;
        throw Process.Failure($"does not get to {thing}");
    }

    /// <summary>One of those steps. False when the player stands so near already.</summary>
    public bool StepTowards(string own, string thing, float metres)
    {
        LookAt(own, thing);
        var left = (PlaceOf(thing) - PlaceOf(own)).Length() - metres;
        if (left <= 0) return false;
        Do("tap", new { key = "W", seconds = Math.Max(0.1, 0.6 * left / MetresPerSecond) });
        Wait(0.4);
        return true;
    }

    /// <summary>Also steps back: from too near, the look does not reach down to the floor. The distances are metres.</summary>
    public void StandBefore(string own, string thing, float least, float most)
    {
        const int MostSteps = 40;
        for (var step = 0; step < MostSteps; step++)
        {
            LookAt(own, thing);
            var distance = ((PlaceOf(thing) - PlaceOf(own)) with { Y = 0 }).Length();
            if (distance >= least && distance <= most) return;
            var ahead = distance - (least + most) / 2;
            Do("tap", new { key = ahead > 0 ? "W" : "S", seconds = 0.6 * MathF.Abs(ahead) / MetresPerSecond });
            Wait(0.4);
        }
        throw Process.Failure($"does not get to stand before {thing}");
    }

    public void WaitForAvatar(string player, int avatar) =>
        WaitUntil(player, "Windows_NetworkCharacterController", "LoadedAvatarId", avatar);

    /// <summary>With the tablet, back to the lobby.</summary>
    public void Leave()
    {
        if (_wearsHeadset) PressButton();
        else Do("tap", new { key = "T" });
        Click("Button_Leave");
        WaitFor("Dashboard_Panel");
        Space = null;
    }

    public string SavePicture(string file) => (string)Do("screenshot", new { file })!;

    public void Dispose() => Process.Dispose();

    /// <summary>Turns the wheel over a list until a row from further down stands clear of its lower edge, or the list ends.</summary>
    public void ScrollTo(string row)
    {
        const float Clear = 250;
        WaitFor(row);
        for (var last = float.NaN; Do("point", new { @object = row }) is { } place && (float)place["y"]! is < Clear and var y && y != last;)
        {
            last = y;
            Do("point", new { x = (float)place["x"]!, y = Clear });
            Do("scroll", new { y = -2 });
            Wait(0.4);
        }
    }

    private void FillInForm()
    {
        Click("Login_Identifier");
        Type(person.Number);
        Click("Login_Password");
        Type(DemoPerson.Password);
        Click("Login_Button");
    }
}
