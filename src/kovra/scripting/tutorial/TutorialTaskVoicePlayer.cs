/*
 * Chooses a sound source for a task or the welcome, silences the other sources it knows and starts
 * the chosen one. PlayForTask and SpeakWelcome both end in Speak, which remembers the source and
 * the task, and PlayWelcomeThenTask joins the two in a routine that waits for the welcome to end.
 * OnCreated registers the scene's single instance, which FindInScene hands to callers.
 */
using Kovra.Engine;

/// <summary>Speaks the welcome and the numbered tasks of a training room, one at a time. Each client plays its own.</summary>
[OpenToScripts, OpenToPacks]
public sealed class TutorialTaskVoicePlayer : Behaviour
{
    private const string Prefix = "[TutorialTaskVoicePlayer] ";
    /// <summary>
    /// Task numbers begin at 1, so this matches none of them; Speak records it for the welcome.
    /// </summary>
    private const int NoTask = -1;

    public List<TaskVoiceEntry> taskVoices = [];

    /// <summary>For recordings without a source of their own. Without it, the source on this object; one is added if need be.</summary>
    public SoundSource? sharedPlaybackSource;
    public SoundSource? welcomeAudioSource;
    public SoundClip? welcomeClip;

    /// <summary>Seconds.</summary>
    public float delayAfterWelcome = 0.35f;

    /// <summary>Only in a room without a welcome.</summary>
    public bool playOnAwakeForFirstTask;
    public int firstTaskId = 1;

    private readonly Dictionary<int, TaskVoiceEntry> _byTaskId = [];
    private SoundSource? _activeSource;
    private int _lastPlayedTaskId = NoTask;
    private Routine? _welcomeThenTaskRoutine;

    public static TutorialTaskVoicePlayer? Instance => SceneSingleton.Get<TutorialTaskVoicePlayer>();

    /// <summary>
    /// Reading this can add a source to the object, which is then kept in the field. Read it only
    /// when something is to be played.
    /// </summary>
    private SoundSource SharedSource => sharedPlaybackSource = sharedPlaybackSource.OrNone() ?? SceneObject.Add<SoundSource>();

    public static TutorialTaskVoicePlayer? FindInScene() => Instance ?? Search.First<TutorialTaskVoicePlayer>();

    /// <summary>A task that is still being spoken does not begin anew.</summary>
    public void PlayForTask(int taskId)
    {
        if (taskId <= 0) return;
        // Built anew at each call, so later changes to the public list count without further
        // notice.
        BuildLookup();
        if (!_byTaskId.TryGetValue(taskId, out var entry))
        {
            Log.Warning($"{Prefix}No voice configured for task {taskId}.");
            return;
        }
        // The entry's own source comes first, even without a clip, and then plays the clip it
        // already holds. The shared source serves only entries that have a clip.
        if ((entry.audioSource.OrNone() ?? (entry.clip != null ? SharedSource : null)) is not { } source)
        {
            Log.Warning($"{Prefix}No AudioSource/clip for task {taskId}.");
            return;
        }
        // The number is compared too, since several tasks may use the shared source: another task
        // interrupts it, the same one does not.
        if (taskId == _lastPlayedTaskId && source.IsPlaying) return;
        Speak(source, entry.clip, taskId);
        Log.Info($"{Prefix}Playing task {taskId}{(string.IsNullOrEmpty(entry.label) ? "" : $" ({entry.label})")}");
    }

    public void PlayWelcome()
    {
        if (SpeakWelcome() == null) Log.Warning($"{Prefix}No welcome clip configured.");
        else Log.Info($"{Prefix}Playing welcome.");
    }

    public void PlayWelcomeThenTask(int taskId)
    {
        // A sequence still waiting is dropped, or it would speak its own task into the new one.
        StopRoutine(_welcomeThenTaskRoutine);
        _welcomeThenTaskRoutine = StartRoutine(WelcomeThenTask(taskId));
    }

    public void Stop()
    {
        // The routine must go first: left running, it would take the silenced welcome for a
        // finished one and go on to the task.
        StopRoutine(_welcomeThenTaskRoutine);
        _activeSource?.Stop();
        welcomeAudioSource?.Stop();
        _activeSource = null;
    }

    protected override void OnCreated()
    {
        if (!SceneSingleton.TryRegister(this))
        {
            Log.Warning($"{Prefix}Duplicate instance destroyed.");
            Destroy();
            return;
        }
        sharedPlaybackSource ??= Find<SoundSource>();
        BuildLookup();
    }

    protected override void OnStarted()
    {
        // A clip already set on the welcome source counts as a welcome as well.
        if (playOnAwakeForFirstTask && welcomeClip == null && welcomeAudioSource?.Clip == null) PlayForTask(firstTaskId);
    }

    private void BuildLookup()
    {
        _byTaskId.Clear();
        // The pattern also passes over null entries, besides numbers below 1.
        foreach (var entry in taskVoices.Where(entry => entry is { taskId: > 0 }))
        {
            if (_byTaskId.ContainsKey(entry.taskId)) Log.Warning($"{Prefix}Duplicate taskId {entry.taskId} — last entry wins.");
            _byTaskId[entry.taskId] = entry;
        }
    }

    private IEnumerator<Wait> WelcomeThenTask(int taskId)
    {
        // Without a welcome there is neither waiting nor delay, and the task is spoken at once.
        if (SpeakWelcome() is { } source)
        {
            while (source.IsPlaying) yield return Wait.Frame;
            if (delayAfterWelcome > 0) yield return Wait.Seconds(delayAfterWelcome);
        }
        PlayForTask(taskId);
    }

    /// <summary>Null in a room without a welcome.</summary>
    private SoundSource? SpeakWelcome()
    {
        var source = welcomeAudioSource.OrNone() ?? (welcomeClip != null ? SharedSource : null);
        if (source != null) Speak(source, welcomeClip, NoTask);
        return source;
    }

    private void Speak(SoundSource source, SoundClip? clip, int taskId)
    {
        // Looks at the field and not at SharedSource, which might add a source just to find it
        // silent.
        foreach (var other in taskVoices.Select(entry => entry?.audioSource).Append(welcomeAudioSource).Append(sharedPlaybackSource))
            if (other != source && other is { IsPlaying: true }) other.Stop();
        // Without a clip the source keeps its own.
        if (clip != null) source.Clip = clip;
        source.Play();
        _activeSource = source;
        _lastPlayedTaskId = taskId;
    }

    public sealed class TaskVoiceEntry
    {
        /// <summary>The number by which the room's script asks for it, from 1.</summary>
        public int taskId = 1;

        /// <summary>For the log.</summary>
        public string label = "";
        public SoundSource? audioSource;
        public SoundClip? clip;
    }
}
