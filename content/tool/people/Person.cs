using System.Numerics;
using static Kovra.ContentTool.People.Clay;

namespace Kovra.ContentTool.People;

internal static class Person
{
    public static Part[] Sculpt(int number)
    {
        var (skin, cloth, dark) = (new Vector3(0.9f, 0.7f, 0.55f), new Vector3(number % 2, number % 3 / 2f, 0.6f), new Vector3(0.2f));
        var head = Cast(p => Egg(p, new(0, 1.6f, 0), new(0.1f, 0.14f, 0.11f)), skin);
        var moved = new Surface().Add(head).Change(vertex => vertex with { Place = vertex.Place - Vector3.UnitY * 0.005f });
        var eye = Cast(p => Ball(p, new(0.04f, 1.59f, 0.09f), 0.02f), dark);
        return
        [
            new("Head", head, Weighting.OnHead) { Shapes = [("mouthOpen", moved), ("jawOpen", moved), ("eyeBlinkLeft", moved), ("eyeBlinkRight", moved)] },
            new("EyeLeft", eye.Mirrored(), Weighting.OnHead),
            new("EyeRight", eye, Weighting.OnHead),
            new("Hair", Cast(p => Ball(p, new(0, 1.66f, -0.02f), 0.11f), dark), Weighting.OnHair),
            new("Glasses", Cast(p => Box(p, new(0, 1.62f, 0.1f), new(0.08f, 0.015f, 0.015f)), dark), Weighting.OnHead),
            new("Body", Cast(Anatomy.Arm, skin), Weighting.OnBody),
            new("Outfit_Top", Cast(p => Egg(p, new(0, 1.16f, 0), new(0.17f, 0.32f, 0.11f)), cloth), Weighting.OnBody),
            new("Outfit_Bottom", Cast(p => Limb(Folded(p), new(0.085f, 0.9f, 0), new(0.1f, 0.12f, 0), 0.08f, 0.05f), dark), Weighting.OnBody),
            new("Outfit_Footwear", Cast(p => Egg(Folded(p), new(0.1f, 0.04f, 0.05f), new(0.05f, 0.04f, 0.13f)), cloth), Weighting.OnBody),
        ];
    }

    private static Surface Cast(Field form, Vector3 color) => Casting.Cast(form, new(-0.7f, 0, -0.2f), new(0.7f, 1.8f, 0.2f), 0.015f, 600).Fill(color);
}
