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
    [
        new(0, 0), new(1, 0), new(-1, 0), new(0, 1), new(1, 1), new(-1, 1), new(2, 0), new(-2, 0), new(2, 1), new(-2, 1),
        new(0, -1), new(1, -1), new(-1, -1), new(2, -1), new(-2, -1), new(0, 2), new(1, 2), new(-1, 2), new(2, 2), new(-2, 2),
    ];

    /// <summary>Metres from the first place. A wall of notes may grow downwards; a picture there would stand on the floor.</summary>
    private const float Lowest = -0.5f, Highest = 1.2f;

    /// <summary>Degrees to the side of the view; the best first.</summary>
    private static readonly float[] Turns = [0, 30, -30, 60, -60, 90, -90];

    /// <summary>The middle of what appears, and a little within its corners.</summary>
    private static readonly Vector2[] Parts = [new(0, 0), new(0.45f, 0.45f), new(0.45f, -0.45f), new(-0.45f, 0.45f), new(-0.45f, -0.45f)];

    /// <summary>Metres. Notes appear before pictures, and must not cover them.</summary>
    private const float FarthestPicture = 2.4f, ThicknessOfThings = 0.1f;

    /// <summary>Of the way to a free place. What stands there already is no obstacle: the next one appears beside it.</summary>
    private const float ShareInSight = 0.85f;

    /// <summary>Over a slow line. Until then, nothing else gets the place of what was asked for.</summary>
    private const float SecondsToAppear = 1;

    /// <summary>Metres, where the room does not say.</summary>
    public float distance = 2;

    /// <summary>Metres, for what looks back at the user. Where a wall is nearer ahead, or leaves are, it appears to the side.</summary>
    public float leastDistance;

    /// <summary>Metres below the eyes, for what will stand on the floor.</summary>
    public float depth;

    /// <summary>Of the room that one thing needs: metres wide and high.</summary>
    public Vector2 size = Vector2.One;

    private readonly List<(Vector3 Point, double Until)> _given = [];

    /// <summary>Moves there, for the spawner that is asked next.</summary>
    /// <param name="giving">What is about to give way, and so is not in the way.</param>
    public Transform Place(PlacingSpawner? spawner = null, SceneObject? giving = null)
    {
        if (Camera.Main?.Transform is not { } eyes) return Transform;
        var things = 1 << ProjectLayers.NumberOf(ProjectLayers.Grabbable);
        var ahead = MathF.Max(spawner?.spawnDistance ?? distance, 0);
        var middle = spawner?.spawnOffset is { } offset && NetworkClient.LocalPlayer?.Transform is { } player
            ? player.Position + offset : eyes.Position - Vector3.UnitY * depth;
        var facing = FacingAt(leastDistance > 0 ? FindFreeTurn() : 0);
        var inView = Array.FindAll(Places, place => MathF.Abs(place.X) * size.X <= ahead && IsAtGoodHeight(place.Y * size.Y));
        var points = Array.ConvertAll(inView, place => ShortOfWalls(new Vector3(place * size, ahead), facing));
        _given.RemoveAll(IsFreeAgain);
        var cameras = Search.All<PlacedCamera>().Select(static camera => camera.Transform.Position);
        Vector3[] taken = [.. cameras, .. _given.Select(static given => given.Point)];
        // Beside all that hangs there; or before something; or at least not inside another one.
        var best = points.Where(point => IsFree(point, FarthestPicture))
            .Concat(points.Where(point => IsFree(point, farthest: 0)))
            .Concat(points.Where(point => IsUntaken(point, farthest: 0)))
            .Append(points[0]).First();
        _given.Add((best, Time.Now + SecondsToAppear));
        Transform.SetPose(best, facing);
        return Transform;

        // What has a place on the floor has no other above or below it.
        bool IsAtGoodHeight(float height) => depth == 0 ? height is >= Lowest and <= Highest : height == 0;

        bool IsFreeAgain((Vector3 Point, double Until) given) =>
            given.Until < Time.Now || giving != null && Vector3.Distance(given.Point, giving.Transform.Position) < size.X / 2;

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

        bool IsFree(Vector3 point, float farthest) =>
            IsUntaken(point, farthest)
            && Parts.All(part => SeesNothing(point + Vector3.Transform(new Vector3(part * size, 0), facing), farthest));

        // No ray meets cameras, and things that are still on their way here.
        bool IsUntaken(Vector3 point, float farthest) => !Array.Exists(taken, other => IsInLine(other, point, farthest));

        bool IsInLine(Vector3 other, Vector3 point, float farthest)
        {
            var sight = Vector3.Normalize(point - eyes.Position);
            var depth = Vector3.Dot(other - eyes.Position, sight);
            return depth > 0 && depth < ReachTo(point, farthest) && Vector3.Distance(other, eyes.Position + sight * depth) < size.X / 2;
        }

        float ReachTo(Vector3 point, float farthest) =>
            MathF.Max(farthest, Vector3.Distance(eyes.Position, point) + ThicknessOfThings);

        bool SeesNothing(Vector3 point, float farthest)
        {
            var hits = new RayHit[8];
            var sight = new Ray(eyes.Position, point - eyes.Position);
            var count = Physics.RayCastAll(sight, hits, ReachTo(point, farthest), things, alsoTriggers: true);
            return hits.Take(count).All(hit => hit.SceneObject == giving);
        }
    }
}
