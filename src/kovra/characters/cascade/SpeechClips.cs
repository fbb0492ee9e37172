using Kovra.Engine;
using static Kovra.Npc.GapGpt.GapGptVoiceClient;

namespace Kovra.Npc.GapGpt;

/// <summary>Gets the clip for a text. Not every gateway takes every option, so plainer requests follow a failed one.</summary>
/// <param name="client">The character's client of the moment; it may be replaced during a turn.</param>
internal sealed class SpeechClips(GapGptVoiceNpc npc, Func<GapGptVoiceClient> client)
{
    /// <summary>At the output's rate, a small file that claims to last for hours would fill the memory.</summary>
    private const float LongestSeconds = 600;

    /// <summary>Null when the gateway answers with less than one sample. The caller destroys the clip.</summary>
    public async Task<SoundClip?> SynthesizeAsync(string text, string clipName, CancellationToken ct)
    {
        ct.ThrowIfCancellationRequested();
        var gateway = client();
        var bytes = await FetchTtsBytesAsync(gateway, text, ct);
        ct.ThrowIfCancellationRequested();
        return bytes.Length < 2 ? null : BuildPlaybackClipFromTtsBytes(bytes, clipName, gateway);
    }

    private async Task<byte[]> FetchTtsBytesAsync(GapGptVoiceClient gateway, string text, CancellationToken ct)
    {
        var instructions = npc.BuildTtsInstructions();
        var speed = npc.ResolveTtsSpeed();
        if (npc.preferWavTts && !npc.forcePcmTts)
            return await Try(Styled("wav"), "WAV TTS failed, trying PCM: ") ?? await Styled("pcm");
        return Logged(await Try(Styled("pcm"), "PCM+style failed, bare PCM: "), "TTS PCM bytes=")
            ?? Logged(await Try(Bare("pcm"), "Bare PCM failed, last resort WAV: "), "TTS bare PCM bytes=")
            ?? await Bare("wav");

        Task<byte[]> Styled(string format) =>
            gateway.SynthesizeSpeechAsync(npc.ttsModel, text, npc.ttsVoice, format, instructions, speed, ct);

        Task<byte[]> Bare(string format) => gateway.SynthesizeSpeechAsync(npc.ttsModel, text, npc.ttsVoice, format, null, 1, ct);

        async Task<byte[]?> Try(Task<byte[]> request, string warning)
        {
            try { return await request; }
            catch (Exception failure) when (!ct.IsCancellationRequested)
            {
                Log.Warning(LogPrefix + warning + failure.Message);
                return null;
            }
        }

        static byte[]? Logged(byte[]? bytes, string what)
        {
            if (bytes != null) Log.Info(LogPrefix + what + bytes.Length);
            return bytes;
        }
    }

    private SoundClip BuildPlaybackClipFromTtsBytes(byte[] audioBytes, string clipName, GapGptVoiceClient gateway)
    {
        var raw = DecodeSpeechAudio(audioBytes, npc.ttsPcmSampleRate, clipName + "Raw", npc.forcePcmTts, gateway.Quote);
        if (raw.Seconds > LongestSeconds) throw new InvalidOperationException("TTS audio is too long.");
        if (!npc.resampleTtsToDeviceRate && !npc.enableTtsCleanup && !npc.forcePcmTts) return raw;
        var clip = GapGptTtsAudioCleaner.BuildSmoothPlaybackClip(raw, clipName, npc.enableTtsCleanup, npc.ttsHighPassHz, npc.ttsLowPassHz,
            npc.ttsNoiseGate, npc.ttsSoftClip, npc.ttsNormalize, npc.ttsNormalizeTarget, npc.ttsFadeSamples);
        raw.Destroy();
        return clip;
    }
}
