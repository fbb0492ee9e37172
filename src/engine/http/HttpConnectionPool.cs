namespace Kovra.Engine;

/// <summary>Connections that stay open from one request to the next, but no longer than their owner. Disposing ends all requests.</summary>
public sealed class HttpConnectionPool : IDisposable
{
    internal HttpClient Client { get; } = Http.NewClient(null);

    public void Dispose() => Client.Dispose();
}
