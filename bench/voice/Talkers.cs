/*
 * Runs many clients on one loop, each in a world of its own. Run encodes the speech once, lets the
 * clients enter one after another, and steps all the worlds about 50 times a second. Standard
 * input steers it: the first line starts the speech, and the end of input ends the loop, after
 * which the worlds are disposed.
 */
using System.Diagnostics;
using Kovra.Engine;
using Kovra.Launcher;

namespace Kovra.Bench;

/// <summary>
/// Real clients, many in one process, that all speak once a line comes on standard input. So that one core can carry them, the
/// speech is encoded once and they listen to nobody. A class sits in headsets, and shares one account.
/// </summary>
internal static class Talkers
{
    private const int FramesPerSecond = 50;

    public static void Run(int count, ushort port, string speechFile, bool isClass)
    {
        var packets = Encode(Speech.Read(speechFile));
        var device = isClass ? DeviceKind.Headset : DeviceKind.Desktop;
        var settings = SettingsReader.Read() with { Display = DisplayKind.None, Device = device };
        var worlds = new List<World>();
        var entry = Task.CompletedTask;
        // Read on another thread, so that the worlds go on while it waits. The line is written
        // back as the answer to whoever sent it.
        var cue = Task.Run(() => Console.WriteLine(Console.ReadLine()));
        // Reads on only after the cue, so that the two never compete for the first line.
        var end = cue.ContinueWith(_ => Console.In.ReadToEnd(), TaskScheduler.Default);
        var clock = Stopwatch.StartNew();
        for (var (frame, last) = (0L, 0.0); !end.IsCompleted;)
        {
            // One client at a time: the next is made only when the entry of the one before has
            // completed.
            if (worlds.Count < count && entry.IsCompleted)
            {
                worlds.Add(new World(settings with { DataFolder = Path.Combine(settings.DataFolder, $"{worlds.Count}") }));
                entry = isClass
                    ? Bots.Enter(worlds[^1], DemoPerson.David, port)
                    : Bots.EnterAsNewcomer(worlds[^1], DemoPerson.Jonas.Avatar, port);
                StopListening();
            }
            var now = clock.Elapsed.TotalSeconds;
            var due = (long)(now * FramesPerSecond);
            foreach (var (number, world) in worlds.Index())
            {
                // The local voice chat below is that of the world entered last, so this must come
                // before it.
                world.Enter();
                // Sends what has come due since the last round: from frame 100 to 103 these are
                // 100, 101 and 102. Frames before the cue pass unsent and are not made up for. The
                // shift by 37 for each client keeps them from all saying the same at once.
                for (var next = frame; next < due && cue.IsCompleted; next++)
                    NetworkVoiceChat.Local?.CmdSendVoiceOpus(packets[(int)((next + 37 * number) % packets.Count)]);
                if (isClass) Bots.Gesture(world, number, (float)(now - last));
                else world.Step((float)(now - last));
            }
            frame = due;
            last = now;
            // Wakes a twentieth of a frame after the next one is due, so that rounding down does
            // not give the old number again: after frame 100 that is at 2.021 s. A round that took
            // too long is followed by no sleep.
            Thread.Sleep(TimeSpan.FromSeconds(Math.Max((due + 1.05) / FramesPerSecond - clock.Elapsed.TotalSeconds, 0)));
        }
        foreach (var world in worlds) world.Dispose();
    }

    private static void StopListening()
    {
        var rules = KovraRoomSettings.Instance ?? new SceneObject("Rules").Add<KovraRoomSettings>();
        rules.voiceMode = RoomVoiceMode.Voice3D;
        rules.voice3DMaxDistance = 0;
    }

    private static List<byte[]> Encode(short[] speech)
    {
        var samples = Resampler.Convert(Array.ConvertAll(speech, SoundSamples.Pcm16ToFloat), Speech.Rate, Sound.Rate);
        var pcm = Array.ConvertAll(samples, SoundSamples.FloatToPcm16);
        var codec = VoiceOpusCodec.CreateEncoderDecoder(Sound.Rate, 1, 24000);
        var size = VoiceOpusCodec.FrameSizeForSampleRate(Sound.Rate);
        var packets = new List<byte[]>();
        // Only whole frames are encoded. With a size of 960, 2500 samples give two packets, and
        // the last 580 are dropped.
        for (var start = 0; start + size <= pcm.Length; start += size)
            packets.Add(VoicePacket.BuildVoicePacketOpus(codec.EncodeBuffer!, codec.Encode(pcm, start, size), size, Sound.Rate));
        return packets;
    }
}
