using Kovra.Engine;

/// <summary>
/// The head that a base rig had before its first avatar. It comes back for models whose own head can neither blink nor speak,
/// whoever wore the rig in between.
/// </summary>
internal sealed class BaseHead : Component
{
    private Mesh? _mesh;
    private Material[] _materials = [];
    private Transform?[] _bones = [];
    private Transform? _rootBone;

    /// <summary>The first call notes what the slot shows.</summary>
    public static BaseHead Of(SkinnedMeshRenderer slot) => slot.Find<BaseHead>() ?? slot.SceneObject.Add<BaseHead>(head =>
    {
        head._mesh = slot.Mesh;
        head._materials = slot.SharedMaterials;
        head._bones = slot.Bones;
        head._rootBone = slot.RootBone;
    });

    public void PutBack(SkinnedMeshRenderer? paintedLike)
    {
        var slot = Find<SkinnedMeshRenderer>()!;
        (slot.Mesh, slot.Bones, slot.RootBone) = (_mesh, _bones, _rootBone);
        var materials = paintedLike?.SharedMaterials ?? [];
        // Pieces of the base head that the other one does not have keep their own look.
        slot.SharedMaterials = [.. materials, .. _materials.Skip(materials.Length)];
        if (paintedLike != null) Transform.TakeLocalPlacement(paintedLike.Transform);
    }
}
