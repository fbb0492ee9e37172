/*
 * Makes the engine's materials for a whole glTF file at once, in the constructor. It first gathers
 * the distinct pairs of image and wrap mode that the materials use, decodes them in parallel, and
 * then builds each material from the finished pictures. Afterwards For finds the material of a
 * mesh part by its index in the file.
 */
using System.Numerics;
using Gltf = SharpGLTF.Schema2;

namespace Kovra.Engine;

/// <summary>The materials of a glTF file, with their pictures.</summary>
internal sealed class GltfMaterials
{
    /// <summary>
    /// By index in the file; -1 is the plain one, which For makes when it is first needed.
    /// </summary>
    private readonly Dictionary<int, Material> _made = [];
    /// <summary>
    /// The wrap mode belongs to the picture here, so an image used with both modes is decoded into
    /// two.
    /// </summary>
    private readonly Dictionary<(int Image, TextureWrap), Picture> _pictures = [];

    public GltfMaterials(Gltf.ModelRoot source)
    {
        // Nearly all the time that a model takes goes into its pictures.
        var wanted = source.LogicalMaterials.SelectMany(material => material.Channels)
            .Where(channel => channel.Texture?.PrimaryImage != null).Select(KeyOf).Distinct().ToArray();
        // Each thread writes only to its own place in the array; the dictionary cannot take writes
        // from several threads and is filled afterwards.
        var pictures = new Picture[wanted.Length];
        Parallel.For(0, wanted.Length, i => pictures[i] = Decode(source.LogicalImages[wanted[i].Image], wanted[i].Wrap));
        for (var i = 0; i < wanted.Length; i++) _pictures[wanted[i]] = pictures[i];
        foreach (var material in source.LogicalMaterials) _made[material.LogicalIndex] = Read(material);
    }

    /// <summary>
    /// Holds the plain material only after For was asked for it, so read this once the parts have
    /// theirs.
    /// </summary>
    public IEnumerable<Material> All => _made.Values;

    /// <summary>A part without a material is plain white.</summary>
    public Material For(Gltf.Material? source) => _made.TryGetValue(source?.LogicalIndex ?? -1, out var made) ? made
        : _made[-1] = new Material(Shaders.Standard) { Name = "Plain" };

    private Material Read(Gltf.Material source)
    {
        var shader = source.Unlit ? Shaders.Unlit : Shaders.Standard;
        var material = new Material(shader) { Name = source.Name ?? $"Material {source.LogicalIndex}" };
        material.SetKeyword(Shader.DoubleSidedKeyword, source.DoubleSided);
        material.SetKeyword(Shader.BlendKeyword, source.Alpha == Gltf.AlphaMode.BLEND);
        // The cutoff matters only for MASK. An opaque material gets neither this keyword nor the
        // one for blending.
        if (source.Alpha == Gltf.AlphaMode.MASK) material.SetKeyword(Shader.CutOutKeyword, true).SetFloat("_Cutoff", source.AlphaCutoff);

        foreach (var channel in source.Channels)
            switch (channel.Key)
            {
                case "BaseColor":
                    material.SetColor(Material.MainColor, FromLight(channel.Color));
                    SetTexture(material, channel, Material.MainTexture, "");
                    // The file measures pictures from the top, the engine from the bottom, so the
                    // offset is turned over: scale 0.5 with offset 0 becomes offset 0.5, still the
                    // upper half.
                    if (channel.TextureTransform is { } tiling)
                        material.SetTiling(Material.MainTexture, tiling.Scale,
                            new Vector2(tiling.Offset.X, 1 - tiling.Offset.Y - tiling.Scale.Y));
                    break;
                case "MetallicRoughness":
                    material.SetFloat("metallicFactor", channel.GetFactor("MetallicFactor"))
                        .SetFloat("roughnessFactor", channel.GetFactor("RoughnessFactor"));
                    SetTexture(material, channel, "_MetallicGlossMap", "_METALLICGLOSSMAP");
                    break;
                case "Normal":
                    material.SetFloat("_BumpScale", channel.GetFactor("NormalScale"));
                    SetTexture(material, channel, "_BumpMap", "_NORMALMAP");
                    break;
                case "Occlusion":
                    material.SetFloat("occlusionTexture_strength", channel.GetFactor("OcclusionStrength"));
                    SetTexture(material, channel, "_OcclusionMap", "_OCCLUSION");
                    break;
                case "Emissive":
                    // The strength is multiplied in while the colour is still linear light, before
                    // the change to gamma. It multiplies alpha as well, hence the reset to 1.
                    var glow = FromLight(channel.Color * channel.GetFactor("EmissiveStrength")).WithAlpha(1);
                    material.SetColor("_EmissionColor", glow).SetKeyword("_EMISSION", glow != Color.Black);
                    SetTexture(material, channel, "_EmissionMap", "");
                    break;
            }
        return material;
    }

    private void SetTexture(Material material, Gltf.MaterialChannel channel, string property, string keyword)
    {
        // Without a picture the keyword stays off too, and only the factors set before apply.
        if (channel.Texture?.PrimaryImage == null) return;
        material.SetTexture(property, _pictures[KeyOf(channel)]);
        if (keyword.Length > 0) material.SetKeyword(keyword, true);
    }

    /// <summary>
    /// Used both to gather the pictures and to look them up, so the two cannot disagree. The
    /// horizontal mode decides for both directions; whatever is not clamped, or has no sampler,
    /// repeats.
    /// </summary>
    private static (int Image, TextureWrap Wrap) KeyOf(Gltf.MaterialChannel channel) =>
        (channel.Texture.PrimaryImage.LogicalIndex,
            channel.TextureSampler?.WrapS == Gltf.TextureWrapMode.CLAMP_TO_EDGE ? TextureWrap.Clamp : TextureWrap.Repeat);

    private static Picture Decode(Gltf.Image image, TextureWrap wrap)
    {
        var name = image.Name ?? $"picture {image.LogicalIndex}";
        // Runs on several threads at once. A picture that fails is replaced by a checkerboard
        // instead of failing the model, so each wanted key has a picture.
        if (!PictureFile.TryDecode(image.Content.Content.ToArray(), out var picture, out var trouble))
        {
            Log.Error($"The picture \"{name}\" in a model cannot be shown. {trouble}");
            picture = PictureFile.Checkerboard();
        }
        picture.Name = name;
        picture.Wrap = wrap;
        picture.Mipmaps = true;
        return picture;
    }

    /// <summary>
    /// Factors in the file are linear light, while the materials take gamma colours.
    /// </summary>
    private static Color FromLight(Vector4 light) => new Color(light.X, light.Y, light.Z, light.W).Gamma;
}
