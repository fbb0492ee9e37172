using Kovra.Engine;

namespace Kovra.Scripting;

/// <summary>Marks what a script keeps across scenes. It lasts while scenes with scripts follow, and never reaches the lobby.</summary>
internal sealed class KeptByScript : Component
{
    /// <summary>The world watches, because an inactive object gets no steps.</summary>
    public void Watch() => SceneObject.World.Service(static world => new Watcher(world));

    private sealed class Watcher
    {
        public Watcher(World world) => world.Scenes.SceneLoaded += (scene, mode) =>
        {
            if (mode == SceneLoadMode.Add || Search.All<LuaEngine>().Any(engine => engine.SceneObject.Scene == scene)) return;
            foreach (var kept in Search.All<KeptByScript>(alsoInactive: true)) kept.SceneObject.DestroyNow();
        };
    }
}
