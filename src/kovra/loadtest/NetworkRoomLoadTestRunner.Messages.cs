using System.Diagnostics.CodeAnalysis;
using System.Runtime.InteropServices;
using Kovra.Netcode;

// What a test client asks of the room server, and the one thing that it is told.
public sealed partial class NetworkRoomLoadTestRunner
{
    /// <summary>So many people in the room, real ones included.</summary>
    [NetworkMessage]
    public partial struct BenchmarkSpawnMessage
    {
        public int playerCount;

        /// <summary>Further moving parts of each bot, as the bones of a headset's body are.</summary>
        public int boneNetworkTransformCount;

        /// <summary>Seconds; 0 leaves it to the server.</summary>
        public float boneSyncInterval;
    }

    [NetworkMessage] public partial struct BenchmarkClearBotsMessage;

    [NetworkMessage]
    public partial struct BenchmarkVoiceLoadMessage
    {
        public bool enabled;

        /// <summary>Of each bot; 0 leaves it to the server.</summary>
        public float packetsPerSecond;
    }

    /// <summary>After the switch, the members of <see cref="MeetingSimulationSettings"/> in their order.</summary>
    [NetworkMessage, StructLayout(LayoutKind.Sequential)]
    public partial struct BenchmarkMeetingSimMessage
    {
        public bool enabled;
        public float syncInterval;
        public float voicePacketsPerSecond;
        public float activeSpeakerRatio;
        public float talkMinSeconds;
        public float talkMaxSeconds;
        public float silentMinSeconds;
        public float silentMaxSeconds;
        public float lookJitterDegrees;
        public float lookJitterInterval;
        public float moveRadius;
        public float moveSpeed;
        public float moveActiveRatio;
        public float walkMinSeconds;
        public float walkMaxSeconds;
        public float seatedBetweenWalksMin;
        public float seatedBetweenWalksMax;

        [UnscopedRef] internal Span<float> Values => MemoryMarshal.CreateSpan(ref syncInterval, 16);
    }

    /// <summary>A number of 0 leaves a bot as it is.</summary>
    [NetworkMessage]
    public partial struct BenchmarkHardStressMessage
    {
        public bool enabled;
        public bool enableVoice;
        public bool enableMovement;
        public bool enableBoneStress;
        public float moveSpeed;
        public float boundsRadius;
        public float syncInterval;
        public float directionChangeMinSeconds;
        public float directionChangeMaxSeconds;
        public float voicePacketsPerSecond;
        public int boneNetworkTransformCount;
        public float boneSyncInterval;
    }

    /// <summary>The server's answer, in words for the panel.</summary>
    [NetworkMessage] public partial struct BenchmarkStatusMessage { public string message; }

    public static MeetingSimulationSettings MessageToMeetingSettings(BenchmarkMeetingSimMessage message)
    {
        var settings = new MeetingSimulationSettings();
        message.Values.CopyTo(settings.Values);
        return settings;
    }

    public static BenchmarkMeetingSimMessage MeetingSettingsToMessage(bool enabled, MeetingSimulationSettings settings)
    {
        var message = new BenchmarkMeetingSimMessage { enabled = enabled };
        settings.Values.CopyTo(message.Values);
        return message;
    }
}
