/// <summary>What the user's two sliders, each from 0 to 2, do to the voice. Where they stand at first they change nothing.</summary>
public readonly record struct MicrophoneLevels
{
    public const float UsualSetting = 1.4f;
    private const float HighestSetting = 2;

    // Of a keyboard, a fan or people in the next room. A voice at the microphone has a level of 0.05 or more.
    private const float LoudestNoise = 0.04f;

    public MicrophoneLevels(float micVolume, float micGate)
    {
        // Squared, since ears judge by ratios: from silence up to twice the strength, and slowly where noise is faint.
        Gain = MathF.Pow(micVolume / UsualSetting, 2);
        Noise = LoudestNoise * MathF.Pow(Math.Max(micGate - UsualSetting, 0) / (HighestSetting - UsualSetting), 2);
    }

    public static MicrophoneLevels Stored => new(ClientSessionManager.MicVolume, ClientSessionManager.MicGate);

    public float Gain { get; }

    /// <summary>What is quieter is not sent; at 0 everything is.</summary>
    public float Noise { get; }
}
