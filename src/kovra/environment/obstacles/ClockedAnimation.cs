using Kovra.Engine;

/// <summary>
/// Lets an animated obstacle stand alike for everybody, or people would be seen flying off a hammer that is elsewhere. The state of the
/// animator beside it follows the parameter "Round", which tells how far in the clip the network's clock is.
/// </summary>
[Requires(typeof(Animator)), OnlyOne, OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class ClockedAnimation : Behaviour
{
    private static readonly NameHash Round = new("Round");

    private Animator _animator = null!;
    private ClockedMotion _seconds = new(speed: 1);

    protected override void OnCreated() => _animator = Find<Animator>()!;

    protected override void Tick()
    {
        // A script may stop it, or let it go faster.
        _seconds.GoOnAt(_animator.Enabled ? _animator.Speed : 0);
        if (_animator.StateOf()?.Clip is { Length: > 0 and var length }) _animator.SetFloat(Round, (float)(_seconds.Now / length % 1));
    }
}
