using System.Numerics;
using Kovra.Engine;

namespace Kovra.UI;

/// <summary>Where something from the tablet appears: upright before the eyes, short of a wall, beside what hangs there.</summary>
public sealed class TabletSpawnPoint : Behaviour
{
    /// <summary>To the right and upwards, in steps of <see cref="size"/>; the best first.</summary>
    private static readonly Vector2[] Places = [new(0, 0), new(1, 0), new(-1, 0), new(0, 1), new(1, 1), new(-1, 1)];

    /// <summary>Metres.</summary>
    public float distance = 2;

    /// <summary>Of the room that one thing needs: metres wide and high.</summary>
    public Vector2 size = Vector2.One;

    /// <summary>Moves there, for the spawner that is asked next.</summary>
    /// <param name="giving">What is about to give way, and so is not in the way.</param>
    public Transform Place(SceneObject? giving = null)
    {
        if (Camera.Main?.Transform is not { } eyes) return Transform;
        var facing = Rotation.FromAngles(0, eyes.Angles.Y, 0);
        var things = 1 << ProjectLayers.NumberOf(ProjectLayers.Grabbable);
        var points = Array.ConvertAll(Places, place => ShortOfWalls(new Vector3(place * size, distance)));
        Transform.SetPose(points.FirstOrDefault(IsFree, points[0]), facing);
        return Transform;

        Vector3 ShortOfWalls(Vector3 offset)
        {
            var walls = Layers.DefaultMask & ~(things | Config.LocalPlayerLayerMask);
            return Sight.ShortOfObstacles(eyes.Position, eyes.Position + Vector3.Transform(offset, facing), walls);
        }

        bool IsFree(Vector3 point)
        {
            var found = new Collider[2];
            var count = Physics.OverlapSphere(point, size.Y / 4, found, things, alsoTriggers: true);
            return found.Take(count).All(thing => thing.SceneObject == giving);
        }
    }
}
