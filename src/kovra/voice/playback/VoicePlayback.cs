using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Plays one voice through the sound source of its object, all the time: silence while nothing is queued.</summary>
public sealed class VoicePlayback : IDisposable
{
    // The mixer plays only so many sources. In a full room those who are saying something go first.
    private const int SpeakingPriority = 32, SilentPriority = 192;
    private const double SecondsOfPriority = 2;
    private const double SecondsUntilStale = 0.25;

    private readonly SoundSource _source;
    private readonly SoundClip _clip;
    private double _lastSpoken = double.NegativeInfinity;
    private int _readsSeen;
    private double _lastRead = Time.UnscaledNow;

    public VoicePlayback(NetworkVoiceChat voice, SoundSource source)
    {
        Buffer = new VoiceJitterBuffer(voice);
        _clip = SoundClip.Streamed("NetworkVoicePlayback", voice.sampleRate, 1, voice.sampleRate, data => Buffer.Read(data));
        _source = source;
        source.PlayOnStart = false;
        source.Loop = true;
        source.DopplerLevel = 0;
        source.Clip = _clip;
        source.Play();
    }

    public VoiceJitterBuffer Buffer { get; }

    public void Tick(bool isSpeaking)
    {
        var now = Time.UnscaledNow;
        if (isSpeaking) _lastSpoken = now;
        Buffer.RoundTrip = NetworkClock.RoundTrip;
        _source.Priority = now - _lastSpoken < SecondsOfPriority ? SpeakingPriority : SilentPriority;

        // A source that is switched off is not read. What piles up meanwhile would be heard late ever after.
        if (Buffer.Reads == _readsSeen && now - _lastRead < SecondsUntilStale) return;
        if (Buffer.Reads == _readsSeen) Buffer.Clear();
        _readsSeen = Buffer.Reads;
        _lastRead = now;
    }

    public void Dispose()
    {
        _source.Clip = null;
        _clip.Destroy();
    }
}
