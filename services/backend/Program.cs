using System.Security.Cryptography;
using Kovra.Backend;
using Microsoft.Data.Sqlite;

if (!Settings.TryRead(args, out var settings, out var trouble))
{
    Console.Error.WriteLine(trouble);
    return 1;
}
try
{
    await using var service = await Service.Start(settings);
    Console.Error.WriteLine(Demo.Accounts);
    Console.WriteLine($"ready {service.Address}");
    if (settings.EndWithInput) _ = EndWithInput(service);
    await service.Ended;
    return 0;
}
catch (Exception failure) when (failure is IOException or UnauthorizedAccessException or SqliteException or CryptographicException)
{
    // The port is taken, or the data folder or the certificate cannot be used.
    Console.Error.WriteLine($"The backend cannot start. {failure.Message}");
    return 1;
}

// Whoever started this program holds the other end. It is gone when that ends, however it ends.
static async Task EndWithInput(Service service)
{
    using var input = Console.OpenStandardInput();
    await input.CopyToAsync(Stream.Null);
    service.End();
}
