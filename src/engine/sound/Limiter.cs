namespace Kovra.Engine;

/// <summary>Keeps the sum of many voices within what a device can play: at once quieter, slowly louder again.</summary>
internal sealed class Limiter
{
    private const int AttackFrames = 64;
    private const float RecoveryPerBlock = 0.02f;
    private float _gain = 1;

    /// <summary>Left and right alternate.</summary>
    public void Apply(Span<float> block)
    {
        var peak = 0f;
        foreach (var sample in block) peak = Math.Max(peak, MathF.Abs(sample));
        var bearable = peak > 1 ? 1 / peak : 1;
        var gain = Math.Min(bearable, _gain + RecoveryPerBlock);
        if (gain == 1 && _gain == 1) return;
        for (var i = 0; i < block.Length; i++)
        {
            var part = Math.Min(i / 2f / AttackFrames, 1);
            block[i] = Math.Clamp(block[i] * (_gain + (gain - _gain) * part), -1, 1);
        }
        _gain = gain;
    }
}
