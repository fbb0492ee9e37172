/*
 * Points teleport areas, anchors, snap volumes and teleport rays at one interaction manager, and
 * fills in the layers and links they need. The entry points differ in scope: one scene, all loaded
 * scenes, or one object with what is below it. Those for scenes and loaded roots choose a manager
 * and go through Fix, which treats each root with FixHierarchy and then the rays. Called directly,
 * FixHierarchy leaves the rays alone. Each run overwrites the managers, whereas provider, anchor
 * and interactable are filled only where empty.
 */
using Kovra.Engine;

/// <summary>
/// A downloaded room brings its own places to teleport to, and the rays may have been there before it. This joins them under
/// one interaction manager. It keeps no state and may be run again at any time.
/// </summary>
public static class XRTeleportPostLoadFixer
{
    public const string TeleportInteractionLayerName = InteractionLayers.Teleport;

    private const string Prefix = "[XRTeleportPostLoadFixer] ";

    private static InteractionMask TeleportMask => InteractionLayers.MaskOf(TeleportInteractionLayerName);

    /// <summary>Waits until the objects of the room have started.</summary>
    public static IEnumerator<Wait> FixAfterLoad(Scene? scene = null)
    {
        yield return Wait.Frame;
        // Tested after the wait, so a scene that was unloaded meanwhile, like one that was not
        // given, leads to the pass over all loaded scenes.
        if (scene is { IsLoaded: true }) FixScene(scene);
        else FixAllLoadedScenes();
    }

    public static void FixScene(Scene scene)
    {
        if (FindBestInteractionManager(scene) is not { } manager)
        {
            Log.Warning(Prefix + "No interaction manager was found after the scene load.");
            return;
        }
        Fix(scene.Roots, manager);
        Log.Info(Prefix + $"Applied teleport fixes for scene '{scene.Name}'.");
    }

    public static void FixAllLoadedScenes()
    {
        if (FindBestInteractionManager() is not { } manager)
        {
            Log.Warning(Prefix + "No interaction manager was found.");
            return;
        }
        var scenes = World.Current.Scenes;
        // Targets in the persistent scene are left as they are. Rays there are still reached,
        // because Fix searches for rays everywhere.
        Fix(scenes.Loaded.Where(scene => scene != scenes.Persistent).SelectMany(scene => scene.Roots), manager);
        Log.Info(Prefix + "Applied teleport fixes for all loaded scenes.");
    }

    public static void FixLoadedRoot(SceneObject? root)
    {
        if (root.Exists() && FindBestInteractionManager(root.Scene) is { } manager) Fix([root], manager);
    }

    public static void FixHierarchy(SceneObject? root, InteractionManager? manager)
    {
        if (!root.Exists()) return;
        // A manager that is passed in wins over the search. If there is none at all, nothing under
        // the root is touched.
        manager ??= FindBestInteractionManager(root.Scene);
        if (manager == null) return;

        var mask = TeleportMask;
        // An empty mask does not stop the work: managers and links are still set, and only the
        // interaction layers stay unchanged.
        if (mask.IsEmpty)
            Log.Warning(Prefix + "The XR interaction layer 'Teleport' was not found. Define it among the interaction layers.");
        var provider = FindTeleportationProvider(root.Scene, manager);
        foreach (var area in root.FindAllInChildren<TeleportArea>(alsoInactive: true)) ConfigureTeleportInteractable(area, manager, mask);
        foreach (var anchor in root.FindAllInChildren<TeleportAnchor>(alsoInactive: true))
            ConfigureTeleportAnchor(anchor, manager, mask, provider);
        foreach (var volume in root.FindAllInChildren<SnapVolume>(alsoInactive: true)) ConfigureSnapVolume(volume, manager);
    }

    public static void FixTeleportRayInteractors(InteractionManager manager)
    {
        foreach (var ray in Search.All<RayInteractor>(alsoInactive: true))
        {
            // Name or layer is enough: 'Left Teleport Ray' qualifies with any layers, and 'Ray'
            // qualifies if it is on the teleport layer. Other rays keep their manager and
            // settings.
            if (!ray.Name.Contains("Teleport") && !ray.Layers.Overlaps(TeleportMask)) continue;
            ray.Manager = manager;
            ray.SnapVolumes = SnapVolumeInteraction.Collide;
            // Adds the layer to the mask, so the ray goes on hitting whatever it hit before.
            ray.RaycastMask |= Layers.MaskOf(ProjectLayers.Teleport);
        }
    }

    /// <summary>That of the given scene, else one that goes with its scene, else any.</summary>
    public static InteractionManager? FindBestInteractionManager(Scene? preferredScene = null)
    {
        // If the preferred scene has no manager, the persistent scene has A and the lobby has B,
        // the result is B; A is taken only when no manager lives outside the persistent scene.
        var all = Search.All<InteractionManager>(alsoInactive: true);
        return FirstIn(all, preferredScene)
            ?? all.Find(manager => manager.SceneObject.Scene != World.Current.Scenes.Persistent)
            ?? all.FirstOrDefault();
    }

    /// <summary>
    /// Tries the targets' own scene, then the manager's, then takes the first there is. Unlike the
    /// search for a manager, it does not put the persistent scene last.
    /// </summary>
    public static TeleportProvider? FindTeleportationProvider(Scene scene, InteractionManager? manager)
    {
        var all = Search.All<TeleportProvider>(alsoInactive: true);
        return FirstIn(all, scene) ?? FirstIn(all, manager?.SceneObject.Scene) ?? all.FirstOrDefault();
    }

    public static void ConfigureTeleportInteractable(
        TeleportTarget? interactable, InteractionManager manager, InteractionMask teleportInteractionLayer)
    {
        if (!interactable.Exists()) return;
        // The whole mask is replaced, not added to, so an empty one would take the target off its
        // layers.
        if (!teleportInteractionLayer.IsEmpty) interactable.Layers = teleportInteractionLayer;
        interactable.Manager = manager;
    }

    public static void ConfigureTeleportAnchor(
        TeleportAnchor? anchor, InteractionManager manager, InteractionMask teleportInteractionLayer,
        TeleportProvider? teleportationProvider)
    {
        if (!anchor.Exists()) return;
        ConfigureTeleportInteractable(anchor, manager, teleportInteractionLayer);
        // A provider or anchor point that the room already set is kept; an anchor without a point
        // uses its own transform.
        anchor.Provider ??= teleportationProvider;
        anchor.Anchor ??= anchor.Transform;
    }

    public static void ConfigureSnapVolume(SnapVolume? snapVolume, InteractionManager manager)
    {
        if (!snapVolume.Exists()) return;
        // If no anchor is found further up, the volume stays without an interactable but still
        // gets its manager.
        snapVolume.Interactable ??= snapVolume.SceneObject.FindInParents<TeleportAnchor>(alsoInactive: true);
        snapVolume.Manager = manager;
    }

    private static void Fix(IEnumerable<SceneObject> roots, InteractionManager manager)
    {
        // A copy: whoever hears that a hand lets go may make or destroy objects.
        foreach (var root in roots.ToArray()) FixHierarchy(root, manager);
        // Once, after the roots: the search for rays is not bound to a root, so repeating it for
        // each would add nothing.
        FixTeleportRayInteractors(manager);
    }

    /// <summary>
    /// Gives null when nothing lies in that scene, which lets callers chain their next choice with
    /// ??.
    /// </summary>
    private static T? FirstIn<T>(List<T> all, Scene? scene) where T : Component => all.Find(one => one.SceneObject.Scene == scene);
}
