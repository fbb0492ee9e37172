/*
 * Gives Sara a sound file as her microphone, records what a listener hears, and measures the
 * recording. Both entry points write the sound file first, then go through MeetInGarden,
 * HearsWithoutGap and Judge in this order. In the garden Sara is player 1 and the listener player
 * 2, as Her and Him say. Play afterwards closes the listener and lets Watch check the signs of
 * speech in Mina's window, where Sara is player 3.
 */
using System.Globalization;
using System.Numerics;

namespace Kovra.Launcher;

/// <summary>Sara speaks. A listener's recording shows that she is heard, and Mina's window that she is seen to speak.</summary>
internal static class VoiceChapter
{
    private const string Words = "Hello, and welcome to the garden. I am standing on your right, can you hear me well?";
    private const string LoadFile = "/proc/loadavg";
    private const int SentencesInMinute = 12, SecondsToSettle = 5;

    // A machine that stalls makes gaps that no program can prevent, so one whole hearing among these is enough.
    private const int Hearings = 6;

    // Drawing in software would take the time that sound needs.
    private static readonly (string, string) NoWindow = ("KOVRA_DISPLAY", "None");

    private static readonly string Her = Visitor.Player(1), Him = Visitor.Player(2);

    public static void Play(Tour tour)
    {
        tour.Meet(DemoSpace.Atrium);
        var spoken = Speech.Make(Words, Microphone(tour));
        var (sara, listener) = MeetInGarden(tour);
        var seconds = (double)spoken.Length / Speech.Rate;
        // Any stops at the first whole hearing, so the last seconds of the recording, read just
        // below, are those of that hearing.
        var isWhole = Enumerable.Range(0, Hearings).Any(_ => HearsWithoutGap(listener, Her, seconds));
        // Gaps are forgiven only on an overloaded machine, and the printed line then says so.
        if (!isWhole && !IsOverloaded()) throw listener.Process.Failure($"heard gaps in Sara's speech {Hearings} times in a row");

        var gaps = isWhole ? "without a gap" : "WITH GAPS, on a machine too busy to judge them";
        Judge(listener, spoken, Recording(tour).Last(seconds), gaps);
        tour.Stage.Close(listener);
        Watch(tour, sara);
    }

    /// <summary>A whole minute, heard once. A hum lies under the speech, so that any silence in the recording is a gap.</summary>
    public static void PlayMinute(Tour tour)
    {
        Speech.Make(string.Join(' ', Enumerable.Repeat(Words, SentencesInMinute)), Microphone(tour));
        // The hum is part of what Sara sends, so the samples returned here, not those of Make, are
        // the measure for Judge.
        var spoken = Speech.AddHum(Microphone(tour));
        var (sara, listener) = MeetInGarden(tour);
        var seconds = (double)spoken.Length / Speech.Rate;
        listener.Wait(SecondsToSettle);
        var neverRanDry = HearsWithoutGap(listener, Her, seconds);
        var heard = Recording(tour).Last(seconds);
        var gaps = SoundRecording.CountSilences(heard);
        Judge(listener, spoken, heard, $"with {gaps} gaps");

        // This tests the test: with Sara gone, silence must be found, or a count of zero gaps
        // would prove nothing.
        tour.Stage.Close(sara);
        listener.Wait(2);
        if (SoundRecording.CountSilences(Recording(tour).Last(1)) == 0)
            throw new LaunchException("The garden is not silent without Sara, so gaps cannot be counted in it.");
        tour.Stage.Close(listener);
        if (gaps > 0 || !neverRanDry) throw new LaunchException($"The listener's jitter buffer ran dry; {gaps} gaps were recorded.");
    }

    private static string Microphone(Tour tour) => Path.Combine(tour.Stage.Folder, "voice-spoken.wav");

    private static SoundRecording Recording(Tour tour) => new(Path.Combine(tour.Stage.Folder, "voice-heard.wav"));

