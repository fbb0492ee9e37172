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
    /// <summary>Metres. Notes appear before pictures, and must not cover them.</summary>
    private const float FarthestPicture = 2.4f;

    /// <summary>Over a slow line. Until then, nothing else gets the place of what was asked for.</summary>
    private const float SecondsToAppear = 1;

    /// <summary>Row by row from the middle, in steps of <see cref="size"/>; the best first.</summary>
    private static readonly Vector2[] Places =
        [.. from row in (int[])[0, 1, -1, 2] from column in (int[])[0, 1, -1, 2, -2] select new Vector2(column, row)];

    /// <summary>Degrees to the side of the view; the best first.</summary>
    private static readonly float[] Turns = [0, 30, -30, 60, -60, 90, -90];

    /// <summary>The middle of what appears, and a little within its corners.</summary>
    private static readonly Vector2[] Parts = [new(0, 0), new(0.45f, 0.45f), new(0.45f, -0.45f), new(-0.45f, 0.45f), new(-0.45f, -0.45f)];

    /// <summary>Metres, where the room does not say.</summary>
    public float distance = 2;

    /// <summary>Metres, for what looks back at the user. Where a wall is nearer ahead, it appears to the side.</summary>
    public float leastDistance;

    /// <summary>Metres below the eyes, for what will stand on the floor.</summary>
    public float depth;

    /// <summary>Of the room that one thing needs: metres wide and high.</summary>
    public Vector2 size = Vector2.One;

    /// <summary>Moves there, for the spawner that is asked next.</summary>
    /// <param name="giving">What is about to give way, and so is not in the way.</param>
    public Transform Place(PlacingSpawner? spawner = null, SceneObject? giving = null)
    {
        if (Camera.Main?.Transform is not { } eyes) return Transform;
        var things = 1 << ProjectLayers.NumberOf(ProjectLayers.Grabbable);
        var ahead = MathF.Max(spawner?.spawnDistance ?? distance, 0);
        var (middle, fall) = spawner?.spawnOffset is { } offset && NetworkClient.LocalPlayer?.Transform is { } player
            ? (player.Position + offset, 0) : (eyes.Position, depth);
        var facing = Turns.Select(turn => Rotation.FromAngles(0, eyes.Angles.Y + turn, 0))
            .MaxBy(facing => MathF.Min(leastDistance, Vector3.Distance(eyes.Position, ShortOfWalls(Vector2.Zero, facing))));
        var best = Places.Select(place => place * size).Where(IsInReach).Select(place => ShortOfWalls(place, facing)).MinBy(CountInTheWay);
        Transform.SetPose(best, facing);
        HoldPlace();
        return Transform;

        // A wall of notes may grow downwards; a picture there would stand on the floor.
        bool IsInReach(Vector2 place) => MathF.Abs(place.X) <= ahead && place.Y is >= -0.5f and <= 1.2f;

        Vector3 ShortOfWalls(Vector2 place, Quaternion facing)
        {
            // Rays pass some walls, so that a laser works in a 360 view. What hangs behind one is hidden all the same.
            var walls = ~(things | Config.LocalPlayerLayerMask);
            var above = LineOfSight.ShortOfObstacles(eyes.Position, middle + Vector3.Transform(new Vector3(place, ahead), facing), walls);
            // A straight way down there would end close to whoever sits at a table.
            return LineOfSight.ShortOfObstacles(above, above - Vector3.UnitY * fall, walls);
        }

        int CountInTheWay(Vector3 point) => Parts.Sum(part =>
        {
            var hits = new RayHit[8];
            var way = point + Vector3.Transform(new Vector3(part * size, 0), facing) - eyes.Position;
            var reach = MathF.Max(FarthestPicture, way.Length());
            // What gives way has held its place for the next one.
            var layers = giving == null ? things | 1 << Layers.IgnoredByRays : things;
            var count = Physics.RayCastAll(new Ray(eyes.Position, way), hits, reach, layers, alsoTriggers: true);
            return hits.Take(count).Count(hit => hit.SceneObject != giving);
        });
    }

    private void HoldPlace()
    {
        var held = new SceneObject("Held place") { Layer = Layers.IgnoredByRays };
        held.Transform.SetPose(Transform.Position, Transform.WorldRotation);
        held.Add<BoxCollider>(box => (box.Size, box.IsTrigger) = (new Vector3(size, 0.1f), true));
        held.Destroy(SecondsToAppear);
    }
}
