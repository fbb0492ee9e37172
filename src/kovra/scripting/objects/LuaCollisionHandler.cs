using Kovra.Engine;
using Kovra.Scripting;

/// <summary>Tells the functions that scripts left on an object of its contacts: one function for each kind of contact.</summary>
public sealed class LuaCollisionHandler : Behaviour, IPoolable
{
    internal ScriptCallback? onTrigEnter, onTrigStay, onTrigExit, onColEnter, onColStay, onColExit;
    internal ScriptCallback? onTrigEnter2D, onTrigStay2D, onTrigExit2D, onColEnter2D, onColStay2D, onColExit2D;

    // The script asked about this person, not about whoever has the copy next.
    void IPoolable.OnReturnedToPool() => DestroyNow();

    protected override void OnTriggerEntered(Collider other) =>
        Invoke(other is Collider2D ? onTrigEnter2D : onTrigEnter, other.SceneObject);
    protected override void OnTriggerStayed(Collider other) => Invoke(other is Collider2D ? onTrigStay2D : onTrigStay, other.SceneObject);
    protected override void OnTriggerLeft(Collider other) => Invoke(other is Collider2D ? onTrigExit2D : onTrigExit, other.SceneObject);
    protected override void OnCollisionStarted(Collision hit) =>
        Invoke(hit.Other is Collider2D ? onColEnter2D : onColEnter, hit.SceneObject);
    protected override void OnCollisionStayed(Collision hit) => Invoke(hit.Other is Collider2D ? onColStay2D : onColStay, hit.SceneObject);
    protected override void OnCollisionEnded(Collision hit) => Invoke(hit.Other is Collider2D ? onColExit2D : onColExit, hit.SceneObject);

    private static void Invoke(ScriptCallback? callback, SceneObject other)
    {
        if (callback is not { Script: var script }) return;
        // Who was destroyed has left, too; the script gets a proxy that says IsNull.
        var proxy = other.IsDestroyed ? new LuaSceneObjectProxy(script, other) : LuaSceneObjectProxy.OfNearest(script, other);
        if (proxy != null && callback.Call(proxy) is { } error) script.Log.Error($"[Lua] Collision callback error: {error}");
    }
}
