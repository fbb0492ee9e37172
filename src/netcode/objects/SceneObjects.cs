using System.Runtime.CompilerServices;
using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// Networked objects that came with a scene. They step aside, inactive, until the server spawns them: on the server when
/// it starts, on a client when the server says so. In a scene without any network manager they are ordinary objects.
/// </summary>
internal static class SceneObjects
{
    private static readonly ConditionalWeakTable<Scene, object> Known = [];

    /// <summary>Called while the scene is loading, so that nothing on its networked objects is created too early.</summary>
    public static void SetAside(Scene scene)
    {
        if (Known.TryGetValue(scene, out _) || Search.First<NetworkManager>(alsoInactive: true) == null) return;
        Known.Add(scene, scene);
        foreach (var thing in Search.All<NetworkObject>(alsoInactive: true))
        {
            if (thing.SceneObject.Scene != scene) continue;
            thing.SceneId = IdOf(thing.Transform);
            SetAside(thing);
        }
    }

    public static void SetAside(NetworkObject thing)
    {
        thing.WaitsForServer = thing.SceneObject.ActiveSelf;
        thing.SceneObject.ActiveSelf = false;
    }

    /// <summary>Those that the scene's author left inactive are spawned by whoever activates them.</summary>
    public static void SpawnWaiting(World world, ServerObjects objects)
    {
        var waiting = Search.All<NetworkObject>(alsoInactive: true);
        waiting.RemoveAll(static thing => !thing.WaitsForServer);
        waiting.Sort(static (one, other) => one.InstanceId.CompareTo(other.InstanceId));
        world.MakeTogether(() =>
        {
            foreach (var thing in waiting)
            {
                thing.WaitsForServer = false;
                thing.SceneObject.ActiveSelf = true;
            }
        });
        foreach (var thing in waiting) objects.Spawn(thing, owner: null);
    }

    /// <summary>
    /// Made of the names from the root down. Among brothers of the same name their order counts, and only then: a client
    /// may have removed others that its device does not need.
    /// </summary>
    private static ulong IdOf(Transform place)
    {
        var hash = 0xCBF29CE484222325;
        for (var step = place; step != null; step = step.Parent)
        {
            Mix((char)BrothersBefore(step));
            foreach (var letter in step.SceneObject.Name) Mix(letter);
            Mix('/');
        }
        return hash;

        void Mix(char letter) => hash = (hash ^ letter) * 0x100000001B3;
    }

    private static int BrothersBefore(Transform place)
    {
        var count = 0;
        if (place.Parent is { } parent)
        {
            foreach (var brother in parent.Children)
                if (brother == place) break;
                else if (brother.SceneObject.Name == place.SceneObject.Name) count++;
        }
        else
        {
            foreach (var brother in place.SceneObject.Scene.Roots)
                if (brother == place.SceneObject) break;
                else if (brother.Name == place.SceneObject.Name) count++;
        }
        return count;
    }
}
