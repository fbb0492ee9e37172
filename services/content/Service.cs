/*
 * Builds, but does not start, the web application that offers the folder over http or https.
 * Requests outside the control path meet the troubles before the static files, because middleware
 * runs in the order in which Make adds it.
 */
using System.Net;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using Kovra.Services;
using Microsoft.Extensions.FileProviders;

namespace Kovra.ContentService;

/// <summary>The files of one folder, whole or in byte ranges, and the troubles that they can be sent with.</summary>
public static class Service
{
    public static WebApplication Make(Settings settings)
    {
        var web = LocalHost.Prepare(settings.Port, CertificateFor(settings), settings.Host).Build();
        var troubles = new Troubles();
        // Only these endpoints fill the queue, so with a host name no request ever meets a
        // trouble.
        if (settings.Host == null) troubles.MapControl(web);
        // A trouble for the empty path fits every request; without this exception it would also
        // hit the call that clears it.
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

    private static X509Certificate2? CertificateFor(Settings settings)
    {
        // If both are asked for, the self-signed certificate wins over the file.
        var keyFile = settings.Untrusted ? SelfSigned() : settings.CertificateFile is { } file ? File.ReadAllBytes(file) : null;
        return keyFile == null ? null : X509CertificateLoader.LoadPkcs12(keyFile, password: null);
    }

    /// <summary>
    /// Exported with its private key, so that it takes the same way through the loader as a file.
    /// </summary>
    private static byte[] SelfSigned()
    {
        using var key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        var request = new CertificateRequest($"CN={IPAddress.Loopback}", key, HashAlgorithmName.SHA256);
        using var certificate = request.CreateSelfSigned(DateTimeOffset.Now.AddDays(-1), DateTimeOffset.Now.AddYears(1));
        return certificate.Export(X509ContentType.Pkcs12);
    }
}
