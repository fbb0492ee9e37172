using System.Net;

namespace Kovra.Engine;

/// <summary>What a request carries. It leaves in pieces, so that a slow line can be told from one that takes nothing any more.</summary>
/// <param name="onSent">Told of each piece that has left, and whether it was the last.</param>
internal sealed class SentContent(byte[] bytes, Action<bool>? onSent) : HttpContent
{
    private const int PieceBytes = 64 << 10;

    protected override Task SerializeToStreamAsync(Stream stream, TransportContext? context) =>
        SerializeToStreamAsync(stream, context, CancellationToken.None);

    protected override async Task SerializeToStreamAsync(Stream stream, TransportContext? context, CancellationToken cancellation)
    {
        for (var start = 0; start < bytes.Length; start += PieceBytes)
        {
            await stream.WriteAsync(bytes.AsMemory(start, Math.Min(PieceBytes, bytes.Length - start)), cancellation).ConfigureAwait(false);
            onSent?.Invoke(start + PieceBytes >= bytes.Length);
        }
    }

    protected override bool TryComputeLength(out long length)
    {
        length = bytes.Length;
        return true;
    }
}
