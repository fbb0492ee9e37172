/*
 * Lets one headset user at a time own an animated thing and play its triggers for everybody. A
 * grip asks the server for ownership, and the opened hand gives it back through ReleaseUnlessHeld.
 * Triggers go from the owner to the server and from there to the clients' animators. Apart from
 * that, Tick switches the interactable off and on by the animator's present state.
 */
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>An animated thing for headsets. Its holder fires its triggers for everybody, and some states cannot be grabbed.</summary>
[Requires(typeof(HandGrip)), OpenToScripts, OpenToPacks]
public sealed partial class NetworkedXRGrab : NetworkComponent, IGripListener
{
    public GrabInteractable? grabInteractable;
    public Animator? animator;

    /// <summary>While a state with the name of one of these plays, no hand can hold the thing.</summary>
    public List<AnimationClip> disabledGrabAnimations = [];

    /// <summary>
    /// Filled once in OnStarted, so later changes to disabledGrabAnimations have no effect.
    /// </summary>
    private int[] disabledHashes = [];
    /// <summary>
    /// Stays true after the first request. It keeps ReleaseUnlessHeld from returning ownership that
    /// this client has not asked for by hand.
    /// </summary>
    private bool _hasAsked;

    GripStep IGripListener.Step => GripStep.Authority;

    private HandGrip Grip => Find<HandGrip>()!;

    [Command(FromAnyone = true)] public partial void CmdRequestAuthority();
    [Command] public partial void CmdReleaseAuthority();
    [Command] public partial void CmdTriggerAnimation(int triggerHash);
    [ClientCall] public partial void RpcTriggerAnimation(int triggerHash);

    public void TriggerAnimation(int triggerHash)
    {
        if (IsOwned) CmdTriggerAnimation(triggerHash);
    }

    void IGripListener.OnGrab(InteractionEvent happened)
    {
        if (grabInteractable == null || !this.CanCommand()) return;
        // Somebody else has it, so the hand is opened here without asking the server.
        if (Grip.HasHolder && !IsOwned)
        {
            Grip.Drop();
            return;
        }
        _hasAsked = true;
        Grip.NoteRequest();
        CmdRequestAuthority();
    }

    void IGripListener.OnRelease(InteractionEvent happened) => ReleaseUnlessHeld();

    protected override void OnCreated() => Grip.Interactable = grabInteractable;

    protected override void OnStarted() => disabledHashes = [.. disabledGrabAnimations.Select(clip => new NameHash(clip.Name).Value)];

    protected override void Tick()
    {
        if (animator == null || grabInteractable == null) return;
        var isOff = animator.StateOf() is { } state && disabledHashes.Contains(new NameHash(state.Name).Value);
        // Written at each tick, so a value set elsewhere does not last. If the animator reports no
        // state, the thing can be grabbed.
        grabInteractable.Enabled = !isOff;
    }

    // The hand may have opened before the grant came.
    protected override void OnStartAuthority() => ReleaseUnlessHeld();

    private void ReleaseUnlessHeld()
    {
        // Called when a hand opens and when ownership arrives. If the hand opens first, IsOwned is
        // still false and nothing is sent; the second call then returns the thing.
        if (_hasAsked && IsOwned && !Grip.IsSelected && this.CanCommand()) CmdReleaseAuthority();
    }

    private void RunCmdRequestAuthority()
    {
        if (Owner == null && ThingRequests.MayGrab(NetworkObject, Sender)) NetworkObject!.GiveTo(Sender!);
    }

    private void RunCmdReleaseAuthority() => NetworkObject!.TakeBack();

    private void RunCmdTriggerAnimation(int triggerHash)
    {
        // The holder's own animator is not triggered in advance; it waits for this call like the
        // others.
        if (ThingRequests.MayTell(Sender)) RpcTriggerAnimation(triggerHash);
    }

    private void RunRpcTriggerAnimation(int triggerHash) => animator?.SetTrigger(triggerHash);
}
