/*
 * Models three hand tools from outlines of radius and forward position, and writes a sound for the
 * popper beside them. Along spins an outline about the upright axis and then tips it by 90
 * degrees, so that its second number runs forward; negative values lie behind the tip. Pieces
 * hands over the models, and Make adds the tune after the base class has done its work.
 */
using Kovra.ContentTool.Media;
using Kovra.ContentTool.Rooms;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool;

/// <summary>Laser, pen and confetti popper. Each points forward, with its tip at the origin. They are shipped with the players.</summary>
internal sealed class HandTools() : ModelMaker("hand-tools")
{
    /// <summary>
    /// Along and the popper's ring share this number, so that the corners of rim and cone match.
    /// </summary>
    private const int Sides = 20;

    private static readonly Color Red = Color.Parse("#FF3B3B"), Pink = Color.Parse("#F0447C"), Mint = Color.Parse("#37D3BE");

    public override string Folder => "resources/hand-tools";
    public override string[] Sources => ["tool/handtools", "tool/rooms", "tool/media"];

    public override void Make(string folder)
    {
        base.Make(folder);
        new Tune(1.2f).Play(0.045f, 0.7f, 0.1f, 12, 16, 19, 24, 28, 31).Strike(0, -14, 0.09f, 0.5f)
            .Save(Path.Combine(folder, "confetti-pop.wav"));
    }

    protected override IEnumerable<Piece> Pieces() => [Laser(), Pen(), Popper()];

    /// <summary>
    /// The front part begins 0.001 behind the end of the body, which hides the seam. The button's
    /// middle lies on the surface of the body, so only its upper half stands out.
    /// </summary>
    private static Piece Laser() => new("Laser")
    {
        { Glaze, Night, Along((0, -0.14f), (0.008f, -0.139f), (0.012f, -0.132f), (0.012f, -0.13f), (0.012f, -0.03f)) },
        { Glaze, Honey, Along((0.012f, -0.031f), (0.0135f, -0.029f), (0.0135f, -0.012f), (0.009f, -0.001f), (0.006f, 0)) },
        { Glaze, Honey, Along((0.012f, -0.122f), (0.013f, -0.121f), (0.013f, -0.117f), (0.012f, -0.116f)) },
        { Glow, Red, Ball(0.006f).At(0, 0, -0.002f) },
        { Glow, Red, Ball(0.005f).Scaled(1, 0.6f, 1.6f).At(0, 0.012f, -0.05f) },
    };

    /// <summary>
    /// Both ends of the pen run to radius 0 and are thus closed. The clip's underside is at 0.012,
    /// about 0.001 clear of the barrel.
    /// </summary>
    private static Piece Pen() => new("Pen")
    {
        { Glaze, Pink, Along((0, -0.17f), (0.008f, -0.168f), (0.011f, -0.16f), (0.011f, -0.14f)) },
        { Glaze, Chalk, Along((0.0105f, -0.14f), (0.0115f, -0.09f), (0.011f, -0.07f)) },
        { Matt, Night, Along((0.011f, -0.07f), (0.012f, -0.066f), (0.011f, -0.035f), (0.006f, -0.016f)) },
        { Glaze, Pink, Along((0.0055f, -0.017f), (0.004f, -0.006f), (0.002f, -0.001f), (0, 0)) },
        { Glaze, Honey, Box(0.004f, 0.003f, 0.045f, 0.001f).At(0, 0.0135f, -0.135f) },
    };

    /// <summary>A striped cone, filled to the rim.</summary>
    private static Piece Popper()
    {
        // Neighbouring stripes share a Side and so leave no gap. Side(0) is (0.01, -0.17) at the
        // back, Side(3) is (0.027, -0.085), and Side(6) is (0.044, 0), the rim where the ring
        // sits.
        const int Stripes = 6;
        const float Length = 0.17f;
        Color[] filling = [Pink, Mint, Honey, Chalk];
        return new("Popper")
        {
            { Glaze, Shape.Many(Stripes, i => Along(Side(i), Side(i + 1)).Tinted(i % 2 == 0 ? Chalk : Pink)) },
            { Glaze, Honey, Ball(0.013f).At(0, 0, -Length) },
            { Glaze, Honey, Ring(0.044f, 0.004f, Sides).Turned(90, 0, 0) },
            { Matt, Night, Along((0.044f, -0.004f), (0, -0.004f)) },
            { Matt, Shape.Many(14, i => Bead(i).Tinted(filling[i % filling.Length])).Turned(90, 0, 0) },
        };

        // Turning by 137 degrees, close to the golden angle, while the distance grows with the
        // root of the number spreads the beads evenly. The last, number 13, lies 0.032 out and
        // reaches 0.040 with its radius, still inside the rim.
        static Shape Bead(int number) => Ball(0.008f, 8).At(OnCircle(number * 137, 0.009f * MathF.Sqrt(number)));

        static (float, float) Side(int stripe) => (0.01f + 0.034f * stripe / Stripes, Length * stripe / Stripes - Length);
    }

    /// <summary>Round about the forward axis.</summary>
    private static Shape Along(params (float Radius, float Forward)[] outline) => Lathe(Sides, outline).Turned(90, 0, 0);
}
