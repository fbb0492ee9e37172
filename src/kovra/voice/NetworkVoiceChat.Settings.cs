using Kovra.Engine;

// What a template can set. The parts of the voice read these from here.
public sealed partial class NetworkVoiceChat
{
    // Capture
    public int microphoneClipLengthSec = 1;
    public bool autoStartMic = true;

    /// <summary>When blank, the one that the user chose in the settings.</summary>
    public string preferredMicrophone = "";

    // Network
    /// <summary>So many frames are collected and leave together, each still as a packet of its own.</summary>
    public int framesPerPacket = 1;
    public int maxNetworkMessageBytes = 1200;

    /// <summary>Bits a second; 16000 to 32000 suit a voice.</summary>
    public int opusBitrate = 24000;

    // Playback
    public int playbackBufferSamples = 48000;

    /// <summary>A voice is heard ten frames later than this at most, and a round trip.</summary>
    public int targetJitterFrames = 2;

    /// <summary>Playback starts when so many frames are queued. Each adds 20 ms of delay, and rides out as much jitter.</summary>
    public int startFrames = 1;

    public int fadeSamples = 256;

    // Voice activity detection; the thresholds are RMS levels
    public bool useVoiceActivation;
    public float vadOpenThreshold = 0.015f;
    public float vadCloseThreshold = 0.008f;
    public float vadAttackSeconds = 0.05f;
    public float vadReleaseSeconds = 0.2f;
    public float gateFadeSeconds = 0.02f;

    // Filters, in hertz
    public bool useFilters;
    public float highPassCutoff = 120;
    public float lowPassCutoff = 7000;

    // Only for rooms without settings of their own
    public bool use3DAudio;
    public float minDistance = 1;
    public float maxDistance = 20;

    // Monitoring
    /// <summary>The owner hears the own voice.</summary>
    public bool localLoopbackMonitor;

    /// <summary>Logs the microphones, every hundredth packet, and each packet that may not be heard.</summary>
    public bool logDevices = true;
    public bool debugLogs;

    /// <summary>That of the microphone on the owner's copy. All others play at 48 kHz, whatever arrives.</summary>
    [NotInScenes] public int sampleRate { get; private set; } = 48000;
    [NotInScenes] public int frameSize => VoiceOpusCodec.FrameSizeForSampleRate(sampleRate);
    [NotInScenes] public int PacketBufferCapacity => frameSize * Math.Max(1, framesPerPacket);

    private void ClampSettings()
    {
        microphoneClipLengthSec = Math.Max(microphoneClipLengthSec, 1);
        playbackBufferSamples = Math.Max(playbackBufferSamples, 12 * frameSize);
        targetJitterFrames = Math.Max(targetJitterFrames, 2);
        startFrames = Math.Clamp(startFrames, 1, 10);
        fadeSamples = Math.Max(fadeSamples, 128);
        gateFadeSeconds = Math.Max(gateFadeSeconds, 0.04f);
    }
}
