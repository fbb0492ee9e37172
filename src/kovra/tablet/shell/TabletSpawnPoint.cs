using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;

namespace Kovra.UI;

/// <summary>
/// Where something from the tablet appears: upright before the eyes or where the room wants it, short of a wall, beside what hangs there.
/// </summary>
public sealed class TabletSpawnPoint : Behaviour
{
    /// <summary>To the right and upwards, in steps of <see cref="size"/>; the best first.</summary>
    private static readonly Vector2[] Places =
        [new(0, 0), new(1, 0), new(-1, 0), new(0, 1), new(1, 1), new(-1, 1), new(2, 0), new(-2, 0), new(2, 1), new(-2, 1)];

    /// <summary>The middle of what appears, and a little within its corners.</summary>
    private static readonly Vector2[] Parts = [new(0, 0), new(0.45f, 0.45f), new(0.45f, -0.45f), new(-0.45f, 0.45f), new(-0.45f, -0.45f)];

    /// <summary>Metres. Notes appear before pictures, and must not cover them.</summary>
    private const float FarthestPicture = 2.4f, ThicknessOfThings = 0.1f;

    /// <summary>Metres, where the room does not say.</summary>
    public float distance = 2;

    /// <summary>Of the room that one thing needs: metres wide and high.</summary>
    public Vector2 size = Vector2.One;

    /// <summary>Moves there, for the spawner that is asked next.</summary>
    /// <param name="giving">What is about to give way, and so is not in the way.</param>
    public Transform Place(PlacingSpawner? spawner = null, SceneObject? giving = null)
    {
        if (Camera.Main?.Transform is not { } eyes) return Transform;
        var facing = Rotation.FromAngles(0, eyes.Angles.Y, 0);
        var things = 1 << ProjectLayers.NumberOf(ProjectLayers.Grabbable);
        var ahead = MathF.Max(spawner?.spawnDistance ?? distance, 0);
        var middle = spawner?.spawnOffset is { } offset && NetworkClient.LocalPlayer?.Transform is { } player
            ? player.Position + offset : eyes.Position;
        var inView = Array.FindAll(Places, place => MathF.Abs(place.X) * size.X <= ahead);
        var points = Array.ConvertAll(inView, place => ShortOfWalls(new Vector3(place * size, ahead)));
        Transform.SetPose(points.FirstOrDefault(IsFree, points[0]), facing);
        return Transform;

        Vector3 ShortOfWalls(Vector3 way)
        {
            var walls = Layers.DefaultMask & ~(things | Config.LocalPlayerLayerMask);
            return Sight.ShortOfObstacles(eyes.Position, middle + Vector3.Transform(way, facing), walls);
        }

        bool IsFree(Vector3 point) => Parts.All(part => SeesNothing(point + Vector3.Transform(new Vector3(part * size, 0), facing)));

        bool SeesNothing(Vector3 point)
        {
            var hits = new RayHit[8];
            var sight = new Ray(eyes.Position, point - eyes.Position);
            var reach = MathF.Max(FarthestPicture, Vector3.Distance(eyes.Position, point) + ThicknessOfThings);
            var count = Physics.RayCastAll(sight, hits, reach, things, alsoTriggers: true);
            return hits.Take(count).All(hit => hit.SceneObject == giving);
        }
    }
}
