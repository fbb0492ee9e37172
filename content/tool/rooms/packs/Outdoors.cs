using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>What every room has around it: skies to choose from, and mountains at the horizon.</summary>
internal sealed class Outdoors() : ModelMaker("outdoors")
{
    public override void Make(string folder)
    {
        base.Make(folder);
        Skies.Save(folder);
    }

    public static Piece Mountains() => new("Mountains")
    {
        { Glow, Ridge(Land.Reach + 2, 0.5f, 4, 22, Color.Parse("#7FA398")) },
        { Glow, Ridge(Land.Reach + 4, 1.5f, 8, 13, Color.Parse("#97B6BE")) },
        { Glow, Ridge(Land.Reach + 6, 2.5f, 14, 9, Color.Parse("#B2C8DA")) },
    };

    protected override IEnumerable<Piece> Pieces() => [Mountains(), WindowFrame()];

    private static Piece WindowFrame() => new("Window frame") { { Wood, Oak, Ring(0.9f, 0.06f, 48).Turned(90, 0, 0) } };

    /// <summary>A band that faces inwards. It only looks far: paler than what is in front of it, and misty at its foot.</summary>
    private static Shape Ridge(float radius, float least, float most, int peaks, Color color)
    {
        const int steps = 300;
        const float foot = -4;
        return Skin(steps, 1, (step, row) => OnCircle(-360f * step / steps, radius, row == 0 ? foot : Crest((float)step / steps)))
            .Tinted(vertex => Color.Lerp(color, Skies.Haze, 0.6f * Scalars.Fraction(most, foot, vertex.Place.Y)));

        float Crest(float around) =>
            Scalars.Lerp(least, most, Scalars.Fraction(0.2f, 0.85f, Noise.Clouds(around * peaks, peaks, 4, peaks)));
    }
}
