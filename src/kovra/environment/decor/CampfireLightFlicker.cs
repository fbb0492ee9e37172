using Kovra.Engine;

/// <summary>Makes a lamp burn as a fire does.</summary>
[OnlyOne]
[OpenToScripts, OpenToPacks]
public sealed class CampfireLightFlicker : Behaviour
{
    /// <summary>The one on the same object, if none is named.</summary>
    public Light? targetLight;
    public float baseIntensity = 1.4f;
    public float flickerAmount = 0.35f;
    public float speed = 2.2f;

    /// <summary>Where it begins; at 0 that is anywhere, so that several fires do not flicker in step.</summary>
    public float seed;

    private float _phase;

    protected override void OnCreated()
    {
        targetLight = targetLight.OrNone() ?? Find<Light>();
        _phase = seed > 0 ? seed : World.Current.Random.NextSingle() * 100;
    }

    protected override void Tick()
    {
        if (!targetLight.Exists()) return;
        var x = Time.Now * speed + _phase;
        targetLight.Intensity = baseIntensity + flickerAmount * (float)(0.5 * Math.Sin(3.1 * x) + 0.35 * Math.Sin(5.7 * x + 1.3));
    }
}
