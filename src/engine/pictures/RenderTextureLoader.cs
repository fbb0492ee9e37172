namespace Kovra.Engine;

/// <summary>What a document says of a <see cref="RenderTexture"/>. All who name the document share the texture.</summary>
internal sealed class RenderTextureSettings
{
    public int width = 1280, height = 720;

    /// <summary>0, 2 or 4 samples for each pixel.</summary>
    public int antiAliasing;
}

internal sealed class RenderTextureLoader : AssetLoader<RenderTexture>
{
    public override IReadOnlyList<string> Endings => [".texture.yaml"];

    protected override RenderTexture Load(AssetFile file)
    {
        var settings = (RenderTextureSettings)new SettingsLoader().Load(file, typeof(RenderTextureSettings));
        return new RenderTexture(settings.width, settings.height) { AntiAliasing = settings.antiAliasing };
    }
}
