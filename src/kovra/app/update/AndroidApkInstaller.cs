using Kovra.Engine;

/// <summary>Opens the installer of Android for a downloaded package.</summary>
public static class AndroidApkInstaller
{
    private const string ActionView = "android.intent.action.VIEW";
    private const string PackageType = "application/vnd.android.package-archive";
    private const int GrantReadPermission = 1;
    private const int NewTask = 0x10000000;

    /// <summary>From this level on, other programs read our files only through a provider.</summary>
    private const int FirstLevelWithProviders = 24;

    public static bool TryInstall(IAndroidPlatform android, string? apkPath, out string error)
    {
        error = string.IsNullOrWhiteSpace(apkPath) ? "APK path is empty."
            : File.Exists(apkPath) ? ""
            : "Downloaded APK file was not found.";
        if (error != "") return false;
        try
        {
            if (BuildInstallUri(android, apkPath!) is not { } uri)
            {
                error = "Could not create install URI.";
                return false;
            }
            android.StartActivity(new AndroidIntent(ActionView, uri, PackageType, GrantReadPermission | NewTask));
            return true;
        }
        catch (Exception failure)
        {
            error = failure.Message;
            Log.Error($"[AndroidApkInstaller] Install failed: {failure}");
            return false;
        }
    }

    public static string? BuildInstallUri(IAndroidPlatform android, string path) =>
        android.SdkLevel < FirstLevelWithProviders ? new Uri(path).AbsoluteUri : android.ShareFile($"{android.Self.Id}.fileprovider", path);
}
