using System.Diagnostics;
using System.Runtime.CompilerServices;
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
    public void Only_a_valid_certificate_for_the_host_from_a_trusted_authority_is_accepted(string host,
        int endsInDays, bool trusted, string outcome)
    {
        Assert.SkipUnless(OperatingSystem.IsLinux(), "Only here can a process be given an authority of its own.");
        using var authority = new TestAuthority();
        using var certificate = authority.Certify(host, endsInDays);
        using var server = new LocalServer((_, reply) => reply.Send(200, ""), certificate);
        var file = Path.GetTempFileName();
        try
        {
            File.WriteAllText(file, authority.Certificate.ExportCertificatePem());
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
}
