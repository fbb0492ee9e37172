using System.Numerics;
using System.Runtime.InteropServices;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests;

internal static class VoiceKit
{
    /// <summary>Of the tone that a simulated microphone hears.</summary>
    public const float ToneRms = 0.212f;

    public const float ShoutLevel = 0.3f, SecondsPerShout = 2;

    public static Person EnterSpeaking(this TestRoom room, string name = "Mina", string microphones = "Desk=440", Action? before = null) =>
        room.Enter(name, settings: usual => usual with { Microphones = microphones }, before: before);

    /// <summary>Speaks without a pause, and shouts in the middle of each two seconds since the microphone was opened.</summary>
    public static Person EnterShouting(this TestRoom room, string name)
    {
        var file = Path.GetTempFileName();
        using (var writer = new WavWriter(file, 1, Sound.Rate))
            writer.Write([.. Vowel(SecondsPerShout / 2, 0.05f), .. Vowel(0.2f, ShoutLevel), .. Vowel(SecondsPerShout / 2 - 0.2f, 0.05f)]);
        var person = room.EnterSpeaking(name, $"Desk={file}");
        File.Delete(file);
        return person;
    }

    /// <summary>The two seconds begin now.</summary>
    public static void ReopenMicrophone(this Person person)
    {
        person.Do(person.Voice().StopMicrophone);
        person.Do(person.Voice().StartMicrophone);
    }

    public static NetworkVoiceChat Voice(this Person person) => person.Own<NetworkVoiceChat>();

    public static NetworkVoiceChat VoiceOf(this RoomPeer listener, Person speaker) => speaker.SeenBy(listener).networkVoiceChat!;

    public static void PutAt(this Person person, float x, float z)
    {
        person.Player.Transform.Position = new Vector3(x, 0.05f, z);
        person.Own<NetworkTransform>().Jump();
    }

    public static float[] Tone(float amplitude, int samples = 960, float hertz = 440, int rate = 48000) =>
        [.. Enumerable.Range(0, samples).Select(i => amplitude * MathF.Sin(MathF.Tau * hertz * i / rate))];

    /// <summary>Its pitch of 120 Hz rises and falls a little, as that of any voice does.</summary>
    public static float[] Vowel(float seconds, float level = 0.1f)
    {
        var samples = new float[(int)(seconds * Sound.Rate)];
        for (var i = 0; i < samples.Length; i++)
        {
            var time = (double)i / Sound.Rate;
            var phase = Math.Tau * 120 * time + 2 * Math.Sin(Math.Tau * time);
            for (var harmonic = 1; harmonic <= 8; harmonic++) samples[i] += level / harmonic * (float)Math.Sin(harmonic * phase);
        }
        return samples;
    }

    /// <summary>A click bends the curve far more than a voice can.</summary>
    public static float SharpestBend(IReadOnlyList<float> samples) =>
        Enumerable.Range(1, samples.Count - 2).Max(i => Math.Abs(samples[i - 1] - 2 * samples[i] + samples[i + 1]));

    public static byte[] TonePacket(int rate = 48000)
    {
        var codec = VoiceOpusCodec.CreateEncoderDecoder(rate, 1, 24000);
        var pcm = Array.ConvertAll(Tone(0.3f, rate / 50, hertz: 400, rate), SoundSamples.FloatToPcm16);
        return VoicePacket.BuildVoicePacketOpus(codec.EncodeBuffer!, codec.Encode(pcm, 0, pcm.Length), pcm.Length, rate);
    }
}

/// <summary>Takes a person's sound from the mixer in step with game time, as a sound device would.</summary>
internal sealed class Ears
{
    private readonly TestRoom _room;
    private readonly List<float> _left = [], _right = [];

    public Ears(TestRoom room, Person person)
    {
        _room = room;
        var mixer = person.Do(Sound.MixByHand);
        var block = new float[2 * Sound.BlockFrames];
        var due = person.World.Clock.UnscaledNow;
        person.World.On(FrameStep.Receive, () =>
        {
            for (; due < Time.UnscaledNow; due += (double)Sound.BlockFrames / Sound.Rate)
            {
                mixer.Mix(block);
                for (var i = 0; i < block.Length; i++) (i % 2 == 0 ? _left : _right).Add(block[i]);
            }
        }, order: int.MinValue);
        room.Seconds(0.5f);
    }

    /// <summary>Lets time pass, and gives the RMS of each ear, and of the quietest 5 ms on the left.</summary>
    public (float Left, float Right, float Quietest) Listen(float seconds = 0.2f)
    {
        _left.Clear();
        _right.Clear();
        _room.Seconds(seconds);
        var quietest = _left.Chunk(256).Min(piece => SoundSamples.ComputeRms(piece));
        return (Rms(_left), Rms(_right), quietest);

        static float Rms(List<float> samples) => SoundSamples.ComputeRms(CollectionsMarshal.AsSpan(samples));
    }

    /// <summary>Lets time pass, and gives when the left ear heard the first sample of this level.</summary>
    public float SecondsUntilLoud(float level, float seconds)
    {
        _left.Clear();
        _room.Seconds(seconds);
        return (float)_left.FindIndex(sample => sample > level) / Sound.Rate;
    }

    public bool HearAnything() => Listen(0.05f) is var heard && heard.Left + heard.Right > 0.01f;
}
