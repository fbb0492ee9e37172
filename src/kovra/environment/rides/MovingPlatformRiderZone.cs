using System.Numerics;
using Kovra.Engine;

/// <summary>
/// A trigger on a <see cref="MovingPlatform"/> or below it. Whoever of this client stands on the platform in it counts as its
/// rider, also in moments when the platform itself does not hold them.
/// </summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class MovingPlatformRiderZone : Behaviour
{
    /// <summary>Metres beyond the floor in which somebody counts. Below 0 the area is smaller than the floor.</summary>
    public float horizontalAreaPadding = 0.15f;

    /// <summary>Metres that the feet can be above and below the floor.</summary>
    public float feetAbovePlatformMax = 0.4f;
    public float feetBelowPlatformMax = 0.28f;

    /// <summary>Whose middle is so far below the floor is under the platform.</summary>
    public float underBodyRejectDepth = 0.4f;

    private MovingPlatform? _platform;
    private Collider? _platformSurfaceCollider;

    protected override void OnCreated()
    {
        _platform = SceneObject.FindInParents<MovingPlatform>(alsoInactive: true);
        if (_platform == null)
        {
            Log.Warning($"MovingPlatformRiderZone on '{Name}' needs a MovingPlatform on this object or a parent.");
            return;
        }
        SyncTriggerMeshToPlatformFloor(_platform);
        CachePlatformSurfaceCollider(_platform);
    }

    protected override void OnTriggerEntered(Collider other) => TryRegisterRider(other);

    protected override void OnTriggerStayed(Collider other) => TryRegisterRider(other);

    private void TryRegisterRider(Collider other)
    {
        if (!_platform.Exists() || NetworkBasePlayer.Behind(other) is not { IsLocalPlayer: true } player) return;
        if (player.activeMovingPlatform == _platform.Transform || player.networkSit != null) return;
        if (player.GetLocomotionCharacterController() is not { } controller) return;
        if (IsFeetNearPlatform(controller) && !IsUnderCar(controller)) player.RegisterMovingPlatform(_platform.Transform);
    }

    private bool IsFeetNearPlatform(CharacterController controller)
    {
        if (NetworkBasePlayer.IsStandingOnTransform(controller, _platform!.Transform)) return true;
        var feet = PlayerBody.FeetOf(controller);
        return FeetAboveFloor(controller) is { } height && height >= -feetBelowPlatformMax && height <= feetAbovePlatformMax
            && IsPointOverFloorMesh(feet, _platformSurfaceCollider!, horizontalAreaPadding)
            && !PlatformFloor.StandsBeside(_platform.Transform, _platformSurfaceCollider!, feet);
    }

    private bool IsUnderCar(CharacterController controller) =>
        FeetAboveFloor(controller) < -feetBelowPlatformMax
        && controller.Bounds.Center.Y < _platformSurfaceCollider!.Bounds.Max.Y - underBodyRejectDepth;

    private float? FeetAboveFloor(CharacterController controller) =>
        _platformSurfaceCollider.Exists() ? controller.Bounds.Min.Y - _platformSurfaceCollider.Bounds.Max.Y : null;

    private static bool IsPointOverFloorMesh(Vector3 feet, Collider floorCollider, float horizontalPadding)
    {
        const float Touching = 0.02f;
        if (horizontalPadding >= 0) return PlatformFloor.MetresBeside(floorCollider, feet) <= horizontalPadding + 0.001f;
        // The area shrinks where a step outward, of that length, would leave the floor.
        if (PlatformFloor.MetresBeside(floorCollider, feet) > Touching) return false;
        var outward = (feet - floorCollider.Bounds.Center).Level();
        return outward.Length() < 0.01f
            || PlatformFloor.MetresBeside(floorCollider, feet - outward.Normalized() * horizontalPadding) <= Touching;
    }

    private void SyncTriggerMeshToPlatformFloor(MovingPlatform platform)
    {
        if (Find<MeshCollider>() is not { } trigger) return;
        if ((platform.Find<MeshRenderer>()?.Mesh ?? platform.Find<MeshCollider>()?.Mesh) is { } floor) trigger.Mesh = floor;
    }

    private void CachePlatformSurfaceCollider(MovingPlatform platform)
    {
        var solid = new List<Collider>();
        PlatformFloor.FindSolidParts(platform.Transform, Find<Collider>(), solid);
        _platformSurfaceCollider = PlatformFloor.Among(solid) ?? platform.Find<Collider>();
    }
}
