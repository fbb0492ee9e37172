using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// Passes on who moved: what the server moves itself and what clients tell of the objects in their hands. A pose is packed
/// once, by whoever moves the object; for each receiver only the bytes are put together.
/// </summary>
internal sealed class ServerPoses(ServerSession session, World world) : PoseTable
{
    private readonly SessionClock _clock = SessionClock.Of(world);
    private readonly MessageWriter _writer = new();
    private readonly List<NetworkTransform> _passedOn = [];
    private readonly DueUpdates _due = new();
    private Entry[] _entries = new Entry[64];
    private double _collectedAt;
    private long _tick;
    private uint _nextId = 1;

    public override int Busy => base.Busy + _passedOn.Count;

    public void Add(NetworkObject thing)
    {
        thing.FirstPoseId = _nextId;
        _nextId = Add(thing, _nextId);
    }

    public void Read(NetworkConnection from, ref MessageReader reader)
    {
        var poses = new PosePacket.Reader(ref reader, _clock);
        while (poses.TryRead(ref reader, out var id, out var at, out var pose))
        {
            // Authority may have ended while the pose was under way.
            if (!ById.TryGetValue(id, out var transform) || transform.Mover != from || !transform.Accepts(at, isJump: false)) continue;
            at = Stamp(transform, at);
            PassOn(transform, pose);
            Show(transform, pose.Unpack(transform.KnownScale), at, isJump: false);
        }
    }

    public void ReadExact(NetworkConnection from, ref MessageReader reader)
    {
        var exact = ExactPose.Read(ref reader, _clock);
        if (reader.Failed || !ById.TryGetValue(exact.Id, out var transform) || transform.Mover != from) return;
        var pose = exact.Pose;
        if (!PoseLimits.AllowsPlace(pose.Position))
        {
            from.NoteRefusal("a place far outside any room");
            return;
        }
        if (!transform.Accepts(exact.At, exact.IsJump)) return;
        var scale = PoseLimits.TakeScale(transform, pose.Scale);
        if (scale == null)
            from.NoteRefusal(transform.OwnerMayScale ? "a scale out of range" : "a new scale for a NetworkTransform without OwnerMayScale");
        pose = pose with { Scale = scale ?? transform.KnownScale };
        var at = Stamp(transform, exact.At);
        SendExact(transform, pose, at, exact.IsJump, except: from);
        Show(transform, pose, at, exact.IsJump);
    }

    /// <summary>Ahead of a call: told after it, a jump would undo what the call has done to the place of the object.</summary>
    public void TellJumps(NetworkObject thing)
    {
        foreach (var component in thing.Components)
            if (component is NetworkTransform { IsJumping: true } transform) TryTellJump(transform, _clock.Now);
    }

    /// <summary>Runs with the server's send rate; <see cref="Send"/> follows for each client.</summary>
    public void Collect()
    {
        _collectedAt = _clock.Now;
        LookAtOwn(_collectedAt);
        List(_collectedAt);
        _tick++;
    }

    /// <summary>Several threads do this for different clients.</summary>
    public void Send(NetworkConnection connection, Viewpoint view, UpdateWriter writer)
    {
        var packet = writer.Poses;
        packet.Begin(_collectedAt);
        foreach (var index in writer.Find(_due, view))
        {
            ref readonly var entry = ref _entries[index];
            if (entry.Mover == connection || !entry.Observers.Contains(connection)) continue;
            if (packet.IsFull)
            {
                connection.Pass(packet.Written, Channel.Unreliable);
                packet.Begin(_collectedAt);
            }
            packet.Add(entry.Id, entry.Age, entry.Pose);
        }
        if (!packet.IsEmpty) connection.Pass(packet.Written, Channel.Unreliable);
    }

