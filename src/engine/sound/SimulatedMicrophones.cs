using System.Globalization;

namespace Kovra.Engine;

/// <summary>
/// A microphone that hears a sound file or a tone over and over, in step with the clock of the world.
/// </summary>
/// <param name="Sound">That of the file, one channel; without it a tone.</param>
/// <param name="Rates">The sample rates that it supports; empty for any rate.</param>
/// <param name="Insists">Records at its first rate whatever is wished for, as some devices do.</param>
internal sealed record SimulatedMicrophone(string Name, SoundClip? Sound, float Hertz, int[] Rates, bool Insists);

/// <summary>Stands in for the microphones of the machine.</summary>
internal sealed class SimulatedMicrophones(IReadOnlyList<SimulatedMicrophone> microphones, Clock clock) : IMicrophones
{
    private readonly string[] _names = [.. microphones.Select(microphone => microphone.Name)];

    public bool AreUnplugged { get; set; }
    public int State => AreUnplugged ? 1 : 0;
    public IReadOnlyList<string> Names => AreUnplugged ? [] : _names;

    public ICapture? Open(string name, int rate)
    {
        if (microphones.FirstOrDefault(microphone => microphone.Name == name) is not { } microphone) return null;
        if (microphone.Insists) rate = microphone.Rates[0];
        else if (microphone.Rates.Length > 0 && !microphone.Rates.Contains(rate)) return null;
        return new Capture(this, microphone, rate, clock);
    }

    /// <summary>Reads what <see cref="Kovra.Engine.Microphones.Simulate"/> describes; an entry that makes no sense is left out.</summary>
    public static SimulatedMicrophones Parse(string line, Clock clock)
    {
        var found = new List<SimulatedMicrophone>();
        foreach (var entry in line.Split(';', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries))
        {
            try { found.Add(ParseOne(entry)); }
            catch (Exception failure)
                when (failure is FormatException or IOException or InvalidDataException or UnauthorizedAccessException)
            {
                Log.Warning($"The simulated microphone \"{entry}\" was left out: {failure.Message}");
            }
        }
        return new SimulatedMicrophones(found, clock);
    }

    private static SimulatedMicrophone ParseOne(string entry)
    {
        var equals = entry.IndexOf('=');
        if (equals < 1) throw new FormatException("Write it as name=file or name=tone.");
        var (name, heard) = (entry[..equals].Trim(), entry[(equals + 1)..].Trim());
        int[] rates = [];
        var insists = false;
        if (heard.LastIndexOf('@') is > 0 and var at)
        {
            insists = heard.EndsWith('!');
            rates = [.. heard[(at + 1)..].TrimEnd('!').Split(',').Select(rate => int.Parse(rate, CultureInfo.InvariantCulture))];
            if (rates.Min() < 1000) throw new FormatException("It takes at least 1000 samples a second.");
            heard = heard[..at];
        }
        if (float.TryParse(heard, CultureInfo.InvariantCulture, out var hertz))
            return new SimulatedMicrophone(name, null, hertz, rates, insists);
        return new SimulatedMicrophone(name, FirstChannel(SoundFile.Decode(name, File.ReadAllBytes(heard))), 0, rates, insists);
    }

    private static SoundClip FirstChannel(SoundClip clip) => clip.Channels == 1 ? clip
        : new SoundClip(clip.Name, [.. clip.Samples!.Where((_, index) => index % clip.Channels == 0)], 1, clip.Rate);

    private sealed class Capture(SimulatedMicrophones all, SimulatedMicrophone microphone, int rate, Clock clock) : ICapture
    {
        private const float ToneStrength = 0.3f;
        private readonly double _start = clock.UnscaledNow;
        private long _taken;
        private double _place;

        public int Rate => rate;

        public int Take(Span<float> samples)
        {
            // A hair more than the clock says, or sums of frame times would miss a sample.
            var due = (long)((clock.UnscaledNow - _start) * rate + 1e-3) - _taken;
            var count = (int)Math.Min(due, samples.Length);
            if (microphone.Sound is { Samples: { Length: > 0 } sound, Rate: var soundRate })
                Repeat(sound, (double)soundRate / rate, samples[..count]);
            else
                for (var i = 0; i < count; i++) samples[i] = Tone(_taken + i);
            _taken += count;
            return all.AreUnplugged ? 0 : count;
        }

        private void Repeat(float[] sound, double step, Span<float> samples)
        {
            while (!samples.IsEmpty)
            {
                samples = samples[Resampler.Read(sound, ref _place, step, samples)..];
                if (_place >= sound.Length) _place -= sound.Length;
            }
        }

        private float Tone(long sample) => ToneStrength * MathF.Sin((float)(sample * (double)microphone.Hertz / rate % 1 * Math.Tau));

        public void Dispose() { }
    }
}
