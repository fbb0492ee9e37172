using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>A form or a region, told by the distance of each place from its border: negative inside.</summary>
internal delegate float Field(Vector3 place);

/// <summary>Simple forms as distances, and the ways to knead them into one.</summary>
internal static class Clay
{
    public static float Ball(Vector3 place, Vector3 centre, float radius) => Vector3.Distance(place, centre) - radius;

    public static float Egg(Vector3 place, Vector3 centre, Vector3 radii)
    {
        var scaled = (place - centre) / radii;
        var (reach, slope) = (scaled.Length(), (scaled / radii).Length());
        return slope > 1e-6f ? reach * (reach - 1) / slope : -radii.X;
    }

    /// <summary>A rod with round ends that grows from one thickness to another.</summary>
    public static float Limb(Vector3 place, Vector3 from, Vector3 to, float fromRadius, float toRadius)
    {
        var way = to - from;
        var share = Math.Clamp(Vector3.Dot(place - from, way) / way.LengthSquared(), 0, 1);
        return Ball(place, from + way * share, fromRadius + (toRadius - fromRadius) * share);
    }

    public static float Box(Vector3 place, Vector3 centre, Vector3 half, float rounding = 0)
    {
        var past = Vector3.Abs(place - centre) - half + new Vector3(rounding);
        return Vector3.Max(past, default).Length() + MathF.Min(MathF.Max(past.X, MathF.Max(past.Y, past.Z)), 0) - rounding;
    }

    /// <summary>Both forms, with the crease between them filled over this width.</summary>
    public static float Join(float one, float other, float width)
    {
        var overlap = MathF.Max(width - MathF.Abs(one - other), 0) / width;
        return MathF.Min(one, other) - overlap * overlap * overlap * width / 6;
    }

    /// <summary>What both forms share, with the edge rounded over this width.</summary>
    public static float Share(float one, float other, float width) => -Join(-one, -other, width);

    /// <summary>Rises softly from 0 at one value to 1 at the other.</summary>
    public static float Ramp(float from, float to, float value) => Scalars.SmoothStep((value - from) / (to - from));

    /// <summary>The same place on the right side, for forms that are alike on both.</summary>
    public static Vector3 Folded(Vector3 place) => place with { X = MathF.Abs(place.X) };

    /// <summary>Degrees around the upright axis: 0 in front, 180 behind, the same on both sides.</summary>
    public static float Bearing(Vector3 place) => MathF.Atan2(MathF.Abs(place.X), place.Z) * Rotation.ToDegrees;

    /// <summary>1 at the centre, fading to nothing at the radius.</summary>
    public static float Spot(Vector3 place, Vector3 centre, float radius) => Ramp(radius, 0, Vector3.Distance(place, centre));

    public static Vector3 NormalAt(this Field field, Vector3 place, float step = 0.001f)
    {
        ReadOnlySpan<Vector3> corners = [new(1, -1, -1), new(-1, -1, 1), new(-1, 1, -1), new(1, 1, 1)];
        var slope = Vector3.Zero;
        foreach (var corner in corners) slope += corner * field(place + corner * step);
        return slope == default ? Vector3.UnitY : Vector3.Normalize(slope);
    }

    /// <summary>Where one who comes from a place outside and keeps to one direction meets the form.</summary>
    public static Vector3 Hit(this Field field, Vector3 from, Vector3 direction)
    {
        for (var step = 0; step < 80 && field(from) is var distance && MathF.Abs(distance) > 1e-5f; step++)
            from += direction * MathF.Min(distance * 0.8f, 0.03f);
        return from;
    }

    /// <summary>Where the form is met from the front.</summary>
    public static Vector3 Front(this Field field, float x, float y) => field.Hit(new Vector3(x, y, 0.2f), -Vector3.UnitZ);

    /// <summary>The nearest place at this height over the form.</summary>
    public static Vector3 Nearest(this Field field, Vector3 place, float height = 0)
    {
        for (var step = 0; step < 4; step++) place -= field.NormalAt(place) * (field(place) - height);
        return place;
    }
}
