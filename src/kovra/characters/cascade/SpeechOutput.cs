using System.Threading.Channels;
using Kovra.Engine;
using static System.FormattableString;
using static Kovra.Npc.GapGpt.GapGptVoiceClient;

namespace Kovra.Npc.GapGpt;

/// <summary>
/// The three ways of speaking a reply: whole, chunk by chunk, and live while it is still being written. All run on the main
/// loop. The clip that was started last belongs to this; any other is destroyed by whoever holds it.
/// </summary>
internal sealed class SpeechOutput(GapGptVoiceNpc npc, Func<GapGptVoiceClient> client)
{
    private const string EmptySpeech = "TTS returned empty PCM", Speaking = "Speaking…";
    private const int LiveAttempts = 2, MostClipsAhead = 2;
    private const float RetryPause = 0.12f, QuietestChunk = 0.25f;

    private readonly SpeechClips _clips = new(npc, client);
    private SoundClip? _lastReplyClip;

    /// <summary>Something of this reply was played.</summary>
    public bool HasSpoken { get; private set; }

    /// <summary>Why the last chunk that was left out of this reply could not be spoken, as a status.</summary>
    public string? Trouble { get; private set; }

    private SoundSource? Source => npc.audioSource.OrNone();

    public void ConfigurePlaybackSource()
    {
        if (npc.PrepareSource() is not { } source) return;
        source.Loop = false;
        source.SpatialBlend = 0;
        source.Pitch = 1;
        source.BypassEffects = true;
        source.Volume = npc.playbackGain;
    }

    public void BeginReply()
    {
        HasSpoken = false;
        Trouble = null;
    }

    /// <summary>Comes back as soon as the voice has begun.</summary>
    public async Task SpeakFullReplyAsync(string reply, CancellationToken ct)
    {
        npc.SetStatus(Speaking);
        if (await _clips.SynthesizeAsync(Prepared(reply), "GapGptNpcReply", ct) is not { } clip)
        {
            Trouble = EmptySpeech;
            return;
        }
        Play(clip, npc.playbackGain);
        Log.Info(Invariant($"{LogPrefix}Playing clip len={clip.Seconds}s vol={Source?.Volume}"));
    }

    /// <summary>The next chunk is made while this one is made and played. One that fails is left out.</summary>
    public async Task SpeakSentencesWithPrefetchAsync(IReadOnlyList<string> sentences, CancellationToken ct)
    {
        var next = Fetch(0);
        for (var i = 0; i < sentences.Count && !ct.IsCancellationRequested; i++)
        {
            npc.SetStatus(Speaking);
            Log.Info($"{LogPrefix}Chunk {i + 1}/{sentences.Count}: {sentences[i].Truncate(70)}");
            var current = next;
            next = Fetch(i + 1);
            if (await current is { } clip) await PlayClipBlockingAsync(clip, ct);
        }
        (await next)?.Destroy();

        Task<SoundClip?> Fetch(int index) => index < sentences.Count
            ? SynthesizeSentenceClipAsync(sentences[index], "Chunk TTS failed: ", ct)
            : Task.FromResult<SoundClip?>(null);
    }

    /// <summary>Ends when the queue is complete and all of it was spoken, or quietly with the token.</summary>
    public async Task SpeakLiveQueueAsync(ChannelReader<string> queue, CancellationToken ct)
    {
        // Synchronous, so that a clip is played in the very frame in which it was made.
        var ready = Channel.CreateBounded<SoundClip>(new BoundedChannelOptions(MostClipsAhead) { AllowSynchronousContinuations = true });
        var synthesis = SynthLoopAsync(queue, ready.Writer, ct);
        while (await ready.Reader.WaitToReadAsync(CancellationToken.None) && ready.Reader.TryRead(out var clip))
        {
            if (!ct.IsCancellationRequested) npc.SetStatus(Speaking);
            await PlayClipBlockingAsync(clip, ct);
        }
        await synthesis;
    }

    public void Stop()
    {
        Source?.Stop();
        Source?.Clip = null;
        _lastReplyClip?.Destroy();
        _lastReplyClip = null;
    }

    private async Task SynthLoopAsync(ChannelReader<string> queue, ChannelWriter<SoundClip> ready, CancellationToken ct)
    {
        try
        {
            while (await ready.WaitToWriteAsync(ct))
            {
                if (!await queue.WaitToReadAsync(ct) || !queue.TryRead(out var text)) return;
                Log.Info($"{LogPrefix}Live synth: {text.Truncate(70)}");
                if (await SynthesizeWithRetryAsync(text, ct) is { } clip) ready.TryWrite(clip);
                else if (!ct.IsCancellationRequested) Log.Warning($"{LogPrefix}Dropped chunk after TTS failures: {text.Truncate(40)}");
            }
        }
        catch (OperationCanceledException)
        {
            // The turn is over, and knows it.
        }
        finally { ready.Complete(); }
    }

    private async Task<SoundClip?> SynthesizeWithRetryAsync(string text, CancellationToken ct)
    {
        for (var attempt = 1; ; attempt++)
        {
            var clip = await SynthesizeSentenceClipAsync(text, $"Live TTS failed (try {attempt}): ", ct);
            if (clip != null || attempt == LiveAttempts) return clip;
            if (Trouble is not (null or EmptySpeech)) await WaitAsync(RetryPause, () => false, ct);
        }
    }

    /// <summary>Null for a sentence with nothing to say, for one that failed, and once the turn is cancelled.</summary>
    private async Task<SoundClip?> SynthesizeSentenceClipAsync(string sentence, string warning, CancellationToken ct)
    {
        var text = Prepared(sentence);
        if (text.IsBlank()) return null;
        try
        {
            if (await _clips.SynthesizeAsync(text, "GapGptNpcSent", ct) is { } clip) return clip;
            Log.Warning($"{LogPrefix}Empty PCM from TTS for: {text.Truncate(40)}");
            Trouble = EmptySpeech;
        }
        catch (Exception failure)
        {
            if (ct.IsCancellationRequested) return null;
            Log.Warning(LogPrefix + warning + failure.Message);
            Trouble = $"Error: {failure.Message}";
        }
        return null;
    }

    private async Task PlayClipBlockingAsync(SoundClip clip, CancellationToken ct)
    {
        if (ct.IsCancellationRequested)
        {
            clip.Destroy();
            return;
        }
        Play(clip, Math.Max(npc.playbackGain, QuietestChunk));
        Log.Info(Invariant($"{LogPrefix}Play len={clip.Seconds:F2}s vol={Source?.Volume} playing={npc.IsNpcSpeaking}"));
        // The limit is for an output that has stalled, which would report this clip as playing for ever.
        await WaitAsync(Math.Min(clip.Seconds, 120) + 1, () => !npc.IsNpcSpeaking, ct);
    }

    private void Play(SoundClip clip, float volume)
    {
        Stop();
        ConfigurePlaybackSource();
        _lastReplyClip = clip;
        HasSpoken = true;
        Source?.Volume = volume;
        Source?.Clip = clip;
        Source?.Play();
    }

    private string Prepared(string text) => npc.prepareTextForPersianTts ? CascadePrompts.PrepareTextForPersianTts(text) : text;

    /// <summary>Frame by frame on the world's clock.</summary>
    private static async Task WaitAsync(float mostSeconds, Func<bool> isOver, CancellationToken ct)
    {
        var end = Time.UnscaledNow + mostSeconds;
        while (!ct.IsCancellationRequested && !isOver() && Time.UnscaledNow < end) await Task.Yield();
    }
}
