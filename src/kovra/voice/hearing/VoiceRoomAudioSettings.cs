/*
 * Turns a room's voice settings into the blend, distances and spread of a voice's sound source.
 * While an instance exists, VoiceSpace.ApplyTo passes sources to ApplyToAudioSource, which picks
 * flat or 3D. The instance that registers first is the one in force, and a duplicate leaves
 * OnStarted at once. Creation and start both run the zone bootstrap; the start then applies the
 * room's voice mode and reports the state.
 */
using Kovra.Engine;

/// <summary>
/// How voices sound in a room, and whether its voice zones count. Where the room has <see cref="KovraRoomSettings"/>, those
/// choose between flat and 3D, and give the distances.
/// </summary>
[Order(-100), OpenToScripts, OpenToPacks]
public sealed class VoiceRoomAudioSettings : Behaviour
{
    private const float SmallestDistance = 0.1f;

    public bool enableSpatialVoice = true;
    public float spatialMinDistance = 1;
    public float spatialMaxDistance = 5;

    /// <summary>Only kept: voices always fade linearly.</summary>
    public RollOff spatialRolloff = RollOff.Logarithmic;

    /// <summary>Degrees.</summary>
    public float spatialSpread = 90;
    public bool enableVoiceZones = true;
    public bool zoneVoiceIs2D;

    /// <summary>Only kept: <see cref="VoiceZoneDebug.SetEnabled"/> is what switches the diagnosis on.</summary>
    public bool debugVoiceZones = true;

    public static VoiceRoomAudioSettings? Instance => SceneSingleton.Get<VoiceRoomAudioSettings>();

    [NotInScenes] public float SpatialMaxDistance => spatialMaxDistance;
    [NotInScenes] public bool ShouldUseZoneFiltering => enableVoiceZones;

    public void ApplyToAudioSource(SoundSource? source, int voiceZoneId)
    {
        if (source == null) return;
        // Without room settings, zoneVoiceIs2D makes a voice in zone 3 flat, while one in zone 0
        // stays 3D as long as enableSpatialVoice is on.
        var is3D = KovraRoomSettings.Instance != null ? VoiceSpace.Is3D : enableSpatialVoice && !(voiceZoneId > 0 && zoneVoiceIs2D);
        if (is3D) ApplySpatial3D(source);
        else source.SpatialBlend = 0;
    }

    public void ApplySpatial3D(SoundSource source)
    {
        VoiceSpace.Apply3DSpatialToAudioSource(source, spatialMinDistance, spatialMaxDistance, RollOff.Linear);
        // Apply3DSpatialToAudioSource does not touch the spread, so it is set here.
        source.Spread = spatialSpread;
    }

    public void ApplyRoomSpatialDistances(float minDistance, float maxDistance)
    {
        // The near distance is settled first because the far one is measured from it: 0 and 0
        // become 0.1 and 0.2, so the range is not empty.
        spatialMinDistance = Math.Max(minDistance, SmallestDistance);
        spatialMaxDistance = Math.Max(maxDistance, spatialMinDistance + SmallestDistance);
    }

    public void ApplyBootstrapDefaults()
    {
        enableSpatialVoice = true;
        enableVoiceZones = true;
        zoneVoiceIs2D = false;
        spatialRolloff = RollOff.Logarithmic;
        spatialSpread = 90;
        // Leaves a far distance of 2, not the 5 that the field starts with.
        ApplyRoomSpatialDistances(1, 2);
    }

    protected override void OnCreated()
    {
        if (SceneSingleton.TryRegister(this)) VoiceZoneRuntimeBootstrap.Apply();
        else Log.Warning("[VoiceRoomAudioSettings] Duplicate instance — keeping the first.");
    }

    protected override void OnStarted()
    {
        if (Instance != this) return;
        VoiceZoneRuntimeBootstrap.Apply();
        KovraRoomSettings.ApplyRoomVoiceMode();
        VoiceZoneDebug.Log($"Room audio started: spatial={enableSpatialVoice} maxDist={spatialMaxDistance} "
            + $"zones={enableVoiceZones} debug={debugVoiceZones}");
        VoiceZoneDebug.Log($"Scene has {Search.All<VoiceZone>().Count} VoiceZone component(s).");
        VoiceZoneRuntimeBootstrap.OnRoomSceneReady();
        VoiceZoneDebugHud.Instance?.DumpFullStatus();
    }
}
