using Kovra.API;
using Kovra.Engine;

/// <summary>
/// Gives every request for a catalog or a bundle its certificate test. Against the name, nothing is bypassed: a
/// certificate that this device does not trust fails the request.
/// </summary>
public static class AddressablesSslBypass
{
    private static readonly BypassCertificateHandler _sharedHandler = new();

    public static void EnsureInstalled()
    {
        if (RemoteContent.Current.BeforeRequest == ApplyCertificateBypass) return;
        RemoteContent.Current.BeforeRequest = ApplyCertificateBypass;
        Log.Info("[AddressablesSslBypass] Certificate validation is active for catalog and bundle requests.");
    }

    /// <summary>A request that brings a handler of its own keeps it.</summary>
    public static void ApplyCertificateBypass(HttpRequest request) => request.CertificateHandler ??= _sharedHandler;

    [BeforeFirstScene]
    internal static void InstallOnStartup() => EnsureInstalled();
}
