namespace Kovra.Engine;

/// <summary>Pixels in memory, 8 bits each of red, green, blue and opacity. The top row comes first.</summary>
public sealed class Picture : Texture
{
    /// <summary>Every GPU takes a side of so many pixels.</summary>
    public const int LongestSide = 8192;

    private PixelArea _changed;

    public Picture(int width, int height, byte[]? pixels = null)
    {
        if (width is < 1 or > LongestSide || height is < 1 or > LongestSide)
            throw new ArgumentException($"A picture cannot be {width} x {height}. Each side holds 1 to {LongestSide} pixels.");
        (Width, Height) = (width, height);
        Pixels = pixels ?? new byte[width * height * 4];
        if (Pixels.Length != width * height * 4)
            throw new ArgumentException($"A picture of {width} x {height} needs {width * height * 4} bytes, not {Pixels.Length}.");
        _changed = new PixelArea(0, 0, width, height);
    }

    public byte[] Pixels { get; private set; }
    public bool Mipmaps { get; set; }

    /// <summary>The colours were multiplied by their opacity already; blend them with one instead of the opacity.</summary>
    public bool IsPremultiplied { get; init; }

    /// <summary>It changes all the time, as a video does: a <see cref="TextureImage"/> keeps it out of its canvas's own pixels.</summary>
    public bool IsLive { get; init; }

    /// <summary>Set whenever the GPU draws with it. Whoever wants to know if it is still seen clears it.</summary>
    internal bool WasDrawn { get; set; }

    /// <summary>Grows with each change, so that the copy on the GPU knows when it is old.</summary>
    public int Version { get; private set; }

    /// <summary>From half its size down to one pixel, if they were made ahead and it has not changed since.</summary>
    internal Picture[]? SmallerLevels { get; private set; }

    /// <summary>
    /// Makes its mipmaps now, on whichever thread has the picture. A software driver would hold up the frame that first shows it
    /// for several frames' time.
    /// </summary>
    public void MakeMipmapsAhead()
    {
        var levels = new List<Picture>();
        for (var level = this; level.Width > 1 || level.Height > 1;) levels.Add(level = level.Halved());
        SmallerLevels = [.. levels];
        Mipmaps = true;
    }

    public Color ColorAt(int x, int y)
    {
        var pixel = Pixels.AsSpan((y * Width + x) * 4, 4);
        return new Color(pixel[0] / 255f, pixel[1] / 255f, pixel[2] / 255f, pixel[3] / 255f);
    }

    public void MarkChanged() => MarkChanged(new PixelArea(0, 0, Width, Height));

    public void MarkChanged(PixelArea area)
    {
        Version++;
        SmallerLevels = null;
        _changed = _changed.Including(area);
    }

    /// <summary>For the one copy on the GPU: what changed since it asked last.</summary>
    public PixelArea TakeChanges()
    {
        var changed = _changed;
        _changed = default;
        return changed;
    }

    /// <summary>Takes other pixels of the same size without copying them, and gives back the former ones.</summary>
    internal byte[] Exchange(byte[] pixels)
    {
        var former = Pixels;
        Pixels = pixels;
        MarkChanged();
        return former;
    }

    protected override void Release()
    {
        Pixels = [];
        SmallerLevels = null;
    }

    private Picture Halved()
    {
        var half = new Picture(Math.Max(Width / 2, 1), Math.Max(Height / 2, 1));
        var (from, to) = (Pixels, half.Pixels);
        var (right, below) = (Width > 1 ? 4 : 0, Height > 1 ? Width * 4 : 0);
        for (var y = 0; y < half.Height; y++)
            for (var i = 0; i < half.Width * 4; i++)
            {
                var at = 2 * y * Width * 4 + 2 * i - i % 4;
                to[y * half.Width * 4 + i] = (byte)((from[at] + from[at + right] + from[at + below] + from[at + below + right] + 2) / 4);
            }
        return half;
    }
}

/// <summary>A rectangle of whole pixels; rows count from the top.</summary>
public readonly record struct PixelArea(int Left, int Top, int Width, int Height)
{
    public int Right => Left + Width;
    public int Bottom => Top + Height;
    public bool IsEmpty => Width <= 0 || Height <= 0;

    public PixelArea Including(PixelArea other)
    {
        if (IsEmpty) return other;
        if (other.IsEmpty) return this;
        var (left, top) = (Math.Min(Left, other.Left), Math.Min(Top, other.Top));
        return new PixelArea(left, top, Math.Max(Right, other.Right) - left, Math.Max(Bottom, other.Bottom) - top);
    }
}
