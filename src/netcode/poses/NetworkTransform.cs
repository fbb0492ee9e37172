using System.Numerics;
using Kovra.Engine;

namespace Kovra.Netcode;

public enum PoseSource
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
public sealed class NetworkTransform : NetworkComponent
{
    // Without a change for so long, a movement has ended.
    private const double RestsAfter = 0.12;

    private readonly PoseBuffer _buffer = new();
    private Transform? _target;
    private Transform? _watched;
    private Pose _sent;
    private PackedPose _sentPacked;
    private double _movedAt;
    private double _dueAt;
    private bool _isUnsettled;
    private bool _isJumping;
    private bool _isApplying;
    private bool _awaitsJump;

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

    public PoseSource Source { get; set; }
    public PoseSpace Space { get; set; }

    /// <summary>Seconds between two poses that the source sends; 0 sends with every tick.</summary>
    public float SyncInterval { get; set => field = Math.Max(0, value); } = 0.05f;

    /// <summary>With the reliable channel no pose is left out, and a lost one holds up all that follow.</summary>
    public Channel Channel { get; set; } = Channel.Unreliable;

    /// <summary>Copies move in the physics steps, not in the frames: for platforms that carry others.</summary>
    public bool InFixedSteps { get; set; }

    /// <summary>Poses that have arrived and are still to be shown.</summary>
    [NotInScenes] public int BufferedSnapshots => _buffer.Count;

    public void ClearSnapshots() => _buffer.Clear(SessionClock.Of(SceneObject.World).Now);

    /// <summary>
    /// Call it after putting the object somewhere else at one stroke: the other copies will not glide there. On the server it
    /// works for objects in a client's hands as well.
    /// </summary>
    public void Jump()
    {
        _buffer.Clear(SessionClock.Of(SceneObject.World).Now);
        _isJumping = true;
        // Until the client has followed, its poses do not count: they would pull the object back.
        _awaitsJump = IsServer && Mover != null;
        if (IsServer) ServerSession.Of(SceneObject.World).Poses.Stir(this);
        else if (IsClient) ClientSession.Of(SceneObject.World).Poses.Stir(this);
    }

    // ---- kept by the layer ----

    /// <summary>Short for "component so-and-so of object so-and-so".</summary>
    internal uint PoseId { get; set; }
    internal bool IsStirred { get; set; }
    internal bool IsPlaying { get; set; }

    /// <summary>The server's place in the list of what it passes on.</summary>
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
    internal NetworkConnection? Mover => Source == PoseSource.Owner && Owner is { IsLocal: false } owner ? owner : null;

    internal bool IsSource => IsServer ? Mover == null : IsOwned && Source == PoseSource.Owner;

    internal void Begin() => Watch(Target);

    internal void End()
    {
        Watch(null);
        _buffer.Clear(0);
        (_isUnsettled, _isJumping, _awaitsJump) = (false, false, false);
        LatestAt = 0;
    }

    /// <summary>Somebody else moves the object from now on.</summary>
    internal void ChangeSource()
    {
        _buffer.Clear(0);
        _awaitsJump = false;
        _isUnsettled = IsSource;
        if (IsSource) NoteMove(_watched!);
    }

    internal enum Move { None, Waits, Moved, Rests, Jumped }

    /// <summary>What the source has to tell at this moment.</summary>
    internal Move Sample(SessionClock clock, out Pose pose)
    {
        var now = clock.Now;
        pose = Read();
        if (!Enabled) return Move.None;
        if (_isJumping)
        {
            _isJumping = false;
            Settle(pose, now);
            return Move.Jumped;
        }
        var isPackable = PackedPose.TryPack(pose, out var packed);
        if (packed != _sentPacked || pose.Scale != _sent.Scale || !isPackable && pose != _sent)
        {
            if (!clock.IsDue(_dueAt)) return Move.Waits;
            _dueAt = Math.Max(_dueAt, clock.Local - SyncInterval) + SyncInterval;
            (_sent, _sentPacked, _movedAt, _isUnsettled) = (pose, packed, now, true);
            return Move.Moved;
        }
        if (!_isUnsettled) return Move.None;
        if (now - _movedAt < RestsAfter) return Move.Waits;
        Settle(pose, now);
        return Move.Rests;
    }