    // A jump of an object in a client's hands is told as well: the client goes on from there.
    private void LookAtOwn(double now)
    {
        for (var i = Stirred.Count - 1; i >= 0; i--)
        {
            var transform = Stirred[i];
            if (!transform.IsDestroyed && transform.IsServer && !TryTellJump(transform, now)
                && transform.Mover == null && StillMoves(transform, now)) continue;
            transform.IsStirred = false;
            Stirred[i] = Stirred[^1];
            Stirred.RemoveAt(Stirred.Count - 1);
        }
    }

    private bool TryTellJump(NetworkTransform transform, double now)
    {
        if (!transform.TakeJump(out var pose)) return false;
        SendExact(transform, pose, Stamp(transform, now), isJump: true, except: null);
        return true;
    }

    private bool StillMoves(NetworkTransform transform, double now)
    {
        var move = transform.Look(out var pose);
        if (move is Move.Moved or Move.Rests)
        {
            var at = Stamp(transform, now);
            if (move == Move.Moved && transform.IsLight(pose, out var packed)) PassOn(transform, packed);
            else SendExact(transform, pose, at, isJump: false, except: null);
        }
        return move is Move.Moved or Move.Waits;
    }

    private void PassOn(NetworkTransform transform, in PackedPose pose)
    {
        transform.Latest = pose;
        transform.LatestTick = _tick;
        if (transform.IsPassedOn) return;
        transform.IsPassedOn = true;
        _passedOn.Add(transform);
    }

    private void SendExact(NetworkTransform transform, in Pose pose, double at, bool isJump, NetworkConnection? except)
    {
        // A packed pose that still waits for its tick is older, but would leave with this one's time and take its place.
        transform.LatestTick = _tick - DueUpdates.RarestStep;
        transform.KnownScale = pose.Scale;
        _writer.Clear();
        new ExactPose(transform.PoseId, at, isJump, pose).Write(_writer, _clock);
        session.Outbox.Send(transform.NetworkObject!.Observers, _writer.Written, Channel.Reliable, except);
    }

    // A person at the host's screen sees the server's own copy, which then has to move as smoothly as any other.
    private void Show(NetworkTransform transform, in Pose pose, double at, bool isJump)
    {
        if (ClientSession.Of(world).IsActive) transform.Take(pose, at, _clock.Now, isJump);
        else transform.Apply(pose);
    }

    // Times of one object only go forward, whoever moves it and however its clock goes.
    private double Stamp(NetworkTransform transform, double at)
    {
        var now = _clock.Now;
        // But a flood of poses must not push them so far ahead that the object stands still for whoever moves it next.
        var earliest = Math.Min(transform.LatestAt + 0.004, now + 1);
        return transform.LatestAt = Math.Max(Math.Clamp(at, now - 0.5, now), earliest);
    }

    private void List(double now)
    {
        var kept = 0;
        for (var i = 0; i < _passedOn.Count; i++)
        {
            var transform = _passedOn[i];
            transform.IsPassedOn = _tick - transform.LatestTick < DueUpdates.RarestStep && !transform.IsDestroyed && transform.IsServer;
            if (transform.IsPassedOn) _passedOn[kept++] = transform;
        }
        _passedOn.RemoveRange(kept, _passedOn.Count - kept);
        _passedOn.Sort(static (one, other) => one.PoseId.CompareTo(other.PoseId));
        if (_entries.Length < _passedOn.Count) _entries = new Entry[_passedOn.Count * 2];
        _due.Begin(_passedOn.Count, _tick);
        for (var i = 0; i < _passedOn.Count; i++)
        {
            var transform = _passedOn[i];
            var thing = transform.NetworkObject!;
            _due.Set(i, transform.PoseId, (int)(_tick - transform.LatestTick), thing.Transform.Position);
            _entries[i] = new Entry(transform.PoseId, PosePacket.AgeOf(now - transform.LatestAt), transform.Latest, thing.Observers,
                transform.Mover);
        }
    }

    private readonly record struct Entry(uint Id, byte Age, PackedPose Pose, Audience Observers, NetworkConnection? Mover);
}
