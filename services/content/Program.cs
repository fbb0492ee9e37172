using System.Security.Cryptography;
using Kovra.ContentService;
using Kovra.Services;

if (!Settings.TryRead(args, out var settings, out var trouble))
{
    Console.Error.WriteLine(trouble);
    return 1;
}
try
{
    await using var web = Service.Make(settings);
    await LocalHost.Serve(web, settings.EndWithInput, settings.Host);
    return 0;
}
catch (Exception failure) when (failure is IOException or UnauthorizedAccessException or CryptographicException)
{
    // The port is taken, or the folder or the certificate cannot be used.
    Console.Error.WriteLine($"The content service cannot start. {failure.Message}");
    return 1;
}
