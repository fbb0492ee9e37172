using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>Moves the copies that others' poses have arrived for; one with no poses left is in no list.</summary>
internal sealed class PosePlayer
{
    private readonly SessionClock _clock;
    private readonly List<NetworkTransform> _inFrames = [];
    private readonly List<NetworkTransform> _inFixedSteps = [];

    private PosePlayer(World world)
    {
        _clock = SessionClock.Of(world);
        world.On(FrameStep.Receive, () => Play(_inFrames, _clock.Now), order: 10);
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

    private static void Play(List<NetworkTransform> transforms, double now)
    {
        for (var i = transforms.Count - 1; i >= 0; i--)
        {
            var transform = transforms[i];
            if (!transform.IsDestroyed && transform.TryPlay(now)) continue;
            transform.IsPlaying = false;
            transforms[i] = transforms[^1];
            transforms.RemoveAt(transforms.Count - 1);
        }
    }
}
