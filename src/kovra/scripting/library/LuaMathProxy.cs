/*
 * Gives scripts arithmetic, easing, angles, noise and random numbers, largely by passing the
 * arguments on to MathF, Scalars, Rotation and GradientNoise. The methods keep no state of their
 * own. The random ones draw from the current world's generator, so each draw also moves it on for
 * other users of that generator. RegisterValues adds the constants to the interpreter.
 */
using Kovra.Engine;
using Kovra.Scripting;

/// <summary>Mathematics for scripts, in single precision as the engine's own.</summary>
[AnyNumber]
public sealed class LuaMathProxy(Interpreter script) : GlobalLibrary(script)
{
    public float Lerp(float a, float b, float t) => Scalars.Lerp(a, b, t);
    public float LerpAngle(float a, float b, float t) => Scalars.Lerp(a, a + Rotation.Difference(a, b), t);
    public float InverseLerp(float a, float b, float v) => Scalars.Fraction(a, b, v);
    /// <summary>
    /// The lower bound is tested first, so with crossed bounds Clamp(5, 10, 0) gives 10. NaN fails
    /// both tests and comes back unchanged.
    /// </summary>
    public float Clamp(float v, float min, float max) => v < min ? min : v > max ? max : v;
    public float Clamp01(float v) => Clamp(v, 0, 1);
    public float Abs(float v) => MathF.Abs(v);
    /// <summary>
    /// Zero counts as positive and gives 1, so the answer is never 0.
    /// </summary>
    public float Sign(float v) => v >= 0 ? 1 : -1;
    public float Floor(float v) => MathF.Floor(v);
    public float Ceil(float v) => MathF.Ceiling(v);
    public float Round(float v) => MathF.Round(v, MidpointRounding.ToEven);
    public float Min(float a, float b) => MathF.Min(a, b);
    public float Max(float a, float b) => MathF.Max(a, b);
    public float Pow(float v, float p) => MathF.Pow(v, p);
    public float Sqrt(float v) => MathF.Sqrt(v);
    public float Sin(float v) => MathF.Sin(v);
    public float Cos(float v) => MathF.Cos(v);
    public float Tan(float v) => MathF.Tan(v);
    public float Asin(float v) => MathF.Asin(v);
    public float Acos(float v) => MathF.Acos(v);
    public float Atan2(float y, float x) => MathF.Atan2(y, x);
    public float SmoothStep(float from, float to, float t) => Scalars.Lerp(from, to, Scalars.SmoothStep(t));
    public float MoveTowards(float current, float target, float maxDelta) => Scalars.Towards(current, target, maxDelta);

    public float MoveTowardsAngle(float current, float target, float maxDelta)
    {
        // Signed, since it is added to current to get the goal of the turn.
        var way = Rotation.Difference(current, target);
        // Within reach the answer is target itself, because current + way may be the same angle
        // written a full turn off.
        return MathF.Abs(way) <= maxDelta ? target : Scalars.Towards(current, current + way, maxDelta);
    }

    /// <summary>
    /// A wave from 0 up to length and back: with length 3, t = 5 repeats within 6 as 5, and 3 - |5
    /// - 3| gives 1.
    /// </summary>
    public float PingPong(float t, float length) => length - MathF.Abs(Repeat(t, 2 * length) - length);
    public float Repeat(float t, float length) => length > 0 ? Scalars.Repeat(t, length) : 0;
    public float PerlinNoise(float x, float y) => GradientNoise.At(x, y);
    public float RandomRange(float min, float max) => Scalars.Lerp(min, max, Random());

    /// <summary>Both ends can come.</summary>
    public float Random() => World.Current.Random.Next((1 << 24) + 1) / (float)(1 << 24);

    /// <summary>
    /// The upper end is left out, so RandomInt(1, 7) rolls 1 to 6. An empty or reversed range gives
    /// min without a draw.
    /// </summary>
    public int RandomInt(int min, int max) => min < max ? World.Current.Random.Next(min, max) : min;

    private protected override void RegisterValues()
    {
        Script["Rad2Deg"] = Rotation.ToDegrees;
        Script["Deg2Rad"] = Rotation.ToRadians;
        Script["PI"] = MathF.PI;
        Script["Infinity"] = double.PositiveInfinity;
    }
}
