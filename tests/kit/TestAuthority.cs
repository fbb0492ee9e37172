/*
 * Makes a self-signed P-256 authority in the constructor, with which Certify signs certificates
 * for the hosts a test names. Disposing it frees the authority's certificate alone, so whoever
 * calls Certify disposes of what it returns.
 */
using System.Net;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

namespace Kovra.Tests;

/// <summary>An authority of a test's own, for certificates that only those accept whom the test tells to.</summary>
public sealed class TestAuthority : IDisposable
{
    public TestAuthority()
    {
        var request = new CertificateRequest("CN=Test authority", ECDsa.Create(ECCurve.NamedCurves.nistP256), HashAlgorithmName.SHA256);
        // Marks it as an authority; without this, Create would refuse it as an issuer.
        request.CertificateExtensions.Add(new X509BasicConstraintsExtension(true, false, 0, true));
        Certificate = request.CreateSelfSigned(DateTimeOffset.Now.AddDays(-9), DateTimeOffset.Now.AddDays(9));
    }

    public X509Certificate2 Certificate { get; }

    /// <summary>For a host's name, or for its number.</summary>
    public X509Certificate2 Certify(string host, int endsInDays = 1)
    {
        using var key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        var request = new CertificateRequest($"CN={host}", key, HashAlgorithmName.SHA256);
        var names = new SubjectAlternativeNameBuilder();
        if (IPAddress.TryParse(host, out var number)) names.AddIpAddress(number);
        else names.AddDnsName(host);
        request.CertificateExtensions.Add(names.Build());
        // The span has to lie within the issuer's nine days each way, or Create throws. An
        // endsInDays of -1 gives one that ended yesterday.
        using var bare = request.Create(Certificate, DateTimeOffset.Now.AddDays(-8),
            DateTimeOffset.Now.AddDays(endsInDays), RandomNumberGenerator.GetBytes(8));
        // What Create signs has no private key, and a server needs one.
        return bare.CopyWithPrivateKey(key);
    }

    public void Dispose() => Certificate.Dispose();
}
