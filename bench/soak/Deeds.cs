/*
 * Picks and carries out random deeds for one Guest, as its device allows. Guest.Live calls DoOne
 * again and again; that finds the own player, lists the room's active things and runs one deed,
 * which mostly picks its target from that list with Choose. Everything goes through the guest's
 * commands, and a refused one only answers false or null, so most deeds simply carry on. LetGo
 * comes at the very end. All chance comes from the guest's own Random.
 */
using System.Numerics;
using System.Text.Json.Nodes;

namespace Kovra.Bench;

/// <summary>
/// What a guest may do in any room. Nothing is tidied up after a deed, so the next one may begin in a seat, with a thing in the
/// hand, on a ride, or while a film is cast.
/// </summary>
internal sealed class Deeds
{
    private static readonly string[] Keys =
        ["Space", "T", "C", "R", "E", "Q", "PageUp", "Delete", "F1", "F2", "F3", "Y", "1", "2", "V", "LeftBracket", "RightBracket"];

    /// <summary>Whoever leaves does it by <see cref="Guest.Leave"/>.</summary>
    private static readonly string[] NotPressed = ["Button_Leave"];

    private readonly Guest _guest;
    private readonly (string Name, Action Do)[] _all;
    /// <summary>
    /// A snapshot, filled anew by LookRound before each deed and before each press on the tablet.
    /// Paths in it may be out of date as soon as something was pressed.
    /// </summary>
    private List<(string Path, string[] Components)> _room = [];
    /// <summary>
    /// Set by DoOne before a deed runs, which is why the deeds may use it without a check for null.
    /// </summary>
    private string? _own;

    public Deeds(Guest guest)
    {
        _guest = guest;
        // A deed listed twice is twice as likely: of the twelve entries for mouse and keys,
        // walking has two, so it comes up in one of six draws.
        _all = guest.Device switch
        {
            "Headset" => [("teleports", Teleport), ("sits", PointAndGrip), ("moves things", GripAndThrow), ("waves", Wave),
                ("uses the tablet", UseTablet), ("presses something", PressAnything)],
            "Phone" => [("walks", PushStick), ("taps", TapControls), ("uses the tablet", UseTablet), ("presses something", PressAnything)],
            _ => [("walks", Walk), ("walks", Walk), ("sits", Sit), ("takes something", Take), ("takes something", Take), ("draws", Draw),
                ("presses keys", PressKeys), ("uses the tablet", UseTablet), ("uses the tablet", UseTablet), ("shares a file", Share),
                ("presses something", PressAnything), ("goes to a special place", GoToSpecialPlace)],
        };
    }

    private Random Random => _guest.Random;

    public void DoOne()
    {
        // Outside a room there is no own player, and nothing is done.
        if ((_own = _guest.Own) == null) return;
        LookRound();
        var (name, deed) = _all[Random.Next(_all.Length)];
        // Written before the deed, so that the diary names it even if the deed throws.
        _guest.Note(name);
        deed();
    }

    /// <summary>Keys and buttons, so that everybody rests.</summary>
    public void LetGo()
    {
        // A deed may be cut short by an exception, as Walk between pressing and releasing
        // LeftShift, and leave something held down.
        foreach (var key in (string[])["W", "LeftShift", "V"]) _guest.Do("release", new { key });
        for (var button = 0; button < 2; button++) _guest.Do("mouseUp", new { button });
    }

    // ---- with mouse and keys ----

    private void Walk()
    {
        if (Choose("") is not { } goal) return;
        _guest.Hands.LookAt(_own!, goal);
        if (Random.Next(3) == 0) _guest.Do("press", new { key = "LeftShift" });
        if (Random.Next(3) == 0) _guest.Do("tap", new { key = "Space" });
        // W stands twice among the five letters, so two walks in five go towards the goal that was
        // just looked at.
        _guest.Do("tap", new { key = "WWASD"[Random.Next(5)].ToString(), seconds = 1.5 * Random.NextDouble() });
        _guest.Do("release", new { key = "LeftShift" });
    }

    private void Sit()
    {
        const float EyesAboveCushion = 1.15f;
        if (Choose("NetworkSit") is not { } seat) return;
        var distance = Approach(seat, 2.2f);
        // The angle comes from the distance really left, since Approach may stop early: 2.2 m give
        // about 28 degrees, 1.15 m give 45.
        _guest.Hands.LookAt(_own!, seat, float.RadiansToDegrees(MathF.Atan2(EyesAboveCushion, distance)));
        _guest.Do("click");
    }

    private void Take()
    {
        if (Choose("NetworkGrabbableObject") is not { } thing) return;
        Approach(thing, 2);
        _guest.Hands.AimAt(_own!, thing);
        _guest.Do("click");
        if (Random.Next(2) == 0) _guest.Do("scroll", new { y = Random.Next(-5, 6) });
        if (Random.Next(2) == 0) Walk();
        // Without this second click the thing may stay in the hand for the next deed.
        if (Random.Next(2) == 0) _guest.Do("click");
    }

