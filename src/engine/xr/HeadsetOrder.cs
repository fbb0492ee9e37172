namespace Kovra.Engine;

/// <summary>The headset's parts tick before the interface and before the program, so that both see this frame's hands.</summary>
internal static class HeadsetOrder
{
    public const int Tracking = -1300;
    public const int Locomotion = -1200;

    // A hand does one thing at a time, and the first of these three has the first say.
    public const int Touching = -1120;
    public const int Teleporting = -1110;
    public const int Pointing = -1100;

    public const int Carrying = -1050;
}
