/*
 * Maps picture names to images that are painted in memory and encoded once. Find looks up the
 * name, and reading its Lazy value runs the painting from RoomPaintings on a fresh surface. The
 * bytes are then kept for as long as the process runs.
 */
using SkiaSharp;

namespace Kovra.Backend;

/// <summary>The pictures that this service shows of its rooms, painted when they are first asked for.</summary>
public static class Pictures
{
    /// <summary>
    /// RoomPaintings draws for exactly 640 by 360, so change both together.
    /// </summary>
    private const int Width = 640, Height = 360, Quality = 88;

    private static readonly Dictionary<string, (string MimeType, Lazy<byte[]> Bytes)> Painted = new()
    {
        ["atrium.png"] = ("image/png", Paint(SKEncodedImageFormat.Png, RoomPaintings.Photo("atrium.jpg"))),
        ["garden.jpg"] = ("image/jpeg", Paint(SKEncodedImageFormat.Jpeg, RoomPaintings.Photo("garden.jpg"))),
        ["cinema.jpg"] = ("image/jpeg", Paint(SKEncodedImageFormat.Jpeg, RoomPaintings.Photo("cinema.jpg"))),
        ["playground.jpg"] = ("image/jpeg", Paint(SKEncodedImageFormat.Jpeg, RoomPaintings.Photo("playground.jpg"))),
        ["workshop.jpg"] = ("image/jpeg", Paint(SKEncodedImageFormat.Jpeg, RoomPaintings.Photo("workshop.jpg"))),
        ["auditorium.webp"] = ("image/webp", Paint(SKEncodedImageFormat.Webp, RoomPaintings.Auditorium)),
    };

    /// <summary>
    /// Names must match exactly, case included; others give null.
    /// </summary>
    public static (byte[] Bytes, string MimeType)? Find(string name) =>
        Painted.TryGetValue(name, out var picture) ? (picture.Bytes.Value, picture.MimeType) : null;

    /// <summary>
    /// Lazy lets one thread paint while others wait, and keeps an exception too, so a failed
    /// painting fails again on each request.
    /// </summary>
    private static Lazy<byte[]> Paint(SKEncodedImageFormat format, Action<SKCanvas> painting) => new(() =>
    {
        using var surface = SKSurface.Create(new SKImageInfo(Width, Height));
        painting(surface.Canvas);
        using var image = surface.Snapshot();
        using var data = image.Encode(format, Quality);
        return data.ToArray();
    });
}
