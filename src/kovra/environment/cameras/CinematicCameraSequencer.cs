/*
 * Plays a list of camera shots as one routine, with an optional delay before, pauses between and a
 * loop. Play checks the list, clears away an earlier run and starts RunSequence, which waits for
 * one RunShot after the other. RunShot switches to the shot's camera, starts the motions on it and
 * looks each frame whether they have finished, were stopped or have used up their time. Stop,
 * SkipToNext and listeners act on the routine from outside through the shared running flag, shot
 * number and finish handler, so these have to change together.
 */
using Kovra.Engine;

/// <summary>Plays camera shots one after the other, as a film is cut.</summary>
[Order(-50), OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class CinematicCameraSequencer : Behaviour
{
    /// <summary>A camera with a <see cref="CinematicArcCamera"/> or a <see cref="WalkthroughCamera"/> on its object.</summary>
    public sealed class Shot
    {
        public Camera? camera;

        /// <summary>Seconds until the next shot.</summary>
        public float delayAfter;

        /// <summary>Above 0: the next shot comes after so many seconds, finished or not.</summary>
        public float maxDuration;
    }

    public List<Shot> shots = [];
    public bool playOnStart = true;
    public float startDelay = 2;
    public bool loopSequence;

    /// <summary>Only the camera of the current shot draws. Whatever this says, only that one hears.</summary>
    public bool disableInactiveCameras = true;
    public bool debugLogs = true;

    /// <summary>Those of the shots come with the number of the shot.</summary>
    public SceneEvent onSequenceStarted = new(), onSequenceFinished = new();
    public SceneEvent<int> onShotStarted = new(), onShotFinished = new();

    /// <summary>
    /// -1 while no shot has begun or the sequence is over. During the pause after a shot it still
    /// names that shot.
    /// </summary>
    private int _index = -1;
    /// <summary>
    /// Turns true only after the start delay, so until then IsRunning is false and SkipToNext does
    /// nothing.
    /// </summary>
    private bool _running;
    /// <summary>
    /// Set by the first Play that gets through its checks, so disabling the component before that
    /// leaves cameras and motions alone.
    /// </summary>
    private bool _allowStopOnDisable;
    private Routine? _routine;
    /// <summary>
    /// Ends the wait of the current shot. The motions' Finished event and SkipToNext both go
    /// through it.
    /// </summary>
    private Action? _shotFinishedHandler;

    public event Action? SequenceStarted, SequenceFinished;
    public event Action<int, Camera>? ShotStarted, ShotFinished;

    [NotInScenes] public bool IsRunning => _running;
    [NotInScenes] public int CurrentShotIndex => _index;
    [NotInScenes] public IReadOnlyList<Shot> Shots => shots;

    /// <summary>From the first shot, also when it is running.</summary>
    public void Play()
    {
        // A list that cannot be played is refused before anything is stopped, so a sequence
        // already running goes on.
        if (shots is not { Count: > 0 })
        {
            Warn("No shots in the list. Set Size and drag cameras in.");
            return;
        }
        if (!HasAnyValidShot())
        {
            Warn("Shots list has no valid Camera assigned.");
            return;
        }
        // Silences the listeners of the shots' cameras and, if disableInactiveCameras is set,
        // turns those cameras off too. They stay so through the start delay, until the first shot
        // switches its own on.
        StopSequenceInternal(keepCurrentCamera: false);
        _allowStopOnDisable = true;
        _routine = StartRoutine(RunSequence());
    }

    /// <summary>The current camera stays on.</summary>
    public void Stop() => StopSequenceInternal(keepCurrentCamera: true);

    /// <summary>
    /// Cuts only the motion short: the shot still raises its finished events and waits its
    /// delayAfter.
    /// </summary>
    public void SkipToNext()
    {
        if (_running) _shotFinishedHandler?.Invoke();
    }

    /// <summary>
    /// Takes playOnStart from the motions and puts them at their first pose, so that none runs by
    /// itself before its turn.
    /// </summary>
    protected override void OnCreated() => PrepareAllShots();

    protected override void OnStarted()
    {
        if (playOnStart) Play();
    }

    protected override void OnDisabled()
    {
        if (_allowStopOnDisable) Stop();
    }

    private IEnumerator<Wait> RunSequence()
    {
        // Puts the start off by a frame even without a delay, so listeners added right after Play
        // still hear the sequence begin.
        yield return Wait.Frame;
        if (startDelay > 0)
        {
            Note($"Waiting {startDelay:0.##}s before first shot.");
            yield return Wait.Seconds(startDelay);
        }
        _running = true;
        Note($"Sequence started ({shots.Count} shots).");
        onSequenceStarted.Invoke();
        SequenceStarted?.Invoke();
        do
        {
            var frame = Time.Frame;
            for (var i = 0; i < shots.Count; i++)
            {
                // A shot that cannot begin is passed over with a warning, again on each round of a
                // loop.
                if (CanBegin(i, out var camera, out var arc, out var walk))
                    yield return Wait.For(RunShot(i, camera, arc, walk));
            }
            // Shots that cannot be played, or last no time at all, would otherwise hold the frame for ever.
            if (Time.Frame == frame) yield return Wait.Frame;
        }
        while (loopSequence && _running);

        (_routine, _running, _index) = (null, false, -1);
        Note("Sequence finished.");
        // The state is already cleared, so a listener may call Play here: it finds no old routine
        // to stop and begins a new one. The last shot's camera stays on.
        onSequenceFinished.Invoke();
        SequenceFinished?.Invoke();
    }

    private bool CanBegin(int index, out Camera camera, out CinematicArcCamera? arc, out WalkthroughCamera? walk)
    {
        if (!TryGetShotComponents(shots[index], out camera, out arc, out walk))
            Warn($"Shot {index} is invalid — assign a Camera.");
        else if (arc == null && walk == null) Warn($"'{camera.Name}' needs CinematicArcCamera or WalkthroughCamera.");
        else return true;
        return false;
    }

    private IEnumerator<Wait> RunShot(int index, Camera camera, CinematicArcCamera? arc, WalkthroughCamera? walk)
    {
        var shot = shots[index];
        // Set before the events, so that listeners read the right CurrentShotIndex.
        _index = index;
        ActivateOnly(camera);
        onShotStarted.Invoke(index);
        ShotStarted?.Invoke(index, camera);
        if (!_running) yield break; // A listener has stopped it,
        (arc, walk) = (arc.OrNone(), walk.OrNone()); // or removed the camera.
        Note($"Playing shot {index}: '{camera.Name}'");

        var isFinished = false;
        // Kept in a local as well, because a stop empties the field while the motions must be
        // freed of this very delegate. If the camera has both motions they share it, and the first
        // to arrive ends the shot.
        Action finish = _shotFinishedHandler = () => isFinished = true;
        if (arc != null) Begin(arc, finish);
        if (walk is { CanPlay: true }) Begin(walk, finish);
        else if (walk != null)
        {
            // Still put at its start, though it will not run. Without an arc beside it the shot
            // then lasts a single frame.
            walk.PrepareForSequence();
            Warn($"Walkthrough on '{camera.Name}' needs at least 2 waypoints.");
            if (arc == null) yield return Wait.Frame;
        }

        var elapsed = 0f;
        // The second condition ends the shot when its motions no longer play without having raised
        // Finished, as after Stop, Pause or removal.
        while (!isFinished && (IsPlaying(arc) || IsPlaying(walk)))
        {
            elapsed += Time.Delta;
            // Counts the room's time: with a limit of 4, an arc of 6 seconds is cut after about 4.
            if (shot.maxDuration > 0 && elapsed >= shot.maxDuration) break;
            yield return Wait.Frame;
        }

        End(arc, finish);
        End(walk, finish);
        // Also raised after a skip or a time limit, but not when Stop ends the routine in the
        // middle of the shot.
        onShotFinished.Invoke(index);
        ShotFinished?.Invoke(index, camera);
        if (shot.delayAfter > 0) yield return Wait.Seconds(shot.delayAfter);
    }

    /// <summary>A camera that somebody removes on its way will never arrive.</summary>
    private static bool IsPlaying(CameraShot? motion) => motion.Exists() && motion.IsPlaying;

    /// <summary>
    /// Preparing sets the motion to a single run, without which a looping one would never raise
    /// Finished. The handler is attached before the run begins.
    /// </summary>
    private static void Begin(CameraShot motion, Action finish)
    {
        motion.PrepareForSequence();
        motion.Finished += finish;
        motion.Play();
    }

    /// <summary>
    /// Unsubscribes so that a later run of the same motion cannot reach the handler of a shot that
    /// is over. The camera stays at the pose it has reached.
    /// </summary>
    private static void End(CameraShot? motion, Action finish)
    {
        if (motion == null) return;
        motion.Finished -= finish;
        motion.Stop();
    }

    /// <summary>
    /// Ends the routine first, then frees and halts the motions. It raises no finished events,
    /// neither for the shot nor for the sequence.
    /// </summary>
    private void StopSequenceInternal(bool keepCurrentCamera)
    {
        _routine?.Stop();
        _routine = null;
        UnsubscribeAll();
        StopAllMotions();
        (_running, _index) = (false, -1);
        if (!keepCurrentCamera) SetAllCamerasActive(false);
    }

    /// <summary>
    /// Goes over the motions of the whole list, since it is not known which one holds the handler;
    /// removing it where it is not attached does nothing.
    /// </summary>
    private void UnsubscribeAll()
    {
        if (_shotFinishedHandler is not { } finish) return;
        foreach (var motion in AllMotions()) motion.Finished -= finish;
        _shotFinishedHandler = null;
    }

    private void StopAllMotions()
    {
        foreach (var motion in AllMotions()) motion.Stop();
    }

    private void PrepareAllShots()
    {
        foreach (var motion in AllMotions()) motion.PrepareForSequence();
    }

    /// <summary>
    /// A camera without an arc or walkthrough does not count, as it yields no motion.
    /// </summary>
    private bool HasAnyValidShot() => AllMotions().Any();

    private IEnumerable<CameraShot> AllMotions()
    {
        foreach (var shot in shots ?? [])
        {
            if (!TryGetShotComponents(shot, out _, out var arc, out var walk)) continue;
            if (arc != null) yield return arc;
            if (walk != null) yield return walk;
        }
    }

    /// <summary>
    /// A removed camera counts as none. When the answer is false, camera is null in spite of its
    /// type and must not be used.
    /// </summary>
    private static bool TryGetShotComponents(Shot? shot, out Camera camera, out CinematicArcCamera? arc, out WalkthroughCamera? walk)
    {
        camera = shot?.camera.OrNone()!;
        (arc, walk) = (camera?.Find<CinematicArcCamera>(), camera?.Find<WalkthroughCamera>());
        return camera != null;
    }

    private void ActivateOnly(Camera camera)
    {
        foreach (var shot in shots)
            if (shot?.camera.OrNone() is { } other) SetCameraActive(other, other == camera);
    }

    private void SetAllCamerasActive(bool active)
    {
        foreach (var shot in shots)
            if (shot?.camera.OrNone() is { } camera) SetCameraActive(camera, active);
    }

    private void SetCameraActive(Camera camera, bool active)
    {
        // Its motion needs the object; only what sees and hears is switched.
        if (!camera.SceneObject.ActiveSelf) camera.SceneObject.ActiveSelf = true;
        if (disableInactiveCameras) camera.Enabled = active;
        if (camera.Find<SoundListener>() is { } ears) ears.Enabled = active;
    }

    private void Note(string text)
    {
        if (debugLogs) Log.Info($"[CinematicCameraSequencer] {text}");
    }

    private static void Warn(string text) => Log.Warning($"[CinematicCameraSequencer] {text}");
}
