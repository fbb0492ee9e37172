using Kovra.Engine;
using static System.FormattableString;
using static Kovra.Npc.Realtime.OpenAIRealtimeSession;

namespace Kovra.Npc.Realtime;

/// <summary>A character on a realtime speech service: the user's voice goes up as it is spoken, and the answer plays as it comes.</summary>
[OnlyOne, Requires(typeof(SoundSource)), OpenToPacks]
public sealed partial class RealtimeNpcTalker : TalkingCharacter
{
    /// <summary>With more than 50 ms queued, it counts as speaking.</summary>
    private const int SpeakingSamples = 1200;

    private readonly ReplyPlayback _playback;
    private volatile OpenAIRealtimeSession? _session;
    private bool _connecting;
    private bool _hasKey;
    private bool _wasTalkHeld;

    /// <summary>Grows with each disconnect. A connect that finds another number after a wait is no longer wanted.</summary>
    private int _connection;

    public RealtimeNpcTalker() : base(LogPrefix, "Idle")
    {
        _playback = new ReplyPlayback(this);
        Feed = new MicrophoneFeed(this);
        Memory = new AgentMemory(this);
    }

    [NotInScenes] public RealtimeVoice CurrentVoice => voice;
    [NotInScenes] public bool IsConnected => _session is { IsConnected: true };
    [NotInScenes] public bool IsPushToTalkHeld { get; private set; }
    [NotInScenes] public bool IsNpcSpeaking => _session is { PlaybackQueuedSamples: > SpeakingSamples };
    [NotInScenes] public AgentMemory Memory { get; }
    [NotInScenes] public override string Answer => _session?.LastAssistantTranscript ?? "";

    [NotInScenes] public override bool IsAlwaysListening => !usePushToTalk && !HasLostService;

    [NotInScenes]
    public override TalkState State => _session switch
    {
        _ when Feed.IsAsking => TalkState.Listening,
        { IsReplyPending: true } => IsNpcSpeaking ? TalkState.Speaking : TalkState.Thinking,
        _ when IsNpcSpeaking => TalkState.Speaking,
        _ when _connecting || Feed.IsQuestionWaiting => TalkState.Connecting,
        null => _hasKey ? TalkState.Offline : TalkState.NoKey,
        { IsSessionReady: false } when !HasLostService => TalkState.Connecting,
        _ => Outcome,
    };

    internal OpenAIRealtimeSession? Session => _session;
    internal MicrophoneFeed Feed { get; }

    /// <summary>It hears nothing any more, until somebody asks it or connects it.</summary>
    private bool HasLostService =>
        !_connecting && _session is { IsSessionReady: false } session && (Outcome == TalkState.Failed || !session.IsConnected);

    public static string VoiceToApiId(RealtimeVoice voice) => voice.ToString().ToLowerInvariant();

    /// <summary>Only its form; whether it is good, the service decides.</summary>
    public bool HasValidApiKey()
    {
        var key = ServiceAccess.ToRealtime(openAiApiKey).Key.TrimmedOr("");
        return ServiceAccess.IsKey(key) && key.StartsWith(ServiceAccess.KeyPrefix, StringComparison.OrdinalIgnoreCase) && key.Length > 20;
    }

    /// <summary>With a new session and fresh instructions. It never fails: the status tells.</summary>
    public async Task ConnectAsync()
    {
        if (_connecting || !IsActive) return;
        _hasKey = HasValidApiKey();
        if (!_hasKey)
        {
            ExplainMissingKey();
            return;
        }
        var closing = DisconnectAsync();
        var connection = _connection;
        _connecting = true;
        Outcome = TalkState.Ready;
        await closing;
        if (connection != _connection) return;

        var failure = await OpenSessionAsync();
        if (connection != _connection) return;
        _connecting = false;
        // What the session had to say comes before what is said here.
        _session?.PumpMainThread();
        if (failure == null)
        {
            Feed.StartMicrophone();
            _playback.Start();
            return;
        }
        Outcome = TalkState.Failed;
        SetStatus($"Connect failed: {failure.Message}");
        Log.Error(LogPrefix + failure);
    }

    /// <summary>Also ends a connect that is still waiting. The session is let go at once; the task waits for its close handshake.</summary>
    public async Task DisconnectAsync()
    {
        var connection = ++_connection;
        var session = _session;
        _session = null;
        _connecting = false;
        IsPushToTalkHeld = false;
        Feed.StopMicrophone();
        if (session != null) await session.DisconnectAsync();
        if (connection == _connection) SetStatus("Disconnected");
    }