    private void Draw()
    {
        _guest.Do("tap", new { key = "F3" });
        for (var i = 0; i < 20; i++)
            _guest.Do(i == 0 ? "mouseDown" : "point", new { x = Random.Next(200, 1000), y = Random.Next(150, 600) });
        _guest.Do("mouseUp");
        if (Random.Next(2) == 0) _guest.Do("tap", new { key = "F3" });
    }

    private void PressKeys()
    {
        foreach (var key in Random.GetItems(Keys, Random.Next(1, 6))) _guest.Do("tap", new { key, seconds = 0.5 * Random.NextDouble() });
    }

    private void GoToSpecialPlace()
    {
        string[] kinds = ["PortalTeleport", "RealmZone", "VoiceZone", "PlatformSurface", "FerrisWheelRotator", "ObstacleKnockback"];
        // The kind is drawn first, so each has the same chance however many things are of it. If
        // the room has none of that kind, nothing happens.
        if (Choose(Random.GetItems(kinds, 1)[0]) is { } place) Approach(place, 0.3f);
    }

    /// <summary>As far as the way is free. The answer is the distance that is left.</summary>
    private float Approach(string goal, float metres)
    {
        const float MetresPerSecond = 7.5f;
        for (var step = 0; ; step++)
        {
            _guest.Hands.LookAt(_own!, goal);
            // Height is left out, so a goal overhead counts as reached from below.
            var left = ((_guest.Hands.PlaceOf(goal) - _guest.Hands.PlaceOf(_own!)) with { Y = 0 }).Length();
            // Gives up after seven stretches, so that a blocked way cannot hold the guest for
            // ever; the answer may then be more than was asked for.
            if (left <= metres || step > 6) return left;
            // Walks only 70 % of what is left, so as not to overshoot: from 9.5 m to a goal of 2 m
            // it holds W for 0.7 s, then turns and measures again. The lower limit of 0.1 s keeps
            // the last stretches from becoming too short.
            _guest.Do("tap", new { key = "W", seconds = Math.Max(0.1, 0.7 * (left - metres) / MetresPerSecond) });
            _guest.Hands.Wait(0.2);
        }
    }

    // ---- with thumbs ----

    private void PushStick()
    {
        if (_guest.Ask("point", new { @object = "Joystick" }) is not { } middle) return;
        var (x, y) = ((float)middle["x"]!, (float)middle["y"]!);
        // Finger 1 stays on the stick while finger 2 drags elsewhere, so both act at once. Each
        // finger that began has to end, or it would still be down in the next deed.
        _guest.Do("touch", new { x, y, finger = 1, phase = "Began" });
        _guest.Do("touch", new { x = x + Random.Next(-50, 50), y = y + Random.Next(-20, 56), finger = 1, phase = "Moved" });
        _guest.Do("touch", new { x = 560, y = 230, finger = 2, phase = "Began" });
        _guest.Do("touch", new { x = 560 + Random.Next(-100, 100), y = 230 + Random.Next(-20, 20), finger = 2, phase = "Moved" });
        _guest.Hands.Wait(2 * Random.NextDouble());
        _guest.Do("touch", new { x = 560, y = 230, finger = 2, phase = "Ended" });
        _guest.Do("touch", new { x, y, finger = 1, phase = "Ended" });
    }

    private void TapControls()
    {
        var controls = _room.Where(thing => thing.Path.StartsWith("RoomSession/PhoneControls") && thing.Components.Contains("Button"));
        // Four draws that may repeat, so one control can be tapped several times.
        foreach (var (path, _) in Random.GetItems(controls.ToArray(), 4)) _guest.Do("touch", new { @object = path, finger = 2 });
    }

    // ---- with hands ----

    private void Teleport()
    {
        _guest.Do("hand", new { rotation = (int[])[Random.Next(10, 50), Random.Next(-60, 60), 0], stick = (int[])[0, 1] });
        _guest.Do("hand", new { stick = (int[])[0, 0] });
        // Gives -1, 0 or 1, so one time in three the stick is not pushed sideways at all.
        _guest.Do("hand", new { stick = (int[])[Random.Next(-1, 2), 0] });
        _guest.Do("hand", new { stick = (int[])[0, 0] });
    }

    private void PointAndGrip()
    {
        // Half the time it is a portal, though the diary says "sits" for both.
        if (Choose(Random.Next(2) == 0 ? "NetworkSit" : "PortalTeleport") is not { } thing) return;
        _guest.Do("hand", new { pointAt = thing, grip = 1 });
        _guest.Do("hand", new { grip = 0 });
    }

    private void GripAndThrow()
    {
        if (Choose("Headset_NetworkObjects", "NetworkGrabbableObject", "XRZelkaKnob") is not { } thing) return;
        _guest.Do("hand", new { touch = thing, seconds = 0.2 });
        _guest.Do("hand", new { grip = 1 });
        // Three times in four the grip opens with this movement, which throws the thing; otherwise
        // the hand keeps it.
        _guest.Do("hand", new { position = Spot(), seconds = 0.3, grip = Random.Next(4) == 0 ? 1 : 0 });
    }

