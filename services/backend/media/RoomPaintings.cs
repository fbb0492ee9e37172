/*
 * Draws the posters that Pictures encodes, each as an action on a canvas it is given. Photo
 * returns such an action for an embedded image, while Auditorium draws its scene from shapes, back
 * to front. The private helpers build the paints and fills, and coordinates are fixed for a sheet
 * of 640 by 360.
 */
using SkiaSharp;

namespace Kovra.Backend;

/// <summary>Small posters of the demo rooms, 640 by 360.</summary>
public static class RoomPaintings
{
    private static readonly SKRect Sheet = SKRect.Create(640, 360);

    /// <summary>A picture from docs/pictures, built into this service.</summary>
    public static Action<SKCanvas> Photo(string name) => canvas =>
    {
        // The name must equal that of the embedded resource, case included; otherwise there is no
        // stream.
        using var file = typeof(RoomPaintings).Assembly.GetManifestResourceStream(name);
        using var photo = SKImage.FromEncodedData(file);
        // The photo is stretched over the whole sheet, so one that is not 16:9 is distorted.
        canvas.DrawImage(photo, Sheet, new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear));
    };

    /// <summary>A dark hall with a lit stage. It is not built yet, so there is no photo of it.</summary>
    public static void Auditorium(SKCanvas canvas)
    {
        Fall(canvas, Sheet, "#12162A", "#2A3158");
        var screen = SKRect.Create(190, 60, 260, 120);
        Fall(canvas, screen, "#37D3BE", "#1F7F8F");
        canvas.DrawRect(screen, Line("#F3F5FB", 4));
        // The darker oval lies 6 lower, and what the next one leaves uncovered looks like the
        // stage's edge.
        canvas.DrawOval(320, 222, 210, 20, Plain("#8A5F3C"));
        canvas.DrawOval(320, 216, 210, 20, Plain("#C08A5A"));
        foreach (var x in (int[])[120, 320, 520])
            Shape(canvas, "#2EFFE3B0", (x - 6, 0), (x + 6, 0), (320 + (x - 320) / 2 + 70, 216), (320 + (x - 320) / 2 - 70, 216));

        // Rows go from back to front, so nearer seats cover those behind. Row 0 has 19 seats and
        // row 3 has 25, of which the outermost fall outside the sheet.
        for (var row = 0; row < 4; row++)
            for (var seat = -9 - row; seat <= 9 + row; seat++)
            {
                var size = 12 + row * 3;
                var x = 320 + seat * (size * 2 + 6);
                // The square bends each row upwards at its ends: in row 0 the middle seat is at
                // 262 and seat 9 at about 233.65.
                var y = 262 + row * 30 - seat * seat * 0.35f;
                canvas.DrawRoundRect(x - size, y, size * 2, size * 2.4f, 7, 7,
                    Plain((string[])["#3A4270", "#4A5490", "#5A66A8", "#6B78C2"], row));
            }
    }

    /// <summary>
    /// Corners are joined in the order given, so they must go round the outline.
    /// </summary>
    private static void Shape(SKCanvas canvas, string colour, params (float X, float Y)[] corners)
    {
        using var path = new SKPathBuilder();
        path.AddPoly([.. corners.Select(corner => new SKPoint(corner.X, corner.Y))], close: true);
        canvas.DrawPath(path.Detach(), Plain(colour));
    }

    /// <summary>One colour above that falls into another below.</summary>
    private static void Fall(SKCanvas canvas, SKRect area, string above, string below)
    {
        // Both points have the same x, so colour changes only downwards, and exactly between the
        // area's edges.
        using var shader = SKShader.CreateLinearGradient(
            new SKPoint(0, area.Top), new SKPoint(0, area.Bottom), [SKColor.Parse(above), SKColor.Parse(below)], SKShaderTileMode.Clamp);
        using var paint = new SKPaint { Shader = shader };
        canvas.DrawRect(area, paint);
    }

    /// <summary>
    /// Turns past the end begin again: with four colours, turn 4 takes the first.
    /// </summary>
    private static SKPaint Plain(string[] colours, int turn) => Plain(colours[turn % colours.Length]);

    private static SKPaint Plain(string colour) => new() { Color = SKColor.Parse(colour), IsAntialias = true };

    /// <summary>
    /// A stroke lies half on each side of the edge, so width 4 reaches 2 beyond it.
    /// </summary>
    private static SKPaint Line(string colour, float width) =>
        new() { Color = SKColor.Parse(colour), IsAntialias = true, IsStroke = true, StrokeWidth = width };
}
