using System.Runtime.InteropServices;
using Kovra.Engine;

namespace Kovra.Npc.Realtime;

/// <summary>
/// Reply audio at 24 kHz between the thread that receives it and the audio thread. It plays only once enough has gathered,
/// never blocks a writer, and allocates nothing.
/// </summary>
public sealed class SmoothPcmRing(int capacity, int primeMs)
{
    private const int Rate = TalkingCharacter.SpeechRate;

    private readonly FloatRingBuffer _buf = new(Math.Max(capacity, 2 * Rate));
    private readonly int _primeSamples = Math.Max(primeMs * Rate / 1000, Rate / 4);

    // Not a Lock: that allocates on a thread which takes it for the first time, or has to wait.
    private readonly object _gate = new();
    private bool _primed;
    private double _readPhase;

    public int Count
    {
        get { lock (_gate) return _buf.Count; }
    }

    public bool IsPrimed
    {
        get { lock (_gate) return _primed; }
    }

    public void Clear() => ReplaceWithFloats([]);

    public void WriteFloats(ReadOnlySpan<float> samples)
    {
        lock (_gate)
            foreach (var sample in samples) PushLocked(sample);
    }

    public void WritePcm16Le(ReadOnlySpan<byte> pcm)
    {
        lock (_gate)
            foreach (var sample in MemoryMarshal.Cast<byte, short>(pcm)) PushLocked(SoundSamples.Pcm16ToFloat(sample));
    }

    public void ReplaceWithFloats(ReadOnlySpan<float> samples)
    {
        lock (_gate)
        {
            _buf.Clear();
            _readPhase = 0;
            _primed = false;
            WriteFloats(samples);
        }
    }

    /// <summary>Nothing more will come: what it holds is played, however little that is.</summary>
    public void PlayRest()
    {
        lock (_gate) _primed = _buf.Count > 0;
    }

    /// <summary>Fills the whole buffer, with silence where it has nothing. Answers with its frames, or 0 while it still gathers.</summary>
    public int ReadResampled(Span<float> interleaved, int channels, int outputSampleRate)
    {
        channels = Math.Max(channels, 1);
        var frames = interleaved.Length / channels;
        var step = (double)Rate / (outputSampleRate < 8000 ? Rate : outputSampleRate);
        interleaved.Clear();
        lock (_gate)
        {
            if (!_primed) return 0;
            var frame = 0;
            for (; frame < frames && _buf.Count > 0; frame++)
            {
                var next = _buf[Math.Min(_buf.Count - 1, 1)];
                interleaved.Slice(frame * channels, channels).Fill(float.Lerp(_buf[0], next, (float)Math.Min(_readPhase, 1)));
                _readPhase += step;
                var whole = Math.Min((int)_readPhase, _buf.Count);
                _readPhase -= whole;
                _buf.Skip(whole);
            }
            if (frame < frames) (_primed, _readPhase) = (false, 0);
        }
        return frames;
    }

    private void PushLocked(float sample)
    {
        _buf.Write(sample);
        _primed |= _buf.Count >= _primeSamples;
    }
}
