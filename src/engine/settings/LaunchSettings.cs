/*
 * Holds one process's launch options as properties that start out with their defaults.
 * SettingsReader creates the record, finds the properties by reflection through SettingAttribute,
 * and overwrites them from the file and then from the environment. WindowSize and XrActive are
 * worked out whenever they are read, partly from Device, so the order in which settings arrive
 * does not matter to them. The enums name the choices of some settings, and PixelSize reads and
 * writes its own text form.
 */
namespace Kovra.Engine;

/// <summary>
/// How this process was asked to run. A value comes from the environment variable beside it, else from the file that
/// KOVRA_SETTINGS names, else it is the one written here. To add a setting, add a property with a name and a sentence,
/// and its line to docs/launch-settings.md; a test compares the two.
/// </summary>
public sealed record LaunchSettings
{
    // ---- this process ----

    [Setting("KOVRA_SETTINGS", "A text file with lines such as `KOVRA_NET_LOSS=5`. The environment wins over it. "
        + "Without it, `settings.txt` beside the program, if there is one.")]
    public string SettingsFile { get; init; } = "";

    [Setting("KOVRA_DATA_FOLDER", "Where this process keeps its saves and its log. Two processes never share one. Without it, "
        + "a folder of the user's own, one for each program.")]
    public string DataFolder { get; init; } = "";

    /// <summary>
    /// Switches go through SettingsReader.ReadSwitch, so `1`, `true`, `yes` and `on` turn this on
    /// in upper or lower case, and `0`, `false`, `no` and `off` turn it off. Other words leave it
    /// as it was and add a remark.
    /// </summary>
    [Setting("KOVRA_PILOT", "Reads commands on standard input and answers on standard output; see pilot.md.")]
    public bool Pilot { get; init; }

    /// <summary>
    /// Has no initializer, so the default is the enum's zero member, English.
    /// </summary>
    [Setting("KOVRA_LANGUAGE", "`English` or `Persian`, until somebody chooses in the settings.")]
    public InterfaceLanguage Language { get; init; }

    [Setting("KOVRA_SCENE", "The shipped scene that the client begins with.")]
    public string Scene { get; init; } = "Lobby_Windows";

    // ---- this device ----

    [Setting("KOVRA_DEVICE", "What the program takes this machine for: `Desktop`, `LinuxDesktop`, `Phone`, `Headset`, "
        + "`Editor` or `Server`. `Desktop` is the Windows desktop kind, also on Linux; `Editor` lets the scene choose.")]
    public DeviceKind Device { get; init; } = DeviceKind.Desktop;

    /// <summary>
    /// Nullable so that "not given" differs from "no": with the device `Headset`, leaving this out
    /// makes XrActive true, while `0` makes it false.
    /// </summary>
    [Setting("KOVRA_XR", "Whether a headset is worn. Without it, true for the device `Headset`.")]
    public bool? Xr { get; init; }

    [Setting("KOVRA_DISPLAY", "`Window`, `Offscreen` (draws, but shows nothing) or `None` (does not draw at all).")]
    public DisplayKind Display { get; init; } = DisplayKind.Window;

    [Setting("KOVRA_WINDOW_SIZE", "Width and height of the window in pixels. That of a phone has 400x840, and turns with the scene.")]
    public PixelSize WindowSize
    {
        // The zero size stands for "not given", and PixelSize.TryParse refuses zeros, so no
        // setting can produce it by accident. The fallback is chosen on reading and not stored:
        // with Device set to Phone and no size this gives 400x840, even if Device was set later,
        // while a given 800x600 wins on a phone too.
        get => field != default ? field : Device == DeviceKind.Phone ? new(400, 840) : new(1280, 720);
        init;
    }

    [Setting("KOVRA_SOUND", "Where the sound goes: `device`, `none`, or the path of a WAV file to write.")]
    public string Sound { get; init; } = "device";

