/*
 * Builds the basic bodies that scripts ask for by name. Create finds the kind in a fixed table,
 * takes its mesh from the cache or makes it, and puts a renderer and a matching collider on a new
 * object of the room. The cache and the material belong to the instance, so sharing reaches only
 * as far as one Primitives.
 */
using Kovra.Engine;
using Primitive = (System.Func<Kovra.Engine.Mesh> Mesh, System.Type Collider);

namespace Kovra.Scripting;

/// <summary>Plain white solid bodies. All of one kind share their mesh, and all share one material.</summary>
internal sealed class Primitives
{
    /// <summary>
    /// The meshes are given as functions, so one is built only when its kind is first created.
    /// </summary>
    private static readonly IReadOnlyDictionary<string, Primitive> Kinds = new Dictionary<string, Primitive>
    {
        ["Sphere"] = (() => SimpleMesh.Sphere(), typeof(SphereCollider)),
        ["Capsule"] = (() => SimpleMesh.Capsule(), typeof(CapsuleCollider)),
        ["Cylinder"] = (() => SimpleMesh.Cylinder(height: 2), typeof(MeshCollider)),
        ["Cube"] = (() => SimpleMesh.Box(), typeof(BoxCollider)),
        ["Plane"] = (() => SimpleMesh.Floor(10, 10), typeof(MeshCollider)),
        ["Quad"] = (() => SimpleMesh.Wall(), typeof(MeshCollider)),
    };

    private readonly Dictionary<string, Mesh> _meshes = [];
    private readonly Material _material = new(Shaders.Standard);

    /// <summary>Letter case does not matter. Null for what is no such kind.</summary>
    public SceneObject? Create(string kind, RoomReach room)
    {
        // Yields the table's own spelling, so "sphere" and "SPHERE" both become "Sphere" for the
        // cache and the object's name.
        if (Kinds.Keys.FirstOrDefault(known => known.Equals(kind, StringComparison.OrdinalIgnoreCase)) is not { } name) return null;
        if (!_meshes.TryGetValue(name, out var mesh)) mesh = _meshes[name] = Kinds[name].Mesh();
        var thing = room.Create(name);
        var renderer = thing.Add<MeshRenderer>();
        renderer.Mesh = mesh;
        renderer.SharedMaterial = _material;
        // Only a MeshCollider is handed the mesh; for the other colliders the cast gives null and
        // the assignment is skipped.
        thing.Add(Kinds[name].Collider, collider => (collider as MeshCollider)?.Mesh = mesh);
        return thing;
    }
}
