/// <summary>Conversions and measures of samples of one channel.</summary>
public static class VoiceSamples
{
    public static short FloatToPcm16(float value) => (short)MathF.Round(Math.Clamp(value, -1, 1) * short.MaxValue);

    public static float Pcm16ToFloat(short value) => value / 32768f;

    /// <summary>Linear, and each block on its own. The output is replaced only when it is too short. Gives the samples written.</summary>
    public static int ResamplePcm16ToFloat(ReadOnlySpan<short> pcm, int sourceRate, int targetRate, ref float[] output)
    {
        if (pcm.IsEmpty || sourceRate <= 0 || targetRate <= 0) return 0;
        var length = (int)Math.Max((long)pcm.Length * targetRate / sourceRate, 1);
        if (output.Length < length) output = new float[length];
        if (sourceRate == targetRate)
        {
            for (var i = 0; i < length; i++) output[i] = Pcm16ToFloat(pcm[i]);
            return length;
        }
        for (var i = 0; i < length; i++)
        {
            var position = (float)sourceRate * i / targetRate;
            var before = Math.Min((int)position, pcm.Length - 1);
            var after = Math.Min(before + 1, pcm.Length - 1);
            output[i] = float.Lerp(Pcm16ToFloat(pcm[before]), Pcm16ToFloat(pcm[after]), Math.Clamp(position - before, 0, 1));
        }
        return length;
    }

    public static float ComputeRms(ReadOnlySpan<float> samples)
    {
        var sum = 0.0;
        foreach (var sample in samples) sum += (double)sample * sample;
        return samples.IsEmpty ? 0 : (float)Math.Sqrt(sum / samples.Length);
    }
}
