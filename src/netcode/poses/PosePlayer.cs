using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// Moves the copies that others' poses have arrived for; one with no poses left is in no list. Moving a person costs much more than
/// knowing where they are, so those far away take turns.
/// </summary>
internal sealed class PosePlayer
{
    /// <summary>Enough for somebody across a room, and in a crowd.</summary>
    private const double SecondsBetweenFarMoves = 0.05, SecondsBetweenMovesInCrowd = 0.1;

    private readonly World _world;
    private readonly SessionClock _clock;
    private readonly List<NetworkTransform> _inFrames = [];
    private readonly List<NetworkTransform> _inFixedSteps = [];

    private PosePlayer(World world)
    {
        _world = world;
        _clock = SessionClock.Of(world);
        world.On(FrameStep.Receive, PlayFrame, order: 10);
        // Before the bodies move. Each step has its own time, or those of one frame would show the same moment.
        world.On(FrameStep.Physics, () => Play(_inFixedSteps, _clock.Now - world.Clock.SinceFixedStep), order: -10);
    }

    public static PosePlayer Of(World world) => world.Service(static world => new PosePlayer(world));

    public int MostBuffered =>
        _inFrames.Concat(_inFixedSteps).Select(static transform => transform.BufferedSnapshots).DefaultIfEmpty().Max();

    public void Play(NetworkTransform transform)
    {
        if (transform.IsPlaying) return;
        transform.IsPlaying = true;
        (transform.InFixedSteps ? _inFixedSteps : _inFrames).Add(transform);
    }

    private void PlayFrame()
    {
        var view = ClientSession.Of(_world).ViewOf(_inFrames.Count);
        var seconds = view.IsCrowd ? SecondsBetweenMovesInCrowd : SecondsBetweenFarMoves;
        var framesOfTurn = (long)Math.Clamp(seconds / Math.Max(_clock.FrameSeconds, 0.001), 1, 20);
        Play(_inFrames, _clock.Now, view, framesOfTurn);
    }

    private void Play(List<NetworkTransform> transforms, double now, in Viewpoint view = default, long framesOfTurn = 1)
    {
        for (var i = transforms.Count - 1; i >= 0; i--)
        {
            var transform = transforms[i];
            var waits = framesOfTurn > 1 && (_world.Clock.Frame + transform.PoseId) % framesOfTurn != 0;
            transform.AwaitsTurn = waits && !transform.IsDestroyed && view.IsFar(transform.Target!.Position);
            if (transform.AwaitsTurn) continue;
            if (!transform.IsDestroyed && transform.TryPlay(now)) continue;
            transform.IsPlaying = false;
            transforms[i] = transforms[^1];
            transforms.RemoveAt(transforms.Count - 1);
        }
    }
}
