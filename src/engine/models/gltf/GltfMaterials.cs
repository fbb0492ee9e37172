using System.Numerics;
using Gltf = SharpGLTF.Schema2;

namespace Kovra.Engine;

/// <summary>The materials of a glTF file.</summary>
internal sealed class GltfMaterials
{
    private static readonly string[] ShownChannels = ["BaseColor", "Diffuse", "MetallicRoughness", "Normal", "Occlusion", "Emissive"];

    /// <summary>Nothing bends light here, so this is what is left to tell a pane from a hole.</summary>
    private const float ClearestGlass = 0.75f;

    /// <summary>Of 255. A picture that was scaled down may have lost a little everywhere.</summary>
    private const byte LeastSolid = 250;

    private readonly Dictionary<int, Material> _made = [];
    private readonly GltfFile _file;
    private readonly GltfPictures _pictures;

    public GltfMaterials(Gltf.ModelRoot source, GltfFile file, CancellationToken cancellation)
    {
        _file = file;
        var channels = source.LogicalMaterials.SelectMany(ChannelsOf);
        _pictures = new GltfPictures(file, channels.Select(channel => channel.Texture).OfType<Gltf.Texture>(), cancellation);
        foreach (var material in source.LogicalMaterials) _made[material.LogicalIndex] = Read(material);
    }

    public IEnumerable<Material> All => _made.Values;

    /// <summary>A part without a material is plain white.</summary>
    public Material For(Gltf.Material? source) => _made.TryGetValue(source?.LogicalIndex ?? -1, out var made) ? made
        : _made[-1] = new Material(Shaders.Standard) { Name = "Plain" };

    /// <summary>
    /// Many tools mark every material as transparent. Drawn like that, the back of a thing would show through its front.
    /// </summary>
    /// <param name="veils">These stay transparent, because the colours of their vertices are.</param>
    public void MakeSolid(HashSet<Material> veils)
    {
        foreach (var material in _made.Values.Where(material => material.HasKeyword(Shader.BlendKeyword)).Except(veils))
        {
            var pixels = (material.GetTexture(Material.MainTexture) as Picture)?.Pixels ?? [];
            var isSolid = material.GetColor(Material.MainColor).A >= 1;
            for (var alpha = 3; isSolid && alpha < pixels.Length; alpha += 4) isSolid = pixels[alpha] >= LeastSolid;
            material.SetKeyword(Shader.BlendKeyword, !isSolid);
        }
    }

    /// <summary>Not if it is see-through altogether. A picture and the colours of vertices only take away from its opacity.</summary>
    public static bool CanBeSeen(Material material)
    {
        var opacity = material.GetColor(Material.MainColor).A;
        if (material.HasKeyword(Shader.CutOutKeyword)) return opacity >= material.GetFloat("_Cutoff");
        return opacity > 0 || !material.HasKeyword(Shader.BlendKeyword);
    }

    /// <summary>Which texture coordinates the main picture uses. Materials cannot turn a picture, so the mesh has to.</summary>
    public static (int Set, Matrix3x2 Change) CoordinatesOf(Gltf.Material? source)
    {
        if ((source?.FindChannel("Diffuse") ?? source?.FindChannel("BaseColor")) is not { Texture: not null } main)
            return (0, Matrix3x2.Identity);
        var set = main.TextureTransform?.TextureCoordinateOverride ?? main.TextureCoordinate;
        if (main.TextureTransform is not { Rotation: not 0 } turned) return (set, Matrix3x2.Identity);
        var change = Matrix3x2.CreateScale(turned.Scale) * Matrix3x2.CreateRotation(-turned.Rotation);
        return (set, change * Matrix3x2.CreateTranslation(turned.Offset));
    }

    /// <summary>With specular and glossiness, the usual channels are only a fallback.</summary>
    private static IEnumerable<Gltf.MaterialChannel> ChannelsOf(Gltf.Material source)
    {
        string[] replaced = source.FindChannel("Diffuse") == null ? [] : ["BaseColor", "MetallicRoughness"];
        return source.Channels.Where(channel => ShownChannels.Contains(channel.Key) && !replaced.Contains(channel.Key));
    }

    private Material Read(Gltf.Material source)
    {
        var name = source.Name ?? $"Material {source.LogicalIndex}";
        var material = new Material(source.Unlit ? Shaders.Unlit : Shaders.Standard) { Name = name };
        material.SetKeyword(Shader.DoubleSidedKeyword, source.DoubleSided);
        material.SetKeyword(Shader.BlendKeyword, source.Alpha == Gltf.AlphaMode.BLEND);
        if (source.Alpha == Gltf.AlphaMode.MASK) material.SetKeyword(Shader.CutOutKeyword, true).SetFloat("_Cutoff", source.AlphaCutoff);
        if (source.FindChannel("SpecularGlossiness") is { } gloss)
        {
            // With a picture the factor is mostly 1, and would make a mirror of everything.
            var glossiness = gloss.GetFactor("GlossinessFactor") * (gloss.Texture == null ? 1 : 0.5f);
            material.SetFloat("metallicFactor", 0).SetFloat("roughnessFactor", 1 - glossiness);
        }
        foreach (var channel in ChannelsOf(source)) Read(channel, material);
        if (source.FindChannel("Transmission") is { Texture: null } glass && glass.GetFactor("TransmissionFactor") is > 0 and var clear)
        {
            var color = material.GetColor(Material.MainColor);
            material.SetColor(Material.MainColor, color.WithAlpha(color.A * (1 - clear * ClearestGlass)));
            material.SetKeyword(Shader.BlendKeyword, true);
        }
        return material;
    }

    private void Read(Gltf.MaterialChannel channel, Material material)
    {
        switch (channel.Key)
        {
            case "BaseColor" or "Diffuse":
                material.SetColor(Material.MainColor, _file.ToColor(channel.Color));
                SetTexture(material, channel, Material.MainTexture, "");
                if (channel.TextureTransform is { Rotation: 0 } tiling)
                    material.SetTiling(Material.MainTexture, tiling.Scale, tiling.Offset with { Y = 1 - tiling.Offset.Y - tiling.Scale.Y });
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
                var glow = _file.ToColor(channel.Color * channel.GetFactor("EmissiveStrength")).WithAlpha(1);
                material.SetColor("_EmissionColor", glow).SetKeyword("_EMISSION", glow != Color.Black);
                SetTexture(material, channel, "_EmissionMap", "");
                break;
        }
    }

    private void SetTexture(Material material, Gltf.MaterialChannel channel, string property, string keyword)
    {
        var isColor = channel.Key is "BaseColor" or "Diffuse" or "Emissive";
        if (_pictures.Of(channel.Texture, isColor) is not { } picture) return;
        material.SetTexture(property, picture);
        if (keyword.Length > 0) material.SetKeyword(keyword, true);
    }
}
