using Kovra.Engine;

/// <summary>Opens mouth and jaw with the player's voice: wide for the low tones of vowels, a little for hissing.</summary>
[OnlyOne]
public sealed class SimpleLipSync : Behaviour
{
    public string mouthOpenBlendShapeName = "mouthOpen";

    /// <summary>Empty for a face without a jaw.</summary>
    public string jawOpenBlendShapeName = "jawOpen";

    /// <summary>The largest weights, of 100.</summary>
    public float maxMouthOpen = 72, maxJawOpen = 45;

    /// <summary>How quickly the voice is followed up and down.</summary>
    public float attackSpeed = 42, releaseSpeed = 30;
    public float outputSmoothTime = 0.045f;

    /// <summary>Below 1, a quiet voice opens the mouth more than its share.</summary>
    public float responseCurve = 0.72f;

    /// <summary>The level that a faint voice is lifted towards; 0 for none.</summary>
    public float speakingFloor = 0.12f;

    /// <summary>That of the player above, unless another one is given.</summary>
    public NetworkVoiceChat? voiceChat;

    /// <summary>For a face that belongs to no player.</summary>
    [NotInScenes] public LipSyncLevels? OwnVoice { get; set; }

    private readonly FaceShapes _mouthShapes = new(), _jawShapes = new();
    private DampedValue _envelope, _low, _mid, _high, _mouth, _jaw;

    private float FallTime => MathF.Max(1.35f / releaseSpeed, 0.01f);

    /// <summary>For when the avatar got other meshes. The mouth closes, and follows the voice from there.</summary>
    public void RefreshBlendshapes()
    {
        var parts = SceneObject.Skins();
        _mouthShapes.Bind(parts, mouthOpenBlendShapeName);
        _jawShapes.Bind(parts, jawOpenBlendShapeName);
        if (_mouthShapes.Count > 0)
            Log.Info($"[SimpleLipSync] Cached {_mouthShapes.Count} '{mouthOpenBlendShapeName}' blendshape(s) on '{Name}'.");
        else
            Log.Warning($"[SimpleLipSync] No blendshape '{mouthOpenBlendShapeName}' under '{Name}'. "
                + "Ensure the loaded avatar GLB includes morph targets (mouthOpen).");
        (_mouth, _jaw) = (default, default);
        _mouthShapes.SetWeight(0);
        _jawShapes.SetWeight(0);
    }

    protected override void OnCreated() => voiceChat = voiceChat.OrNone() ?? NetworkVoiceChat.ResolveFor(this);

    protected override void OnStarted()
    {
        RefreshBlendshapes();
        // On a room server nobody sees faces.
        if (SceneObject.World.Settings.Device == DeviceKind.Server) Enabled = false;
    }

    protected override void LateTick()
    {
        var voice = voiceChat.OrNone();
        var loudness = MathF.Pow(Clamp01(Listen(ref _envelope, voice?.LipSyncLevel ?? OwnVoice?.Level)), responseCurve);
        var vowel = Clamp01(1.1f * Listen(ref _low, voice?.LipSyncLowBand ?? OwnVoice?.Low)
            + 0.45f * Listen(ref _mid, voice?.LipSyncMidBand ?? OwnVoice?.Mid));
        var hiss = Clamp01(1.05f * Listen(ref _high, voice?.LipSyncHighBand ?? OwnVoice?.High));
        loudness = LiftFaintSpeech(loudness, hiss);

        _mouthShapes.SetWeight(Open(ref _mouth, maxMouthOpen * Clamp01(0.18f * hiss + loudness * (0.55f + 0.45f * vowel))));
        _jawShapes.SetWeight(Open(ref _jaw, maxJawOpen * Clamp01(0.12f * hiss + loudness * (0.35f + 0.65f * vowel))));
    }

    private float Listen(ref DampedValue follower, float? level) =>
        follower.Follow(level ?? 0, MathF.Max(1.1f / attackSpeed, 0.008f), FallTime, Time.Delta);

    private float Open(ref DampedValue weight, float target) => weight.Follow(target, 0.75f * outputSmoothTime, FallTime, Time.Delta);

    private float LiftFaintSpeech(float loudness, float hiss)
    {
        var presence = loudness + 0.22f * hiss;
        if (presence <= 0.04f || speakingFloor <= 0) return loudness;
        var share = Scalars.Lerp(0.03f, 0.14f, Scalars.SmoothStep(presence));
        return Scalars.Lerp(loudness, MathF.Max(loudness, speakingFloor), share);
    }

    private static float Clamp01(float value) => Math.Clamp(value, 0, 1);
}
