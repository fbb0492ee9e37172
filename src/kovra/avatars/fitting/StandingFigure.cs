using System.Numerics;
using Kovra.Engine;

/// <summary>A model on bones that nobody knows stands where its player is, as a chess piece does.</summary>
internal static class StandingFigure
{
    private const float LeastHeight = 0.3f, MostHeight = 3, UsualHeight = 1.75f;

    /// <summary>On the place of its parent, at its own size if that is one of a person.</summary>
    public static void PutOnFloor(Transform figure)
    {
        var (low, high) = Measure(figure);
        var height = high.Y - low.Y;
        if (!(height > 0)) return;
        if (height is < LeastHeight or > MostHeight)
        {
            figure.LocalScale *= UsualHeight / height;
            (low, high) = Measure(figure);
        }
        var place = figure.Parent!.Position;
        // Mostly its maker has put the origin between the feet, and it may hold something out to one side.
        var standsHere = low.X < place.X && place.X < high.X && low.Z < place.Z && place.Z < high.Z;
        var feet = (standsHere ? place : (low + high) / 2) with { Y = low.Y };
        figure.Position += place - feet;
    }

    private static (Vector3 Low, Vector3 High) Measure(Transform figure)
    {
        var skin = new SkinBinding(figure.SceneObject.Skins());
        return (-new Vector3(Extent(-Vector3.UnitX), Extent(-Vector3.UnitY), Extent(-Vector3.UnitZ)),
            new Vector3(Extent(Vector3.UnitX), Extent(Vector3.UnitY), Extent(Vector3.UnitZ)));

        float Extent(Vector3 direction) => skin.ExtentAlong(direction);
    }
}