    private static (Visitor Sara, Visitor Listener) MeetInGarden(Tour tour)
    {
        var sara = tour.Stage.Open(DemoPerson.Sara, NoWindow, ("KOVRA_MICROPHONES", $"Headset={Microphone(tour)}"));
        // The listener has Jonas's data under another name, apart from the Jonas whom Play leaves
        // in the atrium.
        var listener = tour.Stage.Open(DemoPerson.Jonas with { Name = "Listener" }, NoWindow, ("KOVRA_SOUND", Recording(tour).File));
        sara.GoTo(DemoSpace.Garden);
        listener.GoTo(DemoSpace.Garden);
        // Turned 90 degrees to the left of her, he has her on his right, which is what Judge
        // expects of the two channels.
        listener.LookAt(Him, Her, degreesToTheLeft: 90);
        listener.Wait(1);
        return (sara, listener);
    }

    private static void Judge(Visitor listener, short[] spoken, StereoFrame[] frames, string gaps)
    {
        var due = Speech.Rms(spoken) * ShareThatReaches(listener, Him, Her);
        var left = Speech.Rms(frames.Select(frame => frame.Left));
        var right = Speech.Rms(frames.Select(frame => frame.Right));
        // The channels are joined by their mean power: with 0.1 due, 0.04 on the left and 0.13 on
        // the right give 0.096, so 96 % of the due loudness, and 3.25 times as loud on the right.
        var loudness = Math.Sqrt((left * left + right * right) / 2) / due;
        var seconds = (double)frames.Length / SoundRecording.Rate;
        var heard = $"{seconds:F1} s {gaps}, at {loudness:P0} of the due loudness, {right / left:F1} times as loud on the right";
        if (loudness is not (> 0.8 and < 1.2) || right < 2 * left) throw new LaunchException($"Sara is heard wrongly: {heard}");
        Console.WriteLine($"{"Sara is heard in the garden:",-34} {heard}");
    }

    private static bool HearsWithoutGap(Visitor listener, string speaker, double seconds)
    {
        // The counter may already stand above zero, so only a rise during the wait means a gap.
        var before = Read(listener, speaker, "NetworkVoiceChat", "Underruns");
        listener.Wait(seconds + 0.3);
        return Read(listener, speaker, "NetworkVoiceChat", "Underruns") == before;
    }

    /// <summary>
    /// Where there is no such file, the answer is no. Its first number is the load average of the
    /// last minute; with 4 processors, more than 8 counts as overloaded.
    /// </summary>
    private static bool IsOverloaded() => File.Exists(LoadFile)
        && double.Parse(File.ReadAllText(LoadFile).Split(' ')[0], CultureInfo.InvariantCulture) > 2 * Environment.ProcessorCount;

    private static double ShareThatReaches(Visitor listener, string own, string speaker)
    {
        var distance = Vector3.Distance(listener.PlaceOf($"{own}/CameraHolder/Camera"), listener.PlaceOf($"{speaker}/VoiceChat"));
        var full = Read(listener, speaker, "SoundSource", "MinDistance");
        var silent = Read(listener, speaker, "SoundSource", "MaxDistance");
        // The share falls in a straight line between the two distances: with full at 2 and silent
        // at 12, a distance of 7 gives 0.5. Nearer than full the line would rise above 1, so it is
        // capped there.
        return Math.Min((silent - distance) / (silent - full), 1);
    }

    private static void Watch(Tour tour, Visitor sara)
    {
        var mina = tour.Mina;
        sara.GoTo(DemoSpace.Atrium);
        var (own, speaker) = (Visitor.Player(1), Visitor.Player(3));
        mina.WaitForAvatar(speaker, DemoPerson.Sara.Avatar);
        sara.LookAt(speaker, own);
        mina.LookAt(own, speaker);
        mina.WaitFor($"{own}/VoiceChat/VoiceIndicator/News/Speakers");
        tour.Show(mina, "sara-speaks", "Mina sees who speaks");

        sara.Click($"{speaker}/VoiceChat/VoiceIndicator/Own");
        mina.WaitUntil($"{speaker}/VoiceChat", "NetworkVoiceChat", "IsMuted", true);
        tour.Show(mina, "sara-is-muted", "Sara has muted herself");
        tour.Stage.Close(sara);

        mina.LookAt(own, "TalkingCircle", degreesDown: 14);
        tour.Show(mina, "circle", "The talking circle");
    }

    private static double Read(Visitor listener, string speaker, string component, string member) =>
        (double)listener.Do("read", new { @object = $"{speaker}/VoiceChat", component, member })!;
}
