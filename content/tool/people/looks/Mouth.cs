/*
 * Draws lips, teeth, tongue and the dark as five bands on the face. The local curves of Make give
 * heights over the width, from 0 at one corner to 1 at the other, and neighbouring bands share a
 * curve, so that no gap opens between them. DropJaw stands apart and shifts a vertex by its place
 * alone.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>A smile, laid on the face as bands from corner to corner: lips, teeth, and the dark between them.</summary>
internal sealed class Mouth(Look look, Field face)
{
    private const float Height = 1.5215f;

    /// <summary>Lets the chin sink, and the lower lip with it.</summary>
    public static Vertex DropJaw(Vertex vertex)
    {
        // Both ramps have to be above 0, so the shift fades out towards the mouth and the back of
        // the head; the full 12 mm come only low on the chin in front.
        var share = Clay.Ramp(1.535f, 1.49f, vertex.Place.Y) * Clay.Ramp(-0.02f, 0.06f, vertex.Place.Z);
        return vertex with { Place = vertex.Place + new Vector3(0, -0.012f, 0) * share };
    }

    /// <param name="open">How far the lips are apart, in metres.</param>
    public Surface Make(float open)
    {
        var (halfWidth, grin) = (0.031f + 0.002f * look.Grin - open * 0.3f, 0.0018f + 0.0068f * look.Grin);
        var (dark, tongue, teeth) = (Look.Rgb("#4A1A20"), Look.Rgb("#C9605F"), Look.Rgb("#FCFAF5"));
        var lip = look.Between(0.0026f, 0.0042f);
        return Band(Upper, across => Upper(across) + lip * Bow(across), look.Lips * 0.88f, look.Lips * 0.97f, 0.0012f)
            .Add(Band(Teeth, Upper, teeth, teeth * 0.86f, 0))
            .Add(Band(Tongue, Teeth, dark, dark * 0.7f, 0))
            .Add(Band(Lower, Tongue, tongue * 0.8f, tongue, 0))
            .Add(Band(UnderLip, Lower, look.Lips * 1.05f, look.Lips * 0.95f, 0.0016f));

        float Smile(float across) => Height + (0.0098f - 0.002f * look.Grin - open * 0.2f) * (1 - Curves.Arch(across));
        // Of the opening 0.16 goes up and 0.84 down: at open = 0.01 the middle of the upper lip
        // rises 1.6 mm and that of the lower sinks 8.4 mm.
        float Upper(float across) => Smile(across) + 0.0004f + open * 0.16f * Curves.Arch(across, 0.5f);
        float Lower(float across) => Smile(across) - 0.0004f - grin * Curves.Arch(across, 0.8f) - open * 0.84f * Curves.Arch(across, 0.45f);
        float UnderLip(float across) => Lower(across) - lip * 1.35f * Curves.Arch(across, 0.8f);
        float Teeth(float across) => Upper(across) - (0.0058f * look.Grin + open * 0.25f * (1 - look.Grin)) * Curves.Arch(across, 0.8f);
        float Tongue(float across) => Lower(across) + open * 0.36f * Curves.Arch(across, 2);
        float Bow(float across) => Curves.Arch(across) * (1 - 0.25f * Clay.Ramp(0.1f, 0, MathF.Abs(across - 0.5f)));

        Surface Band(Func<float, float> low, Func<float, float> high, Vector3 below, Vector3 above, float bulge) =>
            Sheets.Grid(12, bulge > 0 ? 2 : 1, (column, up) =>
            {
                // Crowds the columns towards the corners, where the curves are steepest: 0.25
                // becomes 0.18.
                var across = float.Lerp(column, Scalars.SmoothStep(column), 0.75f);
                var place = face.Front((across * 2 - 1) * halfWidth, float.Lerp(low(across), high(across), up));
                // The lean grows from the bottom of a lip to its top, so that it is lit as if
                // round: from 0.02 to 0.38 at a bulge of 0.0012. Flat bands keep 0.2.
                var normal = Vector3.Normalize(face.NormalAt(place) + Vector3.UnitY * (0.2f + (up - 0.5f) * bulge * 300));
                var height = 0.0012f + bulge * Curves.Arch(up) * Curves.Arch(across);
                return new Vertex(place + Vector3.UnitZ * height, normal, Vector3.Lerp(below, above, up));
            });
    }
}
