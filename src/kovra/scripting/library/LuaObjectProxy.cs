/*
 * Lets scripts look up, create, copy and keep objects of the room. Searches are lazy sequences
 * over the loaded scenes or the engine's components, and single lookups stop at the first match
 * that the room reaches. Creating, copying and keeping go through RoomReach. Results pass through
 * ProxyOf, so scripts get proxies and not the engine's own objects.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Scripting;
using Lua;

/// <summary>Finds and makes objects.</summary>
public sealed class LuaObjectProxy(Interpreter script) : GlobalLibrary(script)
{
    /// <summary>
    /// Held for the life of the library, so that repeated CreatePrimitive calls share meshes and
    /// the material.
    /// </summary>
    private readonly Primitives _primitives = new();

    private RoomReach Room => Script.Room;

    /// <summary>By name or path among the active ones; then among all; last by a part of the name.</summary>
    public LuaSceneObjectProxy? Find(string name)
    {
        // Only the active scene's roots serve the two later stages, while the first one looks
        // through all loaded scenes.
        var roots = Room.World.Scenes.Active.Roots;
        // The stages are chained lazily, so a later one is walked only when the earlier ones hold
        // nothing in reach. A name with a slash is compared with whole paths in the first stage.
        // The second tries FindChild on each root before its descendants by name; Skip(1) leaves
        // out the root itself, so an inactive root turns up only in the last stage.
        var candidates = ActiveObjects().Where(thing => name.Contains('/') ? thing.Path == name : thing.Name == name)
            .Concat(roots.SelectMany(root => TreeOf(root).Skip(1).Where(thing => thing.Name == name)
                .Prepend(root.Transform.FindChild(name)?.SceneObject)))
            .Concat(roots.SelectMany(TreeOf).Where(thing => thing.Name.Contains(name)));
        // FindChild may have put nulls among the candidates, so Reaches is asked about null as
        // well.
        return ProxyOf(candidates.FirstOrDefault(Room.Reaches));
    }

    public LuaSceneObjectProxy? FindWithTag(string tag) => ProxyOf(WithTag(tag).FirstOrDefault(Room.Reaches));
    public LuaTable FindAllWithTag(string tag) => LuaTables.Sequence(WithTag(tag).Select(ProxyOf));

    /// <summary>Only by kinds of the engine, such as `Light` or `Transform`. Others are found by the names of their objects.</summary>
    public LuaSceneObjectProxy? FindByType(string typeName) => ProxyOf(WithKind(typeName).FirstOrDefault());
    public LuaTable FindAllByType(string typeName) => LuaTables.Sequence(WithKind(typeName).Select(ProxyOf));

    public LuaSceneObjectProxy? CreateEmpty(string name) => ProxyOf(Room.Create(name));
    public LuaSceneObjectProxy? CreatePrimitive(string kind) => ProxyOf(_primitives.Create(kind, Room));

    /// <summary>
    /// The copy takes the original's world position and rotation. A missing or no longer live
    /// original gives null.
    /// </summary>
    public LuaSceneObjectProxy? Clone(LuaSceneObjectProxy? original) =>
        original?.LiveObject is { } thing ? ProxyOf(Room.Copy(thing, thing.Transform.Position, thing.Transform.WorldRotation)) : null;

    /// <summary>
    /// Unlike Clone, this passes the identity rotation, so the original's turn is not carried over.
    /// </summary>
    public LuaSceneObjectProxy? CloneAt(LuaSceneObjectProxy? original, float x, float y, float z) =>
        original?.LiveObject is { } thing ? ProxyOf(Room.Copy(thing, new Vector3(x, y, z), Quaternion.Identity)) : null;

    public void DontDestroyOnLoad(LuaSceneObjectProxy? kept)
    {
        if (kept?.LiveObject is { } thing) Room.KeepAcrossScenes(thing);
    }

    /// <summary>The object, then all below it, depth first.</summary>
    private static IEnumerable<SceneObject> TreeOf(SceneObject root) =>
        root.FindAllInChildren<Transform>(alsoInactive: true).Select(place => place.SceneObject);

    private IEnumerable<SceneObject> ActiveObjects() =>
        Room.World.Scenes.Loaded.SelectMany(scene => scene.Roots).SelectMany(TreeOf).Where(thing => thing.Active);

    private IEnumerable<SceneObject> WithTag(string tag) => ActiveObjects().Where(thing => thing.Tag == tag);

    /// <summary>
    /// Reach is checked here, so callers need no check of their own. It goes by component: an
    /// object with two matching ones comes twice. An unknown kind gives an empty sequence.
    /// </summary>
    private IEnumerable<SceneObject> WithKind(string typeName) => ComponentKinds.FindInEngine(typeName) is { } kind
        ? Search.All<Component>().Where(component => kind.IsInstanceOfType(component) && Room.Reaches(component))
            .Select(component => component.SceneObject)
        : [];

    private LuaSceneObjectProxy? ProxyOf(SceneObject? thing) => LuaSceneObjectProxy.Of(Script, thing);
}
