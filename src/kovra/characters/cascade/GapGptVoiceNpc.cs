using Kovra.Engine;

namespace Kovra.Npc.GapGpt;

/// <summary>
/// A character in three steps: the question that was spoken while a key was held is transcribed, a chat model answers it,
/// and the answer is made into speech.
/// </summary>
[OnlyOne, Requires(typeof(SoundSource)), OpenToPacks]
public sealed partial class GapGptVoiceNpc : TalkingCharacter
{
    private bool _wasHeld;
    private bool _hasKey;

    public GapGptVoiceNpc() : base(GapGptVoiceClient.LogPrefix, "Hold Space to talk")
    {
        Recorder = new QuestionRecorder(this);
        Conversation = new Conversation(this);
    }

    [NotInScenes] public bool IsNpcSpeaking => audioSource.OrNone() is { IsPlaying: true };

    [NotInScenes] public override string Answer => Conversation.LastNpc;

    [NotInScenes]
    public override TalkState State
    {
        get
        {
            if (Recorder.IsRecording) return TalkState.Listening;
            if (Conversation.IsBusy) return Conversation.Speech.HasSpoken ? TalkState.Speaking : TalkState.Thinking;
            if (IsNpcSpeaking) return TalkState.Speaking;
            return _hasKey ? Outcome : TalkState.NoKey;
        }
    }

    internal QuestionRecorder Recorder { get; }
    internal Conversation Conversation { get; }
    internal string IdleStatus => $"Hold {pushToTalkKey} to talk";

    /// <summary>Answers a typed question. The task ends with the turn, and never fails.</summary>
    public Task RunTextTurnAsync(string userText) => IsActive ? Conversation.RunTextTurnAsync(userText) : Task.CompletedTask;

    public void ClearConversationMemory()
    {
        Conversation.Forget();
        SetStatus("Memory cleared");
    }

    private protected override void ShowTestPanel(DebugPanel panel) => CascadePanel.Show(this, panel);

    protected override void OnCreated()
    {
        base.OnCreated();
        if (IsOnServer) return;
        if (SceneObject.World.Settings.Device == DeviceKind.Editor) Validate();
        if (pushToTalkKey != Key.Space) SetStatus(IdleStatus);
        Conversation.Speech.ConfigurePlaybackSource();
    }

    protected override void OnEnabled()
    {
        _hasKey = ServiceAccess.IsKey(ServiceAccess.ToGateway(apiBaseUrl, apiKey).Key);
        Recorder.ResolveMicMode(silent: true);
    }

    protected override void Tick()
    {
        base.Tick();
        Recorder.ResolveMicMode(silent: true);
        var isHeld = IsTalkHeld;
        var wentDown = isHeld && !_wasHeld;
        _wasHeld = isHeld;

        if (wentDown && enableBargeIn && (Conversation.IsBusy || IsNpcSpeaking)) Conversation.InterruptForBargeIn();
        // Not during a question: the turn would hide the release of the key, and leave the user mute in the room.
        if (WentDown(sayHelloKey) && !Conversation.IsBusy && !Recorder.IsRecording) _ = RunTextTurnAsync(CascadePrompts.Greeting);
        if (wentDown && pushToTalkKey != Key.None && !Conversation.IsBusy) Recorder.BeginCapture();
        if (Recorder.IsRecording) ListenOn(isHeld);
        // A long question ends by itself, but whoever still speaks then does not speak to the room.
        if (!isHeld) Recorder.ReturnToRoom();
        FollowVoice();
    }

    protected override void OnDisabled()
    {
        Recorder.Stop();
        Conversation.Stop();
        Voice.Clear();
        _wasHeld = false;
    }

    private void ListenOn(bool isHeld)
    {
        Recorder.Pull();
        if (isHeld && Recorder.Seconds < maxRecordSeconds) return;
        if (Recorder.FinishCapture() is { } wav) _ = Conversation.RunVoiceTurnAsync(wav);
    }

    private void FollowVoice()
    {
        Span<float> block = stackalloc float[Sound.BlockFrames];
        if (IsNpcSpeaking && audioSource is { Clip: { } clip } source && clip.Read(block, (int)(source.PlayedSeconds * clip.Rate)))
            MoveMouth(block, clip.Rate);
        else Voice.Clear();
    }
}
