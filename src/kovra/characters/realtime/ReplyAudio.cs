using System.Runtime.InteropServices;
using Kovra.Engine;

namespace Kovra.Npc.Realtime;

/// <summary>
/// Decides which of the audio that the service sends is heard, and when. The receive thread tells it what arrives, the main
/// loop what the user does; the audio thread only reads the <see cref="Ring"/>.
/// </summary>
internal sealed class ReplyAudio
{
    private const int RingSeconds = 60, PrimeMilliseconds = 80;

    /// <summary>Ten minutes of a gathered reply. One that never ends would fill the memory.</summary>
    private const int MostReplyBytes = 600 * 2 * TalkingCharacter.SpeechRate;

    private readonly Lock _lock = new();
    private readonly List<byte> _replyPcmBytes = [];

    /// <summary>Replies that were asked for and have not begun.</summary>
    private volatile int _requested;
    private volatile bool _isOpen;

    /// <summary>So many replies are dropped as they arrive, because the user has cancelled them.</summary>
    private int _cancelled;

    public SmoothPcmRing Ring { get; } = new(RingSeconds * TalkingCharacter.SpeechRate, PrimeMilliseconds);

    /// <summary>Gathers each reply and plays it when it is complete.</summary>
    public bool BufferFullReplies { get; set; } = true;

    /// <summary>A reply was asked for, or is still arriving.</summary>
    public bool IsPending => _requested > 0 || _isOpen;

    public void Requested()
    {
        lock (_lock) _requested++;
    }

    /// <summary>The service has answered a request with an error, so one reply less will come.</summary>
    public void Refused()
    {
        lock (_lock)
        {
            if (_requested == 0) return;
            _requested--;
            if (_cancelled > (_isOpen ? 1 : 0)) _cancelled--;
        }
    }

    public void Began()
    {
        lock (_lock)
        {
            _isOpen = true;
            // A service that finds the pauses itself also replies unasked.
            if (_requested > 0) _requested--;
            _replyPcmBytes.Clear();
            if (!BufferFullReplies) Ring.Clear();
        }
    }

    public void Add(byte[] pcm)
    {
        lock (_lock)
        {
            if (_cancelled > 0) return;
            if (!BufferFullReplies) Ring.WritePcm16Le(pcm);
            else if (_replyPcmBytes.Count < MostReplyBytes) _replyPcmBytes.AddRange(pcm);
        }
    }

    /// <summary>Gives the whole reply, if it was gathered and is now in the ring.</summary>
    public float[]? Ended()
    {
        lock (_lock)
        {
            var whole = _isOpen ? SoundSamples.ReadPcm16(CollectionsMarshal.AsSpan(_replyPcmBytes)) : [];
            if (whole.Length > 0) Ring.ReplaceWithFloats(whole);
            if (!BufferFullReplies) Ring.PlayRest();
            // A gathered reply that is too short to be played would count as speech for ever.
            if (!Ring.IsPrimed) Ring.Clear();
            _replyPcmBytes.Clear();
            if (_cancelled > 0) _cancelled--;
            // Last, so that there is no moment in which the reply is neither pending nor in the ring.
            _isOpen = false;
            return whole.Length > 0 ? whole : null;
        }
    }

    /// <summary>The connection is gone. What was streamed until then is still played.</summary>
    public void BrokeOff()
    {
        lock (_lock)
        {
            _requested = _cancelled = 0;
            _isOpen = false;
            Ring.PlayRest();
        }
    }

    /// <summary>Silence at once. The rest of that reply is already on its way, and is dropped as it arrives.</summary>
    public void Cancel()
    {
        lock (_lock)
        {
            _cancelled = _requested + (_isOpen ? 1 : 0);
            _replyPcmBytes.Clear();
            Ring.Clear();
        }
    }
}
