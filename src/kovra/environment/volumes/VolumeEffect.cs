using Kovra.Engine;

/// <summary>
/// Light or mist that fills a space. The mesh only tells the shader where to look for it; what is seen follows from the
/// settings, which go to a private copy of the material.
/// </summary>
[Requires(typeof(MeshRenderer))]
public abstract class VolumeEffect : Behaviour
{
    /// <summary>Ends softly at walls and furniture, which takes a camera that keeps its depth.</summary>
    public bool fadeAtSurfaces = true;
    public bool enableCameraDepth = true;

    /// <summary>In place of the renderer's own.</summary>
    public Material? materialOverride;

    private protected MeshRenderer meshRenderer = null!;
    private protected Mesh? generatedMesh;
    private Material? instanceMaterial;

    /// <summary>Makes a new mesh if the old one no longer fits.</summary>
    public abstract void Rebuild();

    public void EnsureComponents()
    {
        meshRenderer = SceneObject.FindOrAdd<MeshRenderer>();
        meshRenderer.CastsShadows = false;
        meshRenderer.ReceivesShadows = false;
    }

    public void ApplyMaterialProperties()
    {
        var source = materialOverride.OrNone() ?? meshRenderer.SharedMaterial.OrNone();
        if (source == null) return;
        if (!instanceMaterial.Exists() || meshRenderer.SharedMaterial != instanceMaterial)
        {
            instanceMaterial?.Destroy();
            meshRenderer.SharedMaterial = instanceMaterial = new Material(source);
        }
        if (fadeAtSurfaces) instanceMaterial.SetKeywords(ShapeKeyword, "DEPTH_FADE_ON");
        else instanceMaterial.SetKeywords(ShapeKeyword);
        instanceMaterial.SetFloat("_UseDepthFade", fadeAtSurfaces ? 1 : 0);
        Apply(instanceMaterial);
    }

    public void TryEnableDepthTexture()
    {
        if (fadeAtSurfaces && enableCameraDepth && Camera.Main is { } camera) camera.KeepsDepth = true;
    }

    private protected abstract string ShapeKeyword { get; }

    private protected abstract void Apply(Material material);

    private protected void ReplaceMesh(Mesh mesh)
    {
        generatedMesh?.Destroy();
        meshRenderer.Mesh = generatedMesh = mesh;
    }

    protected override void OnCreated() => Rebuild();

    protected override void OnEnabled()
    {
        EnsureComponents();
        ApplyMaterialProperties();
        TryEnableDepthTexture();
    }

    protected override void Tick()
    {
        ApplyMaterialProperties();
        // The room is there before its visitor, who brings the camera along.
        TryEnableDepthTexture();
    }

    protected override void OnDestroyed()
    {
        instanceMaterial?.Destroy();
        generatedMesh?.Destroy();
    }
}
