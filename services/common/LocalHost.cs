using System.Net;
using System.Security.Cryptography.X509Certificates;
using Microsoft.AspNetCore.Server.Kestrel.Core;
using Microsoft.Extensions.Logging.Console;

namespace Kovra.Services;

/// <summary>How every local service listens and logs.</summary>
public static class LocalHost
{
    /// <summary>What is wrong with a name for other machines when no certificate comes with it.</summary>
    public const string NeedsCertificate = "Passwords do not cross a network in plain text: --host needs a --certificate.";

    /// <summary>With a certificate it speaks https.</summary>
    /// <param name="host">The name by which other machines reach this one; without it, they cannot.</param>
    public static WebApplicationBuilder Prepare(int port, X509Certificate2? certificate, string? host = null)
    {
        var builder = WebApplication.CreateEmptyBuilder(new WebApplicationOptions());
        builder.Services.AddRoutingCore();
        // Whoever waits for a delayed answer waits in vain when this program ends.
        builder.Services.Configure<HostOptions>(options => options.ShutdownTimeout = TimeSpan.FromSeconds(1));
        builder.Logging.SetMinimumLevel(LogLevel.Information).AddFilter("Microsoft", LogLevel.Warning);
        builder.Logging.AddConsoleFormatter<PlainLines, ConsoleFormatterOptions>().AddConsole(options =>
        {
            options.FormatterName = nameof(PlainLines);
            // Standard output belongs to whoever started this program and waits for its "ready".
            options.LogToStandardErrorThreshold = LogLevel.Trace;
        });
        builder.WebHost.UseKestrelCore().ConfigureKestrel(options =>
        {
            if (host == null) options.Listen(IPAddress.Loopback, port, Speak);
            else options.ListenAnyIP(port, Speak);
        });
        return builder;

        void Speak(ListenOptions endpoint)
        {
            if (certificate != null) endpoint.UseHttps(certificate);
        }
    }

    /// <summary>Of a service that listens, as its clients write it.</summary>
    public static string AddressOf(WebApplication web, string? host)
    {
        var address = web.Urls.Single();
        return host == null ? address : new UriBuilder(address) { Host = host }.Uri.GetLeftPart(UriPartial.Authority);
    }

    /// <summary>Says "ready" once it listens, and comes back when it has ended.</summary>
    public static async Task Serve(WebApplication web, bool endWithInput, string? host = null)
    {
        await web.StartAsync();
        Console.WriteLine($"ready {AddressOf(web, host)}");
        if (endWithInput) _ = EndWithInput(web);
        await web.WaitForShutdownAsync();
    }

    // Whoever started this program holds the other end. It is gone when that ends, however it ends.
    private static async Task EndWithInput(WebApplication web)
    {
        using var input = Console.OpenStandardInput();
        await input.CopyToAsync(Stream.Null);
        web.Lifetime.StopApplication();
    }
}
