using System.Runtime.InteropServices;

namespace Kovra.Launcher;

public readonly record struct StereoFrame(short Left, short Right);

/// <summary>What a client plays into the file that KOVRA_SOUND names. It can be read while the client runs.</summary>
public sealed record SoundRecording(string File)
{
    public const int Rate = 48_000;

    private const int BytesPerFrame = 4;

    public long Frames => Math.Max(new FileInfo(File).Length - Speech.WavHeaderBytes, 0) / BytesPerFrame;

    public StereoFrame[] Last(double seconds) => From(Math.Max(Frames - (long)(seconds * Rate), 0));

    public StereoFrame[] From(long first)
    {
        var frames = new StereoFrame[Frames - first];
        using var stream = new FileStream(File, FileMode.Open, FileAccess.Read, FileShare.ReadWrite);
        stream.Position = Speech.WavHeaderBytes + first * BytesPerFrame;
        stream.ReadExactly(MemoryMarshal.AsBytes(frames.AsSpan()));
        return frames;
    }

    /// <summary>Stretches of 3 ms or more in which next to nothing sounds.</summary>
    public static int CountSilences(StereoFrame[] frames)
    {
        const int ShortestSilence = 3 * Rate / 1000, Faint = 20;
        var silences = 0;
        var silentFrames = 0;
        foreach (var frame in frames)
        {
            silentFrames = Math.Abs((int)frame.Left) < Faint && Math.Abs((int)frame.Right) < Faint ? silentFrames + 1 : 0;
            if (silentFrames == ShortestSilence) silences++;
        }
        return silences;
    }
}
