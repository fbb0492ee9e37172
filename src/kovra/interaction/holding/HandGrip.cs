using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// The order in which the components of a thing hear of a hand. A throw and a snap have to reach the server while the sender
/// still owns the thing, and a snap asks whether it was a throw.
/// </summary>
public enum GripStep { Throw, Snap, Return, Authority }

/// <summary>A component beside a <see cref="HandGrip"/> that hears of the hands of this client's headset.</summary>
public interface IGripListener
{
    GripStep Step { get; }

    /// <summary>Once for each hand.</summary>
    void OnGrab(InteractionEvent happened);

    /// <summary>Once for each hand; another may still hold on.</summary>
    void OnRelease(InteractionEvent happened);
}

/// <summary>
/// Stands between a headset's hands and a networked thing. It tells the thing's components of them in a fixed order, and
/// opens a hand that may not have the thing, or no longer has it.
/// </summary>
[OnlyOne, Requires(typeof(SharedBody)), OpenToScripts, OpenToPacks]
public sealed partial class HandGrip : NetworkComponent
{
    private readonly Listening _listening = new();
    private GrabInteractable? _interactable;
    private bool _awaitsGrant;

    /// <summary>The player of the client that owns the thing, by whichever component. 0 while nobody does.</summary>
    [Synced(Hook = nameof(OnHolderIdChanged))] public partial uint HolderId { get; private set; }

    public bool HasHolder => HolderId != 0;

    /// <summary>Left empty, it is the one on this object.</summary>
    [NotInScenes]
    public GrabInteractable? Interactable
    {
        get => _interactable ??= Find<GrabInteractable>();
        set => _interactable = value ?? _interactable;
    }

    public bool IsSelected => Interactable is { IsSelected: true };

    /// <summary>Whose speed makes a throw. At the end of a ray, the thing itself is fast with every turn of the wrist.</summary>
    public Transform ThrowingPart => Interactable?.Selectors is [RayInteractor ray, ..] ? ray.Transform : Transform;

    /// <summary>The listeners have heard of a grab, and not yet that the last hand let go.</summary>
    [NotInScenes] public bool IsGripped { get; private set; }

    /// <summary>Until the grant comes, an end of authority belongs to an earlier hold and leaves the hands closed.</summary>
    public void NoteRequest() => _awaitsGrant |= Interactable is { Selectors.Count: 1 };

    public void NoteGrant() => _awaitsGrant = false;

    /// <summary>Opens all hands of this client that hold the thing.</summary>
    public void Drop()
    {
        _awaitsGrant = false;
        if (Interactable is { IsSelected: true, Manager: { } manager }) manager.EndSelections(Interactable);
    }

    protected override void OnStarted()
    {
        _listening.To(Interactable?.SelectEntered, OnSelectEntered);
        _listening.To(Interactable?.SelectExited, OnSelectExited);
    }

    protected override void OnDestroyed() => _listening.End();

    protected override void OnStartServer() => OnOwnerChanged();

    protected override void OnStartClient() => SceneObject.FindOrAdd<HeldOnRide>();

    protected override void OnOwnerChanged() => HolderId = Owner?.Player?.NetworkId ?? 0;

    protected override void OnStartAuthority() => NoteGrant();

    protected override void OnStopAuthority()
    {
        if (!_awaitsGrant) Drop();
    }

    private void OnHolderIdChanged(uint before, uint now)
    {
        if (before == 0 && !IsOwned && !IsServer) Drop();
    }

    private void OnSelectEntered(InteractionEvent happened)
    {
        if (!RoomPermissionHelper.LocalUserCanGrabItems())
        {
            happened.Manager.EndSelection(happened.Interactor);
            return;
        }
        IsGripped = true;
        Find<SharedBody>()!.PickUp();
        foreach (var listener in Listeners())
            if (IsSelected) listener.OnGrab(happened);
    }

    private void OnSelectExited(InteractionEvent happened)
    {
        // The interactable has just put the body's switch back as it found it.
        Find<SharedBody>()?.Apply();
        if (!IsGripped) return;
        IsGripped = IsSelected;
        foreach (var listener in Listeners()) listener.OnRelease(happened);
    }

    private IGripListener[] Listeners() => [.. SceneObject.Components.OfType<IGripListener>().OrderBy(static one => one.Step)];
}
