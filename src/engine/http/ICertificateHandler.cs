using System.Net.Security;
using System.Security.Cryptography.X509Certificates;

namespace Kovra.Engine;

/// <summary>
/// Has a say on the certificate of a service. It can refuse one that this device trusts, never let pass one that it does not.
/// </summary>
public interface ICertificateHandler
{
    /// <summary>Asked on any thread, with what the device's own test has found.</summary>
    bool ValidateCertificate(X509Certificate? certificate, SslPolicyErrors findings);
}
