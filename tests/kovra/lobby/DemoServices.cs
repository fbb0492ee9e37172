namespace Kovra.Tests;

/// <summary>The demo backend with the content service that its avatars come from: signing in fetches one.</summary>
public sealed class DemoServices : IDisposable
{
    private readonly LocalContent _content = new();

    public DemoServices() => Backend = new LocalBackend(null, "--content", _content.Address);

    public LocalBackend Backend { get; }

    public void Dispose()
    {
        Backend.Dispose();
        _content.Dispose();
    }
}
