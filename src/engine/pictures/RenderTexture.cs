namespace Kovra.Engine;

/// <summary>A picture on the GPU that cameras draw into and materials show. Without a GPU it stays empty.</summary>
public sealed class RenderTexture : Texture
{
    public RenderTexture(int width, int height)
    {
        (Width, Height) = (Math.Clamp(width, 1, Picture.LongestSide), Math.Clamp(height, 1, Picture.LongestSide));
        Wrap = TextureWrap.Clamp;
    }

    /// <summary>0, 2 or 4 samples for each pixel.</summary>
    public int AntiAliasing { get; set => field = value switch { < 2 => 0, < 4 => 2, _ => 4 }; }

    /// <summary>Fills it with another texture, stretched to fit.</summary>
    public void CopyFrom(Texture source) => Screen.Current.Device?.Copy(source, this);

    public void Fill(Color color) => Screen.Current.Device?.Fill(this, color);

    /// <summary>What it shows now, or null without a GPU.</summary>
    public Picture? Read() => Screen.Current.Device?.Read(this);
}
