using System.Net;
using System.Security.Cryptography.X509Certificates;
using Microsoft.Extensions.FileProviders;

namespace Kovra.ContentService;

/// <summary>The files of one folder, whole or in byte ranges, and the troubles that they can be sent with.</summary>
public static class Service
{
    public static WebApplication Make(Settings settings)
    {
        var web = MakeListener(settings);
        var troubles = new Troubles();
        troubles.MapControl(web);
        web.UseWhen(context => !context.Request.Path.StartsWithSegments(Troubles.ControlPath), asked => asked.Use(troubles.Cause));
        web.UseStaticFiles(new StaticFileOptions
        {
            FileProvider = new PhysicalFileProvider(settings.Folder),
            ServeUnknownFileTypes = true,
            // A catalog keeps its name while it changes.
            OnPrepareResponse = file => file.Context.Response.Headers.CacheControl = "no-cache",
        });
        return web;
    }

    /// <summary>Only this machine can reach it.</summary>
    private static WebApplication MakeListener(Settings settings)
    {
        var builder = WebApplication.CreateEmptyBuilder(new WebApplicationOptions());
        builder.Services.AddRoutingCore();
        // Whoever waits for a delayed answer waits in vain when this program ends.
        builder.Services.Configure<HostOptions>(options => options.ShutdownTimeout = TimeSpan.FromSeconds(1));
        builder.Logging.SetMinimumLevel(LogLevel.Information).AddFilter("Microsoft", LogLevel.Warning);
        builder.Logging.AddSimpleConsole(options => options.SingleLine = true);
        // Standard output belongs to whoever started this program and waits for its "ready".
        builder.Logging.Services.Configure<Microsoft.Extensions.Logging.Console.ConsoleLoggerOptions>(options => options.LogToStandardErrorThreshold = LogLevel.Trace);
        builder.WebHost.UseKestrelCore().ConfigureKestrel(options => options.Listen(IPAddress.Loopback, settings.Port, endpoint =>
        {
            if (settings.CertificateFile != null) endpoint.UseHttps(X509CertificateLoader.LoadPkcs12FromFile(settings.CertificateFile, password: null));
        }));
        return builder.Build();
    }
}