    public void SetVoice(RealtimeVoice newVoice, bool reconnectIfConnected)
    {
        voice = newVoice;
        SetStatus($"Voice set to {VoiceToApiId(voice)}");
        if (reconnectIfConnected && IsConnected) _ = ConnectAsync();
    }

    private protected override void ShowTestPanel(DebugPanel panel) => RealtimePanel.Show(this, panel);

    internal void ToggleConnection() => _ = IsConnected ? DisconnectAsync() : ConnectAsync();

    /// <summary>Not during a question or an answer: the service refuses a second reply, and the user would lose the first.</summary>
    internal void Greet(string request)
    {
        if (_session is not { IsConnected: true, IsReplyPending: false } session || Feed.IsAsking) return;
        Outcome = TalkState.Ready;
        _ = session.SendTextAsync(request);
    }

    protected override void OnCreated()
    {
        base.OnCreated();
        if (!IsOnServer) _playback.SetUp(OnAudioRead);
    }

    protected override void OnEnabled()
    {
        _hasKey = HasValidApiKey();
        if (!startOnEnable) return;
        if (_hasKey) _ = ConnectAsync();
        else SetStatus("Paste OpenAI API key in Inspector (Open Ai Api Key), then Connect");
    }

    protected override void Tick()
    {
        base.Tick();
        _session?.PumpMainThread();
        _playback.ApplySpatialAndReverb();
        var isHeld = IsTalkHeld;
        // A phone and a headset have no connect key: whoever asks after the service has gone gets a new connection.
        var asksAgain = isHeld && !_wasTalkHeld && HasLostService;
        _wasTalkHeld = isHeld;
        if (WentDown(connectKey)) ToggleConnection();
        else if (asksAgain) _ = ConnectAsync();
        if (WentDown(sayHelloKey)) Greet("Hello! Please greet me briefly as an NPC.");

        var ready = !_connecting && _session is { IsSessionReady: true } session ? session : null;
        var isServed = _connecting || _session != null && !HasLostService;
        IsPushToTalkHeld = isHeld && isServed;
        Feed.Tick(ready, isServed);
    }

    protected override void OnDisabled() => _ = DisconnectAsync();

    protected override void OnDestroyed() => _playback.Release();

    private async Task<Exception?> OpenSessionAsync()
    {
        var access = ServiceAccess.ToRealtime(openAiApiKey);
        // Only the current session is pumped, so one that was let go needs no unsubscribing.
        var session = _session = new OpenAIRealtimeSession { ServiceBaseUrl = access.Address, BufferFullReplies = bufferFullReplies };
        session.StatusChanged += SetStatus;
        session.ReplyAudioReady += OnReplyAudioReady;
        session.UserTranscriptCompleted += Memory.OnUserTranscriptDone;
        session.AssistantTranscriptCompleted += Memory.OnAssistantTranscriptDone;
        session.Disconnected += () => SetStatus("Disconnected");
        session.Failed += () => Outcome = TalkState.Failed;
        session.SpeechStarted += () => Outcome = TalkState.Ready;
        try
        {
            await session.ConnectAsync(access.Key, model, VoiceToApiId(voice), this.BuildAgentInstructions(), useLegacySessionShape: false,
                manualTurnDetection: usePushToTalk, inputLanguage, transcriptionModel);
            return null;
        }
        catch (Exception failure) { return failure; }
    }

    private void ExplainMissingKey()
    {
        SetStatus($"Missing OpenAI key — select NPC, paste {ServiceAccess.KeyPrefix}... into Open Ai Api Key");
        Log.Error($"""
            {LogPrefix}No OpenAI API key set.
            1. Find the object "{Name}" in the scene.
            2. Paste a key of the realtime service into its openAiApiKey or, better, into the launch setting KOVRA_REALTIME_KEY.
            3. Keys of the gateway do not work for the realtime WebSocket.
            """);
    }

    private void OnReplyAudioReady(float[] samples)
    {
        _playback.Start();
        SetStatus($"NPC speaking… ({agentName})");
        var seconds = (float)samples.Length / SampleRate;
        Log.Info(Invariant($"{LogPrefix}Ring playback ready: {samples.Length} samples ({seconds:F2}s) as {agentName}"));
    }

    // On the audio thread.
    private void OnAudioRead(float[] data)
    {
        if (_session is { } session)
        {
            session.ReadPlaybackResampled(data, 1, Sound.Rate);
            _playback.Filter.ApplyVoiceCharacter(data);
        }
        else Array.Clear(data);
        MoveMouth(data, Sound.Rate);
    }
}
