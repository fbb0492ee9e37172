/*
 * Builds the named parts of a person, from head to shoes, out of a look. Of is the only way in: it
 * finds the look among those made or creates a Person, whose constructor prepares the sculptors
 * and whose Sculpt puts their surfaces together. The array is shared by all callers, who change
 * parts by copying them and must not write into it.
 */
using System.Collections.Concurrent;
using System.Numerics;

namespace Kovra.ContentTool.People;

/// <summary>Makes the parts of a person from a look.</summary>
internal sealed class Person
{
    /// <summary>
    /// Makers ask from several threads. Two may each create a Lazy for the same look, but only the
    /// stored one is ever evaluated.
    /// </summary>
    private static readonly ConcurrentDictionary<Look, Lazy<Part[]>> Made = [];
    /// <summary>
    /// Skin is shaded with the warm one, hair and the top with the cool one.
    /// </summary>
    private static readonly Vector3 WarmShadow = new(0.7f, 0.52f, 0.48f), CoolShadow = new(0.66f, 0.66f, 0.7f);

    private readonly Look _look;
    private readonly Anatomy _body;
    private readonly Head _head;
    private readonly Eye _eye;
    private readonly Hair _hair;
    private readonly Top _top;
    private readonly Legwear _legs;

    private Person(Look look)
    {
        _look = look;
        _body = new Anatomy(look);
        _head = new Head(look);
        _hair = new Hair(look);
        // Needs the face, so the head has to come first. Top and legwear need the body in the same
        // way.
        _eye = new Eye(look, _head.Face);
        _top = new Top(look, _body);
        _legs = new Legwear(look, _body);
    }

    /// <summary>Each look is sculpted once, however many files it goes into.</summary>
    public static Part[] Of(Look look) => Made.GetOrAdd(look, new Lazy<Part[]>(() => new Person(look).Sculpt())).Value;

    private Part[] Sculpt()
    {
        // The eyeball is made for the right side and mirrored for the left. The glint is added
        // after mirroring, with its own side.
        Part[] parts =
        [
            MakeHead(),
            new("EyeLeft", _eye.Ball().Mirrored().Add(_eye.Glint(Side.Left)), Weighting.OnHead) { Roughness = 0.5f },
            new("EyeRight", _eye.Ball().Add(_eye.Glint(Side.Right)), Weighting.OnHead) { Roughness = 0.5f },
            new("Hair", _hair.Make().Shade(_hair.Overhang, CoolShadow), Weighting.OnHair) { Roughness = 0.7f },
            new("Body", _body.Skin(_top.BelowNeckline, _top.Sleeve).Shade(AroundHead, WarmShadow), Weighting.OnBody) { Roughness = 0.7f },
            new("Outfit_Top", _top.Make().Shade(AroundHead, CoolShadow), Weighting.OnBody),
            new("Outfit_Bottom", _legs.Trousers(), Weighting.OnBody),
            new("Outfit_Footwear", _legs.Shoes(), Weighting.OnBody) { Roughness = 0.6f },
        ];
        if (_look.Glasses == GlassesStyle.None) return parts;
        // Glasses come last, so the other parts keep their places with or without them.
        return [.. parts, new("Glasses", Glasses.Make(_look), Weighting.OnHead) { Roughness = 0.4f }];
    }

    /// <summary>
    /// Skin and brows are made once and go unchanged into every shape; only lips and lids are made
    /// anew.
    /// </summary>
    private Part MakeHead()
    {
        var (skin, mouth) = (_head.Skin().Shade(_hair.Overhang, WarmShadow).Add(_eye.Brow().OnBothSides()), new Mouth(_look, _head.Face));
        return new Part("Head", Face(), Weighting.OnHead)
        {
            Roughness = 0.7f,
            Shapes =
            [
                ("mouthOpen", Face(lipsApart: 0.015f)),
                ("jawOpen", Face(lipsApart: 0.004f).Change(Mouth.DropJaw)),
                ("eyeBlinkLeft", Face(leftLid: 1)),
                ("eyeBlinkRight", Face(rightLid: 1)),
            ],
        };

        // Pieces are added in the same order each time, because Part.ToMesh subtracts vertices
        // pair by pair.
        Surface Face(float lipsApart = 0, float leftLid = 0, float rightLid = 0) =>
            new Surface().Add(skin).Add(mouth.Make(lipsApart)).Add(_eye.Lid(leftLid).Mirrored()).Add(_eye.Lid(rightLid));
    }

    /// <summary>
    /// Below 1.3 m the answer is 1 without asking head or hair. Above, the smaller value wins: 0.05
    /// from the head and 0.02 from the hair give 0.02.
    /// </summary>
    private float AroundHead(Vector3 place) => place.Y < 1.3f ? 1 : MathF.Min(_head.Form(place), _hair.Overhang(place));
}
