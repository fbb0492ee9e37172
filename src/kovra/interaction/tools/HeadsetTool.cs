using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// What laser, pen and confetti of a headset share: a thing that appears before its owner, is held in either hand, and is put
/// away by a throw. Its <see cref="NetworkTransform"/> shows the others where it is.
/// </summary>
public abstract class HeadsetTool : NetworkComponent
{
    private LocalThrowableObject? _throwable;
    private Transform? _home;
    private HandController? _hand;

    /// <summary>On the owner's client.</summary>
    [NotInScenes] public bool IsGrabbed { get; private set; }

    protected Headset_NetworkPlayerRig? playerRig => field ??= SceneObject.FindInParents<Headset_NetworkPlayerRig>(alsoInactive: true);

    public abstract bool IsOut { get; }

    protected abstract SceneObject? Tool { get; }
    protected abstract Transform? SpawnPoint { get; }

    /// <summary>For a tool whose scale is zero.</summary>
    protected virtual Vector3 FallbackScale => Vector3.One;

    /// <summary>0 left, 1 right.</summary>
    protected int GrabbingHandIndex => _hand is { Side: HandSide.Left } ? 0 : 1;

    /// <summary>Of the hand that holds the tool, 0 to 1. On the tablet it presses buttons, and works no tool.</summary>
    protected float GetTriggerValue() => _hand is { PointsPastHeld: true } ? 0 : (_hand?.Device ?? Headset.Current.Right).Trigger.Value;

    /// <summary>Takes it out, or puts it away.</summary>
    public abstract void ToggleTool();

    /// <summary>These run on the owner's client alone.</summary>
    protected abstract void OnGrabbed();
    protected abstract void OnReleased();
    protected abstract void OnThrownAway();

    /// <summary>Called a moment after <see cref="OnReleased"/>, if it was no throw. The tool hangs where it was let go.</summary>
    protected virtual void OnDropped() { }

    /// <summary>Brings the tool back to its spawn point, wherever it was.</summary>
    protected void Recall(Vector3 positionOffset = default, Vector3 eulerOffset = default)
    {
        if (Tool is not { } tool || _throwable == null) return;
        _throwable.Reactivate(_home);
        var scale = _throwable.OriginalLocalScale.LengthSquared() > 0.0001f ? _throwable.OriginalLocalScale : FallbackScale;
        var spawn = HeadsetToolSpawnResolver.Resolve(playerRig, SpawnPoint, preferRight: true);
        HeadsetToolSpawnResolver.PlaceAtSpawnWorldPose(tool.Transform, spawn, _home, scale, positionOffset, eulerOffset);
        tool.Find<NetworkTransform>()?.Jump();
    }

    protected void PutAway()
    {
        Tool?.ActiveSelf = false;
        ReturnToPlayer();
    }

    /// <summary>
    /// Follows the server's switch. The owner has acted already and may hold the tool by now, and a latecomer has been told
    /// where it is: neither may get it back at the spawn point.
    /// </summary>
    protected void Show(bool isShown)
    {
        if (Tool is not { } tool || tool.ActiveSelf == isShown) return;
        if (isShown && (IsLocalPlayer || tool.Find<NetworkTransform>() == null)) Recall();
        else tool.ActiveSelf = isShown;
    }

    protected override void OnCreated()
    {
        if (Tool is not { } tool) return;
        _home = HeadsetToolSpawnResolver.IsTabletLocationMarker(tool.Transform.Parent) ? Transform : tool.Transform.Parent;
        _throwable = LocalThrowableObject.EnsureOn(tool, _home)!;
        _throwable.CaptureCurrentScaleAsOriginal();
        _throwable.ManageNetworkTransform = false;
        tool.ActiveSelf = false;
        SetReachable(false);
    }

    protected override void OnStartServer() => LeavePlayer();

    protected override void OnStartClient() => LeavePlayer();

    protected override void OnStopClient() => ReturnToPlayer();

    protected override void OnStartLocalPlayer()
    {
        SetReachable(true);
        ReturnToPlayer();
        _throwable?.OnDeactivated.AddListener(OnThrownAway);
        _throwable?.OnDropped.AddListener(OnDropped);
        if (Tool?.Find<GrabInteractable>() is { } grab)
        {
            grab.SelectEntered.AddListener(OnSelectEntered);
            grab.SelectExited.AddListener(OnSelectExited);
        }
        else if (Tool != null) Log.Warning($"[{GetType().Name}] No GrabInteractable found on {Tool.Name}!");
    }

    protected override void OnDestroyed()
    {
        if (Tool.OrNone() is { Transform.Parent: null } tool) tool.Destroy();
    }

    private void OnSelectEntered(InteractionEvent happened)
    {
        IsGrabbed = true;
        _hand = happened.Interactor.Hand;
        OnGrabbed();
    }

    private void OnSelectExited(InteractionEvent happened)
    {
        IsGrabbed = false;
        _hand = null;
        // The player may be on its way out of the room, and can then send nothing.
        if (this.CanCommand()) OnReleased();
    }

    /// <summary>The tools of others cannot be taken, and stop no ray.</summary>
    private void SetReachable(bool reachable)
    {
        Tool?.Find<GrabInteractable>()?.Enabled = reachable;
        Tool?.Find<Collider>()?.Enabled = reachable;
    }

    /// <summary>Its pose comes in the world's space. Below the player, every step would drag it from there.</summary>
    private void LeavePlayer()
    {
        if (!IsLocalPlayer && Tool?.Find<NetworkTransform>() != null) Tool.Transform.SetParent(null);
    }

    private void ReturnToPlayer()
    {
        if (Tool.Exists() && _home.Exists() && !SceneObject.IsBeingDestroyed && !IsGrabbed) Tool.Transform.SetParent(_home);
    }
}
