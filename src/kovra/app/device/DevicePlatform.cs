using System.Numerics;
using Kovra.Engine;

/// <summary>What this machine is, as its launch settings say.</summary>
public static class DevicePlatform
{
    /// <summary>The platform alone; a headset counts as the Android that it runs.</summary>
    public static CustomRuntimePlatform Reported => World.Current.Settings.Device switch
    {
        DeviceKind.LinuxDesktop => CustomRuntimePlatform.LinuxPlayer,
        DeviceKind.Phone or DeviceKind.Headset => CustomRuntimePlatform.Android,
        DeviceKind.Editor => CustomRuntimePlatform.WindowsEditor,
        DeviceKind.Server => OperatingSystem.IsWindows() ? CustomRuntimePlatform.WindowsServer : CustomRuntimePlatform.LinuxServer,
        _ => CustomRuntimePlatform.WindowsPlayer,
    };

    /// <summary>For reports that are compared: the system that runs this, also where it counts as the Windows kind of desktop.</summary>
    public static CustomRuntimePlatform Running =>
        Reported == CustomRuntimePlatform.WindowsPlayer && !OperatingSystem.IsWindows() ? CustomRuntimePlatform.LinuxPlayer : Reported;

    public static bool IsXrActive => World.Current.Settings.XrActive;

    /// <summary>The pixels of a display that the program has to itself. Nothing on a desktop, whose window is the user's to size.</summary>
    public static Vector2 NativeDisplaySize => OperatingSystem.IsAndroid() ? Screen.Current.DisplaySize : default;

    /// <summary>The device kind that counts for the program.</summary>
    public static CustomRuntimePlatform Detect() =>
        Reported == CustomRuntimePlatform.Android && IsXrActive ? CustomRuntimePlatform.Headset : Reported;

    /// <summary>The same, where a scene says which kind an editor plays.</summary>
    public static CustomRuntimePlatform Detect(CustomRuntimePlatform inEditor) =>
        Reported == CustomRuntimePlatform.WindowsEditor ? inEditor : Detect();
}
