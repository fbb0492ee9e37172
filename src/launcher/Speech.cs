using System.ComponentModel;
using System.Diagnostics;
using System.Runtime.InteropServices;

namespace Kovra.Launcher;

/// <summary>Something to say into a simulated microphone.</summary>
public static class Speech
{
    public const int Rate = 16_000;

    internal const int WavHeaderBytes = 44;

    /// <summary>Lets flite speak into a WAV file, and gives its samples.</summary>
    public static short[] Make(string text, string file)
    {
        try
        {
            using var flite = Process.Start("flite", ["-voice", "slt", "-t", text, "-o", file]);
            flite.WaitForExit();
        }
        catch (Win32Exception) { throw new LaunchException("Speech needs the program flite. On Debian, .ci/install brings it."); }
        return Read(file);
    }

    /// <summary>Lays a quiet tone under what <see cref="Make"/> has written, and gives the new samples.</summary>
    public static short[] AddHum(string file)
    {
        const double Hertz = 300, Amplitude = 600;
        var bytes = File.ReadAllBytes(file);
        var samples = MemoryMarshal.Cast<byte, short>(bytes.AsSpan(WavHeaderBytes));
        for (var i = 0; i < samples.Length; i++)
            samples[i] = short.CreateSaturating(samples[i] + Amplitude * Math.Sin(Math.Tau * Hertz * i / Rate));
        File.WriteAllBytes(file, bytes);
        return samples.ToArray();
    }

    /// <summary>The samples of a 16-bit WAV file.</summary>
    public static short[] Read(string file) => MemoryMarshal.Cast<byte, short>(File.ReadAllBytes(file).AsSpan(WavHeaderBytes)).ToArray();

    public static double Rms(IEnumerable<short> samples) => Math.Sqrt(samples.Average(sample => (double)sample * sample)) / 32768;
}