    private void Wave()
    {
        _guest.Do("head", new { rotation = (int[])[Random.Next(-30, 30), Random.Next(-90, 90), 0] });
        foreach (var side in (string[])["Left", "Right"])
            _guest.Do("hand", new { side, position = Spot(), trigger = Random.Next(2), fingers = Random.Next(2) == 0, seconds = 0.4 });
    }

    /// <summary>
    /// Ranges from -0.5 to 0.5, from 0.8 to 1.8 and from 0.2 to 0.6.
    /// </summary>
    private double[] Spot() => [Random.NextDouble() - 0.5, 0.8 + Random.NextDouble(), 0.2 + 0.4 * Random.NextDouble()];

    // ---- with any device ----

    private void UseTablet()
    {
        // The home button tells whether the tablet is out already; only if it is not is it called.
        if (!_guest.Sees("Button_Home"))
        {
            if (_guest.Device == "Headset") _guest.Hands.PressButton();
            else _guest.Do("tap", new { key = "T" });
            _guest.Hands.Wait(0.7);
        }
        if (Random.Next(2) == 0) _guest.Press("Button_Home");
        for (var press = Random.Next(2, 9); press > 0; press--)
        {
            // Each press may change the page, so the widgets are looked up again before the next
            // one.
            LookRound();
            var widgets = _room.Where(thing => IsPressed(thing) && thing.Path.Contains("/TabletScreen/")).ToArray();
            if (widgets.Length == 0) return;
            PressOne(widgets);
        }
    }

    private void Share()
    {
        (string Kind, string File)[] files =
        [
            ("PDFs", "Meeting well.pdf"), ("PDFs", "Agenda.pdf"), ("Videos", "Balloons.mp4"), ("Videos", "Under the sea (360).mp4"),
            ("Images", "Valley.jpg"), ("Images", "Atrium.png"), ("Images", "Tiles.png"), ("Models", "Mina.glb"),
        ];
        var (kind, file) = files[Random.Next(files.Length)];
        if (!_guest.Sees("Button_Home")) _guest.Do("tap", new { key = "T" });
        _guest.Hands.Wait(0.7);
        // Each step shows up only after the one before it, so it is waited for up to three
        // seconds. The first that cannot be pressed ends the deed and leaves the tablet as it is.
        foreach (var step in (string[])["Button_Home", "App_Files", kind, $"File_{file}", "Cast", "Next"])
        {
            _guest.Do("wait", new { @object = step, atMost = 3 });
            if (!_guest.Press(step)) return;
        }
    }

    private void PressAnything()
    {
        var widgets = _room.Where(thing => IsPressed(thing) && !thing.Path.Contains("Tablet")).ToArray();
        if (widgets.Length > 0) PressOne(widgets);
    }

    private void PressOne((string Path, string[] Components)[] widgets)
    {
        var (path, components) = widgets[Random.Next(widgets.Length)];
        var done = _guest.Press(path);
        _guest.Note($"  {(done ? "presses" : "cannot press")} {path}");
        // Typed only after a successful press on a text field; the text mixes left-to-right and
        // right-to-left writing.
        if (done && components.Contains("TextField")) _guest.Do("type", new { text = "Hello سلام" });
        _guest.Hands.Wait(0.2);
    }

    private static bool IsPressed((string Path, string[] Components) thing) =>
        thing.Components.Any(component => component is "Button" or "Toggle" or "Slider" or "TextField" or "Dropdown")
        && !NotPressed.Any(thing.Path.EndsWith);

    /// <summary>Something of the room with one of these components; with "", anything that stands at its place.</summary>
    private string? Choose(params string[] components)
    {
        // One matching component is enough. Null means that nothing fits, and the callers then
        // drop the deed.
        var fitting = _room.Where(thing => components.Any(component => component == "" || thing.Components.Contains(component))).ToArray();
        return fitting.Length == 0 ? null : fitting[Random.Next(fitting.Length)].Path;
    }

    private void LookRound()
    {
        _room = [];
        var namesakes = new Dictionary<string, int>();
        foreach (var root in _guest.Ask("tree")?.AsArray() ?? [])
        {
            var name = (string)root!["name"]!;
            // Roots of the same name are told apart by number: three called Chair become Chair,
            // Chair[2] and Chair[3]. Inactive ones are counted too, although List then leaves them
            // out. Children get no number, so siblings of one name share a path.
            var number = namesakes[name] = namesakes.GetValueOrDefault(name) + 1;
            List(root, number == 1 ? name : $"{name}[{number}]");
        }
    }

    private void List(JsonNode thing, string path)
    {
        // Leaves out everything below an inactive thing as well, whatever the children say of
        // themselves.
        if (!(bool)thing["active"]!) return;
        _room.Add((path, [.. thing["components"]!.AsArray().Select(component => (string)component!)]));
        foreach (var child in thing["children"]?.AsArray() ?? []) List(child!, $"{path}/{(string)child!["name"]!}");
    }
}
