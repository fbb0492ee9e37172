/*
 * Wraps a source for forward reading only, and hands the size of each finished read, synchronous
 * or not, to one callback on its way to the reader.
 */
namespace Kovra.Engine;

/// <summary>Tells how many bytes each read brought, before its reader sees them.</summary>
internal sealed class CountingStream(Stream source, Action<int> onRead) : Stream
{
    public override bool CanRead => true;
    public override bool CanSeek => false;
    public override bool CanWrite => false;
    public override long Length => throw new NotSupportedException();
    public override long Position { get => throw new NotSupportedException(); set => throw new NotSupportedException(); }

    /// <summary>
    /// The base class leads span reads and array-based asynchronous reads here, so they are counted
    /// too.
    /// </summary>
    public override int Read(byte[] buffer, int offset, int count) => Tell(source.Read(buffer, offset, count));

    public override async ValueTask<int> ReadAsync(Memory<byte> buffer, CancellationToken cancellation = default) =>
        Tell(await source.ReadAsync(buffer, cancellation).ConfigureAwait(false));

    public override void Flush() { }
    public override long Seek(long offset, SeekOrigin origin) => throw new NotSupportedException();
    public override void SetLength(long value) => throw new NotSupportedException();
    public override void Write(byte[] buffer, int offset, int count) => throw new NotSupportedException();

    private int Tell(int count)
    {
        // Runs before the return, so if it throws, the reader gets that exception instead of the
        // count. At the end of the source it gets 0.
        onRead(count);
        return count;
    }
}
