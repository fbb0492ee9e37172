/*
 * Moves the materials of all renderers below an object to one shader, at start or when a derived
 * class calls Apply. Apply hands each renderer to Upgrade, which leaves some materials alone,
 * tunes those that already have the shader, and replaces the others with copies from Upgraded.
 * Derived classes name the shader, pair keywords with textures, and set their own values in Tune.
 * A second run therefore only tunes again what the first has replaced.
 */
using Kovra.Engine;

/// <summary>Gives everything below its object another shader, and keeps the textures and colours of the materials.</summary>
public abstract class RoomMaterialSetup : Behaviour
{
    private const int TransparentMode = 2;

    public bool applyOnStart = true;
    public bool includeInactive;
    public bool skipTransparentMaterials = true;

    private protected abstract string TargetShader { get; }

    private protected abstract void Tune(Material material);

    /// <summary>Switches on what the shader has to look at: each keyword with the texture that calls for it.</summary>
    private protected abstract (string Keyword, string Texture)[] TextureKeywords { get; }

    private protected void Apply()
    {
        var title = GetType().Name;
        if (Shaders.Find(TargetShader) == null)
        {
            Log.Error($"{title}: shader '{TargetShader}' not found.");
            return;
        }
        var count = 0;
        foreach (var renderer in SceneObject.FindAllInChildren<Renderer>(includeInactive)) count += Upgrade(renderer);
        Log.Info($"{title}: upgraded {count} material(s) under '{Name}'.");
    }

    protected override void OnStarted()
    {
        if (applyOnStart) Apply();
    }

    private int Upgrade(Renderer renderer)
    {
        var (count, materials) = (0, renderer.SharedMaterials.ToArray());
        for (var i = 0; i < materials.Length; i++)
        {
            var source = materials[i];
            // Empty slots, materials whose own shader can't be found and, if so set, transparent
            // ones stay as they are.
            if (!source.Exists() || Shaders.Find(source.Shader) == null || skipTransparentMaterials && IsTransparent(source)) continue;
            if (source.Shader == TargetShader)
            {
                // This changes the material itself, not a copy, so whatever else uses it changes
                // too. It isn't counted as upgraded.
                Tune(source);
                continue;
            }
            materials[i] = Upgraded(source);
            count++;
        }
        // The array is a copy, so new materials reach the renderer only through this assignment.
        if (count > 0) renderer.SharedMaterials = materials;
        return count;
    }

    private Material Upgraded(Material source)
    {
        var material = new Material(source) { Shader = TargetShader };
        foreach (var (keyword, texture) in TextureKeywords)
            material.SetKeyword(keyword, material.Has(texture) && material.GetTexture(texture) != null);
        var glow = source.GetColor("_EmissionColor");
        // The brightest channel decides: a glow of (0, 0, 0.002) switches emission on even if the
        // source lacks the keyword.
        material.SetKeyword("_EMISSION", source.HasKeyword("_EMISSION") || MathF.Max(glow.R, MathF.Max(glow.G, glow.B)) > 0.001f);
        Tune(material);
        return material;
    }

    private static bool IsTransparent(Material material) =>
        material.GetFloat("_Mode") >= TransparentMode || material.RenderQueue >= Shader.BlendedQueue
        || material.HasKeyword(Shader.BlendKeyword) || Shaders.Find(material.Shader) is { Queue: >= Shader.BlendedQueue };
}
