namespace Kovra.Engine;

/// <summary>
/// Brings one channel to another rate, along straight lines between neighbours: good enough for a voice. The mixer, which also
/// plays music, has a smoother curve of its own.
/// </summary>
public static class Resampler
{
    /// <summary>A whole sound at once; of a sound that is not empty at least one sample remains.</summary>
    public static float[] Convert(ReadOnlySpan<float> source, int fromRate, int toRate)
    {
        if (source.IsEmpty) return [];
        var step = (double)fromRate / toRate;
        var result = new float[Math.Max((int)Math.Round(source.Length / step), 1)];
        var place = 0.0;
        Read(source, ref place, step, result);
        return result;
    }

    /// <summary>
    /// Goes on from a place in the source until its end is reached or the result is full, and tells how many samples it wrote.
    /// Behind the end, the last sample stands in for its missing neighbour.
    /// </summary>
    public static int Read(ReadOnlySpan<float> source, ref double place, double step, Span<float> result)
    {
        var written = 0;
        for (; written < result.Length && place < source.Length; place += step)
        {
            var index = (int)place;
            var next = Math.Min(index + 1, source.Length - 1);
            result[written++] = float.Lerp(source[index], source[next], (float)(place - index));
        }
        return written;
    }
}
