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

    /// <summary>Degrees to the side of the view; the best first.</summary>
    private static readonly float[] Turns = [0, 30, -30, 60, -60, 90, -90];

    /// <summary>The middle of what appears, and a little within its corners.</summary>
    private static readonly Vector2[] Parts = [new(0, 0), new(0.45f, 0.45f), new(0.45f, -0.45f), new(-0.45f, 0.45f), new(-0.45f, -0.45f)];

    /// <summary>Metres. Notes appear before pictures, and must not cover them.</summary>
    private const float FarthestPicture = 2.4f, ThicknessOfThings = 0.1f;

    /// <summary>Of the way to a free place. What stands there already is no obstacle: the next one appears beside it.</summary>
    private const float ShareInSight = 0.85f;

    /// <summary>Metres, where the room does not say.</summary>
    public float distance = 2;

    /// <summary>Metres, for what looks back at the user. Where a wall is nearer ahead, or leaves are, it appears to the side.</summary>
    public float leastDistance;

    /// <summary>Of the room that one thing needs: metres wide and high.</summary>
    public Vector2 size = Vector2.One;

    /// <summary>Moves there, for the spawner that is asked next.</summary>
    /// <param name="giving">What is about to give way, and so is not in the way.</param>
    public Transform Place(PlacingSpawner? spawner = null, SceneObject? giving = null)
    {
        if (Camera.Main?.Transform is not { } eyes) return Transform;
        var things = 1 << ProjectLayers.NumberOf(ProjectLayers.Grabbable);
        var ahead = MathF.Max(spawner?.spawnDistance ?? distance, 0);
        var middle = spawner?.spawnOffset is { } offset && NetworkClient.LocalPlayer?.Transform is { } player
            ? player.Position + offset : eyes.Position;
        var facing = FacingAt(leastDistance > 0 ? FindFreeTurn() : 0);
        var inView = Array.FindAll(Places, place => MathF.Abs(place.X) * size.X <= ahead);
        var points = Array.ConvertAll(inView, place => ShortOfWalls(new Vector3(place * size, ahead), facing));
        Transform.SetPose(points.FirstOrDefault(IsFree, points[0]), facing);
        return Transform;

        Quaternion FacingAt(float turn) => Rotation.FromAngles(0, eyes.Angles.Y + turn, 0);

        float FindFreeTurn()
        {
            var roomy = Array.FindAll(Turns, turn => RoomAt(turn) >= leastDistance);
            return roomy.Length == 0 ? Turns.MaxBy(RoomAt) : roomy.FirstOrDefault(IsInSight, roomy[0]);
        }

        float RoomAt(float turn) => Vector3.Distance(eyes.Position, At(turn));

        bool IsInSight(float turn) => !Sight.IsCrossed(eyes.Position, Vector3.Lerp(eyes.Position, At(turn), ShareInSight));

        Vector3 At(float turn) => ShortOfWalls(new Vector3(0, 0, ahead), FacingAt(turn));

        Vector3 ShortOfWalls(Vector3 way, Quaternion facing)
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
