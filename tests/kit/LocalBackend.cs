using System.Text.Json.Nodes;

namespace Kovra.Tests;

/// <summary>
/// The account backend with its demo people: <c>new LocalBackend().Address</c> is all that a program needs. Its data goes
/// with it, unless a folder is given.
/// </summary>
public sealed class LocalBackend : LocalService
{
    private readonly string? _ownFolder;

    /// <summary>Arguments such as "--content", "http://127.0.0.1:8100"; docs/services.md lists them.</summary>
    public LocalBackend(string? dataFolder = null, params string[] arguments)
        : this(dataFolder ?? Path.Combine(Path.GetTempPath(), $"kovra-backend-{Guid.NewGuid():N}"), dataFolder == null, arguments) { }

    private LocalBackend(string folder, bool isOwn, string[] arguments) : base("Kovra.Backend", ["--data", folder, .. arguments]) =>
        _ownFolder = isOwn ? folder : null;

    /// <summary>Takes back all trouble, also that which was to last.</summary>
    public void EndTrouble() => Control.DeleteAsync("trouble").Result.EnsureSuccessStatusCode();

    /// <summary>What was asked so far, below a path: method, path, headers, names of form fields, status and so on.</summary>
    public JsonNode[] Requests(string path = "") =>
        [.. JsonNode.Parse(Control.GetStringAsync("requests").Result)!.AsArray()
            .Where(request => ((string)request!["path"]!).StartsWith(path, StringComparison.Ordinal))!];

    public override void Dispose()
    {
        base.Dispose();
        if (_ownFolder != null && Directory.Exists(_ownFolder)) Directory.Delete(_ownFolder, recursive: true);
    }
}
