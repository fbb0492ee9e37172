using SkiaSharp;

namespace Kovra.Backend;

/// <summary>Small posters of the demo rooms, 640 by 360.</summary>
public static class RoomPaintings
{
    private static readonly SKRect Sheet = SKRect.Create(640, 360);

    /// <summary>A bright room: a view through tall windows, sunlight on a wooden floor, a round table with seats.</summary>
    public static void Atrium(SKCanvas canvas)
    {
        Fall(canvas, Sheet, "#F3E7D6", "#E6D3BC");

        for (var x = 48; x < 600; x += 140)
        {
            var window = new SKRoundRect(SKRect.Create(x, 28, 124, 186), 10);
            canvas.Save();
            canvas.ClipRoundRect(window, antialias: true);
            Fall(canvas, window.Rect, "#8FCBEA", "#E4F4F5");
            canvas.DrawCircle(470, 84, 26, Plain("#FFF1CF"));
            Hill(canvas, 170, "#9CC7AE", 0.012f, 18);
            Hill(canvas, 190, "#6FA98B", 0.018f, 14);
            canvas.Restore();
            canvas.DrawRoundRect(window, Line("#FFFFFF", 6));
            canvas.DrawLine(x + 62, 28, x + 62, 214, Line("#FFFFFF", 4));
        }

        Fall(canvas, SKRect.Create(0, 236, 640, 124), "#C99A6B", "#A97748");
        for (var x = -320; x < 960; x += 80) canvas.DrawLine(320 + (x - 320) * 0.55f, 236, x, 360, Line("#9A6B40", 1.5f));
        for (var x = 48; x < 600; x += 140)
            Shape(canvas, "#66FFE9BF", (x + 10, 240), (x + 100, 240), (x + 62, 330), (x - 48, 330));

        Plant(canvas, 40, 268, 1);
        Plant(canvas, 604, 262, 0.85f);
        foreach (var x in (int[])[200, 264, 376, 440]) Seat(canvas, x, 246);
        canvas.DrawOval(320, 318, 150, 14, Plain("#33402A18"));
        Shape(canvas, "#E8EDF2", (306, 280), (334, 280), (344, 318), (296, 318));
        canvas.DrawOval(320, 280, 138, 26, Plain("#C9D3DC"));
        canvas.DrawOval(320, 274, 138, 26, Plain("#FFFFFF"));
        canvas.DrawOval(320, 272, 34, 7, Plain("#37D3BE"));
        foreach (var x in (int[])[168, 272, 368, 472]) Seat(canvas, x, 300);

        canvas.DrawLine(320, 0, 320, 70, Line("#5B4A3C", 2));
        canvas.DrawArc(SKRect.Create(286, 62, 68, 60), 180, 180, true, Plain("#FFB35C"));
    }

    /// <summary>Evening sun over hills, trees around a pond, and a path to a small stage.</summary>
    public static void Garden(SKCanvas canvas)
    {
        Fall(canvas, Sheet, "#7FC4E8", "#FFE3B0");
        canvas.DrawCircle(470, 120, 70, Plain("#44FFF3D0"));
        canvas.DrawCircle(470, 120, 38, Plain("#FFF3D0"));
        foreach (var (x, y) in ((int, int)[])[(110, 60), (300, 40), (590, 50)])
            for (var i = 0; i < 3; i++) canvas.DrawOval(x + i * 26, y - i % 2 * 10, 34, 13, Plain("#CCFFFFFF"));

        Hill(canvas, 176, "#A9D2A4", 0.011f, 24);
        Hill(canvas, 206, "#7DBB83", 0.015f, 16);
        Hill(canvas, 238, "#5DA36C", 0.009f, 10);

        canvas.DrawOval(452, 300, 130, 34, Plain("#4E8F5E"));
        canvas.DrawOval(452, 297, 124, 30, Plain("#8AD3DE"));
        canvas.DrawOval(470, 292, 52, 8, Plain("#88FFF3D0"));

        Shape(canvas, "#E9D3A3", (250, 248), (274, 248), (296, 360), (168, 360));
        canvas.DrawOval(262, 246, 62, 12, Plain("#8A5F3C"));
        canvas.DrawOval(262, 241, 62, 12, Plain("#C08A5A"));
        canvas.DrawArc(SKRect.Create(206, 178, 112, 124), 180, 180, false, Line("#FFFFFF", 5));
        for (var i = 1; i < 8; i++)
        {
            var angle = MathF.PI * i / 8;
            canvas.DrawCircle(262 - 56 * MathF.Cos(angle), 240 - 62 * MathF.Sin(angle), 4, Plain("#FFB35C"));
        }

        foreach (var (x, y, size) in ((int, int, float)[])[(70, 262, 1.25f), (146, 236, 0.8f), (372, 232, 0.7f), (590, 258, 1.15f), (20, 316, 1.3f)]) Tree(canvas, x, y, size);
        for (var i = 0; i < 26; i++)
            canvas.DrawCircle(312 + i * 13, 336 + i * 7 % 20, 3, Plain((string[])["#FFB35C", "#FF8F8F", "#FFFFFF"], i));
    }

