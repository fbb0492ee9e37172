using System.Diagnostics;
using System.Net.Security;
using System.Security.Cryptography.X509Certificates;

namespace Kovra.Tests;

public sealed class ProcessTest
{
    [Fact]
    public void It_speaks_https_with_a_given_certificate()
    {
        using var authority = new TestAuthority();
        using var certificate = authority.Certify("127.0.0.1");
        var file = Path.GetTempFileName();
        try
        {
            File.WriteAllBytes(file, certificate.Export(X509ContentType.Pkcs12));
            using var backend = new LocalBackend(null, "--certificate", file);
            var trust = new X509ChainPolicy
            {
                TrustMode = X509ChainTrustMode.CustomRootTrust,
                CustomTrustStore = { authority.Certificate },
                RevocationMode = X509RevocationMode.NoCheck
            };
            using var client = new HttpClient(
                new SocketsHttpHandler { SslOptions = new SslClientAuthenticationOptions { CertificateChainPolicy = trust } });
            var answer = client.GetAsync($"{backend.Address}/api/v1/getLatestDownloads").Result;
            Assert.Equal("https", new Uri(backend.Address).Scheme);
            Assert.True(answer.IsSuccessStatusCode);
        }
        finally { File.Delete(file); }
    }

    [Theory]
    [InlineData("--prot", "8000", "\"--prot 8000\" makes no sense here.")]
    [InlineData("--port", "taken", "The backend cannot start.")]
    public void It_says_why_it_does_not_start(string name, string value, string reason)
    {
        using var other = new LocalBackend();
        var folder = Directory.CreateTempSubdirectory("kovra-backend-");
        try
        {
            string[] arguments = [name, value.Replace("taken", $"{new Uri(other.Address).Port}"), "--data", folder.FullName];
            using var process =
                Process.Start(new ProcessStartInfo(Repository.Program("Kovra.Backend"), arguments) { RedirectStandardError = true })!;
            Assert.Contains(reason, process.StandardError.ReadToEnd());
            process.WaitForExit();
            Assert.Equal(1, process.ExitCode);
        }
        finally { folder.Delete(recursive: true); }
    }
}
