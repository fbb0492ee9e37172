/*
 * Serves resources from memory: paths map to texts, each Open gives a new UTF-8 stream, and a path
 * given twice throws on construction.
 */
using System.Text;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>Files that exist in a test only.</summary>
public sealed class TestFiles(params (string Path, string Text)[] files) : IAssetSource
{
    private readonly Dictionary<string, string> _files = files.ToDictionary(file => file.Path, file => file.Text);

    public IReadOnlyCollection<string> Files => _files.Keys;
    public Stream Open(string file) => new MemoryStream(Encoding.UTF8.GetBytes(_files[file]));
}
