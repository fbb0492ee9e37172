/*
 * Gives the materials below an object a shader with adjustable fill light, saturation, contrast,
 * brightness and reflections. The base class does the replacing at start or through ApplyToRoom,
 * and Tune writes the fields into each material it hands over.
 */
using Kovra.Engine;

/// <summary>Makes everything below its object a little clearer, as dim displays before the eyes need it.</summary>
[OnlyOne, OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class RoomViewSetup : RoomMaterialSetup
{
    public const string RoomViewShaderName = "Custom/RoomView";

    public float indirectBoost = 1.15f;
    public float ambientFill = 0.12f;
    public float saturation = 1.08f;
    public float contrast = 1.05f;
    public float brightness = 1;
    public float reflectionStrength = 0.35f;

    private protected override string TargetShader => RoomViewShaderName;

    private protected override (string, string)[] TextureKeywords { get; } =
        [("_NORMALMAP", "_BumpMap"), ("_OCCLUSIONMAP", "_OcclusionMap"), ("_METALLICGLOSSMAP", "_MetallicGlossMap")];

    public void ApplyToRoom() => Apply();

    /// <summary>
    /// Runs for materials that already have the shader too, so calling ApplyToRoom again carries
    /// changed fields over.
    /// </summary>
    private protected override void Tune(Material material) => material
        .SetFloat("_IndirectBoost", indirectBoost)
        .SetFloat("_AmbientFill", ambientFill)
        .SetFloat("_Saturation", saturation)
        .SetFloat("_Contrast", contrast)
        .SetFloat("_Brightness", brightness)
        .SetFloat("_ReflectionStrength", reflectionStrength);
}
