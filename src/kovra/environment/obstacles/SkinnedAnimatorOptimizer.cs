/*
 * Keeps a list of animators for the current world and rests those that are both out of sight and
 * far from the given position. Obstacles register their hierarchy when they are created, and
 * UpdateDistanceCulling then goes through the list whenever it is called. Distance and visibility
 * are judged at the obstacle's root, not at the animator.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>The animators of a room's props and obstacles. Those that are far away and out of sight rest.</summary>
public static class SkinnedAnimatorOptimizer
{
    private static HashSet<Animator> Registered => World.Current.Service<State>().Registered;

    public static void RegisterHierarchy(Transform? root)
    {
        if (!root.Exists()) return;
        foreach (var animator in root.SceneObject.FindAllInChildren<Animator>(alsoInactive: true)) RegisterAnimator(animator);
        // Written both ways and after the animators, so this has the last word on the skins below
        // the root.
        foreach (var skin in root.SceneObject.FindAllInChildren<SkinnedMeshRenderer>(alsoInactive: true))
            skin.UpdateWhenOffScreen = skin.SceneObject.FindInParents<Rnd_Animation>(alsoInactive: true) != null
                || skin.SceneObject.FindInParents<AnimatorSpawnAnchor>(alsoInactive: true) != null;
    }

    /// <summary>Those of people are left alone.</summary>
    public static void RegisterAnimator(Animator? animator)
    {
        if (!animator.Exists() || Registered.Contains(animator)) return;
        if (animator.SceneObject.FindInParents<NetworkBasePlayer>(alsoInactive: true) != null) return;
        animator.WhenOffScreen = OffScreen.OnlyTime;
        if (UsesSpawnPositionFix(animator))
            foreach (var skin in animator.SceneObject.FindAllInChildren<SkinnedMeshRenderer>(alsoInactive: true))
                skin.UpdateWhenOffScreen = true;
        Registered.Add(animator);
    }

    /// <summary>Such a prop decides by itself when it rests.</summary>
    public static bool UsesSpawnPositionFix(Animator? animator) =>
        ResolveObstacleRoot(animator) is { } root && (root.Find<Rnd_Animation>() ?? (Behaviour?)root.Find<AnimatorSpawnAnchor>()) != null;

    public static Transform? ResolveObstacleRoot(Animator? animator)
    {
        if (!animator.Exists()) return null;
        for (var place = animator.Transform; place != null; place = place.Parent)
            if (place.Find<ObstacleKnockback>() != null || place.Find<Rnd_Animation>() != null || place.Find<RotationScript>() != null)
                return place;
        return animator.Transform;
    }

    /// <summary>Distances in metres; between the two an animator stays as it is.</summary>
    public static void UpdateDistanceCulling(Vector3 playerPosition, float enableDistance, float disableDistance)
    {
        // Must come first: a destroyed animator has no root, and the loop below relies on one.
        Registered.RemoveWhere(static animator => animator.IsDestroyed);
        foreach (var animator in Registered)
        {
            // Rnd_Animation rests its animator during the start delay; a write here could end that
            // early.
            if (UsesSpawnPositionFix(animator)) continue;
            var root = ResolveObstacleRoot(animator)!;
            // With 20 to enable and 25 to disable, at 22 metres a resting animator goes on resting
            // (22 > 20) and a running one goes on running. Swapped distances would make it flip at
            // every call.
            animator.IsResting = !ObstaclePhysicsQuery.IsVisibleToCamera(root)
                && Vector3.Distance(playerPosition, root.Position) > (animator.IsResting ? enableDistance : disableDistance);
        }
    }

    private sealed class State
    {
        public readonly HashSet<Animator> Registered = [];
    }
}