    /// <summary>A dark hall with a lit stage.</summary>
    public static void Auditorium(SKCanvas canvas)
    {
        Fall(canvas, Sheet, "#12162A", "#2A3158");
        var screen = SKRect.Create(190, 60, 260, 120);
        Fall(canvas, screen, "#37D3BE", "#1F7F8F");
        canvas.DrawRect(screen, Line("#F3F5FB", 4));
        canvas.DrawOval(320, 222, 210, 20, Plain("#8A5F3C"));
        canvas.DrawOval(320, 216, 210, 20, Plain("#C08A5A"));
        foreach (var x in (int[])[120, 320, 520])
            Shape(canvas, "#2EFFE3B0", (x - 6, 0), (x + 6, 0), (320 + (x - 320) / 2 + 70, 216), (320 + (x - 320) / 2 - 70, 216));

        for (var row = 0; row < 4; row++)
            for (var seat = -9 - row; seat <= 9 + row; seat++)
            {
                var size = 12 + row * 3;
                var x = 320 + seat * (size * 2 + 6);
                var y = 262 + row * 30 - seat * seat * 0.35f;
                canvas.DrawRoundRect(x - size, y, size * 2, size * 2.4f, 7, 7, Plain((string[])["#3A4270", "#4A5490", "#5A66A8", "#6B78C2"], row));
            }
    }

    private static void Seat(SKCanvas canvas, float x, float y)
    {
        canvas.DrawRoundRect(x - 20, y - 4, 40, 36, 11, 11, Plain("#2C8F86"));
        canvas.DrawRoundRect(x - 20, y + 18, 40, 15, 7, 7, Plain("#37B3A4"));
        canvas.DrawLine(x, y + 33, x, y + 44, Line("#5B4A3C", 4));
    }

    private static void Plant(SKCanvas canvas, float x, float y, float size)
    {
        canvas.Save();
        canvas.Translate(x, y);
        canvas.Scale(size);
        for (var i = -3; i <= 3; i++)
        {
            canvas.Save();
            canvas.RotateDegrees(i * 21);
            canvas.DrawOval(0, -48 + Math.Abs(i) * 4, 11, 44, Plain((string[])["#3F8F63", "#57AD7A"], i + 3));
            canvas.Restore();
        }
        Shape(canvas, "#FFFFFF", (-24, 0), (24, 0), (17, 44), (-17, 44));
        canvas.Restore();
    }

    private static void Tree(SKCanvas canvas, float x, float y, float size)
    {
        canvas.Save();
        canvas.Translate(x, y);
        canvas.Scale(size);
        canvas.DrawRoundRect(-5, -34, 10, 38, 4, 4, Plain("#7A5638"));
        canvas.DrawCircle(0, -66, 36, Plain("#3F8F5E"));
        canvas.DrawCircle(-22, -50, 22, Plain("#3F8F5E"));
        canvas.DrawCircle(20, -48, 24, Plain("#37804F"));
        canvas.DrawCircle(-8, -76, 22, Plain("#5DB07A"));
        canvas.Restore();
    }

    private static void Hill(SKCanvas canvas, float height, string colour, float waves, float rise)
    {
        using var path = new SKPathBuilder();
        path.MoveTo(0, 360);
        for (var x = 0; x <= 640; x += 8) path.LineTo(x, height + rise * MathF.Sin(x * waves + height));
        path.LineTo(640, 360);
        canvas.DrawPath(path.Detach(), Plain(colour));
    }

    private static void Shape(SKCanvas canvas, string colour, params (float X, float Y)[] corners)
    {
        using var path = new SKPathBuilder();
        path.AddPoly([.. corners.Select(corner => new SKPoint(corner.X, corner.Y))], close: true);
        canvas.DrawPath(path.Detach(), Plain(colour));
    }

    /// <summary>One colour above that falls into another below.</summary>
    private static void Fall(SKCanvas canvas, SKRect area, string above, string below)
    {
        using var shader = SKShader.CreateLinearGradient(
            new SKPoint(0, area.Top), new SKPoint(0, area.Bottom), [SKColor.Parse(above), SKColor.Parse(below)], SKShaderTileMode.Clamp);
        using var paint = new SKPaint { Shader = shader };
        canvas.DrawRect(area, paint);
    }

    private static SKPaint Plain(string[] colours, int turn) => Plain(colours[turn % colours.Length]);

    private static SKPaint Plain(string colour) => new() { Color = SKColor.Parse(colour), IsAntialias = true };

    private static SKPaint Line(string colour, float width) => new() { Color = SKColor.Parse(colour), IsAntialias = true, IsStroke = true, StrokeWidth = width };
}
