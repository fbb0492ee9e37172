using Kovra.Engine;

namespace Kovra.Npc.GapGpt;

// What a scene may set, besides that which all characters have.
public sealed partial class GapGptVoiceNpc
{
    // ---- the gateway; launch settings win over address and key ----

    [Secret] public string apiBaseUrl = "https://gateway.invalid/v1";

    /// <summary>For a test on the own machine: everybody who downloads a room can read its keys.</summary>
    [Secret] public string apiKey = ServiceAccess.PlaceholderPrefix + "_ME";

    public string sttModel = "gapgpt/whisper-1";
    public string chatModel = "gpt-4o-mini";
    public string ttsModel = "gpt-4o-mini-tts";

    /// <summary>Whisper language code. fa = Persian, en = English. Empty = auto-detect.</summary>
    public string sttLanguage = "fa";

    // ---- chat ----

    public string speakingStyle = DefaultPersona.WrittenStyle;

    /// <summary>If off, identity and speaking style make the system prompt.</summary>
    public bool useCustomInstructions;
    public string customInstructions = "";
    public int maxReplyTokens = 180;

    /// <summary>How many chat messages to keep (user+assistant). 12 ≈ 6 turns.</summary>
    public int maxHistoryMessages = 12;

    /// <summary>Remind the model to use prior turns.</summary>
    public bool rememberFactsAcrossTurns = true;

    // ---- voice ----

    /// <summary>ballad/nova/coral — ballad is often more expressive; try all three.</summary>
    public string ttsVoice = "ballad";

    /// <summary>0.7 to 1.3. Near 1.0 sounds less like slow robot reading.</summary>
    public float ttsSpeed = 1;

    /// <summary>Tiny random speed wobble each turn so speech feels less metronomic.</summary>
    public bool varyTtsSpeedSlightly = true;

    /// <summary>Delivery style for gpt-4o-mini-tts. Affect/pacing matters more than phonetics.</summary>
    public string ttsInstructions = DefaultPersona.Delivery;

    /// <summary>Optional override for the pronunciation guide. Empty = built-in GapGptPersianPronunciationPrompt.</summary>
    public string customPersianPronunciationGuide = "";

    /// <summary>Clean reply text before TTS (strip markdown).</summary>
    public bool prepareTextForPersianTts = true;

    // ---- cleanup of the speech ----

    /// <summary>Off preserves more natural TTS dynamics; on can sound dull/robotic.</summary>
    public bool enableTtsCleanup;
    public float ttsHighPassHz = 60, ttsLowPassHz = 11_000;

    /// <summary>Soft-gate threshold; high values punch holes between words. Keep 0.</summary>
    public float ttsNoiseGate;

    /// <summary>Soft-clip ceiling before normalize (lower = smoother peaks).</summary>
    public float ttsSoftClip = 0.92f;
    public bool ttsNormalize = true;
    public float ttsNormalizeTarget = 0.85f;
    public int ttsFadeSamples = 128;

    /// <summary>Force response_format=pcm (recommended for GapGPT). Off may try WAV.</summary>
    public bool forcePcmTts = true;

    /// <summary>Deprecated — ignored when Force Pcm Tts is on.</summary>
    public bool preferWavTts;

    /// <summary>Assumed rate for raw PCM16 mono (OpenAI/GapGPT default is 24000).</summary>
    public int ttsPcmSampleRate = SpeechRate;
    public bool resampleTtsToDeviceRate = true;

    // ---- the vector database ----

    public bool enableVectorMemory;
    [Secret] public string vectorDbBaseUrl = "";

    /// <summary>Optional Bearer token for the vector API.</summary>
    [Secret] public string vectorDbApiKey = "";
    public string vectorCollection = "kovra-npc";

    /// <summary>POST path for text→search. Body: {collection,text,topK,filter}</summary>
    [Secret] public string vectorQueryPath = "/v1/query";

    /// <summary>POST path for upsert. Body: {collection,id,text,metadata}</summary>
    [Secret] public string vectorUpsertPath = "/v1/upsert";
    public int vectorTopK = 4;
    public int vectorContextMaxChars = 1200;
    public float vectorTimeoutSeconds = 15;

    /// <summary>Optional JSON filter object passed through to the query API.</summary>
    public string vectorFilterJson = "";

    /// <summary>After each reply, upsert a short turn summary into the vector DB.</summary>
    public bool upsertTurnsToVectorDb;

    // ---- streaming ----

    /// <summary>Speak each sentence as soon as it is ready (lower time-to-first-audio).</summary>
    public bool enableSentenceStreaming = true;

    /// <summary>Start speaking while the reply is still generating. Falls back to non-stream chat if the connection drops.</summary>
    public bool useChatTokenStream = true;

    /// <summary>If no .؟! yet, soft-cut the first chunk at this many chars so audio starts sooner. 0 = off.</summary>
    public int liveFirstChunkChars = 40;

    // ---- microphone and playback ----

    /// <summary>The first rate that is tried on a microphone of its own.</summary>
    public int recordSampleRate = 16_000;
    public int maxRecordSeconds = 12;

    /// <summary>Hold PTT while NPC is thinking/speaking to interrupt and start listening.</summary>
    public bool enableBargeIn = true;

    /// <summary>The volume of the source, and so at most 1 in effect.</summary>
    public float playbackGain = 1.2f;

    public void ApplyLessRoboticPresets()
    {
        agentIdentity = DefaultPersona.Identity;
        speakingStyle = DefaultPersona.WrittenStyle;
        ttsInstructions = DefaultPersona.Delivery;
        ttsVoice = "ballad";
        chatTemperature = 1.05f;
        maxReplyTokens = 180;
        ttsSpeed = 1;
        varyTtsSpeedSlightly = true;
        prepareTextForPersianTts = true;
        usePersianPronunciationGuide = true;
        enableTtsCleanup = false;
        ttsNoiseGate = 0;
        forcePcmTts = true;
        preferWavTts = false;
        resampleTtsToDeviceRate = true;
        ttsPcmSampleRate = SpeechRate;
        enableSentenceStreaming = true;
        useChatTokenStream = true;
        SetStatus("Applied less-robotic presets");
    }

    /// <summary>For one speech request.</summary>
    public float ResolveTtsSpeed() =>
        ClampSpeed(ttsSpeed + (varyTtsSpeedSlightly ? 0.07f * (World.Current.Random.NextSingle() - 0.5f) : 0));

    private static float ClampSpeed(float speed) => Math.Clamp(speed, 0.7f, 1.3f);

    private void Validate()
    {
        maxHistoryMessages = Math.Clamp(maxHistoryMessages + maxHistoryMessages % 2, 2, 24);
        maxReplyTokens = Math.Clamp(maxReplyTokens, 32, 512);
        ttsSpeed = ClampSpeed(ttsSpeed);
    }
}
