using System.Numerics;
using Kovra.Engine;
using Kovra.UI;

/// <summary>The things that a host has locked. They stop no ray of physics.</summary>
internal static class LockedThings
{
    /// <summary>Metres around a hand or an eye.</summary>
    private const float TouchingDistance = 0.1f;

    /// <summary>Metres to the first one that the ray meets; 0 where it begins at one.</summary>
    public static float? DistanceAlong(Ray ray, float length)
    {
        if (NetworkAdminManager.Instance is not { ObjectsAreLocked: true }) return null;
        var things = World.Current.Service<Found>().Things;
        things.Clear();
        Search.All(things);
        float? least = null;
        foreach (var thing in things)
        {
            // The box around a drawing is mostly air, and may hold the whole user.
            if (!thing.IsLocked || thing.Find<Collider>() is not { } collider || thing.Find<NeworkDrawLine>() != null) continue;
            if (Vector3.Distance(collider.ClosestPoint(ray.Origin), ray.Origin) < TouchingDistance) return 0;
            if (Physics.Meets(ray, collider, out var distance) && distance < (least ?? length)) least = distance;
        }
        return least;
    }

    /// <summary>Kept, since a headset asks many times a second.</summary>
    private sealed class Found
    {
        public readonly List<SharedBody> Things = [];
    }
}
