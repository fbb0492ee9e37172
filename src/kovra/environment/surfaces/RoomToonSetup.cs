/*
 * Gives the materials below an object the toon shader, with stepped shading, tinted light and
 * shadow, a rim and an outline. The base class finds and copies the materials, and calls Tune here
 * for each one it converts or finds already converted. A field changed later shows only after
 * another ApplyToRoom.
 */
using Kovra.Engine;

/// <summary>Makes everything below its object look drawn.</summary>
[OnlyOne, OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class RoomToonSetup : RoomMaterialSetup
{
    public const string RoomToonShaderName = "Custom/RoomToon";

    private const float ThinnestOutline = 0.0001f;

    public bool useOutline = true;
    public float celSteps = 3;
    public Color shadowColor = new(0.55f, 0.62f, 0.85f);
    public Color highlightColor = new(1.05f, 1.02f, 0.95f);
    public Color outlineColor = new(0.08f, 0.06f, 0.12f);

    /// <summary>Metres.</summary>
    public float outlineWidth = 0.004f;
    public float saturation = 1.2f;
    public float indirectBoost = 1.2f;
    public float rimStrength = 0.35f;

    private protected override string TargetShader => RoomToonShaderName;

    /// <summary>
    /// The base class switches a keyword on only where the copied material really holds the
    /// texture.
    /// </summary>
    private protected override (string, string)[] TextureKeywords { get; } =
        [("_NORMALMAP", "_BumpMap"), ("_OCCLUSIONMAP", "_OcclusionMap")];

    public void ApplyToRoom() => Apply();

    private protected override void Tune(Material material)
    {
        // Keyword and number both come from this one value, so they can't disagree. A width of 0
        // turns the outline off even when useOutline is on.
        var hasOutline = useOutline && outlineWidth > ThinnestOutline;
        material.SetFloat("_CelSteps", celSteps)
            .SetColor("_ShadowColor", shadowColor)
            .SetColor("_HighlightColor", highlightColor)
            .SetColor("_OutlineColor", outlineColor)
            .SetFloat("_OutlineWidth", outlineWidth)
            .SetFloat("_Saturation", saturation)
            .SetFloat("_IndirectBoost", indirectBoost)
            .SetFloat("_RimStrength", rimStrength)
            .SetKeyword("_OUTLINE_ON", hasOutline)
            .SetFloat("_UseOutline", hasOutline ? 1 : 0);
    }
}
