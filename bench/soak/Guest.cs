using System.Text.Json;
using System.Text.Json.Nodes;
using Kovra.Launcher;

namespace Kovra.Bench;

/// <summary>One person of the soak, with a client that is started again whenever it was killed. What it did stands in its diary.</summary>
internal sealed class Guest(Rehearsal stage, DemoPerson person, string device, Random random, params (string, string)[] settings)
{
    private static readonly int[] Spaces =
        [DemoSpace.Atrium, DemoSpace.Garden, DemoSpace.Cinema, DemoSpace.Playground, DemoSpace.Workshop];

    private readonly StreamWriter _diary =
        new(Path.Combine(stage.Folder, $"{person.Name.ToLowerInvariant()}-diary.txt")) { AutoFlush = true };

    private int _lives;
    private bool _wasKilled;

    public string Name => _lives == 1 ? person.Name : $"{person.Name} {_lives}";
    public string Device => device;
    public Random Random => random;
    public Visitor Hands { get; private set; } = null!;
    public Child Process => Hands.Process;

    /// <summary>How often a room was entered.</summary>
    public int Entries { get; private set; }

    public List<string> Faults { get; } = [];

    /// <summary>Does whatever comes to mind, here and in other rooms.</summary>
    /// <param name="deedsInRoom">About how many before this guest goes on to another room.</param>
    public void Live(DateTime until, int deedsInRoom)
    {
        var deeds = new Deeds(this);
        while (DateTime.Now < until)
        {
            Survive(() =>
            {
                if (Own == null) Enter(random.GetItems(Spaces, 1)[0]);
                deeds.DoOne();
                if (random.Next(deedsInRoom) == 0) Leave();
            });
        }
        Survive(deeds.LetGo);
    }

    /// <summary>
    /// Refusals are part of life, and so is a killed client, which starts again. One that ends by itself or no longer answers is a
    /// fault.
    /// </summary>
    public void Survive(Action act)
    {
        try
        {
            if (_lives == 0) Start();
            act();
        }
        // A killed client may have said half a sentence.
        catch (Exception trouble) when (trouble is LaunchException || _wasKilled)
        {
            if (!Process.HasEnded && !trouble.Message.Contains("does not answer"))
            {
                Note($"  could not: {trouble.Message.Split('\n')[0]}");
                return;
            }
            if (!_wasKilled) Faults.Add(trouble.Message);
            if (!Process.HasEnded) Process.Kill();
            stage.Close(Hands);
            Start();
        }
    }

    public void Kill()
    {
        Note("is killed");
        _wasKilled = true;
        Process.Kill();
    }

    public void Note(string deed) => _diary.WriteLine($"{DateTime.Now:HH:mm:ss} {deed}");

    /// <summary>The value, or null for none and for a refusal.</summary>
    public JsonNode? Ask(string command, object? arguments = null) => Try(command, arguments)?["value"];

    /// <summary>Whether it was done. In a room full of others much is refused.</summary>
    public bool Do(string command, object? arguments = null) => Try(command, arguments) != null;

    public bool Sees(string thing) => Do("wait", new { @object = thing, atMost = 0 });

    /// <summary>The own player, as the pilot calls it; null outside a room, and while the way in or back is not over.</summary>
    public string? Own
    {
        get
        {
            for (var number = 1; ; number++)
            {
                var player = $"{device}Player[{number}]";
                var isOwn = (bool?)Ask("read", new { @object = player, component = "NetworkObject", member = "IsLocalPlayer" });
                if (isOwn != false) return isOwn == null ? null : player;
            }
        }
    }

