using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.UI;

/// <summary>
/// One call of an admin, on the server: brings those who are far away or in another circle, a few at a time, and reports how far it is.
/// </summary>
public sealed class Gathering
{
    public const string Begun = "Gathering {0} player(s)...";
    public const string UnderWay = "Teleported {0}/{1} player(s)...";
    public const string Complete = "Gather complete — teleported {0}/{1} player(s).";

    private const float GatherGroundCastHeight = 25, GatherGroundNormalMinY = 0.55f, GatherPlayerClearance = 0.5f;
    private const int GatherGroundSampleAttempts = 24;

    /// <summary>Metres above the admin's feet. What is higher is a table or a chair, or ground that rises.</summary>
    private const float HighestStep = 0.3f;
    private const float EyeHeight = 1.6f, KneeHeight = 0.4f, BodyRadius = 0.3f;

    /// <summary>Metres. What is wider is part of the room: its walls, a roof, a tree to stand under.</summary>
    private const float WidestDecoration = 4;

    /// <summary>Counted like metres above the admin's feet: worse than any hill.</summary>
    private const float FaultOfLeaves = 100;

    /// <summary>Metres, for an admin at the border of a circle: most of the wide disc may lie on the other side.</summary>
    private const float SmallestRadius = 1;
    private const int MostHitsOnTheWay = 16;

    private readonly NetworkAdminManager _manager;
    private readonly NetworkConnection _admin;
    private readonly NetworkBasePlayer[] _candidates;
    private readonly float _radius, _interval;
    private readonly int _batchSize;

    public Gathering(NetworkAdminManager manager, NetworkConnection admin, KovraRoomSettings rules)
    {
        _manager = manager;
        _admin = admin;
        _radius = Math.Max(SmallestRadius, rules.adminGatherTeleportRadius);
        _interval = Math.Max(0.5f, rules.adminGatherTeleportCooldown);
        _batchSize = Math.Clamp(rules.adminGatherTeleportBatchSize, 1, 20);
        var players = NetworkServer.Connections.Select(connection => connection.Player?.Find<NetworkBasePlayer>());
        _candidates = [.. players.OfType<NetworkBasePlayer>().Where(IsAway)];
        World.Current.Random.Shuffle(_candidates);
    }

    public int Total => _candidates.Length;

    public IEnumerator<Wait> Run()
    {
        _manager.TargetNotifyGatherResult(_admin, 0, Total, finished: false, string.Format(null, Begun, Total));
        var teleported = 0;
        for (var index = 0; _admin is { IsOpen: true, Player: { } host }; index += _batchSize)
        {
            var moved = _candidates.Skip(index).Take(_batchSize).Count(player => TryBring(player, host.Transform.Position));
            teleported += moved;
            var finished = index + _batchSize >= Total;
            var message = string.Format(null, finished ? Complete : UnderWay, teleported, Total);
            _manager.TargetNotifyGatherResult(_admin, teleported, Total, finished, message);
            Log.Info($"[NetworkAdminManager] Gather batch: +{moved} ({teleported}/{Total}), finished={finished}.");
            if (finished) yield break;
            yield return Wait.Seconds(_interval);
        }
    }

