/*
 * Keeps a sphere or box hull in the scene for a shader that draws dark fog within it. The base
 * class calls Rebuild on creation and Tick calls it again each frame, so a changed field takes
 * effect without a further call. Rebuild compares shape and size with the values last built, so
 * that the costly steps run only after a change, while the fog settings go to the material through
 * Apply each time.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>A pocket of darkness in the air, round or square.</summary>
[OpenToScripts, OpenToPacks]
public sealed class DarkVolumetric : VolumeEffect
{
    public enum VolumeShape { Sphere = 0, Box = 1 }

    private const int Segments = 24;

    public VolumeShape shape = VolumeShape.Sphere;

    /// <summary>Metres across. It takes the place of the object's own scale.</summary>
    public float size = 3;

    public Color fogColor = new(0.02f, 0.02f, 0.04f);
    public float density = 1.2f;
    public float opacity = 0.85f;
    public float falloff = 2.4f;
    public float edgeSoftness = 0.4f;
    public float centerBoost = 0.6f;

    public float noiseScale = 0.9f;
    public float noiseStrength = 0.55f;
    public Vector3 noiseSpeed = new(0.05f, 0.12f, 0.03f);
    public float detailScale = 2.8f;
    public float detailStrength = 0.35f;

    public float depthFadeDistance = 0.8f;

    /// <summary>So many metres before the eyes stay clear, also within the dark.</summary>
    public float nearFade = 0.35f;

    /// <summary>How much darker it is for who stands within.</summary>
    public float viewDarken = 0.45f;
    public float seed;

    /// <summary>
    /// Starts as Sphere, the same as the default shape, so it says nothing until a mesh exists;
    /// Rebuild therefore tests for the mesh first.
    /// </summary>
    private VolumeShape builtShape;
    private float builtSize;

    private protected override string ShapeKeyword => shape == VolumeShape.Sphere ? "_VOLUMESHAPE_SPHERE" : "_VOLUMESHAPE_BOX";

    public override void Rebuild()
    {
        // Has to come first: ReplaceMesh and ApplyMaterialProperties both use meshRenderer, which
        // is null until this has run.
        EnsureComponents();
        if (!generatedMesh.Exists() || shape != builtShape)
        {
            // Both meshes are one unit across (box extent 1, sphere radius 0.5), so size works as
            // a plain scale, and a new size needs no new mesh.
            ReplaceMesh(shape == VolumeShape.Box ? BuildBoxMesh(1) : BuildSphereMesh(Segments, 0.5f));
            builtShape = shape;
        }
        // The scale is written only when size changes. builtSize begins at 0, so the default size
        // of 3 is applied on the first pass.
        if (!Scalars.NearlyEqual(size, builtSize))
        {
            Transform.LocalScale = new Vector3(size);
            builtSize = size;
        }
        ApplyMaterialProperties();
        TryEnableDepthTexture();
    }

    /// <summary>
    /// With 24 segments this gives 12 rings and 24 * 12 + 2 = 290 points. A bottom of -1 puts the
    /// closing point one radius below the centre, and topFacesOut false winds the cap the same way
    /// as the rings.
    /// </summary>
    public static Mesh BuildSphereMesh(int segments, float sphereRadius) =>
        VolumeMesh.Rings("DarkVolumetricSphere", segments, sphereRadius, MathF.PI, bottom: -1, topFacesOut: false);

    public static Mesh BuildBoxMesh(float extent)
    {
        // Half the edge, never below 0.025, so a zero or negative extent still gives a body.
        var h = MathF.Max(extent, 0.05f) / 2;
        return VolumeMesh.Of("DarkVolumetricBox",
            [new(-h, -h, -h), new(h, -h, -h), new(h, h, -h), new(-h, h, -h), new(-h, -h, h), new(h, -h, h), new(h, h, h), new(-h, h, h)],
            [0, 2, 1, 0, 3, 2, 4, 5, 6, 4, 6, 7, 0, 1, 5, 0, 5, 4, 2, 3, 7, 2, 7, 6, 0, 4, 7, 0, 7, 3, 1, 2, 6, 1, 6, 5]);
    }

    // A script may have changed shape or size.
    protected override void Tick() => Rebuild();

    private protected override void Apply(Material material) => material
        .SetColor("_Color", fogColor)
        .SetFloat("_Density", density)
        .SetFloat("_Opacity", opacity)
        .SetFloat("_Falloff", falloff)
        .SetFloat("_EdgeSoftness", edgeSoftness)
        .SetFloat("_CenterBoost", centerBoost)
        .SetFloat("_NoiseScale", noiseScale)
        .SetFloat("_NoiseStrength", noiseStrength)
        .SetVector("_NoiseSpeed", new Vector4(noiseSpeed, 0))
        .SetFloat("_DetailScale", detailScale)
        .SetFloat("_DetailStrength", detailStrength)
        .SetFloat("_DepthFade", depthFadeDistance)
        .SetFloat("_NearFade", nearFade)
        .SetFloat("_ViewDarken", viewDarken)
        .SetFloat("_Seed", seed);
}
