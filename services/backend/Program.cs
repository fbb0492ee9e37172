/*
 * Reads the arguments, starts the service and waits for its end; bad arguments or a failed start
 * give exit code 1. Messages for people go to standard error, because a launcher may read standard
 * output line by line.
 */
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
    var launcher = settings.EndWithInput || settings.AsksForPorts ? new Launcher() : null;
    await using var service = await Service.Start(settings, new RoomPorts(settings, settings.AsksForPorts ? launcher : null));
    if (settings.HasDemoPeople) Console.Error.WriteLine(Demo.Accounts);
    if (settings is { HasDemoPeople: true, Host: not null }) Console.Error.WriteLine(Demo.Warning);
    // Comes after Start, so the address already takes requests.
    Console.WriteLine($"ready {service.Address}");
    // Either option creates the launcher, so with either the end of standard input ends the
    // service.
    _ = launcher?.Gone.ContinueWith(_ => service.End());
    await service.Ended;
    return 0;
}
catch (Exception failure) when (failure is IOException or UnauthorizedAccessException or SqliteException or CryptographicException)
{
    // The port is taken, or the data folder or the certificate cannot be used.
    Console.Error.WriteLine($"The backend cannot start. {failure.Message}");
    return 1;
}
