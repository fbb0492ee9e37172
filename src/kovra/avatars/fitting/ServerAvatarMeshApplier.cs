/*
 * Dresses a target's base rig in the skinned meshes of a source object. Apply drops what a former
 * call attached, wraps the target in a BaseRig and picks one of two ways. When the rig can carry
 * the source and a slot finds its part, TransferToBaseRig fills, keeps or clears each slot and
 * hangs unmatched parts below a child object. Otherwise AttachSourceUnderTarget switches the slots
 * off and shows the source below such a child. The class keeps no state between calls: the child's
 * name alone tells the next call what to remove.
 */
using Kovra.Engine;

/// <summary>
/// Puts a model onto the base rig of a player, part by part. The rig itself stays, and with it all that is bound to its bones
/// and renderers. Parts that fit no slot hang beside the slots; a model on unknown bones is shown whole in their place.
/// </summary>
public static class ServerAvatarMeshApplier
{
    public const string AttachedChildName = "ServerAvatarVisual";
    public const string HeadSlotName = HalfBodyAvatarNormalizer.RendererPrefix + HeadPart;

    private const string HeadPart = "Head", LegacyHeadName = HalfBodyAvatarNormalizer.Wolf3DPrefix + HeadPart;

    /// <summary>
    /// These reach the face without being a head. Without this list, hair alone would pass for a
    /// body in one piece, and the base head would be cleared.
    /// </summary>
    private static readonly string[] PartsOnHead = ["Renderer_Hair", "Renderer_Glasses", "Renderer_EyeLeft", "Renderer_EyeRight"];

    private static readonly string[] ExpressionBlendShapeNames =
        [AvatarEyeBlink.BlinkLeftShape, AvatarEyeBlink.BlinkRightShape, "mouthOpen"];

    /// <summary>
    /// The result is the number of meshes that the target shows now; with 0 it is as it was. The source stays the caller's.
    /// </summary>
    public static int Apply(SceneObject? source, SceneObject? target)
    {
        if (!source.Exists() || !target.Exists()) return 0;
        // Renderers without a mesh are left out, so an empty one can't claim a slot. Nothing on
        // the target has changed yet if none remain.
        var parts = source.Skins().FindAll(part => part.Mesh.Exists());
        if (parts.Count == 0) return 0;

        AvatarMaterialTweaks.ApplyDownloadedAvatarDefaults(source);
        // Destroyed at once and before the rig is built, so that renderers of the former visual
        // are gone by then.
        RemoveAttachedVisual(target);
        source.ActivateHierarchy();
        // Hide makes a slot's object inactive, while the transfer sets only Enabled again. This
        // call has to wake the objects that an earlier avatar left hidden.
        target.ActivateHierarchy();

        var rig = new BaseRig(target, source);
        // Unknown bones and a lack of matching names both end here; AttachSourceUnderTarget asks
        // CanCarrySource again to tell them apart.
        if (!rig.CanCarrySource || !rig.Slots.Exists(slot => FindPartFor(slot, parts) != null))
        {
            var names = BuildNameReport(source.Skins(), rig.Slots);
            Log.Warning($"[ServerAvatarMeshApplier] No Renderer_* match on {target.Name}. Names:\n{names}");
            return AttachSourceUnderTarget(source, parts, target, rig);
        }
        var applied = TransferToBaseRig(parts, rig, target);
        var fitted = rig.FitRigFromSource();
        DisableLegacyHeadSlots(rig);
        HeadsetAvatarPostSetup.RefreshRigPoseOverride(target);
        Log.Info($"[ServerAvatarMeshApplier] Applied {applied} mesh(es) onto {target.Name}; fitted {fitted} bone transform(s).");
        return applied;
    }

    public static void RemoveAttachedVisual(SceneObject? target) =>
        target.OrNone()?.Transform.FindChild(AttachedChildName)?.SceneObject.DestroyNow();

    private static int TransferToBaseRig(List<SkinnedMeshRenderer> parts, BaseRig rig, SceneObject target)
    {
        var usesDownloadedHead = SourceHeadHasExpressionBlendShapes(parts);
        Log.Info("[ServerAvatarMeshApplier] " + (usesDownloadedHead
            ? "Downloaded head has expression blendshapes — using downloaded head mesh (not Wolf3D/BaseAvatar head)."
            : "Downloaded head lacks expression blendshapes — keeping BaseAvatar head mesh with downloaded materials."));

        // True for a head without expression shapes, and for a model with no head where nothing
        // else reaches the face. A body in one piece gives false, so its head slot is cleared.
        var keepsBaseHead = !usesDownloadedHead && (FindHead(parts) != null || !HasHeadInOtherPart(parts));
        var cleared = 0;
        var rest = parts.ToHashSet();
        foreach (var slot in rig.Slots)
        {
            var part = FindPartFor(slot, parts);
            // Also when the base head wins below; otherwise the downloaded head would be attached
            // as a second one. Of two parts with one name, the earlier stays in the rest and is
            // attached.
            if (part != null) rest.Remove(part);
            var baseHead = slot.IsNamed(HeadSlotName) ? BaseHead.Of(slot) : null;
            if (baseHead != null && keepsBaseHead) baseHead.PutBack(paintedLike: part);
            else if (part != null) Fill(slot, part, rig);
            else
            {
                ClearRendererSlot(slot);
                cleared++;
                continue;
            }
            (slot.Enabled, slot.UpdateWhenOffScreen) = (true, true);
        }
        if (cleared > 0) Log.Info($"[ServerAvatarMeshApplier] Cleared {cleared} extra base slot(s) on {target.Name}.");
        // With 6 slots, 2 of them cleared, and 1 visible attached mesh, the result is 6 - 2 + 1 =
        // 5.
        return rig.Slots.Count - cleared + AttachParts(rest, target, rig);
    }

