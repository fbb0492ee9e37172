namespace Kovra.Engine;

/// <summary>What a curve does before its first key and after its last one. All but the last two hold the end's value.</summary>
public enum CurveWrap { Default, Once, Clamp, ClampForever, Loop, PingPong }

/// <summary>On which sides of a key its weight counts.</summary>
public enum WeightedMode { None, In, Out, Both }

/// <summary>
/// A point of a curve with its slopes to the left and to the right. A weight is how far the slope reaches toward the
/// next key, from 0 to 1; without one it reaches a third of the way. An endless slope makes a step.
/// </summary>
public readonly record struct CurveKey(float Time, float Value, float InTangent = 0, float OutTangent = 0,
    float InWeight = 0, float OutWeight = 0, WeightedMode WeightedMode = WeightedMode.None);

/// <summary>A value over time, smooth between its keys.</summary>
public sealed class AnimationCurve
{
    private CurveKey[] _keys;

    public AnimationCurve() : this([]) { }

    public AnimationCurve(params ReadOnlySpan<CurveKey> keys) => _keys = InOrder(keys.ToArray());

    /// <summary>In order of time.</summary>
    public IReadOnlyList<CurveKey> Keys
    {
        get => _keys;
        set => _keys = InOrder([.. value]);
    }

    public CurveWrap PreWrapMode { get; set; }
    public CurveWrap PostWrapMode { get; set; }

    /// <summary>From one value to another, flat at both ends.</summary>
    public static AnimationCurve EaseInOut(float startTime, float startValue, float endTime, float endValue) =>
        new(new CurveKey(startTime, startValue), new CurveKey(endTime, endValue));

    public static AnimationCurve Linear(float startTime, float startValue, float endTime, float endValue)
    {
        var slope = endTime == startTime ? 0 : (endValue - startValue) / (endTime - startTime);
        return new(new CurveKey(startTime, startValue, slope, slope), new CurveKey(endTime, endValue, slope, slope));
    }

    /// <summary>A smooth way through all points, flat at both ends and wherever it turns back, so that it never overshoots.</summary>
    public static AnimationCurve Through(params ReadOnlySpan<(float Time, float Value)> points)
    {
        var sorted = points.ToArray();
        Array.Sort(sorted, (one, other) => one.Time.CompareTo(other.Time));
        var keys = new CurveKey[sorted.Length];
        for (var i = 0; i < keys.Length; i++)
        {
            var slope = 0f;
            if (i > 0 && i < keys.Length - 1)
            {
                var (before, after) = (Slope(sorted[i - 1], sorted[i]), Slope(sorted[i], sorted[i + 1]));
                if (before * after > 0) slope = 2 * before * after / (before + after);
            }
            keys[i] = new CurveKey(sorted[i].Time, sorted[i].Value, slope, slope);
        }
        return new(keys);

        static float Slope((float Time, float Value) from, (float Time, float Value) to) =>
            to.Time == from.Time ? 0 : (to.Value - from.Value) / (to.Time - from.Time);
    }

    public float Evaluate(float time)
    {
        if (_keys.Length == 0) return 0;
        time = Wrap(time);
        var next = IndexAfter(time);
        if (next == 0) return _keys[0].Value;
        ref readonly var from = ref _keys[next - 1];
        if (next == _keys.Length || time == from.Time) return from.Value;
        return Between(in from, in _keys[next], time);
    }

    private float Wrap(float time)
    {
        var (start, end) = (_keys[0].Time, _keys[^1].Time);
        if (time >= start && time <= end || start == end) return time;
        var length = end - start;
        return (time < start ? PreWrapMode : PostWrapMode) switch
        {
            CurveWrap.Loop => start + Scalars.Repeat(time - start, length),
            CurveWrap.PingPong => start + length - MathF.Abs(Scalars.Repeat(time - start, 2 * length) - length),
            _ => Math.Clamp(time, start, end),
        };
    }

    /// <summary>The first key later than this time, or the number of keys.</summary>
    private int IndexAfter(float time)
    {
        var (low, high) = (0, _keys.Length);
        while (low < high)
        {
            var middle = (low + high) / 2;
            if (_keys[middle].Time <= time) low = middle + 1;
            else high = middle;
        }
        return low;
    }

    private static float Between(in CurveKey from, in CurveKey to, float time)
    {
        if (float.IsInfinity(from.OutTangent) || float.IsInfinity(to.InTangent)) return from.Value;
        const float third = 1 / 3f;
        var length = to.Time - from.Time;
        var share = (time - from.Time) / length;
        var outWeight = from.WeightedMode is WeightedMode.Out or WeightedMode.Both ? Math.Clamp(from.OutWeight, 0, 1) : third;
        var inWeight = to.WeightedMode is WeightedMode.In or WeightedMode.Both ? Math.Clamp(to.InWeight, 0, 1) : third;
        if (outWeight != third || inWeight != third) share = ShareOfCurve(share, outWeight, 1 - inWeight);
        return Bezier(from.Value, from.Value + from.OutTangent * outWeight * length,
            to.Value - to.InTangent * inWeight * length, to.Value, share);
    }

    /// <summary>With weights, time runs unevenly along the curve: finds the place where this much of the time has passed.</summary>
    private static float ShareOfCurve(double shareOfTime, double first, double second)
    {
        var (low, high) = (0.0, 1.0);
        for (var i = 0; i < 32; i++)
        {
            var middle = (low + high) / 2;
            var rest = 1 - middle;
            var reached = 3 * rest * rest * middle * first + 3 * rest * middle * middle * second + middle * middle * middle;
            if (reached < shareOfTime) low = middle;
            else high = middle;
        }
        return (float)low;
    }

    private static float Bezier(float a, float b, float c, float d, float t)
    {
        var rest = 1 - t;
        return rest * rest * rest * a + 3 * rest * rest * t * b + 3 * rest * t * t * c + t * t * t * d;
    }

    private static CurveKey[] InOrder(CurveKey[] keys) => [.. keys.OrderBy(key => key.Time)]; // Keeps the order of keys at the same time.
}
