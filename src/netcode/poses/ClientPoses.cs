namespace Kovra.Netcode;

/// <summary>Tells the server where the things in this client's hands are, and shows where all others are.</summary>
internal sealed class ClientPoses(ClientSession session, SessionClock clock) : PoseTable
{
    private readonly PosePacket _packet = new(clock);

    /// <summary>
    /// What a command is about has to be where the client left it: a thing that is let go stays in the place of the hand.
    /// The player itself is never let go, and talks all the time.
    /// </summary>
    public void SettleBeforeCommand(NetworkObject thing)
    {
        if (thing.IsServer || thing.IsLocalPlayer || !thing.IsOwned) return;
        foreach (var component in thing.Components)
            if (component is NetworkTransform { IsSource: true } transform && transform.TakeNews(out var pose))
                SendExact(transform, pose, isJump: false);
    }

    /// <summary>Each transform has its own rate, so this runs with every frame.</summary>
    public void Send()
    {
        if (Stirred.Count == 0) return;
        var now = clock.Now;
        Stirred.Sort(static (one, other) => one.PoseId.CompareTo(other.PoseId));
        _packet.Begin(now);
        var kept = 0;
        for (var i = 0; i < Stirred.Count; i++)
        {
            var transform = Stirred[i];
            transform.IsStirred = !transform.IsDestroyed && transform.IsClient && transform.IsSource && StillMoves(transform, now);
            if (transform.IsStirred) Stirred[kept++] = transform;
        }
        Stirred.RemoveRange(kept, Stirred.Count - kept);
        if (!_packet.IsEmpty) Leave(now);
    }

    public void Read(NetworkConnection? _, ref MessageReader reader)
    {
        var poses = new PosePacket.Reader(ref reader, clock);
        var now = clock.Now;
        while (poses.TryRead(ref reader, out var id, out var at, out var pose))
            if (ById.TryGetValue(id, out var transform) && !transform.IsSource)
                transform.Take(pose.Unpack(transform.KnownScale), at, now, isJump: false);
    }

    public void ReadExact(NetworkConnection? _, ref MessageReader reader)
    {
        var exact = ExactPose.Read(ref reader, clock);
        if (reader.Failed || !ById.TryGetValue(exact.Id, out var transform)) return;
        transform.KnownScale = exact.Pose.Scale;
        if (!transform.IsSource) transform.Take(exact.Pose, exact.At, clock.Now, exact.IsJump);
        else if (exact.IsJump) transform.Follow(exact.Pose);
    }

    private bool StillMoves(NetworkTransform transform, double now)
    {
        if (transform.TakeJump(out var pose))
        {
            SendExact(transform, pose, isJump: true);
            return false;
        }
        var move = transform.Look(out pose);
        if (move == Move.Moved && transform.IsLight(pose, out var packed))
        {
            if (_packet.IsFull) Leave(now);
            _packet.Add(transform.PoseId, age: 0, packed);
        }
        else if (move is Move.Moved or Move.Rests) SendExact(transform, pose, isJump: false);
        return move is Move.Moved or Move.Waits;
    }

    private void SendExact(NetworkTransform transform, in Pose pose, bool isJump)
    {
        transform.KnownScale = pose.Scale;
        using var writer = MessageWriter.Rent();
        new ExactPose(transform.PoseId, clock.Now, isJump, pose).Write(writer, clock);
        session.Send(writer.Written, Channel.Reliable);
    }

    private void Leave(double now)
    {
        session.Send(_packet.Written, Channel.Unreliable);
        _packet.Begin(now);
    }
}
