using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>Puts parts and movements on the skeleton and saves them as glTF.</summary>
internal static class PersonFile
{
    /// <summary>Players find the place for a part by this beginning of its name.</summary>
    public const string PartPrefix = "Renderer_";

    public static byte[] Write(IEnumerable<Part> parts, string prefix = PartPrefix, params AnimationClip[] clips) =>
        Write(parts.Select(part => (part, part.ToMesh())), AddBones, prefix, clips);

    /// <param name="addBones">Makes the bones below their holder, in the order that the meshes count them in.</param>
    public static byte[] Write(IEnumerable<(Part, Mesh)> parts, Func<Transform, Transform[]> addBones, string prefix = PartPrefix,
        params AnimationClip[] clips)
    {
        var meshes = parts.ToArray();
        return LentWorld.Use(() =>
        {
            var person = new SceneObject("Person");
            var bones = addBones(new SceneObject(Skeleton.Holder, person.Transform).Transform);
            foreach (var (part, mesh) in meshes)
            {
                var renderer = new SceneObject(prefix + part.Name, person.Transform).Add<SkinnedMeshRenderer>();
                (renderer.Mesh, renderer.Bones) = (mesh, bones);
                renderer.SharedMaterial = new Material(Shaders.Standard) { Name = part.Name }.SetFloat("roughnessFactor", part.Roughness);
            }
            return GltfWriter.Write(person, clips);
        });
    }

    private static Transform[] AddBones(Transform holder)
    {
        var posture = Posture.AtRest();
        var bones = new Transform[Skeleton.Bones.Count];
        foreach (var bone in Skeleton.Bones)
        {
            var made = bones[bone.Index] = new SceneObject(bone.Name, bone.Parent == null ? holder : bones[bone.Parent.Index]).Transform;
            (made.LocalPosition, made.LocalRotation) = (posture.PlaceOf(bone), posture.TurnOf(bone));
        }
        return bones;
    }
}
