using Kovra.Engine;

/// <summary>Shows in the <see cref="TextureImage"/> of its object what a camera sees. The camera rests while it is hidden.</summary>
public sealed class LiveView : Behaviour
{
    private const int Width = 384, Height = 216;

    private RenderTexture? _picture;

    public Camera Camera { get; set; } = null!;

    protected override void OnEnabled()
    {
        _picture ??= new RenderTexture(Width, Height) { AntiAliasing = 4 };
        SceneObject.Find<TextureImage>()!.Texture = _picture;
        (Camera.Target, Camera.Enabled) = (_picture, true);
    }

    protected override void OnDisabled()
    {
        if (Camera.Exists()) Camera.Enabled = false;
    }

    protected override void OnDestroyed() => _picture?.Destroy();
}
