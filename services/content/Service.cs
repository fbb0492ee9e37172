using System.Net;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using Microsoft.Extensions.FileProviders;
using Microsoft.Extensions.Logging.Console;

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
        builder.Services.Configure<ConsoleLoggerOptions>(options => options.LogToStandardErrorThreshold = LogLevel.Trace);
        builder.WebHost.UseKestrelCore().ConfigureKestrel(options => options.Listen(IPAddress.Loopback, settings.Port, endpoint =>
        {
            var keyFile = settings.Untrusted ? SelfSigned() : settings.CertificateFile is { } file ? File.ReadAllBytes(file) : null;
            if (keyFile != null) endpoint.UseHttps(X509CertificateLoader.LoadPkcs12(keyFile, password: null));
        }));
        return builder.Build();
    }

    private static byte[] SelfSigned()
    {
        using var key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        var request = new CertificateRequest($"CN={IPAddress.Loopback}", key, HashAlgorithmName.SHA256);
        using var certificate = request.CreateSelfSigned(DateTimeOffset.Now.AddDays(-1), DateTimeOffset.Now.AddYears(1));
        return certificate.Export(X509ContentType.Pkcs12);
    }
}
