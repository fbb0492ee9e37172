using System.Net.Security;
using System.Security.Cryptography.X509Certificates;
using Kovra.Engine;

namespace Kovra.API;

/// <summary>
/// Against its name, it bypasses nothing: a certificate passes when it leads to a trusted root, is valid now and was made
/// out for the host that was asked.
/// </summary>
public sealed class BypassCertificateHandler : ICertificateHandler
{
    public bool ValidateCertificate(X509Certificate? certificate, SslPolicyErrors findings) => findings == SslPolicyErrors.None;
}
