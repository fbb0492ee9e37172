using System.Security.Cryptography;
using Kovra.ContentService;

if (!Settings.TryRead(args, out var settings, out var trouble))
{
    Console.Error.WriteLine(trouble);
    return 1;
}
try
{
    await using var web = Service.Make(settings);
    await web.StartAsync();
    Console.WriteLine($"ready {web.Urls.Single()}");
    if (settings.EndWithInput) _ = EndWithInput(web);
    await web.WaitForShutdownAsync();
    return 0;
}
catch (Exception failure) when (failure is IOException or UnauthorizedAccessException or CryptographicException)
{
    // The port is taken, or the folder or the certificate cannot be used.
    Console.Error.WriteLine($"The content service cannot start. {failure.Message}");
    return 1;
}

// Whoever started this program holds the other end. It is gone when that ends, however it ends.
static async Task EndWithInput(WebApplication web)
{
    using var input = Console.OpenStandardInput();
    await input.CopyToAsync(Stream.Null);
    web.Lifetime.StopApplication();
}
