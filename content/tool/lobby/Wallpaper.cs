using static Kovra.ContentTool.Brush;

namespace Kovra.ContentTool;

/// <summary>
/// A lit pavilion on a lake after sunset. The upper half stays dark and even, because texts stand on it, and the
/// pavilion keeps to the side that the sign-in card leaves free.
/// </summary>
/// <param name="Sky">From the top down to the horizon.</param>
/// <param name="Hills">From the farthest to the nearest.</param>
internal sealed record Wallpaper(string Name, int Seed, string[] Sky, string[] Hills)
{
    public const int Width = 1920, Height = 1080;

    private const float Horizon = 830, PavilionX = 420;
    private const string Dark = "#10142A";

    public static readonly Wallpaper[] All =
    [
        new("dusk", 3, ["#12162A", "#171C3A", "#22264F", "#413768", "#9A5A78", "#FFAE70"], ["#7A4F7C", "#4A3A6C", "#292A55"]),
        new("lagoon", 8, ["#12162A", "#131C38", "#16294A", "#1B4562", "#2F8088", "#B5E6BC"], ["#347786", "#22506C", "#183050"]),
        new("dawn", 5, ["#12162A", "#161D3E", "#1F2B5A", "#36457F", "#7A6EA6", "#F7B7A3"], ["#66639C", "#41477F", "#252C5A"]),
    ];

    public void Paint(Brush brush)
    {
        PaintLand(brush);
        // The blur thins out towards the edges, so a sharp reflection lies below it.
        PaintReflection();
        brush.Blurred(9, 2.5f, PaintReflection);
        brush.Box(0, Horizon, Width, Height - Horizon, Downwards(Horizon, Height, "#12162A50", "#12162AB8", "#12162AF0"));
        PaintRipples(brush);

        void PaintReflection() => brush.At(0, 2 * Horizon, 1, () => PaintLand(brush), upsideDown: true);
    }

    private void PaintLand(Brush brush)
    {
        var chance = new Random(Seed);
        brush.Box(0, 0, Width, Horizon, Downwards(0, Horizon - 90, Sky));
        PaintStars(brush, chance);
        for (var range = 0; range < Hills.Length; range++) PaintHills(brush, chance, range);
        brush.At(PavilionX, Horizon, 1, () => PaintPavilion(brush));
    }

    private static void PaintStars(Brush brush, Random chance)
    {
        // None stands behind the navigation bar, where it would be taken for a dot of a letter.
        for (var star = 0; star < 190; star++)
        {
            var (x, y, size) = (chance.NextSingle() * Width, 100 + chance.NextSingle() * 460, MathF.Pow(chance.NextSingle(), 4));
            brush.Disc(x, y, 0.8f + size, $"#F3F5FB{(int)((50 + 110 * size) * (1 - y / 600)):X2}");
        }
    }

    private void PaintHills(Brush brush, Random chance, int range)
    {
        var height = 190 - range * 62;
        var phases = Enumerable.Range(0, 5).Select(_ => chance.NextSingle() * MathF.Tau).ToArray();
        var ridge = Enumerable.Range(0, Width / 6 + 1).Select(step =>
        {
            var x = step * 6;
            var waves = phases.Select((phase, i) => MathF.Sin(x * MathF.Pow(2.1f, i) / 210 + phase) / MathF.Pow(2.3f, i)).Sum();
            // A valley lets the last light stand behind the pavilion.
            var valley = 1 - 0.55f * MathF.Exp(-MathF.Pow((x - PavilionX) / 380, 2));
            return FormattableString.Invariant($"L{x} {Horizon - height * valley * (0.85f + 0.22f * waves)}");
        });
        var foot = Hills[Math.Max(0, range - 1)];
        brush.Shape($"M0 {Horizon} {string.Join(' ', ridge)} V{Horizon} Z",
            Downwards(Horizon - height, Horizon + height, Hills[range], foot));
    }

    /// <summary>Around the middle of its foot, at the water line.</summary>
    private static void PaintPavilion(Brush brush)
    {
        const float floor = -22;
        brush.Shape($"M-390 0 Q-300 -20 -190 -18 H190 Q270 -18 340 0 Z", Plain(Dark));
        foreach (var (x, height) in ((float, float)[])[(-292, 84), (-258, 132), (-226, 100), (226, 108)])
            brush.Shape($"M{x} -6 c-26 -14 -14 {-height * 0.7f} 0 {-height} c14 {height * 0.3f} 26 {height - 14} 0 {height} Z",
                Plain(Dark));

        brush.Shape($"M-186 {floor + 6} V{floor} H-172 V-140 H-190 V-149 H190 V-140 H172 V{floor} H186 V{floor + 6} Z", Plain(Dark));
        brush.Shape($"M-150 -148 Q0 -222 150 -148 Z", Plain(Dark));
        for (var door = -2; door <= 2; door++) brush.Arch(door * 66, floor, 50, 104, Downwards(-126, floor, "#FFB35C", "#FFE9BD"));
        foreach (var (x, height) in ((float, float)[])[(-76, 46), (-56, 42), (4, 47), (58, 43), (76, 47), (134, 44)])
        {
            brush.Disc(x, floor - height + 5, 5, "#3B2A44");
            brush.Shape($"M{x - 4.5f} {floor} L{x - 7} {floor - height + 19} q0 -8 7 -8 q7 0 7 8 L{x + 4.5f} {floor} Z", Plain("#3B2A44"));
        }
        brush.Glow(0, -64, 360, 190, "#FFB35C48");
    }

    private void PaintRipples(Brush brush)
    {
        var chance = new Random(Seed);
        for (var ripple = 0; ripple < 70; ripple++)
        {
            var depth = chance.NextSingle();
            var x = PavilionX + (chance.NextSingle() - 0.5f) * (330 + 120 * depth);
            brush.Oval(x, Horizon + 20 + 150 * depth, 12 + 36 * chance.NextSingle(), 0.7f + depth,
                $"#FFC888{(int)(70 * (1 - depth)) + 8:X2}");
        }
    }
}
