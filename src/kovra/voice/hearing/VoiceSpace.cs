using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Whether a voice is flat or comes from its speaker. The room's settings go first, then its audio settings, then those of the voice.
/// </summary>
public static class VoiceSpace
{
    public const float MouthHeight = 1.6f;

    private const float FarthestFromParent = 2;

    /// <summary>Asked for every voice and every packet, and it takes a search through the realms: so once a frame.</summary>
    public static bool Is3D
    {
        get
        {
            var mode = World.Current.Service<Mode>();
            if (mode.Frame != Time.Frame) mode.Is3D = KovraRoomSettings.Use3DVoice;
            mode.Frame = Time.Frame;
            return mode.Is3D;
        }
    }

    public static void ApplyTo(SoundSource source, NetworkVoiceChat voice)
    {
        if (VoiceRoomAudioSettings.Instance is { } audio) audio.ApplyToAudioSource(source, voice.VoiceZoneId);
        else if (KovraRoomSettings.Instance is { } room)
        {
            if (Is3D) Apply3DSpatialToAudioSource(source, room.voice3DMinDistance, room.voice3DMaxDistance, RollOff.Linear);
            else source.SpatialBlend = 0;
        }
        else
        {
            Apply3DSpatialToAudioSource(source, voice.minDistance, voice.maxDistance, RollOff.Logarithmic);
            if (!voice.use3DAudio || voice.VoiceZoneId != 0) source.SpatialBlend = 0;
        }
    }

    public static void Apply3DSpatialToAudioSource(SoundSource source, float minDistance, float maxDistance, RollOff rollOff)
    {
        source.SpatialBlend = 1;
        source.MinDistance = minDistance;
        source.MaxDistance = maxDistance;
        source.RollOff = rollOff;
        source.DopplerLevel = 0;
    }

    public static void AlignVoiceTransformForSpatialAudio(NetworkVoiceChat voice)
    {
        if (!IsChild(voice) || voice.Transform.LocalPosition.Length() < FarthestFromParent) return;
        voice.Transform.LocalPosition = new Vector3(0, MouthHeight, 0);
        VoiceZoneDebug.Log($"Re-aligned VoiceChat local position on {voice.Transform.Parent!.Name}");
    }

    public static void FollowSpeaker(NetworkVoiceChat voice)
    {
        if (Is3D && IsChild(voice)) voice.Transform.Position = VoiceAudibility.GetSpeakerWorldPosition(voice);
    }

    // A voice on the speaker's own object stays where it is, or the whole speaker would climb.
    private static bool IsChild(NetworkVoiceChat voice) => voice.NetworkObject is { } identity && identity.SceneObject != voice.SceneObject;

    private sealed class Mode
    {
        public long Frame = -1;
        public bool Is3D;
    }
}
