using Kovra.Engine;

/// <summary>Dims a lamp from 0 to 1, for a knob or a slider to call. At 1 it is as the scene made it.</summary>
[OpenToScripts, OpenToPacks]
public sealed class Dimmer : Behaviour
{
    private static readonly Color Unlit = new(0.62f, 0.62f, 0.7f);

    public Light? light;

    /// <summary>The part that glows.</summary>
    public Renderer? shade;

    public float level
    {
        get;
        set
        {
            field = value;
            Shine();
        }
    } = 1;

    private float? _fullIntensity;

    public void Dim(float to) => level = to;

    protected override void OnCreated()
    {
        _fullIntensity = light?.Intensity ?? 0;
        Shine();
    }

    /// <summary>Does nothing while the scene still sets the lamp up.</summary>
    private void Shine()
    {
        if (_fullIntensity is not { } full) return;
        light?.Intensity = full * level;
        // A dark lamp would still be paid for in every pixel near it.
        light?.Enabled = level > 0;
        shade?.Material?.SetColor(Material.MainColor, Color.Lerp(Unlit, Color.White, level));
    }
}
