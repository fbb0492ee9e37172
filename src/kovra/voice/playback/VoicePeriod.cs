using System.Numerics;
using System.Runtime.InteropServices;
using Kovra.Engine;

/// <summary>
/// Makes speech shorter without a click or a change of pitch. A voice repeats itself some hundred times a second, and nobody
/// misses one of these periods.
/// </summary>
internal static class VoicePeriod
{
    // The search looks at each fourth of a frame's samples: 12 kHz tell enough of a voice, for a sixteenth of the work.
    private const int Coarseness = 4;

    /// <summary>From 67 to 400 periods a second.</summary>
    /// <param name="frame">20 ms.</param>
    /// <param name="leastLikeness">Of the frame to itself a period later; 1 for an exact repetition.</param>
    /// <returns>The length of a period in samples; 0 when the sound does not repeat itself.</returns>
    public static int Find(ReadOnlySpan<float> frame, float leastLikeness)
    {
        Span<float> coarse = stackalloc float[frame.Length / Coarseness];
        for (var i = 0; i < coarse.Length; i++) coarse[i] = Sum(frame.Slice(Coarseness * i, Coarseness));
        var period = 0;
        for (var lag = coarse.Length / 8; lag <= coarse.Length * 3 / 4; lag++)
        {
            var likeness = Likeness(coarse[..^lag], coarse[lag..]);
            if (likeness < leastLikeness) continue;
            leastLikeness = likeness;
            period = Coarseness * lag;
        }
        return period;
    }

    /// <summary>Fades from the frame into the same frame so many samples later.</summary>
    public static void WriteWithout(int samples, ReadOnlySpan<float> frame, FloatRingBuffer output)
    {
        var length = frame.Length - samples;
        for (var i = 0; i < length; i++) output.Write(float.Lerp(frame[i], frame[i + samples], (float)i / length));
    }

    private static float Sum(ReadOnlySpan<float> samples)
    {
        var sum = 0f;
        foreach (var sample in samples) sum += sample;
        return sum;
    }

    /// <summary>The cosine between the two; 0 for silence.</summary>
    private static float Likeness(ReadOnlySpan<float> one, ReadOnlySpan<float> other) =>
        Product(one, other) / Math.Max(MathF.Sqrt(Product(one, one) * Product(other, other)), float.Epsilon);

    // The last few samples, which fill no vector, are left out.
    private static float Product(ReadOnlySpan<float> one, ReadOnlySpan<float> other)
    {
        var ones = MemoryMarshal.Cast<float, Vector<float>>(one);
        var others = MemoryMarshal.Cast<float, Vector<float>>(other);
        var sum = Vector<float>.Zero;
        for (var i = 0; i < ones.Length; i++) sum += ones[i] * others[i];
        return Vector.Sum(sum);
    }
}
