using System.Numerics;
using Kovra.Engine;

namespace Kovra.Netcode;

public enum MovedBy
{
    /// <summary>The client that owns the object moves it; the server does while nobody owns it.</summary>
    Owner,
    Server,
}

public enum PoseSpace { Local, World }

/// <summary>
/// Keeps an object at the same place, turn and size on all copies, smoothly. Whoever moves it just writes its transform.
/// What stands still costs nothing, and where it came to rest is told so that it cannot get lost.
/// </summary>
[OpenToPacks]
public sealed class NetworkTransform : NetworkComponent
{
    /// <summary>Enough for a ball in flight not to go backwards while a message takes 0.2 seconds to the server and back.</summary>
    private const double SecondsToLetBack = 0.6;

    private readonly PoseBuffer _buffer = new();
    private MoveDetector? _moves;
    private Transform? _target;
    private Transform? _watched;
    private Pose _shown;
    private Pose? _missed;
    private double _heardAt;
    private bool _isApplying;
    private bool _awaitsJump;

    // Whoever takes over shows where the object was a moment ago. What is in flight must not leap back there.
    private bool _wasMovedHere;
    private Vector3 _ahead;
    private double _aheadSince;

    /// <summary>What is moved; the component's own object when nothing is set.</summary>
    public Transform? Target
    {
        get => _target.OrNone() ?? Transform;
        set
        {
            _target = value;
            if (_watched != null) Watch(Target);
        }
    }

    public MovedBy Source { get; set; }
    public PoseSpace Space { get; set; }

    /// <summary>
    /// For things that their holder can make larger and smaller. Without it the server keeps the size, whatever the owner's
    /// client says.
    /// </summary>
    public bool OwnerMayScale { get; set; }

    /// <summary>The largest scale, on each axis, that the server takes from an owner who may scale.</summary>
    public float MaxScale { get; set; } = 100;

    /// <summary>Seconds between two poses that the source sends; 0 sends with every tick.</summary>
    public float SyncInterval { get; set => field = Math.Max(0, value); } = 0.05f;

    /// <summary>With the reliable channel no pose is left out for whoever keeps up, and a lost one holds up all that follow.</summary>
    public Channel Channel { get; set; } = Channel.Unreliable;

    /// <summary>Copies move in the physics steps, not in the frames: for platforms that carry others.</summary>
    public bool InFixedSteps { get; set; }

    /// <summary>This copy says where the object is; all others follow it.</summary>
    [NotInScenes] public bool IsSource => IsServer ? Mover == null : IsOwned && Source == MovedBy.Owner;