    /// <summary>As in a body in one piece, which must not get a second one.</summary>
    private static bool HasHeadInOtherPart(List<SkinnedMeshRenderer> parts) =>
        parts.Exists(part => !PartsOnHead.Contains(part.Name) && part.ReachesFace());

    /// <summary>
    /// One of the shapes is enough. A model without a head gives false.
    /// </summary>
    private static bool SourceHeadHasExpressionBlendShapes(List<SkinnedMeshRenderer> parts) =>
        FindHead(parts)?.Mesh is { } head && ExpressionBlendShapeNames.Any(shape => head.FindBlendShape(shape) >= 0);

    private static SkinnedMeshRenderer? FindPartFor(SkinnedMeshRenderer slot, List<SkinnedMeshRenderer> parts) =>
        slot.IsNamed(HeadSlotName) ? FindHead(parts) : parts.FindLast(part => part.Name == slot.Name);

    /// <summary>
    /// Exact names go first, the current one before the legacy one; what IsNamed accepts is only
    /// the last resort.
    /// </summary>
    private static SkinnedMeshRenderer? FindHead(List<SkinnedMeshRenderer> parts) =>
        parts.FindLast(part => part.Name == HeadSlotName)
        ?? parts.FindLast(part => part.Name == LegacyHeadName)
        ?? parts.Find(part => part.IsNamed(HeadSlotName) || part.IsNamed(LegacyHeadName));

    /// <summary>
    /// The slot gets an array of its own, but the mesh and the materials in it are shared with the
    /// part.
    /// </summary>
    private static void Fill(SkinnedMeshRenderer slot, SkinnedMeshRenderer part, BaseRig rig)
    {
        (slot.Mesh, slot.SharedMaterials) = (part.Mesh, [.. part.SharedMaterials]);
        // A part without bones is held by the place of its slot alone.
        slot.Transform.TakeLocalPlacement(part.Transform);
        rig.Bind(slot, like: part);
    }

    private static void ClearRendererSlot(SkinnedMeshRenderer slot)
    {
        (slot.Mesh, slot.SharedMaterials) = (null, []);
        Hide(slot);
    }

    private static int AttachSourceUnderTarget(SceneObject source, List<SkinnedMeshRenderer> parts, SceneObject target, BaseRig rig)
    {
        foreach (var slot in rig.Slots) slot.Enabled = false;
        if (rig.CanCarrySource)
        {
            // On the base rig, so that it walks and looks around like anybody else.
            var count = AttachParts(parts, target, rig);
            rig.FitRigFromSource();
            HeadsetAvatarPostSetup.RefreshRigPoseOverride(target);
            return count;
        }
        rig.StandAtEase();
        var copy = source.Copy(target.Transform);
        // RemoveAttachedVisual searches for this name; under another one the copy would outlast
        // the next avatar.
        copy.Name = AttachedChildName;
        // Needs the parent set above, whose position is the floor. A figure 175 units high is
        // scaled by 1.75 / 175 = 0.01.
        StandingFigure.PutOnFloor(copy.Transform);
        return CountVisibleMeshes(copy.Skins());
    }

    private static int AttachParts(IReadOnlyCollection<SkinnedMeshRenderer> parts, SceneObject target, BaseRig rig)
    {
        if (parts.Count == 0) return 0;
        var visual = new SceneObject(AttachedChildName, target.Transform);
        // Copies, because ServerAvatarApplicator destroys its model as soon as Apply returns.
        foreach (var part in parts) rig.Bind(part.SceneObject.Copy(visual.Transform).Find<SkinnedMeshRenderer>()!, like: part);
        return CountVisibleMeshes(visual.Skins());
    }

    private static int CountVisibleMeshes(List<SkinnedMeshRenderer> skins) => skins.Count(skin => skin.Mesh.Exists() && skin.IsActive);

    /// <summary>
    /// Must follow the transfer, which enables each slot it fills: a legacy slot may have received
    /// the same head as the current one.
    /// </summary>
    private static void DisableLegacyHeadSlots(BaseRig rig)
    {
        foreach (var slot in rig.Slots)
            if (slot.Name.StartsWith(HalfBodyAvatarNormalizer.Wolf3DPrefix, StringComparison.OrdinalIgnoreCase)
                && HalfBodyAvatarNormalizer.GetCanonicalAssetName(slot.Name).Equals(HeadPart, StringComparison.OrdinalIgnoreCase))
                Hide(slot);
    }

    private static void Hide(SkinnedMeshRenderer slot) => (slot.Enabled, slot.SceneObject.ActiveSelf) = (false, false);

    private static string BuildNameReport(List<SkinnedMeshRenderer> source, List<SkinnedMeshRenderer> target)
    {
        return string.Join('\n', ["  Source renderers:", .. source.Select(Line), "  Target renderers:", .. target.Select(Line)]);

        static string Line(SkinnedMeshRenderer skin) => $"    - {skin.Name} (mesh={skin.Mesh.OrNone()?.Name ?? "null"})";
    }
}
