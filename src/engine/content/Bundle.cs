using System.IO.Compression;
using System.Security.Cryptography;
using Microsoft.Win32.SafeHandles;

namespace Kovra.Engine;

/// <summary>
/// The files of one bundle, which is a zip archive. It stays readable when its file is removed from the cache, and does
/// not stand in the way of that.
/// </summary>
public sealed class Bundle : IAssetSource, IDisposable
{
    /// <summary>In bytes. A bundle of a few kilobytes can unpack to gigabytes, and whoever enters a room takes it as it is.</summary>
    private const long LargestFile = 256 << 20;

    private readonly SafeFileHandle _file;
    private readonly long _length;
    private readonly HashSet<string> _names;

    /// <summary>Fails when its bytes are not those of the checksum, where one is known.</summary>
    public Bundle(string path, string? checksum)
    {
        _file = File.OpenHandle(path, share: FileShare.Read | FileShare.Delete);
        try
        {
            _length = RandomAccess.GetLength(_file);
            if (checksum != null && ChecksumOf(new FileView(_file, _length)) != checksum)
                throw new InvalidDataException($"{path} is damaged.");
            using var archive = OpenArchive();
            _names = [.. archive.Entries.Select(entry => entry.FullName).Where(name => !name.EndsWith('/'))];
        }
        catch
        {
            _file.Dispose();
            throw;
        }
    }

    public IReadOnlyCollection<string> Files => _names;

    public static string ChecksumOf(Stream content) => Convert.ToHexStringLower(SHA256.HashData(content));

    /// <summary>Threads read side by side: each has an archive of its own over the one file.</summary>
    public Stream Open(string file)
    {
        using var archive = OpenArchive();
        var entry = archive.GetEntry(file)!;
        if (entry.Length > LargestFile)
            throw new InvalidDataException($"It unpacks to {entry.Length >> 20} MB, and the limit is {LargestFile >> 20} MB.");
        using var packed = entry.Open();
        var content = new MemoryStream((int)entry.Length);
        packed.CopyTo(content);
        content.Position = 0;
        return content;
    }

    public void Dispose() => _file.Dispose();

    private ZipArchive OpenArchive() => new(new BufferedStream(new FileView(_file, _length), 1 << 14));

    /// <summary>Reads a file that others read at the same time, from a position of its own.</summary>
    private sealed class FileView(SafeFileHandle file, long length) : Stream
    {
        public override bool CanRead => true;
        public override bool CanSeek => true;
        public override bool CanWrite => false;
        public override long Length => length;

        /// <summary>An archive looks for its table from the end, and learns by this failure that a file is too short.</summary>
        public override long Position
        {
            get;
            set => field = value >= 0 ? value : throw new IOException("This is before the file's start.");
        }

        public override int Read(Span<byte> buffer)
        {
            var count = RandomAccess.Read(file, buffer, Position);
            Position += count;
            return count;
        }

        public override int Read(byte[] buffer, int offset, int count) => Read(buffer.AsSpan(offset, count));

        public override long Seek(long offset, SeekOrigin origin) =>
            Position = offset + origin switch { SeekOrigin.Begin => 0, SeekOrigin.Current => Position, _ => length };

        public override void Flush() { }
        public override void SetLength(long value) => throw new NotSupportedException();
        public override void Write(byte[] buffer, int offset, int count) => throw new NotSupportedException();
    }
}

/// <summary>Several bundles as one set of files. A name that stands in two of them means the one in the first.</summary>
internal sealed class BundleFiles : IAssetSource
{
    private readonly Dictionary<string, Bundle> _bundleByFile = [];

    public BundleFiles(IEnumerable<Bundle> bundles)
    {
        foreach (var bundle in bundles)
            foreach (var file in bundle.Files) _bundleByFile.TryAdd(file, bundle);
    }

    public IReadOnlyCollection<string> Files => _bundleByFile.Keys;
    public Stream Open(string file) => _bundleByFile[file].Open(file);
}
