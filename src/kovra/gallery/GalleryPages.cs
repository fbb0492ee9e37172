using Kovra.Engine;

/// <summary>Shows one of two pages that fill the window, as long as it is there itself.</summary>
public sealed class GalleryPages : Behaviour
{
    private bool _inPixels;

    public CryptoDashboardUI Shares { get; set; } = null!;
    public CryptoDashboardGenerator Pixels { get; set; } = null!;

    public void ShowPixels(bool inPixels) => _inPixels = inPixels;

    protected override void Tick() => Show(shares: !_inPixels, pixels: _inPixels);

    protected override void OnDisabled() => Show(shares: false, pixels: false);

    private void Show(bool shares, bool pixels)
    {
        Shares.RootCanvas.OrNone()?.SceneObject.ActiveSelf = shares;
        Pixels.RootCanvas.OrNone()?.SceneObject.ActiveSelf = pixels;
    }
}
