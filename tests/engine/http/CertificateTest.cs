using System.Diagnostics;
using System.Runtime.CompilerServices;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>
/// What a machine trusts is settled when a process starts, so another process asks, with an authority of this test's own.
/// </summary>
public sealed class CertificateTest
{
    private const string Role = "KOVRA_TEST_ASKS";

    [Theory]
    [InlineData("localhost", 1, true, "Completed 200")]
    [InlineData("localhost", 1, false, "Failed 0")] // An authority that nobody knows.
    [InlineData("rooms.example", 1, true, "Failed 0")] // Made for another host.
    [InlineData("localhost", -1, true, "Failed 0")] // Ended yesterday.
    public void Only_a_valid_certificate_for_the_host_from_a_trusted_authority_is_accepted(string host, int endsInDays, bool trusted, string outcome)
    {
        Assert.SkipUnless(OperatingSystem.IsLinux(), "Only here can a process be given an authority of its own.");
        using var authority = MakeAuthority();
        using var certificate = MakeCertificate(authority, host, endsInDays);
        using var server = new LocalServer((_, reply) => reply.Send(200, ""), certificate);
        var file = Path.GetTempFileName();
        try
        {
            File.WriteAllText(file, authority.ExportCertificatePem());
            var start = new ProcessStartInfo(Environment.ProcessPath!) { RedirectStandardOutput = true };
            start.Environment[Role] = $"https://localhost:{server.Port}/";
            if (trusted) start.Environment["SSL_CERT_FILE"] = file;
            using var process = Process.Start(start)!;
            Assert.Equal(outcome, process.StandardOutput.ReadToEnd().Trim());
        }
        finally { File.Delete(file); }
    }

    /// <summary>The other process is this program, too.</summary>
    [ModuleInitializer]
    internal static void Ask()
    {
        if (Environment.GetEnvironmentVariable(Role) is not { } address) return;
        var answer = Http.Get(address).Answer.Result;
        Console.WriteLine($"{answer.State} {answer.Status}");
        Environment.Exit(0);
    }

    private static X509Certificate2 MakeAuthority()
    {
        var request = new CertificateRequest("CN=Test authority", ECDsa.Create(ECCurve.NamedCurves.nistP256), HashAlgorithmName.SHA256);
        request.CertificateExtensions.Add(new X509BasicConstraintsExtension(true, false, 0, true));
        return request.CreateSelfSigned(DateTimeOffset.Now.AddDays(-9), DateTimeOffset.Now.AddDays(9));
    }

    private static X509Certificate2 MakeCertificate(X509Certificate2 authority, string host, int endsInDays)
    {
        using var key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        var request = new CertificateRequest($"CN={host}", key, HashAlgorithmName.SHA256);
        var names = new SubjectAlternativeNameBuilder();
        names.AddDnsName(host);
        request.CertificateExtensions.Add(names.Build());
        using var bare = request.Create(authority, DateTimeOffset.Now.AddDays(-8), DateTimeOffset.Now.AddDays(endsInDays), RandomNumberGenerator.GetBytes(8));
        return bare.CopyWithPrivateKey(key);
    }
}
