/*
 * Makes the gallery's models, pictures and tune and writes them into one folder. Pieces gathers
 * the models, while the pictures come from painters such as TileAt, which answer with one colour
 * for a place between 0 and 1 in each direction. ContentBuild runs Make again when files in the
 * Sources folders have changed.
 */
using System.Numerics;
using Kovra.ContentTool.Media;
using Kovra.ContentTool.Rooms;
using Kovra.Engine;

namespace Kovra.ContentTool;

/// <summary>The models, skies, surfaces and the tune of the gallery. They are shipped: the gallery needs no service.</summary>
internal sealed class GalleryArt() : ModelMaker("terrace")
{
    public override string Folder => "resources/gallery-art";
    public override string[] Sources => ["tool/gallery", "tool/rooms", "tool/media"];

    public override void Make(string folder)
    {
        base.Make(folder);
        Save("gallery-day.jpg", Skies.SummerPanorama());
        Save("gallery-night.cube.jpg", PictureFile.ToJpeg(NightSky.Paint(), 93));
        Save("gallery-tiles.cube.png", PictureFile.ToPng(Textures.Paint(6 * 512, 512, TileAt)));
        Save("gallery-stripes.png", PictureFile.ToPng(Textures.Paint(256, 256, StripeAt)));
        Save("gallery-dimples.png", PictureFile.ToPng(Textures.Paint(64, 64, DimpleAt)));
        Save("gallery-lattice.png", PictureFile.ToPng(Textures.Paint(64, 64, LatticeAt)));
        Tunes.MusicBox().Save(Path.Combine(folder, "gallery-tune.wav"));

        void Save(string file, byte[] bytes) => File.WriteAllBytes(Path.Combine(folder, file), bytes);
    }

    protected override IEnumerable<Piece> Pieces() => [.. Terrace.Pieces(), .. Exhibits.Pieces(), Outdoors.Mountains()];

    /// <summary>Fine enough that a small window shows several dots.</summary>
    private static Color TileAt(Vector2 place)
    {
        // The picture holds six sides of 512 pixels in a row. With 64 tiles along each side, a
        // tile and its dot get 8 pixels.
        var (x, y) = (place.X * 6 * 64, place.Y * 64);
        var dot = Land.Rise(0.4f, 0.25f, Vector2.Distance(new Vector2(x % 1, y % 1), new Vector2(0.5f)));
        return Color.Lerp(Palette.Teal, Palette.Chalk, dot);
    }

    private static Color StripeAt(Vector2 place)
    {
        Color[] stripes = [Palette.Teal, Palette.Chalk, Palette.Clay, Palette.Honey];
        // Adding 1 keeps the value positive, since the wave goes down to -0.35 and the cast would
        // round that up to 0, widening a stripe at the edge. Twelve stripes are three rounds of
        // four colours and the waves are whole, so the picture repeats without a seam: Y of 0 and
        // of 1 both give Chalk at X 0.
        return stripes[(int)(place.Y * 12 + 0.35f * MathF.Sin(place.X * 6 * MathF.Tau) + 1) % stripes.Length];
    }

    /// <summary>A normal map: one round dent.</summary>
    private static Color DimpleAt(Vector2 place)
    {
        var fromMiddle = place * 2 - Vector2.One;
        // The slope is zero in the middle and again from 0.95 outwards, so the rim is flat and
        // copies join smoothly.
        var slope = -fromMiddle * Land.Rise(0.95f, 0.8f, fromMiddle.Length());
        var normal = (Vector3.Normalize(new Vector3(slope, 1)) + Vector3.One) / 2;
        return new Color(normal.X, normal.Y, normal.Z);
    }

    /// <summary>
    /// A clear round hole in an opaque square. Opacity is full from 0.42, which leaves bars at
    /// least 0.16 wide between the holes of neighbouring copies.
    /// </summary>
    private static Color LatticeAt(Vector2 place) =>
        Color.White.WithAlpha(Land.Rise(0.36f, 0.42f, Vector2.Distance(place, new Vector2(0.5f))));
}
