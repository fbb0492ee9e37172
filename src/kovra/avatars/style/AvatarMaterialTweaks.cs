/*
 * Gives the lit materials below an avatar root the look of the current style. Restyle passes over
 * foreign shaders and picks the treatment: the default and realistic styles edit the material
 * itself, while the cartoon style normally hands back a tuned copy. The settings and the copies
 * made so far are kept in a State fetched from the current world, so avatars dressed later can
 * reuse them.
 */
using System.Runtime.CompilerServices;
using Kovra.Engine;

/// <summary>Gives avatars one look, whatever tool their materials were made with.</summary>
public static class AvatarMaterialTweaks
{
    public const string GltfPbrMetallicRoughnessShader = Shaders.Standard, ToonShaderName = "Kovra/Avatar/Toon";

    private const string SettingsName = nameof(AvatarVisualStyleSettings);
    private const string Roughness = "roughnessFactor", Metallic = "metallicFactor", Occlusion = "occlusionTexture_strength";

    private static readonly (string Property, float Value)[] CartoonValues =
    [
        (Roughness, 0.4f), (Occlusion, 1), ("_ColorSaturation", 1.12f), ("_GlossBoost", 1.2f),
        ("_AOContrast", 1.4f), ("_WrapDiffuse", 0.35f), ("_ProcAOStrength", 0.18f),
    ];

    private sealed class State
    {
        public AvatarVisualStyleSettings? Settings;

        /// <summary>By their originals, so that all who wear the same avatar share its materials, too.</summary>
        public readonly ConditionalWeakTable<Material, Material> Cartoons = [];
    }

    private static State OfWorld => World.Current.Service<State>();

    public static AvatarVisualStyleSettings? Settings
    {
        // Without the resource nothing is stored, so the next read looks again. Setting null
        // likewise leads back to the shipped settings.
        get => OfWorld.Settings ??= Resources.Shipped.Has<AvatarVisualStyleSettings>(SettingsName)
            ? Resources.Shipped.Load<AvatarVisualStyleSettings>(SettingsName)
            : null;
        set => OfWorld.Settings = value;
    }

    public static AvatarVisualStyle CurrentStyle => Settings?.style ?? AvatarVisualStyle.Cartoon;

    /// <summary>Restyles all lit materials on and below the object.</summary>
    public static void ApplyDownloadedAvatarDefaults(SceneObject? avatarRoot)
    {
        if (!avatarRoot.Exists()) return;
        var style = CurrentStyle;
        foreach (var renderer in avatarRoot.FindAllInChildren<Renderer>(alsoInactive: true))
            renderer.SharedMaterials = Array.ConvertAll(renderer.SharedMaterials, material => Restyle(material, style));
    }

    private static Material Restyle(Material material, AvatarVisualStyle style)
    {
        if (!IsGltfAvatarMaterial(material)) return material;
        return style switch
        {
            AvatarVisualStyle.Realistic => ApplyRealisticStyle(material),
            AvatarVisualStyle.Cartoon => material.Shader == ToonShaderName ? material : ApplyEnhancedStyle(material),
            _ => ApplyDefaultStyle(material),
        };
    }

    /// <summary>
    /// The toon shader counts too, so that an avatar in cartoon style can be turned back to
    /// another. An empty slot matches neither name and stays as it is.
    /// </summary>
    private static bool IsGltfAvatarMaterial(Material material) =>
        material.OrNone()?.Shader is GltfPbrMetallicRoughnessShader or ToonShaderName;

    /// <summary>
    /// The shader named in the settings wins if it can be found; null means that the usual one is
    /// missing as well.
    /// </summary>
    private static string? ResolveCartoonShader() => (Shaders.Find(Settings?.cartoonShader ?? "") ?? Shaders.Find(ToonShaderName))?.Name;

    private static Material ApplyDefaultStyle(Material material)
    {
        material.Shader = GltfPbrMetallicRoughnessShader;
        return material.SetFloat(Roughness, 0.5f);
    }

    private static Material ApplyRealisticStyle(Material material)
    {
        material.Shader = GltfPbrMetallicRoughnessShader;
        // Metallic is only ever lowered: 0.8 becomes 0.15, while 0.05 stays.
        return material.SetFloat(Roughness, 0.32f).SetFloat(Metallic, MathF.Min(material.GetFloat(Metallic), 0.15f)).SetFloat(Occlusion, 1);
    }

    private static Material ApplyEnhancedStyle(Material original)
    {
        if (ResolveCartoonShader() is not { } shader)
        {
            Log.Warning("[AvatarMaterialTweaks] Kovra/Avatar/Toon shader not found; keeping glTF shader.");
            return ApplyDefaultStyle(original);
        }
        // A copy serves again only while it has the wanted shader: another style may have changed
        // it in place, or the settings may name a different one by now.
        if (OfWorld.Cartoons.TryGetValue(original, out var known) && known.OrNone()?.Shader == shader) return known;

        // The copy keeps pictures and keywords, and with those whether it is cut out or see-through.
        var cartoon = new Material(original) { Shader = shader };
        foreach (var (property, value) in CartoonValues) cartoon.SetFloat(property, value);
        // An outdated copy may still be listed under this original, and a plain Add would throw on
        // it.
        OfWorld.Cartoons.AddOrUpdate(original, cartoon);
        return cartoon;
    }
}
