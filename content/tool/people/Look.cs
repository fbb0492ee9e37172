/*
 * Describes people as plain values: colours, styles of hair, clothes and glasses, and a few
 * numbers for their proportions. Person.Of turns a look into parts, and the makers write these to
 * files. The place in Six gives the number of the file, so Six[0] becomes person-1.glb among the
 * shipped people and 1.glb and 1.png among the served avatars; a new order would give the numbers
 * to other people. As a record a look is compared by its values, and Person relies on that to find
 * those it has already made.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>
/// The first name is the value of a look that sets no hair, so a new style put before Cropped would
/// change the default.
/// </summary>
internal enum HairStyle { Cropped, Parted, Quiff, Curls, Long, Bun }

/// <summary>
/// Tee comes first and is what a look without a top gets.
/// </summary>
internal enum TopStyle { Tee, Stripes, Turtleneck, Hoodie, Shirt, Jacket, Suit }

/// <summary>
/// None has to stay first: looks that say nothing about glasses count on it, and Person then leaves
/// that part out.
/// </summary>
internal enum GlassesStyle { None, Round, Square }

/// <summary>All that makes one person differ from another.</summary>
internal sealed record Look
{
    /// <summary>In the order of the local backend's avatars.</summary>
    public static readonly Look[] Six =
    [
        new() // Mina
        {
            // Looks name only what departs from the defaults. Numbers left out are 0, except Nose,
            // and colours left out are zero in each channel.
            Womanly = 1, Skin = Rgb("#E3AE88"), Iris = Rgb("#6B4226"), Lips = Rgb("#C75B5B"), Grin = 0.8f,
            Hair = HairStyle.Long, HairColor = Rgb("#402C27"),
            Top = TopStyle.Jacket, TopColor = Rgb("#E2685C"), Trim = Rgb("#F6EFE4"), Trousers = Rgb("#343A55"), Shoes = Rgb("#EFE6D8"),
            Backdrop = Rgb("#4FC4B8"),
        },
        new() // Jonas
        {
            Skin = Rgb("#F1C3A5"), Iris = Rgb("#4F8FC4"), Lips = Rgb("#D9917F"), Grin = 1,
            Hair = HairStyle.Quiff, HairColor = Rgb("#B38E58"),
            Top = TopStyle.Hoodie, TopColor = Rgb("#3F9474"), Trim = Rgb("#F3F1EA"), Trousers = Rgb("#47638F"), Shoes = Rgb("#D9594C"),
            Backdrop = Rgb("#FFB35C"),
        },
        new() // Sara
        {
            Womanly = 1, Stout = 0.5f, Skin = Rgb("#A46B48"), Iris = Rgb("#54321C"), Lips = Rgb("#9C4646"), Grin = 1, Nose = 1.15f,
            Hair = HairStyle.Curls, HairColor = Rgb("#3B2922"), HasEarrings = true,
            Top = TopStyle.Turtleneck, TopColor = Rgb("#E5A22E"), Trousers = Rgb("#2F6670"), Flare = 1, Shoes = Rgb("#4A3630"),
            Backdrop = Rgb("#9A8CF0"),
        },
        new() // Arash
        {
            Stout = 0.3f, Skin = Rgb("#D39C74"), Iris = Rgb("#5E3D22"), Lips = Rgb("#BC7563"), Grin = 0.7f, Nose = 1.2f, HasBeard = true,
            Hair = HairStyle.Parted, HairColor = Rgb("#2E2624"),
            Top = TopStyle.Shirt, TopColor = Rgb("#7FA9DA"), Trim = Rgb("#F5F7FA"), Trousers = Rgb("#B99C72"), Shoes = Rgb("#6B4430"),
            Backdrop = Rgb("#F58A7E"),
        },
        new() // Emma
        {
            Womanly = 1, Stout = -0.2f, Skin = Rgb("#F6CDB4"), Iris = Rgb("#54946A"), Lips = Rgb("#DB7B78"),
            Nose = 0.9f, HasFreckles = true,
            Hair = HairStyle.Bun, HairColor = Rgb("#9C5030"), Glasses = GlassesStyle.Round, Frame = Rgb("#2F5D62"),
            Top = TopStyle.Stripes, TopColor = Rgb("#F5F1E8"), Trim = Rgb("#33497A"), Trousers = Rgb("#6C93BF"), Shoes = Rgb("#F0B33C"),
            Backdrop = Rgb("#6FB1F2"),
        },
        new() // David
        {
            Stout = 1, Skin = Rgb("#8D5B3E"), Iris = Rgb("#4A2C1A"), Lips = Rgb("#80483C"), Grin = 0.9f, Nose = 1.3f,
            Hair = HairStyle.Cropped, HairColor = Rgb("#837F7C"), Glasses = GlassesStyle.Square, Frame = Rgb("#23252E"),
            Top = TopStyle.Suit, TopColor = Rgb("#3A4C80"), Trim = Rgb("#F3F5FB"), Trousers = Rgb("#666B78"), Shoes = Rgb("#4B3025"),
            Backdrop = Rgb("#9CCB7A"),
        },
    ];

    /// <summary>Who a player is before an avatar is chosen. A part that is missing here could never be put on.</summary>
    public static readonly Look Base = new()
    {
        Womanly = 0.4f,
        Skin = Rgb("#DDA985"),
        Iris = Rgb("#6E5232"),
        Lips = Rgb("#C67F6E"),
        Hair = HairStyle.Parted,
        HairColor = Rgb("#6A4A35"),
        Glasses = GlassesStyle.Round,
        Frame = Rgb("#3A4270"),
        Top = TopStyle.Tee,
        TopColor = Rgb("#3A9A90"),
        Trim = Rgb("#227F75"),
        Trousers = Rgb("#3A4270"),
        Shoes = Rgb("#E8E8EE"),
    };

    /// <summary>Characters of the rooms, whom nobody can be taken for.</summary>
    public static readonly Look Guide = new()
    {
        Womanly = 1,
        Stout = 0.3f,
        Skin = Rgb("#D8A27C"),
        Iris = Rgb("#5C6E3A"),
        Lips = Rgb("#B9605C"),
        Grin = 0.9f,
        HasEarrings = true,
        Hair = HairStyle.Long,
        HairColor = Rgb("#B4AEA8"),
        Top = TopStyle.Shirt,
        TopColor = Rgb("#5F8F4E"),
        Trim = Rgb("#F4EBD6"),
        Trousers = Rgb("#8A6A4C"),
        Flare = 0.6f,
        Shoes = Rgb("#4E5B3A"),
    };

    /// <summary>
    /// Womanly and Flare stay at 0 here. Like Base and Guide it has no Backdrop, since portraits
    /// are drawn only of Six.
    /// </summary>
    public static readonly Look Host = new()
    {
        Stout = 0.2f,
        Skin = Rgb("#C98F66"),
        Iris = Rgb("#4A3420"),
        Lips = Rgb("#B26A5A"),
        Grin = 1,
        HasBeard = true,
        Hair = HairStyle.Curls,
        HairColor = Rgb("#5A3420"),
        Top = TopStyle.Stripes,
        TopColor = Rgb("#F7EFE2"),
        Trim = Rgb("#C93F38"),
        Trousers = Rgb("#2F3350"),
        Shoes = Rgb("#E9B23A"),
    };

    /// <summary>0 to 1: figure, jaw, lashes and brows.</summary>
    public float Womanly { get; init; }

    /// <summary>0 is slim, 1 is sturdy.</summary>
    public float Stout { get; init; }

    /// <summary>
    /// Colours are vectors so that sculpting code can calculate with them. Anatomy tints the hand
    /// with Skin times (1, 0.9, 0.88), which turns a green of 0.8 into 0.72.
    /// </summary>
    public Vector3 Skin { get; init; }
    public Vector3 Iris { get; init; }
    public Vector3 Lips { get; init; }
    /// <summary>
    /// Looks that leave it out get 1, not 0. Those that set it lie between 0.9 and 1.3.
    /// </summary>
    public float Nose { get; init; } = 1;

    /// <summary>How far the smile shows the teeth, 0 to 1.</summary>
    public float Grin { get; init; }

    public bool HasBeard { get; init; }
    public bool HasFreckles { get; init; }
    public bool HasEarrings { get; init; }
    public HairStyle Hair { get; init; }
    public Vector3 HairColor { get; init; }
    /// <summary>
    /// Decides whether the person has a part named Glasses at all.
    /// </summary>
    public GlassesStyle Glasses { get; init; }
    /// <summary>
    /// Set in the looks that wear glasses and left at zero in the others.
    /// </summary>
    public Vector3 Frame { get; init; }

    public TopStyle Top { get; init; }
    public Vector3 TopColor { get; init; }

    /// <summary>The second colour of the top: stripes, buttons, cords, or what is worn under a jacket.</summary>
    public Vector3 Trim { get; init; }

    public Vector3 Trousers { get; init; }

    /// <summary>0 is a narrow leg, 1 a wide one.</summary>
    public float Flare { get; init; }

    public Vector3 Shoes { get; init; }

    /// <summary>Behind the portrait.</summary>
    public Vector3 Backdrop { get; init; }

    /// <summary>
    /// Keeps three components of the parsed colour. It runs while the static looks are built, so an
    /// exception from it would surface at the first use of this class, as a failed type
    /// initializer.
    /// </summary>
    public static Vector3 Rgb(string text) => Color.Parse(text).ToVector().AsVector3();

    /// <summary>
    /// Goes in a straight line from man at Womanly 0 to woman at 1. For the girth in Anatomy,
    /// Between(1, 0.86) with the 0.4 of Base gives 1 - 0.4 * 0.14 = 0.944. Nothing is clamped, so a
    /// Womanly outside 0 to 1 would overshoot both ends.
    /// </summary>
    public float Between(float man, float woman) => float.Lerp(man, woman, Womanly);
}
