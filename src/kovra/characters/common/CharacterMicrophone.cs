using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Npc;

/// <summary>
/// Where a character hears the user. In a room that is the voice chat, which owns the microphone; elsewhere it opens
/// one of its own. Main loop only.
/// </summary>
/// <param name="hear">Gets one channel of samples and their rate, while <see cref="IsCapturing"/>. It copies what it keeps.</param>
internal sealed class CharacterMicrophone(Action<ReadOnlySpan<float>, int> hear)
{
    private const int RoomRate = 48_000, LongestRead = 2048;

    private readonly float[] _read = new float[LongestRead];
    private Recording? _own;
    private RecordingReader? _reader;
    private bool _isAsked;

    /// <summary>The voice chat is the source.</summary>
    public bool IsShared { get; private set; }

    public bool HasSource => IsShared || _own != null;

    /// <summary>Without it, what is heard is dropped.</summary>
    public bool IsCapturing { get; set; }

    public int Rate { get; private set; } = RoomRate;

    /// <summary>Frames of the voice chat since <see cref="BeginQuestion"/>.</summary>
    public int SharedFrames { get; private set; }

    public string DeviceName => _own?.Microphone ?? "";

    /// <summary>Also before the own player and its voice chat have come.</summary>
    public static bool IsInRoom => NetworkClient.Active || FindAnyVoiceChat() != null;

    /// <summary>Then only a key that is held opens an ear, and none that is always open.</summary>
    public static bool IsUserMuted => NetworkVoiceChat.Local is { HoldsBackFrames: true };

    private static ref int OpenQuestions => ref World.Current.Service<Questions>().Open;

    public static NetworkVoiceChat? FindAnyVoiceChat() => Search.First<NetworkVoiceChat>();

    public void UseRoom()
    {
        if (IsShared) return;
        StopOwn();
        NetworkVoiceChat.LocalPcmFrame.AddListener(OnSharedRoomMicFrame);
        IsShared = true;
        Rate = RoomRate;
    }

    public void LeaveRoom()
    {
        NetworkVoiceChat.LocalPcmFrame.RemoveListener(OnSharedRoomMicFrame);
        IsShared = false;
    }

    /// <summary>At the first of the rates that the device takes. Answers with what went wrong, or null.</summary>
    public string? StartOwn(string device, int seconds, params ReadOnlySpan<int> rates)
    {
        StopOwn();
        if (Microphones.Names.Count == 0) return "No microphone found";
        foreach (var rate in rates) _own ??= Microphones.Start(string.IsNullOrEmpty(device) ? Microphones.Names[0] : device, seconds, rate);
        if (_own == null) return "Failed to start microphone";
        Rate = _own.Rate;
        _reader = new RecordingReader(_own);
        return null;
    }

    public void StopOwn()
    {
        _own?.Stop();
        _own = null;
        _reader = null;
    }

    /// <summary>From now on the character hears the user, and the room does not.</summary>
    public void BeginQuestion()
    {
        SharedFrames = 0;
        _reader?.Skip();
        IsCapturing = true;
        NetworkVoiceChat.SuppressNetworkTransmit = true;
        if (_isAsked) return;
        _isAsked = true;
        OpenQuestions++;
    }

    public void EndQuestion()
    {
        IsCapturing = false;
        if (!_isAsked) return;
        _isAsked = false;
        // Another character may still be listening, and the room must not hear the rest of that question.
        if (--OpenQuestions == 0) NetworkVoiceChat.SuppressNetworkTransmit = false;
    }

    /// <summary>Takes what the own microphone has recorded since the last call. The voice chat brings its frames by itself.</summary>
    public void Pull()
    {
        while (_reader?.Read(_read) is > 0 and var count)
            if (IsCapturing) hear(_read.AsSpan(0, count), Rate);
    }

    public void Stop()
    {
        EndQuestion();
        LeaveRoom();
        StopOwn();
    }

    private void OnSharedRoomMicFrame(float[]? frame, int count, int rateHz)
    {
        if (!IsCapturing || frame == null || count <= 0) return;
        SharedFrames++;
        if (rateHz > 0) Rate = rateHz;
        hear(frame.AsSpan(0, count), Rate);
    }

    /// <summary>Of all characters of a world.</summary>
    private sealed class Questions
    {
        public int Open;
    }
}