    /// <summary>From wherever the client is: a killed server or a host's kick may have led anywhere.</summary>
    public void Enter(int space)
    {
        Note($"goes to space {space}");
        for (var patience = DateTime.Now.AddMinutes(3); DateTime.Now < patience; Hands.Wait(0.3))
        {
            if (Own != null)
            {
                Entries++;
                Note("is in");
                return;
            }
            // In a room, on the way in, or waiting for a lost server: it comes out in one way or the other.
            if (Sees("RoomSession")) continue;
            try { TakeStepTo(space); }
            // Lists are filled anew, and panels change, under the hand.
            catch (LaunchException) when (!Process.HasEnded) { }
        }
        GiveUp($"has not come into space {space} within three minutes");
    }

    /// <summary>With whatever is in the hands, and whatever is under way.</summary>
    public void Leave()
    {
        Note("leaves");
        for (var patience = DateTime.Now.AddMinutes(2); DateTime.Now < patience;)
        {
            if (!Sees("RoomSession") && (Sees("Dashboard_Panel") || Sees("Login_Button"))) return;
            if (Sees("Button_Leave") && random.Next(4) > 0) Press("Button_Leave");
            // A phone's keyboard covers the tablet and takes all keys, until somebody taps beside it.
            else if (device == "Phone" && random.Next(3) == 0) Do("touch", new { x = 5, y = 395 });
            // What is in the way may be a seat, a 360 view, or a hand that has the tablet behind the back.
            else if (device != "Headset") Do("tap", new { key = random.GetItems((string[])["T", "T", "Space", "Y", "C"], 1)[0] });
            else if (random.Next(3) > 0 || !Press("View_Button"))
            {
                LookAhead();
                Hands.PressButton();
            }
            Hands.Wait(0.7);
        }
        GiveUp("cannot leave");
    }

    public bool Press(string thing) => Do(device == "Headset" ? "rayClick" : "click", new { @object = thing });

    private void TakeStepTo(int space)
    {
        if (device == "Headset")
        {
            LookAhead();
            // The lobby stands where its wearer has looked on coming out of a room.
            Do("head", new { lookAt = "Canvas/Screen" });
        }
        if (Sees("Login_Button")) Hands.SignIn();
        else if (Sees($"Space_{space}"))
        {
            Hands.ScrollTo($"Space_{space}");
            if (Press($"Space_{space}") && Press("Button_EnterSpace")) Hands.Wait(2);
        }
        else if (Sees("Dashboard_Panel")) Press("Spaces_Button");
    }

    /// <summary>In a headset, with empty hands. The right one is elsewhere each time: the card above the left may be in its way.</summary>
    private void LookAhead()
    {
        Do("head", new { rotation = (int[])[0, 0, 0] });
        Do("hand", new { side = "Left", position = (double[])[-0.2, 1.3, 0.4], grip = 0, trigger = 0 });
        var (right, up) = (random.NextDouble() - 0.4, 1.1 + 0.5 * random.NextDouble());
        Do("hand", new { position = (double[])[right, up, 0.2], grip = 0, trigger = 0 });
    }

    private void GiveUp(string why)
    {
        var fault = Process.Failure(why);
        File.WriteAllText(Path.Combine(stage.Folder, $"{Name.ToLowerInvariant()}-stuck.json"), $"{Ask("tree")}");
        Faults.Add(fault.Message);
        Kill();
        throw fault;
    }

    private void Start()
    {
        _lives++;
        _wasKilled = false;
        Note($"starts as {Name}");
        Hands = stage.Open(person with { Name = Name.Replace(' ', '-') },
        [
            ("KOVRA_DATA_FOLDER", Path.Combine(stage.Folder, person.Name.ToLowerInvariant())),
            ("KOVRA_DEVICE", device),
            ("KOVRA_MICROPHONES", "Headset=440"),
            .. settings,
        ]);
    }

    private JsonNode? Try(string command, object? arguments)
    {
        var words = JsonSerializer.SerializeToNode(arguments ?? new { })!.AsObject();
        words["do"] = command;
        var answer = JsonNode.Parse(Process.Ask(words.ToJsonString()))!;
        return (bool)answer["ok"]! ? answer : null;
    }
}
