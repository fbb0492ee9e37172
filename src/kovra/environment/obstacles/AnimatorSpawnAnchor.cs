using Kovra.Engine;

/// <summary>Keeps an animated obstacle at its place in the scene, wherever its clip was recorded.</summary>
[Order(100), OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class AnimatorSpawnAnchor : Behaviour
{
    /// <summary>What stays at its place; left empty, this object.</summary>
    public Transform? spawnAnchor;

    /// <summary>Left empty, the one on this object, else the first below it.</summary>
    public Animator? animator;

    private SpawnPin? _pin;

    /// <summary>Adds one where an animator is and nothing keeps it yet.</summary>
    public static void Ensure(SceneObject? root)
    {
        if (root?.FindInChildren<Animator>(alsoInactive: true) == null) return;
        if (root.FindInChildren<AnimatorSpawnAnchor>(alsoInactive: true) != null) return;
        if (root.FindInChildren<Rnd_Animation>(alsoInactive: true) == null) root.Add<AnimatorSpawnAnchor>();
    }

    protected override void OnCreated()
    {
        animator ??= SceneObject.FindInChildren<Animator>();
        if (animator != null) _pin = new SpawnPin(animator, spawnAnchor ?? Transform);
    }

    protected override void OnStarted()
    {
        if (animator?.StateOf() is { } state) _pin?.CaptureBindPose(state.Name);
    }

    protected override void LateTick() => _pin?.Apply();
}
