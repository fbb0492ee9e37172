using Kovra.Engine;

/// <summary>Makes the lobby fit the device.</summary>
public sealed class MainMenuMultiPlatform : Behaviour
{
    /// <summary>The kind that an editor plays.</summary>
    public CustomRuntimePlatform runtimePlatform = CustomRuntimePlatform.WindowsPlayer;

    protected override void OnCreated() => Config.currentRuntimePlatform = DevicePlatform.Detect(runtimePlatform);

    protected override void OnStarted()
    {
        if (Config.currentRuntimePlatform is CustomRuntimePlatform.Android or CustomRuntimePlatform.Headset) AppUpdateManager.Instance.CheckForUpdate();
    }
}
