using System.Numerics;

namespace Kovra.Engine;

/// <summary>How colours turn into one another: mixed, not at all, or mixed as the eye sees it.</summary>
public enum GradientMode { Blend, Fixed, PerceptualBlend }

public readonly record struct GradientColorKey(Color Color, float Time);

public readonly record struct GradientAlphaKey(float Alpha, float Time);

/// <summary>A colour over time from 0 to 1, with opacity on keys of its own. A new one is white throughout.</summary>
public sealed class Gradient
{
    private GradientColorKey[] _colorKeys = [new(Color.White, 0), new(Color.White, 1)];
    private GradientAlphaKey[] _alphaKeys = [new(1, 0), new(1, 1)];

    public static Gradient Between(Color start, Color end)
    {
        var gradient = new Gradient();
        gradient.Become(start, end);
        return gradient;
    }

    /// <summary>The same in the arrays that it has, for colours that change in every frame.</summary>
    internal void Become(Color start, Color end)
    {
        if (_colorKeys.Length != 2) _colorKeys = new GradientColorKey[2];
        if (_alphaKeys.Length != 2) _alphaKeys = new GradientAlphaKey[2];
        (_colorKeys[0], _colorKeys[1]) = (new(start, 0), new(end, 1));
        (_alphaKeys[0], _alphaKeys[1]) = (new(start.A, 0), new(end.A, 1));
    }

    public GradientMode Mode { get; set; }

    /// <summary>In order of time. An empty list is not taken.</summary>
    public IReadOnlyList<GradientColorKey> ColorKeys
    {
        get => _colorKeys;
        set { if (value.Count > 0) _colorKeys = [.. value.OrderBy(key => key.Time)]; }
    }

    /// <summary>In order of time. An empty list is not taken.</summary>
    public IReadOnlyList<GradientAlphaKey> AlphaKeys
    {
        get => _alphaKeys;
        set { if (value.Count > 0) _alphaKeys = [.. value.OrderBy(key => key.Time)]; }
    }

    /// <summary>Before the first key and after the last one their colours hold.</summary>
    public Color Evaluate(float time) => ColorAt(time).WithAlpha(AlphaAt(time));

    private Color ColorAt(float time)
    {
        var next = 0;
        while (next < _colorKeys.Length && _colorKeys[next].Time < time) next++;
        if (next == _colorKeys.Length) return _colorKeys[^1].Color;
        var to = _colorKeys[next];
        if (next == 0 || Mode == GradientMode.Fixed || to.Time == time) return to.Color;
        var from = _colorKeys[next - 1];
        var share = (time - from.Time) / (to.Time - from.Time);
        return Mode == GradientMode.Blend
            ? Color.Lerp(from.Color, to.Color, share)
            : FromEyeSpace(Vector3.Lerp(ToEyeSpace(from.Color), ToEyeSpace(to.Color), share));
    }

    private float AlphaAt(float time)
    {
        var next = 0;
        while (next < _alphaKeys.Length && _alphaKeys[next].Time < time) next++;
        if (next == _alphaKeys.Length) return _alphaKeys[^1].Alpha;
        var to = _alphaKeys[next];
        if (next == 0 || Mode == GradientMode.Fixed || to.Time == time) return to.Alpha;
        var from = _alphaKeys[next - 1];
        return Scalars.Lerp(from.Alpha, to.Alpha, (time - from.Time) / (to.Time - from.Time));
    }

    // Oklab: equal steps look equally large, so that blue turns into yellow without a grey middle.
    private static Vector3 ToEyeSpace(Color color)
    {
        var (r, g, b) = (color.Linear.R, color.Linear.G, color.Linear.B);
        var l = MathF.Cbrt(0.41222147f * r + 0.53633254f * g + 0.05144599f * b);
        var m = MathF.Cbrt(0.2119035f * r + 0.6806995f * g + 0.10739696f * b);
        var s = MathF.Cbrt(0.08830246f * r + 0.28171884f * g + 0.6299787f * b);
        return new Vector3(
            0.21045426f * l + 0.7936178f * m - 0.00407205f * s,
            1.9779985f * l - 2.4285922f * m + 0.4505937f * s,
            0.02590404f * l + 0.78277177f * m - 0.80867577f * s);
    }

    private static Color FromEyeSpace(Vector3 lab)
    {
        var l = MathF.Pow(lab.X + 0.39633778f * lab.Y + 0.21580376f * lab.Z, 3);
        var m = MathF.Pow(lab.X - 0.10556135f * lab.Y - 0.06385417f * lab.Z, 3);
        var s = MathF.Pow(lab.X - 0.08948418f * lab.Y - 1.2914855f * lab.Z, 3);
        return new Color(
            4.0767417f * l - 3.3077116f * m + 0.23096993f * s,
            -1.268438f * l + 2.6097574f * m - 0.3413194f * s,
            -0.00419609f * l - 0.7034186f * m + 1.7076147f * s).Gamma;
    }
}