    /// <summary>
    /// On a copy: something here says where the object is, such as a ride that all sides work out for themselves. The network then
    /// only turns and sizes it. Afterwards it is back where the network has it.
    /// </summary>
    [NotInScenes]
    public bool IsCarried
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            if (!value && _watched != null && !IsSource) Apply(_shown);
        }
    }

    /// <summary>
    /// On a copy that somebody has in the hand: lets it share their ride, as long as they are carried. Call it in each frame, after
    /// they were put in their place. Null ends it.
    /// </summary>
    public void RideWith(NetworkTransform? holder)
    {
        IsCarried = holder is { IsCarried: true };
        if (!IsCarried) return;
        // Their poses may come a little later or sooner than those of the thing.
        var holderThen = holder!._buffer.PositionAt(_buffer.Shown) ?? holder._shown.Position;
        Target!.Position = InWorld(_shown.Position) + holder.Target!.Position - holder.InWorld(holderThen);
    }

    /// <summary>On a copy: it is so far away that it moves in some frames only, and this is none of them.</summary>
    [NotInScenes] public bool AwaitsTurn { get; internal set; }

    /// <summary>Poses that have arrived and are still to be shown.</summary>
    [NotInScenes] public int BufferedSnapshots => _buffer.Count;

    public void ClearSnapshots() => _buffer.Clear();

    /// <summary>
    /// Call it after putting the object somewhere else at one stroke: the other copies will not glide there. On the server it
    /// works for objects in a client's hands as well.
    /// </summary>
    public void Jump()
    {
        _buffer.Clear();
        IsJumping = IsServer || IsSource;
        // Until the client has followed, its poses do not count: they would pull the object back.
        _awaitsJump = IsServer && Mover != null;
        if (IsJumping) Stir();
    }

    // What happened while the component was switched off is made up for.
    protected override void OnEnabled()
    {
        if (_watched == null) return;
        if (IsSource) Stir();
        else if (_missed is { } pose) Apply(pose);
        _missed = null;
    }

    protected override void WriteAll(MessageWriter writer) => Read().Write(writer);

    protected override void ReadAll(ref MessageReader reader)
    {
        var pose = Pose.Read(ref reader);
        if (reader.Failed) return;
        _buffer.Clear();
        KnownScale = pose.Scale;
        Apply(pose);
    }

    // ---- kept by the layer ----

    /// <summary>Short for "component so-and-so of object so-and-so".</summary>
    internal uint PoseId { get; set; }
    internal bool IsStirred { get; set; }

    /// <summary>It was put elsewhere at one stroke, and the others still have to hear of that.</summary>
    internal bool IsJumping { get; private set; }
    internal bool IsPlaying { get; set; }

    /// <summary>What the server passes on.</summary>
    internal bool IsPassedOn { get; set; }
    internal PackedPose Latest { get; set; }
    internal double LatestAt { get; set; }
    internal long LatestTick { get; set; }

    /// <summary>The size that all sides know. Packed poses leave it out, and a new one is told exactly.</summary>
    internal Vector3 KnownScale { get; set; }

    /// <summary>Whether the pose can travel packed and at the risk of being lost.</summary>
    internal bool IsLight(in Pose pose, out PackedPose packed) =>
        PackedPose.TryPack(pose, out packed) && Channel == Channel.Unreliable && pose.Scale == KnownScale;

    /// <summary>The client whose hands move this object, as far as the server knows.</summary>
    internal NetworkConnection? Mover => Source == MovedBy.Owner && Owner is { IsLocal: false } owner ? owner : null;

    internal void Begin()
    {
        _moves ??= new MoveDetector(SessionClock.Of(SceneObject.World));
        // Here and not at the end: whoever loses the line with the object in hand is told of that only afterwards.
        (_wasMovedHere, _ahead) = (false, default);
        Watch(Target);
    }

    internal void End()
    {
        Watch(null);
        _buffer.Reset();
        IsJumping = false;
        _awaitsJump = false;
        _heardAt = 0;
        LatestAt = 0;
        _missed = null;
    }

    /// <summary>Somebody else moves the object from now on, and may have moved it a little already.</summary>
    internal void ChangeSource()
    {
        _buffer.Clear();
        // It may have been moved here until now: then the pose that was shown last is news when it comes again.
        _shown = Read();
        (_awaitsJump, _heardAt) = (false, 0);
        (_wasMovedHere, _ahead) = (!IsSource, default);
        _moves!.IsUnsettled = IsSource;
        if (IsSource) Stir();
    }

    /// <summary>What the source has to tell at this moment. A hidden tool that its player carries about has nothing.</summary>
    internal Move Look(out Pose pose)
    {
        pose = Read();
        return IsActive ? _moves!.Look(pose, SyncInterval) : Move.None;
    }

    /// <summary>True once after a jump, with the pose to tell.</summary>
    internal bool TakeJump(out Pose pose)
    {
        pose = Read();
        if (!IsJumping) return false;
        IsJumping = false;
        _moves!.Settle(pose);
        return true;
    }

    /// <summary>The pose, if the others do not know it exactly.</summary>
    internal bool TakeNews(out Pose pose)
    {
        pose = Read();
        if (!_moves!.IsNews(pose)) return false;
        _moves.Settle(pose);
        return true;
    }

    /// <summary>On the server: whether a pose counts that the moving client took at this time.</summary>
    internal bool Accepts(double takenAt, bool isJump)
    {
        if (!Enabled || !isJump && (_awaitsJump || takenAt < _heardAt)) return false;
        _awaitsJump = false;
        _heardAt = takenAt;
        return true;
    }

    /// <summary>On the client that moves the object: goes on from where the server put it.</summary>
    internal void Follow(in Pose pose)
    {
        // The program may have done it already, and writing a pose again disturbs physics.
        var current = Read();
        var isElsewhere = Vector3.DistanceSquared(current.Position, pose.Position) > 1e-6f;
        if (isElsewhere || current.Rotation != pose.Rotation || current.Scale != pose.Scale) Apply(pose);
        Jump();
    }

    internal void Take(in Pose pose, double at, double now, bool isJump)
    {
        if (!Enabled)
        {
            _missed = pose;
            return;
        }
        if (isJump)
        {
            _buffer.Clear(at);
            (_wasMovedHere, _ahead) = (false, default);
            Apply(pose);
            return;
        }
        var current = Read();
        if (_wasMovedHere) (_wasMovedHere, _ahead, _aheadSince, current) = (false, current.Position - pose.Position, now, pose);
        _buffer.Add(at, pose, now, current);
        PosePlayer.Of(SceneObject.World).Play(this);
    }

    internal bool TryPlay(double now)
    {
        if (!_buffer.TryPlay(now, out var pose)) return false;
        if (_ahead != default)
        {
            var left = (float)Math.Max(0, 1 - (now - _aheadSince) / SecondsToLetBack);
            pose = pose with { Position = pose.Position + _ahead * left * left };
            if (left == 0) _ahead = default;
        }
        if (pose != _shown && !TryMoveBody(pose)) Apply(pose);
        return true;
    }

    /// <summary>A body that goes there pushes and carries what is loose, and can be shown between the steps.</summary>
    private bool TryMoveBody(in Pose pose)
    {
        if (!InFixedSteps || pose.Scale != _shown.Scale || Target!.Find<RigidBody>() is not { IsKinematic: true, IsActive: true } body)
            return false;
        _shown = pose;
        var parent = Space == PoseSpace.Local ? Target!.Parent : null;
        body.MoveTo(parent?.ToWorldPoint(pose.Position) ?? pose.Position);
        body.TurnTo(parent != null ? parent.WorldRotation * pose.Rotation : pose.Rotation);
        return true;
    }

    internal void Apply(in Pose pose)
    {
        _isApplying = true;
        _shown = pose;
        var target = Target!;
        if (Space == PoseSpace.Local)
        {
            if (!IsCarried) target.LocalPosition = pose.Position;
            target.LocalRotation = pose.Rotation;
        }
        else target.SetPose(IsCarried ? target.Position : pose.Position, pose.Rotation);
        target.LocalScale = pose.Scale;
        _isApplying = false;
        if (IsSource) Read(); // Or it would not tell of its next move.
    }

    private Vector3 InWorld(Vector3 position) =>
        Space == PoseSpace.Local && Target!.Parent is { } parent ? parent.ToWorldPoint(position) : position;

    // Asking for the pose in the world is also what makes the transform tell of its next move.
    private Pose Read()
    {
        var target = Target!;
        var (position, rotation) = (target.Position, target.WorldRotation);
        return Space == PoseSpace.Local
            ? new Pose(target.LocalPosition, target.LocalRotation, target.LocalScale)
            : new Pose(position, rotation, target.LocalScale);
    }

    private void Watch(Transform? target)
    {
        if (_watched != null) _watched.Moved -= NoteMove;
        _watched = target;
        if (target == null) return;
        target.Moved += NoteMove;
        var pose = Read();
        KnownScale = pose.Scale;
        _moves!.Settle(pose);
    }

    private void NoteMove(Transform _)
    {
        if (!_isApplying && !IsStirred && IsSource) Stir();
    }

    private void Stir()
    {
        if (IsServer) ServerSession.Of(SceneObject.World).Poses.Stir(this);
        else ClientSession.Of(SceneObject.World).Poses.Stir(this);
    }
}
