/*
 * Checks curves and gradients against values that can be worked out by hand. Curves are tested at
 * their keys, between them, beyond their ends and with weights or endless slopes, gradients in
 * their blending modes.
 */
using Kovra.Engine;

namespace Kovra.Tests.Maths;

public sealed class CurveTest
{
    [Fact]
    public void A_curve_meets_its_keys_exactly_and_eases_between_them()
    {
        // The keys are given out of order; the curve has to sort them by time.
        var curve = new AnimationCurve(new CurveKey(2, 0.3f), new CurveKey(0.1f, 0.7f, 0, 1), new CurveKey(0.7f, 0.1f, 4, -2));
        foreach (var key in curve.Keys) Assert.Equal(key.Value, curve.Evaluate(key.Time));
        Assert.Equal([0.1f, 0.7f, 2], curve.Keys.Select(key => key.Time));

        var ease = AnimationCurve.EaseInOut(0, 0, 1, 1);
        // With level ends the curve is 3t² - 2t³, so 0.25 gives 0.1875 - 0.03125 = 0.15625.
        foreach (var t in (float[])[0.1f, 0.25f, 0.5f, 0.9f]) Assert.Equal(3 * t * t - 2 * t * t * t, ease.Evaluate(t), 6);
        Assert.Equal(0, new AnimationCurve().Evaluate(3));
    }

    /// <summary>
    /// On a line from 0 to 1 the value equals the wrapped time. Loop keeps the fraction, but
    /// exactly 1 stays 1 and does not fall back to 0; PingPong runs back on odd rounds, so 1.25
    /// gives 0.75.
    /// </summary>
    [Theory]
    [InlineData(CurveWrap.Default, 1.25f, 1)]
    [InlineData(CurveWrap.Once, -3, 0)]
    [InlineData(CurveWrap.Loop, 1.25f, 0.25f)]
    [InlineData(CurveWrap.Loop, -0.25f, 0.75f)]
    [InlineData(CurveWrap.Loop, 1, 1)]
    [InlineData(CurveWrap.PingPong, 1.25f, 0.75f)]
    [InlineData(CurveWrap.PingPong, -0.25f, 0.25f)]
    [InlineData(CurveWrap.PingPong, 2.25f, 0.25f)]
    public void Beyond_its_ends_a_curve_does_what_its_wrap_mode_says(CurveWrap wrap, float time, float value)
    {
        var line = AnimationCurve.Linear(0, 0, 1, 1);
        (line.PreWrapMode, line.PostWrapMode) = (wrap, wrap);
        Assert.Equal(value, line.Evaluate(time), 5);
    }

    [Fact]
    public void Weights_bend_a_curve_and_endless_slopes_make_steps()
    {
        // An endless slope holds the value 1 right up to the next key, where it jumps to 5.
        var step = new AnimationCurve(new CurveKey(0, 1, 0, float.PositiveInfinity), new CurveKey(1, 5));
        Assert.Equal((1, 5), (step.Evaluate(0.999f), step.Evaluate(1)));

        // Both slopes level and reaching all the way: almost nothing happens until the middle.
        var late = new AnimationCurve(new CurveKey(0, 0, OutWeight: 1, WeightedMode: WeightedMode.Both),
            new CurveKey(1, 1, InWeight: 1, WeightedMode: WeightedMode.Both));
        Assert.Equal(0.5f, late.Evaluate(0.5f), 4);
        Assert.InRange(late.Evaluate(0.3f), 0.02f, 0.1f);
    }

    [Theory]
    [InlineData(GradientMode.Blend, 0.25f, 0.5f, 0.5f)]
    [InlineData(GradientMode.Fixed, 0.25f, 0, 1)]
    [InlineData(GradientMode.Fixed, 0, 1, 0)]
    [InlineData(GradientMode.Blend, 0.9f, 0, 1)]
    public void A_gradient_mixes_the_colours_of_its_keys(GradientMode mode, float time, float red, float blue)
    {
        // The keys are out of order: red at 0, blue at 0.5. At 0.25 Blend gives half of both,
        // while Fixed takes the key that comes next, blue. The single alpha key counts at any
        // time.
        var gradient = new Gradient
        {
            Mode = mode,
            ColorKeys = [new(new Color(0, 0, 1), 0.5f), new(new Color(1, 0, 0), 0)],
            AlphaKeys = [new(0.5f, 0)]
        };
        Assert.Equal(new Color(red, 0, blue, 0.5f), gradient.Evaluate(time));
    }

    [Fact]
    public void A_perceptual_gradient_keeps_its_ends_and_has_no_dark_middle()
    {
        var gradient =
            new Gradient { Mode = GradientMode.PerceptualBlend, ColorKeys = [new(new Color(0, 0, 1), 0), new(new Color(1, 1, 0), 1)] };
        Assert.Equal(new Color(0, 0, 1), gradient.Evaluate(0));
        Assert.Equal(1, gradient.Evaluate(0.9999f).G, 2);
        // A plain mix of blue and yellow is the grey (0.5, 0.5, 0.5), which the perceptual one
        // must outshine.
        Assert.True(gradient.Evaluate(0.5f).Grayscale > Color.Lerp(new Color(0, 0, 1), new Color(1, 1, 0), 0.5f).Grayscale);
    }
}