    [Setting("KOVRA_MICROPHONES", "Microphones to simulate in place of the machine's own: names with a sound file or a tone in "
        + "hertz, as in `Desk=voice.wav;Headset=440`. `@16000,8000` after it lists the only rates that it takes to, "
        + "`@44100!` the one that it records at whatever is wished for. `none` for a machine without any.")]
    public string Microphones { get; init; } = "";

    // ---- the network ----

    [Setting("KOVRA_NET_LOSS", "Percent of the packets to lose on purpose, for trying a bad network.")]
    public float NetLoss { get; init; }

    [Setting("KOVRA_NET_DELAY", "Milliseconds by which packets are held back on purpose.")]
    public float NetDelay { get; init; }

    /// <summary>
    /// Comes on top of NetDelay: with 50 there and 20 here, a packet is held for 50 to 70
    /// milliseconds.
    /// </summary>
    [Setting("KOVRA_NET_JITTER", "Up to so many milliseconds more for each packet, so that they overtake each other.")]
    public float NetJitter { get; init; }

    [Setting("KOVRA_NET_CONNECT_TIMEOUT", "Seconds that a client waits for a room server's first answer. `./run` gives it 180.")]
    public float NetConnectTimeout { get; init; } = 4;

    [Setting("KOVRA_NET_ADDRESS",
        "The address of this machine at which a room server listens, as in `127.0.0.1`. Without it, all of them.")]
    public string NetAddress { get; init; } = "";

    [Setting("KOVRA_SERVER_KEY_FILE", "The PEM file with the private key by which a room server proves who it is; see room-server.md.")]
    public string ServerKeyFile { get; init; } = "";

    [Setting("KOVRA_SERVER_PUBLIC_KEY", "The public half of that key, in base64. A client that has it sends nothing to a room server "
        + "with another key, or with none. Without it, whoever answers is trusted.")]
    public string ServerPublicKey { get; init; } = "";

    [Setting("KOVRA_PLAIN_HTTP", "Hosts of your own network that may be reached over plain http, as in `media.lan,192.168.1.20`. "
        + "Whoever else is on that network can read and change what passes, and take the user's token.")]
    public string PlainHttp { get; init; } = "";

    // ---- the services around the program ----

    [Setting("KOVRA_BACKEND", "The account backend.")]
    public string Backend { get; init; } = "http://127.0.0.1:8000";

    [Setting("KOVRA_ROOM_LOOKUP", "The service that finds a room by its name.")]
    public string RoomLookup { get; init; } = "http://127.0.0.1:5000/";

    [Setting("KOVRA_CONTENT", "The service that rooms, people and media are loaded from.")]
    public string Content { get; init; } = "http://127.0.0.1:8100";

    [Setting("KOVRA_SCRIPTS", "The service that room scripts are loaded from. Without it, `/Lua/` at the content service.")]
    public string Scripts { get; init; } = "";

    [Setting("KOVRA_SCRIPT_FOLDER", "Reads room scripts from this folder in place of the service, and shows their debug lines.")]
    public string ScriptFolder { get; init; } = "";

    [Setting("KOVRA_ROOM", "The room that the room server opens: its name, or its address in the catalog.")]
    public string Room { get; init; } = "Atrium";

    [Setting("KOVRA_LOAD_TEST", "A room server lets its guests fill the room with bots, and a client opens the panel for it; "
        + "see load-test.md.")]
    public bool LoadTest { get; init; }

    /// <summary>
    /// Nullable so that a run with the code 0 can be told from no run at all.
    /// </summary>
    [Setting("KOVRA_LOAD_TEST_RUN", "The load test that a client runs by itself once it is in a room, by its code. "
        + "The client ends with it.")]
    public int? LoadTestRun { get; init; }

    // ---- outside services ----

    [Setting("KOVRA_STAND_INS", "The local stand-ins for outside services, which `./run` starts. They serve where no key is given.")]
    public string StandIns { get; init; } = "";

