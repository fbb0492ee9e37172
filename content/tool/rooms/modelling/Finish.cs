/*
 * Names the finishes that shapes are paired with and turns each into an engine material;
 * ModelMaker gathers the distinct ones of a bundle by record equality, so meshes that share a
 * finish share one material.
 */
using Kovra.Engine;

namespace Kovra.ContentTool.Rooms;

/// <summary>
/// What a surface is made of. Its colour is in the vertices, so that a whole shelf of books is drawn at once.
/// </summary>
/// <param name="Metres">After which its picture repeats.</param>
internal sealed record Finish(string Name, float Roughness, Func<Picture>? Picture = null, float Metres = 1, string[]? Keywords = null)
{
    public static readonly Finish Matt = new("Matt", 0.85f);
    public static readonly Finish Glaze = new("Glaze", 0.3f);
    public static readonly Finish Wood = new("Wood", 0.8f, Textures.Grain, 1.2f);
    public static readonly Finish Planks = new("Planks", 0.5f, Textures.Planks, 3.2f);
    public static readonly Finish Plaster = new("Plaster", 0.95f, Textures.Plaster, 2);
    public static readonly Finish Cloth = new("Cloth", 1, Textures.Weave, 0.45f);
    public static readonly Finish Paving = new("Paving", 0.9f, Textures.Flagstones, 3.6f);
    public static readonly Finish Grass = new("Grass", 1, Textures.Grass, 3);
    /// <summary>
    /// Keywords count in equality by array reference, so a second finish written with the same
    /// values would get a material of its own.
    /// </summary>
    public static readonly Finish Blades = new("Blades", 0.8f, Keywords: [Shader.DoubleSidedKeyword]);
    public static readonly Finish Foliage = new("Foliage", 1, Textures.Twig, Keywords: [Shader.CutOutKeyword]);
    public static readonly Finish Glow = new("Glow", 1) { IsLit = false };
    public static readonly Finish Veil = new("Veil", 1, Keywords: [Shader.BlendKeyword]) { IsLit = false };

    /// <summary>
    /// Private, so only the finishes declared in this record can be unlit.
    /// </summary>
    private bool IsLit { get; init; } = true;

    /// <summary>
    /// Each call builds a new material and draws the picture anew, so call it once per finish and
    /// share the result, as ModelMaker does with its dictionary.
    /// </summary>
    public Material MakeMaterial()
    {
        var material = new Material(IsLit ? Shaders.Standard : Shaders.Unlit) { Name = Name };
        // Without a picture the main texture is set to null.
        material.SetFloat("roughnessFactor", Roughness).SetTexture(Material.MainTexture, Picture?.Invoke());
        foreach (var keyword in Keywords ?? []) material.SetKeyword(keyword, true);
        return material;
    }
}
