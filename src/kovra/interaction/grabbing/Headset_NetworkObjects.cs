using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// A thing for headsets alone, which may be taken out of another's hands. It stays its holder's until <see cref="Release"/> is
/// called, so bind that to the interactable's <c>selectExited</c>.
/// </summary>
[Requires(typeof(HandGrip)), OpenToScripts, OpenToPacks]
public sealed partial class Headset_NetworkObjects : NetworkComponent, IGripListener
{
    private const int Nobody = -1;

    public bool stealable;
    public GrabInteractable? grabInteractable;

    private bool _isReleaseDue;

    /// <summary>The network id of the holder's player.</summary>
    [Synced] public partial int ownerNetId { get; set; } = Nobody;

    /// <summary>No player has the id 0.</summary>
    public bool hasOwner => ownerNetId > 0;

    GripStep IGripListener.Step => GripStep.Authority;

    private HandGrip Grip => Find<HandGrip>()!;

    [Command(FromAnyone = true)] public partial void CmdGrab();
    [Command(FromAnyone = true)] public partial void CmdRelease();
    [ClientCall] public partial void RpcEnforceOwnership(int newOwnerNetId);
    [ClientCall] public partial void RpcReleased();

    public void Grab()
    {
        if (this.CanCommand() && (stealable || !hasOwner || IsOwned)) CmdGrab();
    }

    public void Release()
    {
        // Not before the last hand has let go, and its throw or snap has been sent.
        _isReleaseDue = Grip.IsGripped;
        if (!_isReleaseDue && this.CanCommand()) CmdRelease();
    }

    void IGripListener.OnGrab(InteractionEvent happened)
    {
        if (hasOwner && !IsOwned && !stealable)
        {
            Grip.Drop();
            return;
        }
        Grip.NoteRequest();
        Grab();
    }

    void IGripListener.OnRelease(InteractionEvent happened)
    {
        if (_isReleaseDue) Release();
    }

    protected override void OnCreated() => Grip.Interactable = grabInteractable;

    protected override void OnOwnerChanged()
    {
        ownerNetId = (int?)Owner?.Player?.NetworkId ?? Nobody;
        if (hasOwner) RpcEnforceOwnership(ownerNetId);
        else RpcReleased();
    }

    private void RunCmdGrab()
    {
        if (!ThingRequests.MayGrab(NetworkObject, Sender)) return;
        if (Owner == Sender) RpcEnforceOwnership(ownerNetId);
        else if (Owner == null || stealable)
        {
            NetworkObject!.TakeBack();
            NetworkObject.GiveTo(Sender!);
        }
    }

    private void RunCmdRelease()
    {
        if (Sender == Owner) NetworkObject!.TakeBack();
    }

    private void RunRpcEnforceOwnership(int newOwnerNetId)
    {
        if (NetworkClient.LocalPlayer?.NetworkId == newOwnerNetId) Grip.NoteGrant();
        else Grip.Drop();
    }

    private void RunRpcReleased()
    {
        if (!IsServer) ownerNetId = Nobody;
    }
}
