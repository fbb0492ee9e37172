using Kovra.Engine;

namespace Kovra.ContentTool.Media;

/// <summary>Sound of one channel that notes are added to. What rings on past its end comes in at its start, so it can loop.</summary>
internal sealed class Tune(float seconds)
{
    private const int Rate = 24_000;
    private const float AttackSeconds = 0.004f;

    private readonly float[] _samples = new float[(int)(seconds * Rate)];

    /// <summary>A struck note, so many semitones above middle C, which has died away after so many seconds.</summary>
    public Tune Strike(float at, float semitones, float rings, float loudness = 0.3f)
    {
        var hertz = 261.63f * MathF.Pow(2, semitones / 12);
        for (var i = 0; i < rings * Rate; i++)
        {
            var time = (float)i / Rate;
            var (phase, left) = (MathF.Tau * hertz * time, 1 - time / rings);
            var wave = MathF.Sin(phase)
                + 0.3f * MathF.Pow(left, 3) * MathF.Sin(2 * phase)
                + 0.2f * MathF.Pow(left, 12) * MathF.Sin(4 * phase);
            _samples[((int)(at * Rate) + i) % _samples.Length] += loudness * MathF.Min(time / AttackSeconds, 1) * MathF.Pow(left, 4) * wave;
        }
        return this;
    }

    /// <summary>Notes one after the other.</summary>
    public Tune Play(float step, float rings, float loudness, params int[] semitones)
    {
        for (var i = 0; i < semitones.Length; i++) Strike(i * step, semitones[i], rings, loudness);
        return this;
    }

    public void Save(string file)
    {
        using var writer = new WavWriter(file, 1, Rate);
        writer.Write(_samples);
    }
}

internal static class Tunes
{
    public const int LoopSeconds = 8;

    /// <summary>Short signals, by their names.</summary>
    public static IEnumerable<(string Name, Tune Tune)> Signals() =>
    [
        ("click", new Tune(0.08f).Strike(0, 19, 0.07f, 0.4f)),
        ("chime", new Tune(1.6f).Strike(0, 12, 1.5f).Strike(0.01f, 19, 1.2f, 0.15f)),
        ("join", new Tune(0.9f).Play(0.12f, 0.7f, 0.3f, 7, 12)),
        ("leave", new Tune(0.9f).Play(0.12f, 0.7f, 0.3f, 12, 7)),
        ("success", new Tune(1.3f).Play(0.09f, 1, 0.22f, 0, 4, 7, 12)),
        ("failure", new Tune(0.7f).Play(0.16f, 0.5f, 0.35f, -3, -6)),
    ];

    public static Tune MusicBox() => new Tune(LoopSeconds)
        .Play(2, 3.5f, 0.2f, -12, -15, -19, -17)
        .Play(0.5f, 1.8f, 0.2f, 4, 7, 14, 12, 9, 4, 12, 7, 9, 12, 16, 12, 14, 7, 11, 2);

    public static Tune Depths() => new Tune(LoopSeconds)
        .Play(4, 7, 0.25f, -22, -19)
        .Play(1, 4, 0.1f, 2, 9, 5, 12, 0, 9, 7, 4);
}
