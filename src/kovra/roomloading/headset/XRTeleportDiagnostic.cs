/*
 * Logs the state of the layers, the ray, the interaction manager and the places to teleport to,
 * and changes none of them. OnStarted fills the two references if they were left empty, Tick
 * listens for the key, and DiagnoseAll runs the checks in turn; each check can also be called
 * alone. Areas, anchors and snap volumes are searched for anew on each run, while the ray and the
 * manager come from the fields. Small helpers turn each test into a phrase with a tick or a cross,
 * and Report joins the phrases into one entry per object.
 */
using Kovra.Engine;

/// <summary>For whoever builds a room in which teleports do not work: the key D writes what is right and wrong to the log.</summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class XRTeleportDiagnostic : Behaviour
{
    /// <summary>Left empty, each is the first one there is.</summary>
    public RayInteractor? rayInteractor;
    public InteractionManager? interactionManager;

    public string teleportLayerName = ProjectLayers.Teleport;
    public string interactionLayerName = InteractionLayers.Teleport;
    public bool enableKeyDiagnostic = true;

    [ClosedToScripts]
    public void DiagnoseAll()
    {
        Log.Info("========== XR TELEPORT DIAGNOSTIC ==========");
        CheckLayers();
        CheckRayInteractor();
        CheckInteractionManager();
        CheckAllTeleportAreas();
        CheckAllTeleportAnchors();
        CheckAllSnapVolumes();
        Log.Info("========== END DIAGNOSTIC ==========");
    }

    [ClosedToScripts]
    public void CheckLayers()
    {
        // A negative number is read as a name that is not defined, so layer 0 counts as found.
        var (physics, interaction) = (Layers.Find(teleportLayerName), InteractionLayers.Find(interactionLayerName));
        Log.Info($"[Layers] Physics layer '{teleportLayerName}': {physics} {Verdict(physics >= 0, "NOT FOUND")}");
        Log.Info($"[Layers] Interaction layer '{interactionLayerName}': {interaction} {Verdict(interaction >= 0, "NOT FOUND")}");
    }

    [ClosedToScripts]
    public void CheckRayInteractor()
    {
        if (!rayInteractor.Exists())
        {
            Log.Error("[RayInteractor] ❌ No ray interactor was found.");
            return;
        }
        // One shared bit is enough: a raycast mask of 0b0110 and a layer mask of 0b0100 give
        // 0b0100, which is not zero, so the ray passes.
        var seesLayer = (rayInteractor.RaycastMask & Layers.MaskOf(teleportLayerName)) != 0;
        var snaps = rayInteractor.SnapVolumes == SnapVolumeInteraction.Collide;
        Report("RayInteractor", rayInteractor,
            $"Raycast mask includes '{teleportLayerName}': {Verdict(seesLayer, "MISSING - this causes red reticle!")}",
            ManagerLine(rayInteractor),
            $"Snap volumes: {(snaps ? "✅ Collide" : "❌ not Collide")}");
    }

    [ClosedToScripts]
    public void CheckInteractionManager()
    {
        if (interactionManager.Exists()) Log.Info($"[InteractionManager] ✅ Found: {interactionManager.Name}");
        else Log.Error("[InteractionManager] ❌ No interaction manager was found.");
    }

    [ClosedToScripts]
    public void CheckAllTeleportAreas()
    {
        // Inactive areas are included, so that one that is switched off shows up with a cross
        // instead of being absent from the log.
        var areas = Search.All<TeleportArea>(alsoInactive: true);
        if (areas.Count == 0) Log.Warning("[TeleportArea] None found. The content of the room may not be loaded.");
        foreach (var area in areas)
        {
            // An area on several interaction layers passes as soon as one of them is the named
            // layer.
            var isOnLayer = area.Layers.Overlaps(InteractionLayers.MaskOf(interactionLayerName));
            Report("TeleportArea", area, EnabledLine(area), LayerLine(area), ManagerLine(area),
                $"Interaction layers: {Verdict(isOnLayer, $"mask doesn't include '{interactionLayerName}'")}");
        }
    }

    [ClosedToScripts]
    public void CheckAllTeleportAnchors()
    {
        var anchors = Search.All<TeleportAnchor>(alsoInactive: true);
        if (anchors.Count == 0) Log.Info("[TeleportAnchor] None found, which is fine when only areas are used.");
        // Interaction layers are not tested for anchors; the provider is shown instead, with a
        // cross when there is none.
        foreach (var anchor in anchors)
            Report("TeleportAnchor", anchor, EnabledLine(anchor), LayerLine(anchor), ManagerLine(anchor),
                $"Provider: {NameOf(anchor.Provider)}");
    }

    [ClosedToScripts]
    public void CheckAllSnapVolumes()
    {
        var volumes = Search.All<SnapVolume>(alsoInactive: true);
        if (volumes.Count == 0) Log.Info("[SnapVolume] None found.");
        foreach (var volume in volumes)
            Report("SnapVolume", volume, EnabledLine(volume), ManagerLine(volume), $"Interactable: {NameOf(volume.Interactable)}");
    }

    protected override void OnStarted()
    {
        // A reference that was set beforehand stays. If the search finds nothing, the matching
        // check logs the error.
        rayInteractor ??= Search.First<RayInteractor>();
        interactionManager ??= Search.First<InteractionManager>();
    }

    protected override void Tick()
    {
        // The flag governs the key alone; with it off, DiagnoseAll still works when called
        // directly.
        if (enableKeyDiagnostic && Input.WentDown(Key.D)) DiagnoseAll();
    }

    /// <summary>
    /// Compares the layer numbers and names both layers when they differ. With teleportLayerName
    /// set to 'Teleport', a part on 'Default' gives "Layer: ❌ is 'Default', should be 'Teleport'".
    /// </summary>
    private string LayerLine(Component part)
    {
        var layer = part.SceneObject.Layer;
        var complaint = $"is '{Layers.NameOf(layer)}', should be '{teleportLayerName}'";
        return $"Layer: {Verdict(layer == Layers.Find(teleportLayerName), complaint)}";
    }

    private static string EnabledLine(Component part) => $"Enabled: {Verdict(part.IsActive, "switched off")}";
    private static string ManagerLine(InteractionPart part) => $"Interaction manager: {NameOf(part.Manager)}";
    private static string NameOf(Component? part) => part.Exists() ? $"✅ {part.Name}" : "❌ NULL";
    /// <summary>
    /// The second text appears only on failure: false with "NOT FOUND" gives "❌ NOT FOUND", while
    /// true gives the bare tick.
    /// </summary>
    private static string Verdict(bool isGood, string otherwise) => isGood ? "✅" : $"❌ {otherwise}";

    private static void Report(string kind, Component part, params string[] lines) =>
        Log.Info($"[{kind}] {part.Name}: {string.Join(", ", lines)}");
}
