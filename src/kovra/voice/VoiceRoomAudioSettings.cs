using Kovra.Engine;

/// <summary>How voices sound in a room. So far only what the room's settings write into it.</summary>
public sealed class VoiceRoomAudioSettings : Behaviour
{
    public bool enableSpatialVoice;
    public bool zoneVoiceIs2D;

    public static VoiceRoomAudioSettings? Instance => Search.First<VoiceRoomAudioSettings>();

    public void ApplyRoomSpatialDistances(float minDistance, float maxDistance) { }
}
