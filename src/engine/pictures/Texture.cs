namespace Kovra.Engine;

public enum TextureWrap { Repeat, Clamp }
public enum TextureFilter { Smooth, Sharp }

/// <summary>Whatever a material can show: a picture, a cube of six, or what a camera draws.</summary>
public abstract class Texture : Asset
{
    public int Width { get; protected set; }
    public int Height { get; protected set; }
    public TextureWrap Wrap { get; set; } = TextureWrap.Repeat;
    public TextureFilter Filter { get; set; } = TextureFilter.Smooth;
}

/// <summary>Pixels in memory, 8 bits each of red, green, blue and opacity. The top row comes first.</summary>
public sealed class Picture : Texture
{
    public Picture(int width, int height, byte[]? pixels = null)
    {
        (Width, Height) = (width, height);
        Pixels = pixels ?? new byte[width * height * 4];
        if (Pixels.Length != width * height * 4) throw new ArgumentException($"A picture of {width} x {height} needs {width * height * 4} bytes, not {Pixels.Length}.");
    }

    public byte[] Pixels { get; private set; }
    public bool Mipmaps { get; set; }

    /// <summary>False for data that is no colour, such as normal maps.</summary>
    public bool IsColor { get; set; } = true;

    /// <summary>Grows with each change, so that the copy on the graphics device knows when it is old.</summary>
    public int Version { get; private set; }

    public void MarkChanged() => Version++;

    protected override void Release() => Pixels = [];
}
