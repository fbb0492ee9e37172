using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Lets a thing glide back to its place, in its first size, some time after it was let go. Taking it again stops that.</summary>
[Requires(typeof(HandGrip)), OpenToScripts, OpenToPacks]
public sealed partial class SnapToPosition : NetworkComponent, IGripListener
{
    private const float ArrivalMetres = 0.01f;

    /// <summary>More than a body sinks or slides while it settles.</summary>
    private const float KnockedMetres = 0.05f;

    /// <summary>How fast it glides. A frame covers this, times its seconds, of the remaining way.</summary>
    public float returnSpeed = 10;

    /// <summary>Seconds.</summary>
    public float delayBeforeReturn = 2;
    public bool useSmoothing = true;

    /// <summary>It also returns when it was knocked from its place, and can be knocked again. Otherwise it stands firm there.</summary>
    public bool returnsWhenKnocked;

    private Vector3 startLocalPosition;
    private Quaternion startLocalRotation;
    private Vector3 _startLocalScale;
    private Routine? returnRoutine;
    private Collider? _ghost;

    [Synced] public partial bool isReturning { get; private set; }

    GripStep IGripListener.Step => GripStep.Return;

    private SharedBody Body => Find<SharedBody>()!;
    private float MetresAway => Vector3.Distance(Transform.LocalPosition, startLocalPosition);

    /// <summary>Not while the wait has ended unheard, because the thing was switched off meanwhile.</summary>
    private bool IsReturnDue => returnRoutine is { HasEnded: false };

    [Command(FromAnyone = true)] public partial void CmdStartReturn();
    [Command(FromAnyone = true)] public partial void CmdCancelReturn();
    [ClientCall] public partial void RpcSnapBack();

    void IGripListener.OnGrab(InteractionEvent happened)
    {
        if (IsServer) CancelReturn();
        else if (this.CanCommand()) CmdCancelReturn();
    }

    void IGripListener.OnRelease(InteractionEvent happened)
    {
        if (Find<HandGrip>()!.IsSelected) return;
        if (IsServer) StartReturn();
        else if (this.CanCommand()) CmdStartReturn();
    }

    protected override void OnCreated()
    {
        startLocalPosition = Transform.LocalPosition;
        startLocalRotation = Transform.LocalRotation;
        _startLocalScale = Transform.LocalScale;
    }

    // Desktops and phones have no hands that would tell, and neither has somebody who left.
    protected override void OnOwnerChanged()
    {
        if (Owner == null) StartReturn();
        else CancelReturn();
    }

    protected override void Tick()
    {
        if (isReturning) Glide();
        else if (returnsWhenKnocked && IsServer && !IsReturnDue && Owner == null && MetresAway > KnockedMetres) StartReturn();
    }

    private void RunCmdStartReturn()
    {
        if (ThingRequests.MayHandle(NetworkObject, Sender)) StartReturn();
    }

    private void RunCmdCancelReturn()
    {
        if (ThingRequests.MayHandle(NetworkObject, Sender)) CancelReturn();
    }

    private void RunRpcSnapBack()
    {
        if (!IsServer) Body.IsPlaced = true;
    }

    private void StartReturn()
    {
        CancelReturn();
        if (SceneObject.Active) returnRoutine = StartRoutine(DelayedReturn());
    }

    private void CancelReturn()
    {
        StopRoutine(returnRoutine);
        returnRoutine = null;
        if (isReturning) EndGlide(standsFirm: false);
    }

    private IEnumerator<Wait> DelayedReturn()
    {
        yield return Wait.Seconds(delayBeforeReturn);
        // A piece in its socket, or a thing that an admin has locked, is where it should be.
        while (Body.IsSnapped || Body.IsLocked) yield return Wait.Seconds(delayBeforeReturn);
        returnRoutine = null;
        Body.IsPlaced = true;
        // On its way home it knocks nothing over.
        _ghost = Find<Collider>() is { IsTrigger: false } solid ? solid : null;
        _ghost?.IsTrigger = true;
        isReturning = true;
        RpcSnapBack();
    }

    private void Glide()
    {
        if (Body.IsMovedHere)
        {
            var share = useSmoothing ? Time.Delta * returnSpeed : 1;
            MoveHome(share);
            if (MetresAway < ArrivalMetres) MoveHome(1);
        }
        if (IsServer && MetresAway < ArrivalMetres) EndGlide(standsFirm: !returnsWhenKnocked);
    }

    private void MoveHome(float share)
    {
        Transform.LocalPosition = Vectors.Lerp(Transform.LocalPosition, startLocalPosition, share);
        Transform.LocalRotation = Rotation.Lerp(Transform.LocalRotation, startLocalRotation, share);
        if (Transform.LocalScale != _startLocalScale) Transform.LocalScale = Vectors.Lerp(Transform.LocalScale, _startLocalScale, share);
    }

    private void EndGlide(bool standsFirm)
    {
        isReturning = false;
        _ghost?.IsTrigger = false;
        Body.IsPlaced = standsFirm;
    }
}
