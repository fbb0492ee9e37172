using System.Net;
using System.Net.Security;
using System.Runtime.CompilerServices;
using System.Security.Authentication;

namespace Kovra.Engine;

/// <summary>
/// Requests to web services. Whatever happens on the way is told by the answer, never thrown:
/// <c>var answer = await Http.Get(address);</c> resumes on the main loop when it was begun there.
/// </summary>
/// <remarks>
/// Certificates are always tested, and nothing can switch that off. Plain http is for services on this machine, and for those
/// that the launch settings name.
/// </remarks>
public static class Http
{
    private static readonly HttpClient Usual = NewClient(null);

    /// <summary>Besides this machine. The same for the whole process.</summary>
    public static IReadOnlyList<string> PlainHosts { get; set; } = [];

    // A certificate is tested when a connection opens, so requests with different handlers must not share connections.
    private static readonly ConditionalWeakTable<ICertificateHandler, HttpClient> ByHandler = [];

    public static HttpTransfer Get(string address, CancellationToken cancellation = default) =>
        Send(new HttpRequest("GET", address), cancellation);

    /// <summary>Whether it is an address that would be fetched.</summary>
    public static bool Allows(string address) => Uri.TryCreate(address, UriKind.Absolute, out var uri) && HttpTransfer.IsAllowed(uri);

    /// <summary>Begins at once. Await the transfer, or ask it in every frame.</summary>
    public static HttpTransfer Send(HttpRequest request, CancellationToken cancellation = default) => new(request, cancellation);

    internal static HttpClient ClientFor(ICertificateHandler? handler) => handler == null ? Usual : ByHandler.GetValue(handler, NewClient);

    internal static HttpClient NewClient(ICertificateHandler? handler)
    {
        var sockets = new SocketsHttpHandler
        {
            AllowAutoRedirect = false, // HttpTransfer follows them: it knows what must not travel to another host.
            UseCookies = false,
            Proxy = new ProxyForOthers(),
            ConnectTimeout = TimeSpan.FromSeconds(30),
            PooledConnectionLifetime = TimeSpan.FromMinutes(5), // A service may move to another machine.
        };
        if (handler != null)
            sockets.SslOptions.RemoteCertificateValidationCallback = (_, certificate, _, findings) =>
                handler.ValidateCertificate(certificate, findings) && findings == SslPolicyErrors.None
                    ? true
                    : throw new AuthenticationException($"The certificate of the service is not trusted ({findings}).");
        return new HttpClient(sockets) { Timeout = Timeout.InfiniteTimeSpan };
    }

    /// <summary>Plain text, and what goes to this machine, goes there directly: on the way to a proxy it could be read.</summary>
    private sealed class ProxyForOthers : IWebProxy
    {
        public ICredentials? Credentials { get; set; }
        public Uri? GetProxy(Uri destination) => HttpClient.DefaultProxy.GetProxy(destination);
        public bool IsBypassed(Uri host) =>
            host.IsLoopback || host.Scheme == Uri.UriSchemeHttp || HttpClient.DefaultProxy.IsBypassed(host);
    }
}
