using Kovra.Engine;

namespace Kovra.Npc.Realtime;

public enum RealtimeVoice { Ash, Echo, Verse, Ballad, Alloy, Coral, Sage, Shimmer, Marin, Cedar }

// What a scene may set, besides that which all characters have.
public sealed partial class RealtimeNpcTalker
{
    // ---- the service and the persona; a change counts from the next connect ----

    /// <summary>For a test on the own machine: everybody who downloads a room can read its keys. A launch setting wins over it.</summary>
    [Secret] public string openAiApiKey = "";

    public string model = "gpt-realtime-2.1";
    public RealtimeVoice voice = RealtimeVoice.Shimmer;

    /// <summary>Such as "whisper-1". Without one, the memory holds only what the character said.</summary>
    public string transcriptionModel = "";
    public string inputLanguage = "fa";
    public string speakingStyle = DefaultPersona.SpokenStyle;
    public string voiceDeliveryInstructions = DefaultPersona.Delivery;
    public string persianAccentPrompt = DefaultPersona.Accent;

    /// <summary>Takes the place of the built-in one.</summary>
    public string customPronunciationGuide = "";

    /// <summary>Gathers each reply and plays it at once, instead of as it arrives.</summary>
    public bool bufferFullReplies;

    // ---- memory ----

    public int maxMemoryTurns = 12;

    /// <summary>One on a line.</summary>
    public string persistentFacts = "";

    // ---- the sound of the voice; a change is heard at once ----

    /// <summary>0.6 to 1.5.</summary>
    public float voicePitch = 1;

    /// <summary>Each from 0, which leaves the voice as it is, to 1.</summary>
    public float voiceSoftness, warmth, presence, compression;

    /// <summary>The level below which the voice is silenced, up to 0.05; 0 is off.</summary>
    public float noiseGate;

    /// <summary>Up to 200; 0 is off.</summary>
    public float rumbleHighPassHz;
    public float playbackGain = 1.35f;

    /// <summary>0 sounds the same everywhere, 1 comes from the character.</summary>
    public float spatialBlend3D;
    public float voiceMinDistance = 1.5f, voiceMaxDistance = 14;
    public bool enableReverb;
    public ReverbPreset reverbPreset = ReverbPreset.Room;

    // ---- microphone and keys ----

    public bool startOnEnable = true;

    /// <summary>
    /// Without it the microphone is on until the user mutes it, the room hears the user too, and the service finds the turns.
    /// </summary>
    public bool usePushToTalk = true;
    public float minPushToTalkSeconds = 0.45f;

    /// <summary>Keeps a microphone that is always on from hearing the character's own voice.</summary>
    public bool muteWhileNpcSpeaks = true;
    public Key connectKey = Key.F6;

    public void ApplyTalinPresets()
    {
        voice = RealtimeVoice.Shimmer;
        agentName = DefaultPersona.Name;
        agentIdentity = DefaultPersona.Identity;
        speakingStyle = DefaultPersona.SpokenStyle;
        voiceDeliveryInstructions = DefaultPersona.Delivery;
        usePersianPronunciationGuide = true;
        inputLanguage = "fa";
        bufferFullReplies = false;
        chatTemperature = 1.05f;
        voicePitch = 1.06f;
        voiceSoftness = 0.15f;
        noiseGate = 0;
        rumbleHighPassHz = 70;
        warmth = 0.15f;
        presence = 0.25f;
        compression = 0.25f;
        SetStatus("Applied Talin presets — reconnect (F6) to apply to the live session");
        if (IsConnected) _ = ConnectAsync();
    }
}
