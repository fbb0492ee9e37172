using Kovra.Engine;
using Kovra.Netcode;
using Kovra.UI;

/// <summary>
/// Follows a click, tap or grip that did nothing: whoever meant a thing by it reads what keeps them from it. In a headset it
/// watches the hands itself.
/// </summary>
public sealed class UseAdvice : Behaviour
{
    /// <summary>Metres, within which a thing was most likely meant.</summary>
    private const float PointingDistance = 10;

    private readonly List<RayInteractor> _rays = [];

    private static string WayToAim => World.Current.Settings.Device == DeviceKind.Phone
        ? "Swipe until the dot is on it"
        : "Hold the right button and look at it";

    /// <param name="pointer">Where the click, tap or hand points.</param>
    /// <param name="aim">What lies along it is used, up to <paramref name="reach"/>.</param>
    internal static void Give(Ray pointer, Ray aim, float reach)
    {
        var (meant, distance) = FindThing(pointer);
        if (LockedThings.DistanceAlong(pointer, distance) != null) RoomNotice.Show(NetworkAdminManager.ThingsAreLocked);
        else if (meant == null) return;
        else if (meant != FindThing(aim).Thing) RoomNotice.Show(WayToAim);
        else if (distance > reach) RoomNotice.Show("Go nearer to it");
    }

    protected override void OnStarted() => SceneObject.FindAllInChildren(_rays, alsoInactive: true);

    protected override void LateTick()
    {
        foreach (var ray in _rays)
            if (ray is { WorksInterface: true, Hand: { IsTracked: true, Held: null } hand } && hand.Device.Grip.WentDown)
                Give(ray.Ray, ray.Ray, ray.Length);
    }

    /// <summary>The first one that its user might take or sit on, and how far the ray is free.</summary>
    private static (object? Thing, float Distance) FindThing(Ray ray)
    {
        var hits = World.Current.Service<HitBuffer>().Hits;
        var count = Physics.RayCastAll(ray, hits, PointingDistance, Layers.DefaultMask & ~Config.LocalPlayerLayerMask, alsoTriggers: true);
        foreach (var hit in hits.AsSpan(0, count))
        {
            if (hit.SceneObject.FindInParents<Windows_IInteractable>() is { } place) return (CanUse(place) ? place : null, hit.Distance);
            if (hit.SceneObject.FindInParents<Windows_IGrabbable>() is { } thing) return (CanTake(thing) ? thing : null, hit.Distance);
            if (!hit.Collider.IsTrigger) return (null, hit.Distance);
        }
        return (null, PointingDistance);
    }

    private static bool CanUse(Windows_IInteractable place) =>
        NetworkClient.LocalPlayer?.Find<NetworkBasePlayer>() is { } user && place != user.networkSit && place.CanInteract(user.SceneObject);

    private static bool CanTake(Windows_IGrabbable thing) => !thing.HasOwner && RoomPermissionHelper.LocalUserCanGrabItems();

    /// <summary>Kept, since the hands of a headset close all the time.</summary>
    private sealed class HitBuffer
    {
        public readonly RayHit[] Hits = new RayHit[32];
    }
}
