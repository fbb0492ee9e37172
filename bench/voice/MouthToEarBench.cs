using Kovra.Engine;
using Kovra.Launcher;

namespace Kovra.Bench;

/// <summary>
/// From a click in a simulated microphone to the same click in the listener's output. The buffers of a real microphone and a
/// real sound card come on top.
/// </summary>
internal sealed class MouthToEarBench(VoiceStage stage)
{
    // Longer than any delay, so that a click that is heard belongs to the last one that was made.
    private const double SecondsPerClick = 3;
    private const double ClickTime = 0.2, ClickSeconds = 0.01;
    private const float ClickLevel = 0.8f, VoiceLevel = 0.05f, HeardLevel = 0.25f;

    private readonly List<double> _heard = [];
    private volatile bool _isOver;

    public static void Run(Servers servers, string folder, int seconds)
    {
        var file = Path.Combine(folder, "clicks.wav");
        WriteClicks(file);
        Console.WriteLine("each way   loss   microphone to ear: median   worst   gaps a minute");
        foreach (var line in ((int LossPercent, int DelayMs)[])[(0, 0), (0, 50), (1, 50), (5, 50), (20, 50)])
        {
            using var stage = new VoiceStage(servers, folder, line);
            Console.WriteLine($"{line.DelayMs,5} ms  {line.LossPercent,3} %  {new MouthToEarBench(stage).Measure(file, seconds)}");
        }
    }

    /// <summary>A click, a hum that stands for a sentence, and a pause.</summary>
    private static void WriteClicks(string file)
    {
        var samples = new float[(int)(SecondsPerClick * Sound.Rate)];
        for (var i = 0; i < samples.Length; i++)
        {
            var time = (double)i / Sound.Rate;
            var level = time is >= ClickTime and < ClickTime + ClickSeconds ? ClickLevel : time is > 0.4 and < 2.6 ? VoiceLevel : 0;
            samples[i] = level * (float)Math.Sin(Math.Tau * 500 * time);
        }
        using var writer = new WavWriter(file, 1, Sound.Rate);
        writer.Write(samples);
    }

    private string Measure(string file, int seconds)
    {
        var listener = stage.Enter(DemoPerson.Jonas);
        var mixer = Sound.MixByHand();
        var device = new Thread(() => Listen(mixer)) { Priority = ThreadPriority.AboveNormal };
        device.Start();
        var speaker = stage.Enter(DemoPerson.Mina);
        stage.Run(2);

        speaker.Enter();
        Microphones.Simulate($"Clicks={file}");
        NetworkVoiceChat.Local!.StartMicrophone();
        var firstClick = stage.FrameTime + ClickTime;
        stage.Run(1);
        listener.Enter();
        var voice = Search.All<NetworkVoiceChat>().Single(voice => !voice.IsLocalPlayer);
        var before = voice.Underruns;
        stage.Run(seconds);
        var gaps = voice.Underruns - before;
        _isOver = true;
        device.Join();

        var delays = _heard.Select(time => 1000 * ((time - firstClick) % SecondsPerClick)).Order().ToList();
        return delays.Count == 0
            ? "no click was heard"
            : $"{delays[delays.Count / 2],23:F0} ms {delays[^1],4:F0} ms  {gaps * 60.0 / seconds,14:F0}";
    }

    /// <summary>Plays the part of the sound card.</summary>
    private void Listen(Mixer mixer)
    {
        var block = new float[2 * Sound.BlockFrames];
        for (var due = stage.Now; !_isOver; due += (double)Sound.BlockFrames / Sound.Rate)
        {
            Thread.Sleep(TimeSpan.FromSeconds(Math.Max(due - stage.Now, 0)));
            mixer.Mix(block);
            var click = Array.FindIndex(block, sample => Math.Abs(sample) > HeardLevel);
            var time = stage.Now + click / 2.0 / Sound.Rate;
            if (click >= 0 && (_heard.Count == 0 || time - _heard[^1] > SecondsPerClick / 3)) _heard.Add(time);
        }
    }
}
