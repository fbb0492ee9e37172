/// <summary>
/// The kinds of device. Client and room server tell each other these numbers, so they never change. A number without a
/// name here is a platform that nothing in Kovra asks for.
/// </summary>
public enum CustomRuntimePlatform
{
    OSXEditor = 0,
    OSXPlayer = 1,
    WindowsPlayer = 2,
    WindowsEditor = 7,
    IPhonePlayer = 8,
    Android = 11,
    LinuxPlayer = 13,
    LinuxEditor = 16,
    LinuxServer = 43,
    WindowsServer = 44,
    VisionOS = 50,

    /// <summary>Android with a headset that is worn.</summary>
    Headset = 52,
}
