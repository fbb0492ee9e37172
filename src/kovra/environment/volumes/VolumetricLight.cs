using System.Numerics;
using Kovra.Engine;

/// <summary>Light that can be seen in the air: a beam under a spot light, or a glow around a point light.</summary>
[OpenToScripts, OpenToPacks]
public sealed class VolumetricLight : VolumeEffect
{
    public enum VolumeShape { Spot = 0, Point = 1 }

    private const float IntensityOfLight = 0.35f, TipRadiusOfLight = 0.02f;

    public VolumeShape shape = VolumeShape.Spot;

    /// <summary>Metres, as are the radii. A beam runs along the object's up.</summary>
    public float length = 2.5f;
    public float radius = 0.7f;
    public float tipRadius = 0.02f;
    public int meshSegments = 24;

    public Color color = new(1, 0.75f, 0.35f);
    public float intensity = 1.6f;
    public float falloff = 2.2f;
    public float edgeSoftness = 0.35f;

    /// <summary>How much brighter the beam is for who looks towards the lamp.</summary>
    public float scattering = 0.55f;
    public float scatteringPower = 4;

    public float noiseScale = 1.8f;
    public float noiseStrength = 0.35f;
    public float noiseSpeed = 0.6f;

    public float depthFadeDistance = 0.6f;

    public float flicker = 0.15f;
    public float flickerSpeed = 3.5f;
    public float seed;

    /// <summary>The lamp whose light this is. Its colour, strength and reach count while <see cref="syncFromLight"/> is on.</summary>
    public Light? sourceLight;
    public bool syncFromLight = true;

    private VolumeShape builtShape;
    private int builtSegments;
    private float builtLength, builtRadius, builtTipRadius;

    private protected override string ShapeKeyword => shape == VolumeShape.Spot ? "_LIGHTMODE_SPOT" : "_LIGHTMODE_POINT";

    public override void Rebuild()
    {
        EnsureComponents();
        if (!IsBuilt)
        {
            ReplaceMesh(shape == VolumeShape.Point ? BuildSphereMesh(meshSegments, radius)
                : BuildConeMesh(meshSegments, length, radius, tipRadius));
            (builtShape, builtSegments) = (shape, meshSegments);
            (builtLength, builtRadius, builtTipRadius) = (length, radius, tipRadius);
        }
        ApplyMaterialProperties();
        TryEnableDepthTexture();
    }

    public void SyncFromLight()
    {
        if (!sourceLight.Exists()) return;
        color = sourceLight.Color;
        // Whoever switches the lamp off does not know of its beam.
        intensity = sourceLight.IsActive ? sourceLight.Intensity * IntensityOfLight : 0;
        switch (sourceLight.Type)
        {
            case LightType.Point:
                shape = VolumeShape.Point;
                radius = sourceLight.Range / 2;
                length = sourceLight.Range;
                break;
            case LightType.Spot:
                shape = VolumeShape.Spot;
                length = sourceLight.Range;
                tipRadius = TipRadiusOfLight;
                radius = MathF.Tan(sourceLight.SpotAngle / 2 * Rotation.ToRadians) * sourceLight.Range;
                break;
        }
    }

    /// <summary>The tip lies at the origin, the base above it. How wide the tip shines is left to the shader.</summary>
    public static Mesh BuildConeMesh(int segments, float height, float baseRadius, float apexRadius)
    {
        segments = VolumeMesh.Limit(segments);
        var positions = new Vector3[segments + 2];
        var triangles = new int[segments * 6];
        positions[1] = new Vector3(0, height, 0);
        for (var k = 0; k < segments; k++)
        {
            var (z, x) = MathF.SinCos(MathF.Tau * k / segments);
            positions[2 + k] = new Vector3(baseRadius * x, height, baseRadius * z);
            var (here, next) = (2 + k, 2 + (k + 1) % segments);
            ReadOnlySpan<int> sideAndBase = [0, here, next, here, next, 1];
            sideAndBase.CopyTo(triangles.AsSpan(k * 6));
        }
        return VolumeMesh.Of("VolumetricCone", positions, triangles);
    }

    /// <summary>The upper half, closed by a flat cone towards the middle.</summary>
    public static Mesh BuildSphereMesh(int segments, float sphereRadius) =>
        VolumeMesh.Rings("VolumetricSphere", segments, sphereRadius, MathF.PI / 2, bottom: 0, topFacesOut: true);

    private protected override void Apply(Material material)
    {
        material.SetColor("_Color", color)
            .SetFloat("_Intensity", intensity)
            .SetFloat("_Length", length)
            .SetFloat("_Radius", radius)
            .SetFloat("_TipRadius", tipRadius)
            .SetFloat("_Falloff", falloff)
            .SetFloat("_EdgeSoftness", edgeSoftness)
            .SetFloat("_Scattering", scattering)
            .SetFloat("_ScatteringPower", scatteringPower)
            .SetFloat("_NoiseScale", noiseScale)
            .SetFloat("_NoiseStrength", noiseStrength)
            .SetFloat("_NoiseSpeed", noiseSpeed)
            .SetFloat("_DepthFade", depthFadeDistance)
            .SetFloat("_Flicker", flicker)
            .SetFloat("_FlickerSpeed", flickerSpeed)
            .SetFloat("_Seed", seed);
        // The shader draws it as large as the settings say, whatever mesh was made before.
        if (generatedMesh.Exists()) generatedMesh.Bounds = shape == VolumeShape.Point
            ? new Bounds(default, new Vector3(radius))
            : new Bounds(new Vector3(0, length / 2, 0), new Vector3(radius, length / 2, radius));
    }

    protected override void OnCreated()
    {
        if (syncFromLight) SyncFromLight();
        base.OnCreated();
    }

    protected override void Tick()
    {
        if (syncFromLight) SyncFromLight();
        // The shader gives the mesh any size, but makes no ball of a cone.
        if (shape != builtShape) Rebuild();
        else base.Tick();
    }

    private bool IsBuilt => generatedMesh.Exists() && shape == builtShape && meshSegments == builtSegments
        && Scalars.NearlyEqual(length, builtLength) && Scalars.NearlyEqual(radius, builtRadius)
        && Scalars.NearlyEqual(tipRadius, builtTipRadius);
}
