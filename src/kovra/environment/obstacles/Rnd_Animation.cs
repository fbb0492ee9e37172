using Kovra.Engine;

/// <summary>Animates a decoration that stands about many times: each begins at a moment of its own, and all stay at their places.</summary>
[Order(100), OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class Rnd_Animation : Behaviour
{
    /// <summary>The state to play; left empty, the first one.</summary>
    public string titleAnim = "";
    public bool keepAtSpawnPosition = true;

    /// <summary>What stays at its place; left empty, this object.</summary>
    public Transform? spawnAnchor;

    /// <summary>Waits up to so many seconds first.</summary>
    public bool useRandomStartDelay = true;
    public float maxRandomStartDelay = 2;

    /// <summary>Begins somewhere in the clip.</summary>
    public bool useRandomPhaseOffset = true;

    private Animator? _anim;
    private SpawnPin? _pin;
    private float _startDelay;

    protected override void OnCreated()
    {
        _anim = SceneObject.FindInChildren<Animator>();
        if (_anim == null) return;
        _pin = new SpawnPin(_anim, spawnAnchor ?? Transform);
        _anim.Speed = 1;
        SkinnedAnimatorOptimizer.RegisterHierarchy(Transform);
    }

    protected override void OnStarted()
    {
        if (!_anim.Exists() || ResolveStateHash(_anim) is not { } state) return;
        _pin!.CaptureBindPose(state);
        _anim.Play(state, useRandomPhaseOffset ? World.Current.Random.NextSingle() : 0);
        _anim.Advance(0);
        if (useRandomStartDelay) _startDelay = World.Current.Random.NextSingle() * maxRandomStartDelay;
        // Neither switched off nor slowed down: both belong to the room, whose scripts may change them meanwhile.
        _anim.IsResting = _startDelay > 0;
    }

    protected override void Tick()
    {
        if (_startDelay > 0 && (_startDelay -= Time.Delta) <= 0) _anim?.IsResting = false;
    }

    protected override void LateTick()
    {
        if (keepAtSpawnPosition) _pin?.Apply();
    }

    private NameHash? ResolveStateHash(Animator anim)
    {
        if (titleAnim != "") return titleAnim;
        return anim.StateOf() is { } state ? new NameHash(state.Name) : (NameHash?)null;
    }
}
