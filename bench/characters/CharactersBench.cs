using System.Diagnostics;
using Kovra.Engine;
using Kovra.Launcher;
using Kovra.Npc;
using Kovra.Npc.Realtime;

namespace Kovra.Bench;

/// <summary>
/// From letting go of the key to the first sound of the answer, in real time at 60 frames a second. With scripted stand-ins
/// hearing and speaking take next to no time, so what remains there is at most the program's own share.
/// </summary>
internal static class CharactersBench
{
    // All with different answers, so that none comes from the service's cache. The first warms both sides up.
    private static readonly string[] Questions =
    [
        "Hello, good morning!", "How do I share my slides?", "Where can I sit down?", "Can we watch a video?", "How do I leave?",
        "Can I invite a friend?",
    ];

    public static void Run(string[] templates)
    {
        var folder = Directory.CreateTempSubdirectory("kovra-characters-");
        Console.WriteLine("character  service   first turn  then median  slowest  longest frame  garbage of the sound thread");
        foreach (var template in templates is [] ? ["Guide", "Host"] : templates)
            foreach (var isScripted in new[] { false, true })
                Measure(template, isScripted, folder.FullName);
        folder.Delete(recursive: true);
    }

    private static void Measure(string template, bool isScripted, string folder)
    {
        string[] arguments = ["--port", "0", "--end-with-input", .. isScripted ? ["--scripted"] : Array.Empty<string>()];
        using var service = new Child("stand-ins", folder, Programs.Command(Programs.StandIns, arguments));
        var address = service.ReadLine()["ready ".Length..];
        using var world = new World(new LaunchSettings { StandIns = address, DataFolder = folder, Display = DisplayKind.None });
        using var player = new RealTime(world);
        new SceneObject("Ear").Add<SoundListener>();
        var character = Resources.Shipped.Load<Template>(template)!.Instantiate().Find<TalkingCharacter>()!;

        var file = Path.Combine(folder, "question.wav");
        var times = new List<double>();
        foreach (var question in Questions)
        {
            SpokenQuestion.Save(address, question, file);
            Microphones.Simulate($"Question={file}");
            // A connect opens the microphone anew, which then says the question from its beginning.
            if (character is RealtimeNpcTalker talker) player.Await(talker.ConnectAsync());
            player.Until(() => character.State == TalkState.Ready);
            if (times.Count <= 1) player.LongestFrame = 0;
            times.Add(Ask(player, character, WavFile.Read(question, File.ReadAllBytes(file)).Seconds));
            if (character.Answer.StartsWith("I do not know")) Console.WriteLine($"  (not understood: {question})");
        }
        var later = times.Skip(1).Order().ToList();
        Console.WriteLine($"{template,-9}  {(isScripted ? "scripted" : "real"),-8}  {times[0],7:F0} ms  {later[later.Count / 2],8:F0} ms  "
            + $"{later[^1],4:F0} ms  {player.LongestFrame,10:F1} ms  {player.SoundGarbage} bytes");
    }

    private static double Ask(RealTime player, TalkingCharacter character, float seconds)
    {
        var input = World.Current.Input;
        var end = Time.UnscaledNow + seconds;
        input.FeedKey(character.pushToTalkKey, true);
        player.Until(() => Time.UnscaledNow >= end);
        player.FirstSound = 0;
        var released = Stopwatch.GetTimestamp();
        input.FeedKey(character.pushToTalkKey, false);
        player.Until(() => player.FirstSound != 0);
        player.Until(() => character.State == TalkState.Ready);
        return Stopwatch.GetElapsedTime(released, player.FirstSound).TotalMilliseconds;
    }
}
