/*
 * Feeds reply audio into the talker's sound source through a looping, streamed mono clip. SetUp
 * comes first, since it gives the source that clip and the callback that fills it; Start then sets
 * it playing. ApplySpatialAndReverb copies the current settings and can be repeated when they
 * change, and Release destroys the clip.
 */
using Kovra.Engine;

namespace Kovra.Npc.Realtime;

/// <summary>Keeps the character's sound source in line with its settings. It plays one endless clip, silent between replies.</summary>
internal sealed class ReplyPlayback(RealtimeNpcTalker npc)
{
    private SoundClip? _clip;
    private ReverbFilter? _reverbFilter;

    public VoiceCharacterFilter Filter { get; } = new(npc);

    private SoundSource? Source => npc.audioSource.OrNone();

    public void SetUp(Action<float[]> onAudioRead)
    {
        if (npc.PrepareSource() is not { } source) return;
        source.Loop = true;
        source.Volume = 1;
        source.Clip = _clip = SoundClip.Streamed("RealtimeNpcOut", Sound.Rate, 1, Sound.Rate, onAudioRead);
    }

    public void Start()
    {
        if (Source is { IsPlaying: false } source) source.Play();
    }

    public void ApplySpatialAndReverb()
    {
        if (Source is not { } source) return;
        source.Pitch = Math.Clamp(npc.voicePitch, 0.6f, 1.5f);
        source.SpatialBlend = npc.spatialBlend3D;
        source.RollOff = RollOff.Logarithmic;
        source.MinDistance = Math.Max(0.1f, npc.voiceMinDistance);
        // Keeps the range at least half a metre wide: a minimum of 2 and a maximum of 1 give 2.5.
        source.MaxDistance = Math.Max(npc.voiceMinDistance + 0.5f, npc.voiceMaxDistance);

        // Looks again if the remembered filter was removed. One is added only when reverb is
        // wanted; otherwise an existing one is just switched off.
        _reverbFilter = _reverbFilter.OrNone() ?? source.SceneObject.Find<ReverbFilter>();
        if (npc.enableReverb) _reverbFilter ??= source.SceneObject.Add<ReverbFilter>();
        _reverbFilter?.Enabled = npc.enableReverb;
        _reverbFilter?.Preset = npc.reverbPreset;
    }

    public void Release() => _clip?.Destroy();
}
