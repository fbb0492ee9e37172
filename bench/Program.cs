/*
 * Chooses from the command line what this process does: run the whole table of subjects, run one
 * by name, or play a helper that fills another benchmark's server with clients. With no arguments
 * RunAll starts this same program once for each subject, with the subject's name as the argument,
 * so each child comes back through the switch and ends in that subject's Run. The exit code is
 * what a child reports to its parent. Culture and log are set before the switch, so they hold in
 * every branch.
 */
using System.Diagnostics;
using System.Globalization;
using System.Runtime.InteropServices;
using Kovra.Bench;
using Kovra.Engine;

// This table serves the lookup by name, the order of a full run and the help text. Words is only
// printed: each Run reads its own arguments and has to cope with none, because a full run passes
// none. "things", for example, then counts 100.
Subject[] subjects =
[
    new("engine", "", "ticks, searches and garbage of a large scene", _ => SceneBench.Run()),
    new("physics", "", "a step with moving boxes and walking people", _ => PhysicsBench.Run()),
    new("things", "[COUNT]", "what things at rest cost a server and a client",
        words => ThingsBench.Run(int.Parse(words.FirstOrDefault("100")))),
    new("rides", "", "what a large fair costs a server and a client", _ => RidesBench.Run()),
    new("strokes", "", "joining and drawing a room full of strokes and notes", _ => StrokesBench.Run()),
    new("documents", "", "making objects from templates, reading a scene", _ => TemplateBench.Run()),
    new("animation", "", "moving the bones of a crowd", _ => WalkersBench.Run()),
    new("body", "", "posing the body of a headset from head and hands", _ => BodySolverBench.Run()),
    new("interface", "", "a change on a screen full of widgets", _ => CanvasBench.Run()),
    new("sound", "", "mixing the voices of a room", _ => MixingBench.Run()),
    new("characters", "[Guide|Host]", "from the end of a question to the first sound of its answer", CharactersBench.Run),
    new("video", "", "playing a 720p film", _ => VideoBench.Run()),
    new("tablet", "", "opening the tablet and its apps, and the tablets of a hundred others", _ => TabletBench.Run()),
    new("media", "[ROOM]", "page turns, films, pictures, models, skies and the 360 view as they arrive", MediaBench.Run),
    new("scripts", "", "a room's Lua scripts in every frame", _ => ScriptsBench.Run()),
    new("netcode", "[PEOPLE SPEAKING SECONDS [lossy|narrow]]", "a server that passes on the poses and words of hundreds", RoomLoad.Run),
    new("crowd", "[PEOPLE SPEAKING SECONDS [drawn]]", "the shipped room server with hundreds who walk, look and speak", RoomLoad.RunReal),
    new("flood", "[WORD]", "what honest guests feel of one who floods", words => FloodBench.Run(words.FirstOrDefault(""))),
    new("voice", "[delay|crowd|class [SECONDS]]", "from microphone to ear, a client that hears thirty, and a class", VoiceBench.Run),
    new("drawing", "[ROOM]", "a frame with more and more people in view", DrawingBench.Run),
    new("rooms", "[ROOM]", "a frame of each room from all sides, with pictures", RoomsBench.Run),
    new("files", "[FOLDER]", "the models, avatars, films and PDF files of a folder, and why some are refused", FilesBench.Run),
    new("roomloading", "[ROOM]", "from the lobby into a room", words => EnteringBench.Run(words.FirstOrDefault("Atrium"))),
    new("players", "[BOTS]", "client and server of a room full of walkers",
        words => FullRoomBench.Run(int.Parse(words.FirstOrDefault("50")))),
    new("headsets", "[BOTS]", "the same with headsets that never keep still; ten should stay under 80 KB/s",
        words => FullRoomBench.Run(int.Parse(words.FirstOrDefault("10")), DeviceKind.Headset)),
    new("soak", "[MINUTES [SEED]]", "whether all holds while real clients do random things in all rooms", SoakBench.Run),
];

// Numbers are read and written alike on every machine.
CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
// The usual lines of the log would bury the numbers.
Log.ToConsole = false;
// Errors still get through with the console log off. They go to the error stream, so numbers sent
// to a file stay free of them.
Log.Written += static (level, text) =>
{
    // Only the first line is kept, which leaves out a stack trace. Split gives at least one piece
    // even for an empty text, so [0] exists.
    if (level == LogLevel.Error) Console.Error.WriteLine(text.Split('\n')[0]);
};

// The helper cases come first and match by word and exact number of arguments. With a wrong count
// they fall through to the lookup by name and from there to the help text.
switch (args)
{
    case []:
        return RunAll();
    case ["people", var kind, .. var numbers]: // A process of people for the servers of "netcode" and "crowd".
        new Crowd(kind, [.. numbers.Select(int.Parse)]).Run();
        return 0;
    case ["bots", var count, var port]: // A process of clients for the room server of "players".
        // A count or port that is no number throws, and so does a port above 65535, which does not
        // fit a ushort.
        Bots.Run(int.Parse(count), ushort.Parse(port));
        return 0;
    case ["flooder", var kind, var port]: // The harmful guest of "flood".
        Flooder.Run(kind, ushort.Parse(port));
        return 0;
    case ["talkers", var count, var port, var speech, var isClass]: // A process of speakers for the listener of "voice".
        Talkers.Run(int.Parse(count), ushort.Parse(port), speech, bool.Parse(isClass));
        return 0;
    // Array.Find gives null for an unknown name, the pattern then fails and the default case
    // answers. The comparison is case-sensitive.
    case [var name, .. var words] when Array.Find(subjects, subject => subject.Name == name) is { } subject:
        Console.WriteLine($"== {subject.Name}: {subject.Measures}");
        subject.Run(words);
        // This is 0 unless something set it during the run, so a subject can report failure
        // without throwing.
        return Environment.ExitCode;
    default:
        Console.WriteLine("./run bench measures all of these in turn; ./run bench NAME measures one. See docs/speed.md.");
        // The name and its words are padded to 50 characters to align the column. The longest
        // entry, "netcode", takes 48, and a longer one would push its description to the right.
        foreach (var subject in subjects) Console.WriteLine($"  {$"{subject.Name} {subject.Words}",-50}{subject.Measures}");
        // Asking for the list is a success. Anything unknown gives 2, apart from the 1 of a full
        // run with failures.
        return args is ["list" or "help"] ? 0 : 2;
}

// Each in a process of its own: none finds its code warmed up by another, and one that fails does not stop the rest.
int RunAll()
{
    Console.WriteLine($"{RuntimeInformation.OSDescription}, {Environment.ProcessorCount} cores, {RuntimeInformation.FrameworkDescription}");
    var failures = new List<string>();
    foreach (var subject in subjects)
    {
        // Output is not redirected, so the child writes straight to this console.
        using var process = Process.Start(Environment.ProcessPath!, [subject.Name]);
        // Waiting here keeps the subjects from running side by side and taking each other's cores.
        process.WaitForExit();
        if (process.ExitCode != 0) failures.Add(subject.Name);
    }
    if (failures.Count > 0) Console.Error.WriteLine($"These could not be measured: {string.Join(", ", failures)}.");
    return failures.Count > 0 ? 1 : 0;
}

/// <param name="Words">What may follow its name on the command line.</param>
internal sealed record Subject(string Name, string Words, string Measures, Action<string[]> Run);
