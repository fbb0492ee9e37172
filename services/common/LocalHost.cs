using System.Net;
using System.Security.Cryptography.X509Certificates;
using Microsoft.Extensions.Logging.Console;

namespace Kovra.Services;

/// <summary>How every local service listens and logs.</summary>
public static class LocalHost
{
    /// <summary>Only this machine can reach it. With a certificate it speaks https.</summary>
    public static WebApplicationBuilder Prepare(int port, X509Certificate2? certificate)
    {
        var builder = WebApplication.CreateEmptyBuilder(new WebApplicationOptions());
        builder.Services.AddRoutingCore();
        // Whoever waits for a delayed answer waits in vain when this program ends.
        builder.Services.Configure<HostOptions>(options => options.ShutdownTimeout = TimeSpan.FromSeconds(1));
        builder.Logging.SetMinimumLevel(LogLevel.Information).AddFilter("Microsoft", LogLevel.Warning);
        builder.Logging.AddSimpleConsole(options => options.SingleLine = true);
        // Standard output belongs to whoever started this program and waits for its "ready".
        builder.Services.Configure<ConsoleLoggerOptions>(options => options.LogToStandardErrorThreshold = LogLevel.Trace);
        builder.WebHost.UseKestrelCore().ConfigureKestrel(options => options.Listen(IPAddress.Loopback, port, endpoint =>
        {
            if (certificate != null) endpoint.UseHttps(certificate);
        }));
        return builder;
    }

    /// <summary>Says "ready" once it listens, and comes back when it has ended.</summary>
    public static async Task Serve(WebApplication web, bool endWithInput)
    {
        await web.StartAsync();
        Console.WriteLine($"ready {web.Urls.Single()}");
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
