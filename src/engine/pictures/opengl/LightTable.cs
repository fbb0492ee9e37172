/*
 * Collect goes through the world's lights once for a camera and keeps the strongest sun and a
 * weighted list of the lamps in view. Write then puts them into the scene block for the shaders,
 * and ForRoom gathers lamps by area instead of by view. Both use the Sun that the last Collect
 * found, so Collect has to run first.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>Finds the lights that matter to one camera: the strongest sun, and the lamps that shine most on what it sees.</summary>
internal sealed class LightTable
{
    private readonly List<(float Weight, Light Light)> _lamps = [];

    public Light? Sun { get; private set; }

    /// <summary>Anywhere, in view or not: turning one's head must not call for other shaders.</summary>
    public bool HasLamps { get; private set; }

    public void Collect(World world, Camera camera, in CullingView view)
    {
        (Sun, HasLamps) = (null, false);
        _lamps.Clear();
        foreach (var list in world.Index.Of(typeof(Light)))
            foreach (var component in list)
            {
                var light = (Light)component;
                if (!light.IsActive || light.Intensity <= 0) continue;
                if (light.Type == LightType.Sun)
                {
                    if (Sun == null || light.Intensity > Sun.Intensity) Sun = light;
                    continue;
                }
                HasLamps = true;
                var place = light.Transform.Position;
                if (light.Range <= 0 || !view.Sees(place, light.Range)) continue;
                // Nearer than a metre counts as a metre, which avoids dividing by zero. Intensity
                // 2 and range 10 weigh 4 from five metres away, and 20 from one metre or less.
                var distance = MathF.Max(Vector3.Distance(place, camera.Transform.Position), 1);
                _lamps.Add((light.Intensity * light.Range / distance, light));
            }
        // The order matters only when some lamps must be left out; then the heaviest come first,
        // and Write cuts off the rest.
        if (_lamps.Count > SceneBlock.MostLamps) _lamps.Sort(static (one, other) => other.Weight.CompareTo(one.Weight));
    }

    public void Write(ref SceneBlock scene)
    {
        scene.ToSun = new Vector4(Sun == null ? Vector3.UnitY : -Sun.Transform.Forward, 0);
        scene.SunColor = Sun == null ? default : Strength(Sun);
        var count = Math.Min(_lamps.Count, SceneBlock.MostLamps);
        // Tells how many lamps are valid: entries of LampData beyond them are not cleared.
        scene.Air.Z = count;
        for (var i = 0; i < count; i++)
        {
            var light = _lamps[i].Light;
            // The cosine of half the cone: 90 degrees give about 0.71. Other lamps get -1, which
            // no cosine falls below, so every direction lies inside.
            var edge = light.Type == LightType.Spot ? MathF.Cos(Math.Clamp(light.SpotAngle, 1, 179) / 2 * Rotation.ToRadians) : -1;
            scene.LampData[i * 3] = new Vector4(light.Transform.Position, light.Range);
            scene.LampData[i * 3 + 1] = Strength(light);
            scene.LampData[i * 3 + 2] = new Vector4(light.Transform.Forward, edge);
        }
    }

    /// <summary>All lights in an area, whoever looks, for what walls throw back of them.</summary>
    public (Vector3 ToSun, Vector3 SunColor) ForRoom(World world, Bounds area, List<(Vector3, float, Vector3)> lamps, ref HashCode state)
    {
        lamps.Clear();
        foreach (var list in world.Index.Of(typeof(Light)))
            foreach (var component in list)
            {
                var light = (Light)component;
                if (!light.IsActive || light.Type == LightType.Sun || light.Intensity <= 0) continue;
                if (!area.Overlaps(new Bounds(light.Transform.Position, new Vector3(light.Range)))) continue;
                lamps.Add((light.Transform.Position, light.Range, Strength(light).AsVector3()));
                // The hash depends on order as well as on values, so a lamp that moves, changes or
                // drops out alters the state.
                state.Add(lamps[^1]);
            }
        var (toSun, sunColor) = Sun == null ? (Vector3.UnitY, default) : (-Sun.Transform.Forward, Strength(Sun).AsVector3());
        state.Add((toSun, sunColor));
        return (toSun, sunColor);
    }

    private static Vector4 Strength(Light light) => (light.Color.Linear * light.Intensity).ToVector();
}
