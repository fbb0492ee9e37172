using System.Numerics;
using Kovra.Engine;
using Kovra.UI;

/// <summary>The things that a host has locked. They stop no ray, so whoever reaches for one would get no answer.</summary>
internal static class LockedThings
{
    /// <summary>Metres around a hand or an eye.</summary>
    private const float TouchingDistance = 0.1f;

    /// <summary>
    /// For a click, tap or grip that was meant for nothing else: if the ray leads to a locked thing, its user reads that things are
    /// locked.
    /// </summary>
    public static bool Explain(Ray ray, float length)
    {
        if (NetworkAdminManager.Instance is not { ObjectsAreLocked: true } || !Search.All<SharedBody>().Exists(IsReached)) return false;
        HostNotice.ShowLock();
        return true;

        bool IsReached(SharedBody thing)
        {
            if (!thing.IsLocked || thing.Find<Collider>() is not { } collider) return false;
            if (Vector3.Distance(collider.ClosestPoint(ray.Origin), ray.Origin) < TouchingDistance) return true;
            return Physics.Meets(ray, collider, out var distance) && distance < length
                && !Physics.RayCast(ray, out _, distance, Layers.DefaultMask & ~Config.LocalPlayerLayerMask);
        }
    }
}