    [Setting("KOVRA_GATEWAY", "The gateway that hears, thinks and speaks for characters, ending in `/v1`; see characters.md.")]
    public string Gateway { get; init; } = "";

    [Setting("KOVRA_GATEWAY_KEY", "Your key for it.")]
    [Secret] public string GatewayKey { get; init; } = "";

    [Setting("KOVRA_VECTOR_DB", "The vector database in which characters look things up.")]
    public string VectorDb { get; init; } = "";

    [Setting("KOVRA_VECTOR_DB_KEY", "Your key for it, if it wants one.")]
    [Secret] public string VectorDbKey { get; init; } = "";

    [Setting("KOVRA_REALTIME", "The realtime speech service, as `wss://` and its host. With a key alone, that of OpenAI.")]
    public string Realtime { get; init; } = "";

    [Setting("KOVRA_REALTIME_KEY", "Your key for it.")]
    [Secret] public string RealtimeKey { get; init; } = "";

    /// <summary>What stands after the program's name on its command line.</summary>
    public IReadOnlyList<string> Arguments { get; init; } = [];

    /// <summary>A headset is worn.</summary>
    public bool XrActive => Xr ?? Device == DeviceKind.Headset;

    /// <summary>What was wrong with the given values, in sentences for the log. The wrong ones were left out.</summary>
    public IReadOnlyList<string> Remarks { get; internal set; } = [];

    /// <summary>A record would print all that it holds, keys too.</summary>
    public override string ToString() => nameof(LaunchSettings);
}

/// <summary>
/// Two members change what other properties give when nothing is set: Phone the size in WindowSize,
/// Headset the answer of XrActive. The sentence of KOVRA_DEVICE lists these names for the user, so
/// a change here belongs there as well.
/// </summary>
public enum DeviceKind { Desktop, LinuxDesktop, Phone, Headset, Editor, Server }

/// <summary>
/// English has to stay first: Language relies on the zero value for its default.
/// </summary>
public enum InterfaceLanguage { English, Persian }

/// <summary>
/// The default is spelled out at Display, so the order here does not decide it.
/// </summary>
public enum DisplayKind { Window, Offscreen, None }

/// <summary>Written as 1280x720.</summary>
public readonly record struct PixelSize(int Width, int Height)
{
    /// <summary>
    /// Only the returned flag tells whether the size may be used: numbers that parse but are out of
    /// range, as in 0x720, are still in the out value when this gives false.
    /// </summary>
    public static bool TryParse(string text, out PixelSize size)
    {
        size = default;
        // Exactly two parts are needed: `1280X720` passes, while `1280` gives one part and
        // `1280x720x2` three, and both are refused.
        var parts = text.Split('x', 'X');
        // int.TryParse allows spaces around a number, so `1280 x 720` is read as well.
        if (parts.Length != 2 || !int.TryParse(parts[0], out var width) || !int.TryParse(parts[1], out var height)) return false;
        size = new PixelSize(width, height);
        // Both sides must lie within 1 to 16384, ends included. Refusing zero also keeps the
        // default value free to mean "not given" in LaunchSettings.WindowSize.
        return width is > 0 and <= 16384 && height is > 0 and <= 16384;
    }

    /// <summary>
    /// Gives the form that TryParse takes back, in place of the text that a record struct would
    /// generate. SettingsReader.Write ends up here when a remark names the size that stays.
    /// </summary>
    public override string ToString() => $"{Width}x{Height}";
}

/// <summary>The variable that sets a property of <see cref="LaunchSettings"/>, and its line in the list of settings.</summary>
[AttributeUsage(AttributeTargets.Property)]
public sealed class SettingAttribute(string variable, string meaning) : Attribute
{
    /// <summary>
    /// Must differ from property to property: SettingsReader uses it as a dictionary key and adds
    /// it with Add, which throws on a duplicate, so every read of the settings would fail.
    /// </summary>
    public string Variable { get; } = variable;
    public string Meaning { get; } = meaning;
}
