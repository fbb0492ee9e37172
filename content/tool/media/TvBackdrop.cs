using static Kovra.ContentTool.Brush;

namespace Kovra.ContentTool.Media;

/// <summary>Hills at dusk, for a TV that shows nothing. The upper half stays dark for words.</summary>
internal static class TvBackdrop
{
    public const int Width = 1000, Height = 562;

    public static void Paint(Brush brush)
    {
        brush.Box(0, 0, Width, Height, Downwards(0, 480, "#12162A", "#1D2340", "#2A3158", "#5A4A6E"));
        brush.Glow(720, 470, 420, 150, "#FFB35C90");
        brush.Disc(720, 452, 34, "#FFD9A0");
        brush.Shape($"M0 440 Q140 385 330 440 T680 468 T1000 425 V562 H0 Z", Downwards(400, 520, "#3A4270", "#2A3158"));
        brush.Shape($"M0 480 Q200 520 450 485 T1000 500 V562 H0 Z", Downwards(470, 562, "#23566A", "#1D2340"));
        brush.Shape($"M0 520 Q260 495 540 535 T1000 530 V562 H0 Z", Plain("#12162A"));
    }
}
