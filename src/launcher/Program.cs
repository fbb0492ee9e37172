/*
 * Turns the command line into one launcher action and its result into the exit code of the
 * process. The list patterns are tried from top to bottom, and whatever matches none of them ends
 * in Explain. Commands wrapped in WithContent pack the content first; if that gives a code other
 * than 0, it becomes the exit code and the command itself does not run.
 */
using Kovra.Launcher;
using static Kovra.Launcher.Programs;

// The indentation of the closing quotes is cut from each line, so no line of text may start
// further left than they do.
const string Usage = """
    ./run            Kovra with its services and a server for each space in use; closing the window ends them all
    ./run --join     another window, signed in as another demo person, while Kovra runs
    ./run headset    the same in a simulated headset, or with "phone" on a phone; also as in "./run --join phone"
    ./run add FILE   puts a picture, film, PDF or model of yours among the files on the tablets, while Kovra runs
    ./run tour       two demo people sign in and meet under a virtual screen, and leave pictures of it
    ./run tour NAME  only that chapter of the tour, as in "./run tour atrium"
    ./run try NAME   a room of your own in the place of the Atrium; see docs/make-a-room.md
    ./run load-test  a room to fill with bots, and the panel for it; with the code of a test, as in "./run load-test 20",
                     it runs without a window and leaves a report; see docs/load-test.md
    ./run gallery    every widget, material and effect of the engine in one scene
    ./run bench      measures how fast all of it is; "./run bench list" names the single measurements
    ./run content    packs rooms, people and media; "./run" does that by itself
    """;

try
{
    // A number must be tried before a room name: "load-test 20" parses and runs test 20,
    // "load-test Meadow" fails the guard and opens that room, and "load-test Meadow x" falls
    // through to Explain.
    return args switch
    {
        ["content", .. var rest] => BuildContent(rest),
        [] => Desk.Start(),
        [var device and ("phone" or "headset")] => Desk.Start(device),
        ["--join" or "join"] => Desk.Join(),
        ["--join" or "join", var device and ("phone" or "headset")] => Desk.Join(device),
        ["add", _, ..] => OwnFiles.Add(Desk.FindServers()["KOVRA_BACKEND"], args[1..]),
        ["tour", .. var chapters] => WithContent(() => Tour.Take(chapters)),
        ["try", var room] => WithContent(() => Desk.Try(room)),
        ["load-test"] => WithContent(() => LoadTest.Open()),
        ["load-test", var code] when int.TryParse(code, out var number) => WithContent(() => LoadTest.Open(number)),
        ["load-test", var room] => WithContent(() => LoadTest.Open(room: room)),
        ["load-test", var room, var code] when int.TryParse(code, out var number) => WithContent(() => LoadTest.Open(number, room)),
        ["gallery"] => WithContent(Desk.OpenGallery),
        ["bench", .. var rest] => WithContent(() => RunToEnd(Bench, rest)),
        _ => Explain(),
    };
}
catch (Exception failure) when (failure is LaunchException or IOException or UnauthorizedAccessException)
{
    // Also a full disk, or a folder that "sudo ./run" has made.
    Console.Error.WriteLine(failure.Message);
    // Other kinds of exception are not caught here and end the process with their stack trace.
    return 1;
}

int Explain()
{
    Console.WriteLine(Usage);
    // Help that was asked for counts as success; a mistyped command, or "add" without a file,
    // gives 2, apart from the 1 of a failed launch.
    return args is ["help" or "--help" or "-h"] ? 0 : 2;
}
