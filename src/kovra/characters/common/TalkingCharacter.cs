using Kovra.Engine;

namespace Kovra.Npc;

/// <summary>What a visitor needs to know of a conversation. The last four tell why a question got no answer.</summary>
public enum TalkState { Ready, NoKey, Offline, Connecting, Listening, Thinking, Speaking, TooShort, NotHeard, NoMicrophone, Failed }

/// <summary>
/// What both kinds of character share. Each client runs its own: nothing is networked, and only the asker hears the answer.
/// On a room server they do nothing at all.
/// </summary>
[ClosedToScripts]
public abstract class TalkingCharacter : Behaviour, IDebugPanel
{
    /// <summary>Samples a second of all speech that comes from the services, unless they say otherwise.</summary>
    public const int SpeechRate = 24_000;

    /// <summary>A question whose level stays below this is taken for silence.</summary>
    public const float MinRms = 0.004f;

    internal const float LevelSmoothing = 0.35f;
    internal const string ListeningInRoom = "Listening via room mic… (hold, then release)", TooShort = "Too short — hold longer and speak";

    public string agentName = DefaultPersona.Name;
    public string agentIdentity = DefaultPersona.Identity;

    /// <summary>In the language that it understands. The card suggests it to a visitor who does not know what to ask.</summary>
    public string exampleQuestion = "";
    public bool usePersianPronunciationGuide = true;
    public bool enableConversationMemory = true;

    /// <summary>Higher is more varied, and less robotic.</summary>
    public float chatTemperature = 1.05f;

    /// <summary>Outside rooms; empty for the first one.</summary>
    public string microphoneDevice = "";

    /// <summary>Bluetooth headsets are often quiet.</summary>
    public float micGain = 2.5f;

    /// <summary><see cref="Key.None"/> switches either off.</summary>
    public Key pushToTalkKey = Key.Space, sayHelloKey = Key.F7;

    /// <summary>That of the own object, unless another is given.</summary>
    public SoundSource? audioSource;

    /// <summary>Shows the test panel, except while the user has the tablet out.</summary>
    public bool drawOnGui = true;

    /// <summary>Opens and closes it.</summary>
    public Key testPanelKey = Key.F8;

    private readonly string _logPrefix;

    private protected TalkingCharacter(string logPrefix, string status)
    {
        _logPrefix = logPrefix;
        Status = status;
    }

    /// <summary>For developers, in detail. Visitors are shown the <see cref="State"/>.</summary>
    [NotInScenes] public string Status { get; private set; }

    [NotInScenes] public abstract TalkState State { get; }

    /// <summary>The words of the latest answer, as far as they have come.</summary>
    [NotInScenes] public abstract string Answer { get; }

    /// <summary>It hears all that the user says, and waits for no key.</summary>
    [NotInScenes] public virtual bool IsAlwaysListening => false;

    /// <summary>Of what is being said, for the mouth.</summary>
    [NotInScenes] public LipSyncLevels Voice { get; } = new();

    /// <summary>A button in the room counts as the push-to-talk key, for those who have no keys.</summary>
    [NotInScenes] public bool IsTalkButtonHeld { get; set; }

    /// <summary>The hold button of the test panel.</summary>
    internal bool GuiHoldTalk { get; set; }

    /// <summary>The state while nothing goes on: how the last question ended.</summary>
    internal TalkState Outcome { get; set; }

    private protected bool IsTalkHeld =>
        PlatformKeyboardInput.IsKeyPressed(pushToTalkKey) && CountsNow(pushToTalkKey) || IsTalkButtonHeld || GuiHoldTalk && drawOnGui;

    private protected bool IsOnServer => SceneObject.World.Settings.Device == DeviceKind.Server;

    public void ShowDebugPanel(DebugPanel panel)
    {
        GuiHoldTalk = false;
        if (!drawOnGui || FirstPersonPlayer.HasOwnTabletOut) return;
        ShowTestPanel(panel);
        // In the bar of the title.
        if (panel.At(16, 15, 80, 20).Button(testPanelKey == Key.None ? "Close" : $"Close ({testPanelKey})")) drawOnGui = false;
    }

    private protected abstract void ShowTestPanel(DebugPanel panel);

    internal void SetStatus(string status)
    {
        Status = status;
        Log.Info(_logPrefix + status);
    }

    /// <summary>Gives the source, set so that the voice is never crowded out or bent by movement. Null without one.</summary>
    internal SoundSource? PrepareSource()
    {
        if (audioSource.OrNone() is not { } source) return null;
        source.PlayOnStart = false;
        source.Mute = false;
        source.Priority = 0;
        source.DopplerLevel = 0;
        return source;
    }

    private protected static bool WentDown(Key key) => PlatformKeyboardInput.WasKeyPressedThisFrame(key) && CountsNow(key);

    protected override void OnCreated()
    {
        audioSource = audioSource.OrNone() ?? Find<SoundSource>();
        if (IsOnServer) Enabled = false;
    }

    protected override void Tick()
    {
        if (WentDown(testPanelKey)) drawOnGui = !drawOnGui;
    }

    /// <summary>On any thread, without allocating.</summary>
    private protected void MoveMouth(ReadOnlySpan<float> block, int rate)
    {
        // Made speech is far louder than a microphone: as it is, it would hold the mouth wide open.
        const float Share = 0.35f;
        Span<float> quieter = stackalloc float[Math.Min(block.Length, Sound.BlockFrames)];
        for (var i = 0; i < quieter.Length; i++) quieter[i] = Share * block[i];
        Voice.UpdateLipSyncFromSamples(quieter, rate, now: 0);
    }

    // Whoever types that letter into a note does not mean to ask anything.
    private static bool CountsNow(Key key) => key != Key.None && !WindowsInputGate.IsTypingInUI();
}
