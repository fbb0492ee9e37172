/*
 * Leads a press of the delete button from the phone to the network: TryDeleteGrabbedObject
 * releases the held thing and sends CmdDestroyObject. The body of that command passes the target
 * and its sender to GrabbableDeletion, along with RpcPlayDestroyEffect as the way to show the
 * effect. OnStarted registers the effect's template and listens to the button until OnDestroyed.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Deletes the thing that a phone holds, when the delete button of the gizmo panel is pressed.</summary>
public sealed partial class Android_InteractionSystem : NetworkComponent
{
    public Template? destroyEffectTemplate;

    private Android_GizmoUI? _gizmoUI;

    public Template? DestroyEffectTemplate => destroyEffectTemplate;

    [Command] public partial void CmdDestroyObject(NetworkObject? target);
    [ClientCall] public partial void RpcPlayDestroyEffect(Vector3 position, Quaternion rotation);

    public void TryDeleteGrabbedObject()
    {
        // OnStarted listens to the button on every player's copy, so this check is what lets the
        // local one alone act. Without a thing that is both owned and taken, nothing is sent.
        if (!IsLocalPlayer || Search.All<Android_GrabbableObject>().Find(thing => thing.IsOwned && thing.isTaken) is not { } held) return;
        held.Release();
        CmdDestroyObject(held.NetworkObject);
    }

    protected override void OnStarted()
    {
        _gizmoUI = Search.First<Android_GizmoUI>();
        _gizmoUI?.OnDeletePressed.AddListener(TryDeleteGrabbedObject);
        ObjectDestroyVfx.Register(destroyEffectTemplate);
    }

    protected override void OnDestroyed() => _gizmoUI?.OnDeletePressed.RemoveListener(TryDeleteGrabbedObject);

    private void RunCmdDestroyObject(NetworkObject? target) =>
        GrabbableDeletion.Destroy(target, Sender, "Android object", RpcPlayDestroyEffect);

    private void RunRpcPlayDestroyEffect(Vector3 position, Quaternion rotation) =>
        GrabbableDeletion.PlayEffect(destroyEffectTemplate, position, rotation);
}