    /// <summary>
    /// The probe comes from above, so a roof has to be on the layer that rays ignore. Where no place is as free and as low as the
    /// admin's, as at the foot of a hill, the best of the tries will do.
    /// </summary>
    public static bool TrySampleGroundedPointNear(Vector3 center, float radius, out Vector3 point)
    {
        (float Fault, Vector3 Ground)? best = null;
        var decorations = Search.All<MeshRenderer>().ConvertAll(static shown => shown.Bounds);
        decorations.RemoveAll(static bounds => Math.Max(bounds.Size.X, bounds.Size.Z) > WidestDecoration);
        for (var attempt = 0; attempt < GatherGroundSampleAttempts; attempt++)
        {
            var sample = center + RandomOnDisc(radius);
            var probe = new Ray(sample + Vector3.UnitY * GatherGroundCastHeight, -Vector3.UnitY);
            // As wide as a body, which would else hang in the edge of a table, or stand half in somebody else.
            if (!Physics.SphereCast(probe, BodyRadius, out var hit, 2 * GatherGroundCastHeight)) continue;
            if (hit.Normal.Y < GatherGroundNormalMinY) continue;
            if (IsPlayer(hit) || IsBehindWall(sample, center) || IsInOtherCircle(hit.Point, center)) continue;
            var fault = Math.Max(hit.Point.Y - center.Y - HighestStep, 0);
            if (decorations.Exists(bounds => Surrounds(bounds, hit.Point))) fault += FaultOfLeaves;
            if (best is not { } former || fault < former.Fault) best = (fault, hit.Point);
            if (fault == 0) break;
        }
        point = best is { } found ? found.Ground + Vector3.UnitY * GatherPlayerClearance : center;
        return best != null;
    }

    private bool IsAway(NetworkBasePlayer player)
    {
        var (place, admin) = (player.Transform.Position, _admin.Player!.Transform.Position);
        return ((place - admin) with { Y = 0 }).LengthSquared() > _radius * _radius || IsInOtherCircle(place, admin);
    }

    private bool TryBring(NetworkBasePlayer player, Vector3 center)
    {
        if (!player.Exists() || player.Owner == null) return false;
        if (!TrySampleGroundedPointNear(center, _radius, out var point) && !TrySampleGroundedPointNear(center, SmallestRadius, out point))
            point = center + RandomOnDisc(_radius) + Vector3.UnitY * GatherPlayerClearance;
        player.ServerTeleportTo(point.X, point.Y, point.Z, applyYaw: false, 0);
        _manager.TargetNotifyGathered(player.Owner, _admin.Player!.Find<NetworkBasePlayer>()!.playerUsername);
        return true;
    }

    // Beside an admin who stands at a wall, half of the disc is outside the room.
    private static bool IsBehindWall(Vector3 sample, Vector3 center)
    {
        var way = sample - center;
        var sight = new Ray(center + Vector3.UnitY * EyeHeight, way.Normalized());
        var hits = new RayHit[MostHitsOnTheWay];
        return !hits.Take(Physics.RayCastAll(sight, hits, way.Length(), Layers.All)).All(IsPlayer);
    }

    // A realm or a talking circle may begin a step beside the admin, and who is in it neither sees nor hears the call.
    private static bool IsInOtherCircle(Vector3 feet, Vector3 feetOfAdmin) => CircleAt(feet) != CircleAt(feetOfAdmin);

    private static (int Realm, int VoiceZone) CircleAt(Vector3 feet)
    {
        var body = feet + Vector3.UnitY;
        return (RealmRoomSettings.IsActive ? RealmZone.ResolveRealmIdAtPosition(body, Search.All<RealmZone>()) : 0,
            VoiceRoomAudioSettings.Instance is { ShouldUseZoneFiltering: true }
                ? VoiceZone.ResolveZoneIdAtPosition(body, Search.All<VoiceZone>()) : 0);
    }

    // Leaves and flowers stop nobody, but nobody wants to stand among them.
    private static bool Surrounds(Bounds shown, Vector3 feet) =>
        shown.Contains(feet with { Y = Math.Clamp(shown.Center.Y, feet.Y + KneeHeight, feet.Y + EyeHeight) });

    private static bool IsPlayer(RayHit hit) => hit.SceneObject.FindInParents<NetworkBasePlayer>() != null;

    private static Vector3 RandomOnDisc(float radius)
    {
        var (sin, cos) = MathF.SinCos(World.Current.Random.NextSingle() * MathF.Tau);
        return new Vector3(cos, 0, sin) * radius * MathF.Sqrt(World.Current.Random.NextSingle());
    }
}
