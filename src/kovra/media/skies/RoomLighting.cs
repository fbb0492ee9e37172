/*
 * Reads the room's light once, on construction, and works out each theme from those stored values,
 * so themes replace one another instead of piling up. NetworkSkyboxController creates it for its
 * first theme and keeps it. An instance created after an Apply would take the themed light for the
 * room's own.
 */
using Kovra.Engine;

namespace Kovra.Network;

/// <summary>The light of a room as it was before the first theme, and the way from there to any theme.</summary>
internal sealed class RoomLighting
{
    private readonly Atmosphere _atmosphere = Atmosphere.Current;
    private readonly Color _fillLight = Atmosphere.Current.FillLight;
    private readonly float _skyLight = Atmosphere.Current.SkyLight;
    private readonly (Light Light, Color Color, float Intensity, float Height)[] _suns =
    [
        .. Search.All<Light>(alsoInactive: true)
            .Where(light => light.Type == LightType.Sun)
            .Select(sun => (sun, sun.Color, sun.Intensity, sun.Transform.Angles.X)),
    ];

    public void Apply(ThemeLight theme)
    {
        _atmosphere.FillLight = _fillLight * theme.fillLight;
        _atmosphere.SkyLight = _skyLight * theme.skyLight;
        foreach (var (sun, color, intensity, height) in _suns.Where(sun => sun.Light.Exists()))
        {
            sun.Color = color * theme.sunColor;
            sun.Intensity = intensity * theme.sunStrength;
            // From the stored height, not the present one: 50 with a sunHeight of 0.5 gives 25,
            // however often it is applied.
            sun.Transform.Angles = sun.Transform.Angles with { X = height * theme.sunHeight };
        }
        // Searched anew each time, unlike the suns, so scenery that appears later is tinted too.
        foreach (var scenery in Search.All<DistantScenery>(alsoInactive: true))
            if (scenery.Find<Renderer>() is { } renderer)
                (renderer.Overrides ??= new MaterialValues()).SetColor(Material.MainColor, theme.scenery);
    }
}
