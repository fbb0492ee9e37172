using System.Diagnostics.CodeAnalysis;
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Turns a ferris wheel by the network's clock, so that it stands alike for everybody without a message, and keeps the wagons
/// hanging at its rim. A ride is told to others as wheel, wagon and place in the wagon.
/// </summary>
[Order(BeforeSurfaces), OnlyOne, OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class FerrisWheelRotator : Behaviour
{
    private const int BeforeSurfaces = 40;

    /// <summary>Metres on each side around a wagon in which somebody counts as inside. Who is in may stray a little farther.</summary>
    private static readonly Vector3 CaptureMargin = new(0.175f, 0.25f, 0.175f), StayMargin = new(0.25f, 0.375f, 0.25f);

    /// <summary>What spins; left empty, this object. The wagons must not hang below it.</summary>
    public Transform? wheel;

    /// <summary>On the rim, below the wheel.</summary>
    public Transform[] pivots = [];

    /// <summary>In the order of the pivots. They need solid colliders to stand on.</summary>
    public Transform[] wagons = [];

    /// <summary>The same for everybody in the room. 0 takes it from the names of the object and those above it.</summary>
    public int wheelId;
    public float degreesPerSecond = 12;
    public Axis rotationAxis = Axis.Forward;
    public bool reverse;

    /// <summary>The wagons always face this way in the room, in degrees. Otherwise they turn like their pivots, or not at all.</summary>
    public bool useCustomWagonRotation = true;
    public float wagonRotationX = -90;
    public float wagonRotationY;
    public float wagonRotationZ;
    public bool copyPivotRotation = true;

    /// <summary>Whoever stands in a wagon rides along.</summary>
    public bool carryPlayers = true;

    private Quaternion _wheelBaseLocalRotation;
    private int _resolvedWheelId;

    public enum Axis { Right, Up, Forward }

    public bool CarryPlayers => carryPlayers;
    public int WheelId => _resolvedWheelId;
    public Transform[] Wagons => wagons;

    private static Dictionary<int, FerrisWheelRotator> Registry => World.Current.Service<State>().Registry;

    public static bool TryGet(int id, [NotNullWhen(true)] out FerrisWheelRotator? rotator) => Registry.TryGetValue(id, out rotator);

    /// <summary>Which wagon a surface belongs to, and where in its space the point lies.</summary>
    public static bool TryResolveRide(
        PlatformSurface? surface, Vector3 worldPosition, out int resolvedWheelId, out int wagonIndex, out Vector3 localOffset)
    {
        (resolvedWheelId, wagonIndex, localOffset) = (0, -1, default);
        if (!surface.Exists()) return false;
        foreach (var rotator in Registry.Values)
        {
            for (var i = 0; i < rotator.wagons.Length; i++)
            {
                if (!rotator.wagons[i].Exists() || !surface.Transform.IsBelow(rotator.wagons[i])) continue;
                (resolvedWheelId, wagonIndex) = (rotator.WheelId, i);
                localOffset = rotator.wagons[i].ToLocalPoint(worldPosition);
                return true;
            }
        }
        return false;
    }

    /// <summary>The nearest wagon that somebody stands in, for whom no ray has found its floor.</summary>
    public static bool TryCaptureNearbyWagon(Vector3 worldFeet, Bounds playerBounds, out PlatformSurface? surface, out Transform? wagon)
    {
        (surface, wagon) = (null, null);
        var best = float.MaxValue;
        foreach (var rotator in Registry.Values)
        {
            if (!rotator.carryPlayers) continue;
            foreach (var candidate in rotator.wagons)
            {
                if (!TryGetWagonCaptureBounds(candidate, out var bounds)) continue;
                if (!Holds(bounds.Grown(CaptureMargin), worldFeet, playerBounds)) continue;
                var distance = Vector3.DistanceSquared(bounds.Center, worldFeet);
                if (distance >= best || PlatformSurface.Ensure(candidate.SceneObject) is not { AllowPlayerRide: true } found) continue;
                (surface, wagon, best) = (found, candidate, distance);
            }
        }
        return surface != null;
    }

    public static bool IsInsideWagonVolume(Transform? wagon, Vector3 worldFeet, Bounds playerBounds) =>
        TryGetWagonCaptureBounds(wagon, out var bounds) && Holds(bounds.Grown(StayMargin), worldFeet, playerBounds);

    /// <summary>The box around all that is solid of a wagon.</summary>
    public static bool TryGetWagonCaptureBounds(Transform? wagon, out Bounds bounds)
    {
        bounds = default;
        if (!wagon.Exists()) return false;
        var parts = World.Current.Service<State>().Parts;
        parts.Clear();
        wagon.SceneObject.FindAllInChildren(parts, alsoInactive: true);
        var isFirst = true;
        foreach (var part in parts)
        {
            if (!part.Enabled || part.IsTrigger) continue;
            bounds = isFirst ? part.Bounds : bounds.Including(part.Bounds);
            isFirst = false;
        }
        return !isFirst;
    }

    public static Vector3 GetAxisVector(Axis axis) => axis switch
    {
        Axis.Right => Vector3.UnitX,
        Axis.Up => Vector3.UnitY,
        _ => Vector3.UnitZ,
    };

    public bool TryGetWagon(int wagonIndex, [NotNullWhen(true)] out Transform? wagon)
    {
        wagon = wagonIndex >= 0 && wagonIndex < wagons.Length ? wagons[wagonIndex].OrNone() : null;
        return wagon != null;
    }

    protected override void OnCreated()
    {
        wheel ??= Transform;
        _resolvedWheelId = wheelId != 0 ? wheelId : ComputeStableWheelId();
        Registry[_resolvedWheelId] = this;
        _wheelBaseLocalRotation = wheel.LocalRotation;
        SetupWagonRideComponents();
        ApplyWheelAngle(GetSyncedAngleDegrees());
        SnapWagonsToPivots();
    }

    protected override void OnDestroyed()
    {
        if (Registry.GetValueOrDefault(_resolvedWheelId) == this) Registry.Remove(_resolvedWheelId);
    }

    protected override void Tick() => ApplyWheelAngle(GetSyncedAngleDegrees());

    protected override void LateTick() => SnapWagonsToPivots();

    private static bool Holds(Bounds volume, Vector3 feet, Bounds player) => volume.Contains(feet) || volume.Overlaps(player);

    private int ComputeStableWheelId()
    {
        var id = new NameHash($"{SceneObject.Scene.Name}/{SceneObject.Path}/").Value;
        return id != 0 ? id : 1;
    }

    private void SetupWagonRideComponents()
    {
        if (!carryPlayers) return;
        foreach (var wagon in wagons)
            if (wagon.Exists()) PlatformSurface.Ensure(wagon.SceneObject)!.AllowPlayerRide = true;
    }

    // A server runs for weeks. Wrapped only after the cut to single precision, the wheel would move in visible steps by then.
    private float GetSyncedAngleDegrees()
    {
        var seconds = NetworkServer.Active || NetworkClient.Active ? NetworkClock.Now : Time.Now;
        return (float)((reverse ? -degreesPerSecond : degreesPerSecond) * seconds % 360);
    }

    private void ApplyWheelAngle(float angleDegrees) =>
        wheel.OrNone()?.LocalRotation = _wheelBaseLocalRotation * Rotation.About(GetAxisVector(rotationAxis), angleDegrees);

    private void SnapWagonsToPivots()
    {
        var custom = Rotation.FromAngles(wagonRotationX, wagonRotationY, wagonRotationZ);
        for (var i = 0; i < Math.Min(pivots.Length, wagons.Length); i++)
        {
            if (!pivots[i].Exists() || !wagons[i].Exists()) continue;
            var rotation = useCustomWagonRotation ? custom : copyPivotRotation ? pivots[i].WorldRotation : wagons[i].WorldRotation;
            wagons[i].SetPose(pivots[i].Position, rotation);
        }
    }

    private sealed class State
    {
        public readonly Dictionary<int, FerrisWheelRotator> Registry = [];
        public readonly List<Collider> Parts = [];
    }
}