    /// <summary>The last pose before something that depends on it; null when the others know it.</summary>
    internal Pose? SampleNow(double now)
    {
        if (!IsStirred && !_isUnsettled) return null;
        var pose = Read();
        if (!_isUnsettled && pose == _sent) return null;
        Settle(pose, now);
        return pose;
    }

    /// <summary>On the server: whether a pose from the client that moves the object counts.</summary>
    internal bool Accepts(bool isJump)
    {
        if (_awaitsJump && !isJump) return false;
        _awaitsJump = false;
        return Enabled;
    }

    /// <summary>On the server, which put an object elsewhere that is in a client's hands.</summary>
    internal bool TakeJump(out Pose pose)
    {
        pose = Read();
        var isJumping = _isJumping;
        _isJumping = false;
        return isJumping;
    }

    /// <summary>On the client that moves the object: goes on from where the server put it.</summary>
    internal void Follow(in Pose pose)
    {
        // The program may have done it already, and writing a pose again disturbs physics.
        if (Vector3.DistanceSquared(Read().Position, pose.Position) > 1e-6f || Read().Rotation != pose.Rotation) Apply(pose);
        Jump();
    }

    internal void Take(in Pose pose, double at, double now, bool isJump)
    {
        if (!Enabled) return;
        if (isJump)
        {
            _buffer.Clear(at);
            Apply(pose);
            return;
        }
        _buffer.Add(at, pose, now, Read());
        PosePlayer.Of(SceneObject.World).Play(this);
    }

    internal bool TryPlay(double now)
    {
        if (!_buffer.TryPlay(now, out var pose)) return false;
        Apply(pose);
        return true;
    }

    internal void Apply(in Pose pose)
    {
        _isApplying = true;
        var target = Target!;
        if (Space == PoseSpace.Local)
        {
            target.LocalPosition = pose.Position;
            target.LocalRotation = pose.Rotation;
        }
        else target.SetPose(pose.Position, pose.Rotation);
        target.LocalScale = pose.Scale;
        _isApplying = false;
        if (IsSource) Read(); // Or it would not tell of its next move.
    }

    protected override void WriteAll(MessageWriter writer) => Read().Write(writer);

    protected override void ReadAll(ref MessageReader reader)
    {
        var pose = Pose.Read(ref reader);
        if (reader.Failed) return;
        _buffer.Clear(0);
        KnownScale = pose.Scale;
        Apply(pose);
    }

    // Asking for the pose in the world is also what makes the transform tell of its next move.
    private Pose Read()
    {
        var target = Target!;
        var (position, rotation) = (target.Position, target.WorldRotation);
        return Space == PoseSpace.Local
            ? new Pose(target.LocalPosition, target.LocalRotation, target.LocalScale)
            : new Pose(position, rotation, target.LocalScale);
    }

    private void Settle(in Pose pose, double now)
    {
        PackedPose.TryPack(pose, out _sentPacked);
        (_sent, _movedAt, _isUnsettled) = (pose, now, false);
    }

    private void Watch(Transform? target)
    {
        if (_watched != null) _watched.Moved -= NoteMove;
        _watched = target;
        if (target == null) return;
        target.Moved += NoteMove;
        _sent = Read();
        KnownScale = _sent.Scale;
        PackedPose.TryPack(_sent, out _sentPacked);
    }

    private void NoteMove(Transform _)
    {
        if (_isApplying || IsStirred || !IsSource) return;
        if (IsServer) ServerSession.Of(SceneObject.World).Poses.Stir(this);
        else ClientSession.Of(SceneObject.World).Poses.Stir(this);
    }
}
