namespace Kovra.Engine;

public enum TextureWrap { Repeat, Clamp, Mirror }
public enum TextureFilter { Smooth, Sharp }

/// <summary>Whatever a material can show: a picture, a cube of six, or what a camera draws.</summary>
public abstract class Texture : Asset
{
    public int Width { get; protected set; }
    public int Height { get; protected set; }

    /// <summary>Setting it sets both directions.</summary>
    public TextureWrap Wrap { get; set => field = VerticalWrap = value; }
    public TextureWrap VerticalWrap { get; set; }
    public TextureFilter Filter { get; set; } = TextureFilter.Smooth;

    /// <summary>How many samples keep surfaces sharp that are seen at a flat angle, such as floors; 1 for none of it.</summary>
    public int Anisotropy { get; set; } = 1;
}
