using System.ComponentModel;
using System.Diagnostics;
using System.Runtime.InteropServices;

namespace Kovra.Launcher;

/// <summary>Something to say into a simulated microphone, and a way to read what a client has recorded.</summary>
public static class Speech
{
    public const int Rate = 16_000;

    private const int WavHeaderBytes = 44;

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

    /// <summary>The samples of a 16-bit WAV file.</summary>
    public static short[] Read(string file) => MemoryMarshal.Cast<byte, short>(File.ReadAllBytes(file).AsSpan(WavHeaderBytes)).ToArray();

    public static double Rms(IEnumerable<short> samples) => Math.Sqrt(samples.Average(sample => (double)sample * sample)) / 32768;
}
