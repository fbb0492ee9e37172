/*
 * Builds the right eye, its lid and its brow as surfaces on a face given as a distance field.
 * Shapes are worked out flat in x and y first, and Lay or face.Front then gives them depth. X and
 * Across turn a share of the eye's width into x and back, from 0 at the nose to 1 at the outer
 * corner. Upper and Lower draw the lid lines over that share; they cut the ball and also shape the
 * lids, so both stay in step.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>The right eye with its lid and brow: a low dome on the face, over which the lid is drawn like a blind.</summary>
internal sealed class Eye(Look look, Field face)
{
    public static readonly Vector2 Centre = new(0.042f, 1.592f);

    private const float HalfWidth = 0.0195f, IrisRadius = 0.012f;

    public Surface Ball()
    {
        // Radii count in iris radii. The last, 1.85 * 0.012 = 0.022, is more than HalfWidth, so
        // the white reaches under the lids and is trimmed there. Close pairs such as 0.48 and 0.54
        // make a crisp edge.
        var (pupil, white) = (Look.Rgb("#15100F"), Look.Rgb("#FBF8F4"));
        (float Radius, Vector3 Color)[] rings =
        [
            (0.0001f, pupil), (0.48f, pupil), (0.54f, look.Iris * 1.25f), (0.85f, look.Iris),
            (0.97f, look.Iris * 0.45f), (1.03f, white), (1.85f, white * 0.94f),
        ];
        var middle = Centre + new Vector2(-0.0012f, 0.0012f);
        var ball = Sheets.Grid(rings.Length - 1, 16, (outward, around) =>
        {
            // Rounded, because a share a hair below a whole step would otherwise pick the ring
            // before.
            var (radius, color) = rings[(int)MathF.Round(outward * (rings.Length - 1))];
            var (sine, cosine) = MathF.SinCos(around * MathF.Tau);
            return new Vertex(new Vector3(middle + new Vector2(cosine, sine) * radius * IrisRadius, 0), Vector3.UnitZ, color);
        });
        // Remove drops what lies where its field is below zero. The cut needs only x and y, so it
        // is made while the disc is still flat.
        ball.Remove(place => Upper(Across(place.X)) + 0.0005f - place.Y).Remove(place => place.Y - Lower(Across(place.X)));
        return ball.Change(vertex =>
        {
            var underLid = Clay.Ramp(0.007f, 0, Upper(Across(vertex.Place.X)) - vertex.Place.Y);
            return Lay(vertex.Place.X, vertex.Place.Y, 0, vertex.Color * (1 - 0.25f * underLid));
        });
    }

    /// <summary>Painted on, and on the same side in both eyes, so that they are alive in any light.</summary>
    public Surface Glint(Side side) =>
        Sheets.Dot(face, (int)side * (Centre.X - 0.0012f) + 0.004f, Centre.Y + 0.005f, 0.0025f, 0.0023f, Vector3.One);

    /// <param name="closed">0 to 1.</param>
    public Surface Lid(float closed)
    {
        var lid = Sheets.Grid(8, 3, (across, up) =>
        {
            // At closed 0 the edge lies on Upper, at 1 it lies 0.4 mm under Lower. The top row is
            // lowered to meet the face.
            var y = float.Lerp(Edge(across), Upper(across) + 0.001f + 0.004f * Curves.Arch(across, 0.5f), up);
            return Lay(X(across), y, up < 1 ? Clearance() : -0.0012f, look.Skin * new Vector3(0.96f, 0.91f, 0.9f));
        });
        var thick = look.Between(0.0012f, 0.0019f);
        var lashes = Sheets.Tube(12, 3, Look.Rgb("#2A1C19"), LashLine, _ => Vector3.UnitZ,
            share => new Vector2(thick * (0.5f + share) * Curves.Arch(share, 0.3f), 0.001f));
        var lower = Sheets.Grid(8, 1, (across, up) => Lay(
            X(across), Lower(across) + float.Lerp(-0.002f, 0.0005f, up), up * 0.0016f - 0.0012f,
            look.Skin * Vector3.Lerp(Vector3.One, new Vector3(0.86f, 0.72f, 0.7f), up)));
        return lid.Add(lashes).Add(lower);

        // On its straight way down the lid must not dip into the dome.
        float Clearance() => 0.0018f + 0.0022f * closed;

        float Edge(float across) => float.Lerp(Upper(across), Lower(across) - 0.0004f, closed);

        Vector3 LashLine(float share)
        {
            // Runs past 1, beyond the outer corner, and flicks up there: at 1.1 by 0.1 * 0.022 =
            // 2.2 mm.
            var across = share * look.Between(1.02f, 1.1f);
            return Lay(X(across), Edge(across) + MathF.Max(across - 1, 0) * 0.022f, Clearance(), default).Place;
        }
    }

    public Surface Brow()
    {
        var color = Vector3.Lerp(look.HairColor, Look.Rgb("#2A1C19"), 0.25f);
        return Sheets.Tube(9, 3, color, Path, _ => Vector3.UnitZ,
            share => new Vector2(look.Between(0.0046f, 0.003f) * (1.15f - 0.65f * share) * Curves.Arch(share, 0.25f), 0.0016f),
            round: 0.6f);

        Vector3 Path(float share)
        {
            var eased = Scalars.SmoothStep(share) * 0.6f + share * 0.4f;
            var y = 1.6235f - 0.003f * eased + look.Between(0.005f, 0.0065f) * Curves.Arch(eased);
            return face.Front(0.019f + 0.048f * eased, y) + Vector3.UnitZ * 0.0006f;
        }
    }

    private static float X(float across) => Centre.X + (across * 2 - 1) * HalfWidth;
    private static float Across(float x) => (x - Centre.X) / HalfWidth / 2 + 0.5f;
    private static float Corner(float across) => Centre.Y - 0.003f + 0.003f * across;
    private static float Upper(float across) => Corner(across) + 0.0126f * Curves.Arch(across, 0.62f);
    private static float Lower(float across) => Corner(across) - 0.008f * Curves.Arch(across, 0.7f);

    private Vertex Lay(float x, float y, float height, Vector3 color)
    {
        var place = face.Front(x, y);
        // 1 at the centre, 0 on an ellipse around it, and held at 0 outside. With no extra height
        // a point thus stands 2.2 mm before the face at the centre and 1 mm at the corners.
        var dome = MathF.Max(1 - ((new Vector2(x, y) - Centre) / new Vector2(HalfWidth, 0.018f)).LengthSquared(), 0);
        var normal = Vector3.Normalize(face.NormalAt(place) + Vector3.UnitZ * dome);
        return new Vertex(place + Vector3.UnitZ * (0.001f + 0.0012f * dome + height), normal, color);
    }
}
