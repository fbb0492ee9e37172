using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// The one place that decides whether forces move a networked thing. They do on the copy that is the source of its pose, and
/// only while nothing keeps it. Others say here what keeps it: this overwrites <see cref="RigidBody.IsKinematic"/>.
/// </summary>
[OnlyOne, OpenToScripts, OpenToPacks]
public sealed class SharedBody : NetworkComponent
{
    /// <summary>Metres below its start at which a thing has fallen out of the room.</summary>
    private const float LostDepth = 30;
    private const float SecondsBetweenDepthChecks = 1;

    private bool? _floats;
    private (Vector3 Linear, Vector3 Angular)? _launch;
    private bool _isFlying;
    private Routine? _depthCheck;

    /// <summary>It stays in the air where it is let go. At first, whether the scene made its body kinematic.</summary>
    [NotInScenes]
    public bool Floats
    {
        get => _floats ??= Find<RigidBody>() is { IsKinematic: true };
        set
        {
            _floats = value;
            Apply();
        }
    }

    /// <summary>A grabbable of this client moves it.</summary>
    [NotInScenes]
    public bool IsCarried
    {
        get;
        set
        {
            Change(ref field, value);
            if (NetworkClient.LocalPlayer?.Find<CharacterController>() is not { } holder) return;
            if (value) holder.Carried = Transform;
            else if (holder.Carried == Transform) holder.Carried = null;
        }
    }

    /// <summary>It stands still until somebody takes it.</summary>
    [NotInScenes] public bool IsPlaced { get; set => Change(ref field, value); }

    [NotInScenes] public bool IsSnapped { get; set => Change(ref field, value); }

    /// <summary>By an admin.</summary>
    [NotInScenes] public bool IsLocked { get; set => Change(ref field, value); }

    /// <summary>Also true for a thing whose pose is not shared: every copy then moves by itself.</summary>
    public bool IsMovedHere => !(IsServer || IsClient) || Find<NetworkTransform>() is not { IsSource: false };

    private bool IsHeld => IsCarried || Find<GrabInteractable>() is { IsSelected: true };

    /// <summary>Lets it fly. On a server whose client still owns it, the flight begins when it is given back.</summary>
    public void Launch(Vector3 velocity, Vector3 angularVelocity)
    {
        IsPlaced = false;
        _isFlying = true;
        _launch = (velocity, angularVelocity);
        Find<RigidBody>()?.UsesGravity = true;
        Apply();
    }

    /// <summary>Puts it elsewhere at one stroke and at rest, without a glide on the other copies.</summary>
    public void PutAt(Vector3 position, Quaternion rotation)
    {
        Transform.SetPose(position, rotation);
        Find<NetworkTransform>()?.Jump();
        EndFlight();
        Find<RigidBody>()?.Velocity = default;
        Find<RigidBody>()?.AngularVelocity = default;
    }

    /// <summary>
    /// For a reset of the room: back at that pose and left to gravity, unless it hangs wherever it is let go. A client waits for the
    /// server's pose.
    /// </summary>
    public void ResetTo(Vector3 position, Quaternion rotation)
    {
        if (IsServer || IsMovedHere) PutAt(position, rotation);
        Find<RigidBody>()?.UsesGravity = true;
        IsPlaced = false;
        Floats = Find<NetworkGrabbableObject>() is { alwaysKinematicOnRelease: true };
    }

    /// <summary>The server takes no larger scale from a holder, who would then see another size than everybody else.</summary>
    public void LimitScale()
    {
        if (Find<NetworkTransform>() is not { } shared) return;
        var allowed = Vector3.Min(Transform.LocalScale, new Vector3(shared.MaxScale));
        if (allowed != Transform.LocalScale) Transform.LocalScale = allowed;
    }

    /// <summary>A hand of this peer took it. Whatever it did before is over.</summary>
    public void PickUp()
    {
        EndFlight();
        IsPlaced = false;
    }

    public void Apply()
    {
        if (Find<RigidBody>() is not { } body) return;
        var hangs = Floats && !_isFlying;
        body.IsKinematic = hangs || !IsMovedHere || IsHeld && !_isFlying || IsPlaced || IsSnapped || IsLocked;
        if (body.IsKinematic || _launch is not { } launch) return;
        _launch = null;
        body.Velocity = launch.Linear;
        body.AngularVelocity = launch.Angular;
    }

    // Before a hand can write the body's switch, so that the scene's own value is the one that is kept.
    protected override void OnStarted() => Apply();

    protected override void OnEnabled()
    {
        if (IsServer) WatchDepth();
    }

    protected override void OnStartServer()
    {
        Apply();
        if (IsActive) WatchDepth();
    }

    protected override void OnOwnerChanged()
    {
        if (Owner != null) PickUp();
        else Apply();
    }

    protected override void OnStartClient() => Apply();

    protected override void OnStartAuthority() => PickUp();

    protected override void OnStopAuthority() => IsCarried = false;

    private void Change(ref bool keeps, bool value)
    {
        keeps = value;
        if (value) EndFlight();
        Apply();
    }

    private void EndFlight()
    {
        _isFlying = false;
        _launch = null;
    }

    private void WatchDepth()
    {
        StopRoutine(_depthCheck);
        _depthCheck = StartRoutine(FetchWhenLost());
    }

    // A desktop or phone can let go of a thing behind a wall or below the floor. It would fall, and be sent, for ever.
    private IEnumerator<Wait> FetchWhenLost()
    {
        while (true)
        {
            yield return Wait.Seconds(SecondsBetweenDepthChecks);
            if (Owner != null || Find<GrabbableSpawnSnapshot>() is not { } start) continue;
            if (start.TryGetSpawnTransform(out var position, out var rotation) && Transform.Position.Y < position.Y - LostDepth)
                PutAt(position, rotation);
        }
    }
}
