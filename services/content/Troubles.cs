/*
 * Spoils chosen requests on their way to the files. The control endpoints fill and clear a queue,
 * from which Cause, running as middleware, takes at most one trouble for each request. It waits,
 * then cuts the connection, answers with a bare status, or lets the request go on with its
 * response body wrapped in a TroubledStream. The queue does its own locking, so requests may run
 * side by side.
 */
using Kovra.Services;

namespace Kovra.ContentService;

/// <summary>
/// Something that shall go wrong on purpose, for the next so many requests to a path and all below it: an answer that
/// comes late, trickles, is a refusal, holds other bytes than it should, or breaks off.
/// </summary>
public sealed record Trouble(
    string path = "", double delay = 0, int bytesPerSecond = 0, int status = 0, bool damage = false, bool drop = false, int times = 1);

/// <summary>How tests and developers make this service misbehave.</summary>
public sealed class Troubles
{
    public const string ControlPath = "/control";

    private readonly TroubleQueue<Trouble> _waiting = new();

    public void MapControl(IEndpointRouteBuilder root)
    {
        root.MapPost($"{ControlPath}/trouble", (Trouble trouble) =>
        {
            // Paths are compared by whole segments: "/a" fits "/a/b" but not "/ab", and "" fits
            // all. Anything else without a leading slash, null included, is refused here, before
            // it can fail in the requests that are compared with it.
            if (trouble.path is not ("" or ['/', ..])) return Results.BadRequest("A path is empty or begins with \"/\".");
            _waiting.Add(trouble, trouble.path, trouble.times);
            return Results.Ok();
        });
        root.MapDelete($"{ControlPath}/trouble", () => _waiting.Clear());
    }

    public async Task Cause(HttpContext context, RequestDelegate next)
    {
        // Taking it uses up one of its times, even if the caller hangs up during the delay.
        if (_waiting.TakeFor(context.Request.Path) is not { } trouble)
        {
            await next(context);
            return;
        }
        await Task.Delay(TimeSpan.FromSeconds(trouble.delay), context.RequestAborted);
        // The delay goes with every kind. After it, drop wins over a status, and a status over
        // damage and slowness, which need a body to work on.
        if (trouble.drop) context.Abort();
        else if (trouble.status != 0) context.Response.StatusCode = trouble.status;
        else
        {
            context.Response.Body = new TroubledStream(context.Response.Body, trouble);
            await next(context);
        }
    }

    /// <summary>Sends as many bytes as it is given, but slowly, or some of them wrong.</summary>
    private sealed class TroubledStream(Stream to, Trouble trouble) : Stream
    {
        private const int PiecesPerSecond = 20;

        public override bool CanRead => false;
        public override bool CanSeek => false;
        public override bool CanWrite => true;
        public override long Length => throw new NotSupportedException();
        public override long Position { get => throw new NotSupportedException(); set => throw new NotSupportedException(); }

        public override async ValueTask WriteAsync(ReadOnlyMemory<byte> buffer, CancellationToken cancellation = default)
        {
            // A copy, because the buffer belongs to the caller and must not change with the
            // damage.
            var bytes = buffer.ToArray();
            // Flips all bits of the middle byte of each write, not of the whole file: of 5 bytes,
            // the one at index 2. The length stays, so it still agrees with the headers.
            if (trouble.damage && bytes.Length > 0) bytes[bytes.Length / 2] ^= 0xff;
            if (trouble.bytesPerSecond <= 0)
            {
                await to.WriteAsync(bytes, cancellation);
                return;
            }
            // The added 1 keeps the size above zero, which Chunk demands: at 10 bytes per second
            // 10 / 20 + 1 gives 1, at 1000 it gives 51.
            foreach (var piece in bytes.Chunk(trouble.bytesPerSecond / PiecesPerSecond + 1))
            {
                await to.WriteAsync(piece, cancellation);
                // Each piece waits for its own share of time: 51 bytes at 1000 per second take 51
                // ms. Without the cast, whole-number division would make that 0.
                await Task.Delay(TimeSpan.FromSeconds(piece.Length / (double)trouble.bytesPerSecond), cancellation);
            }
        }

        public override Task WriteAsync(byte[] buffer, int offset, int count, CancellationToken cancellation) =>
            WriteAsync(buffer.AsMemory(offset, count), cancellation).AsTask();

        public override Task FlushAsync(CancellationToken cancellation) => to.FlushAsync(cancellation);
        /// <summary>
        /// Blocks until the slow write is done, so that synchronous writers meet the same trouble.
        /// </summary>
        public override void Write(byte[] buffer, int offset, int count) => WriteAsync(buffer, offset, count).GetAwaiter().GetResult();
        public override void Flush() => to.Flush();
        public override int Read(byte[] buffer, int offset, int count) => throw new NotSupportedException();
        public override long Seek(long offset, SeekOrigin origin) => throw new NotSupportedException();
        public override void SetLength(long value) => throw new NotSupportedException();
    }
}
