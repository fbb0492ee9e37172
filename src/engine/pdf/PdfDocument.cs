using System.Numerics;
using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>The size of a page as it is read, turned if it says so, in points of 1/72 inch.</summary>
public sealed record PdfPageSize(float Width, float Height);

/// <param name="Picture">Belongs to the caller, who destroys it.</param>
public sealed record PdfPage(PdfPageSize Size, Picture Picture);

/// <summary>
/// A PDF file from anybody, whose pages become pictures. It stays open in a guarded process of its own until it is disposed.
/// Nothing here blocks or logs: what is wrong with the file is told by the result. Requests are answered in turn.
/// </summary>
public sealed class PdfDocument : IDisposable
{
    /// <summary>The <see cref="HttpRequest.SizeLimit"/> for a download.</summary>
    public const int LargestFile = 100 << 20;

    /// <summary>The error of a file that needs a password.</summary>
    public const string LockedError = "It is locked with a password. Save a copy without one.";

    private const int LongestSide = 4096;
    private static readonly GuardLimits Limits = new(TimeSpan.FromSeconds(5), 600 << 20);

    private readonly byte[] _file;
    private readonly SemaphoreSlim _gate = new(1);
    private readonly CancellationTokenSource _closing = new();
    private readonly Dictionary<int, string> _harmfulPages = [];
    private GuardedProcess? _child;

    private PdfDocument(byte[] file) => _file = file;

    /// <summary>At least 1.</summary>
    public int PageCount { get; private set; }

    internal int? ChildId => _child is { IsRunning: true } child ? child.Id : null;

    public static async Task<ReadResult<PdfDocument>> Open(byte[] file, CancellationToken cancellation = default)
    {
        if (file.Length > LargestFile) return ReadResult<PdfDocument>.Failure($"It is larger than {LargestFile >> 20} MB.");
        var document = new PdfDocument(file);
        try
        {
            // Until it is handed over, the caller has no other way to close it.
            using var undo = cancellation.Register(document.Dispose);
            return await document.InTurn(document.Start, cancellation).ConfigureAwait(false);
        }
        finally
        {
            if (document.PageCount < 1) document.Dispose();
        }
    }

    /// <param name="index">From 0.</param>
    public Task<ReadResult<PdfPageSize>> GetPageSize(int index, CancellationToken cancellation = default) =>
        InTurn(() => SizeOf(index), cancellation);

    /// <summary>Draws a page on white, as large as fits into the limit. A harmful page fails alone; the others can still be had.</summary>
    /// <param name="index">From 0.</param>
    /// <param name="cancellation">Cancel the last page when the next is wanted: one that still waits for its turn is not drawn.</param>
    public Task<ReadResult<PdfPage>> Render(int index, PixelSize limit, CancellationToken cancellation = default) => InTurn(() =>
    {
        var size = SizeOf(index);
        var scale = Math.Min(Math.Min(limit.Width, LongestSide) / size.Width, Math.Min(limit.Height, LongestSide) / size.Height);
        var width = (int)Math.Clamp(MathF.Round(size.Width * scale), 1, LongestSide);
        var height = (int)Math.Clamp(MathF.Round(size.Height * scale), 1, LongestSide);
        var pixels = Ask(new PdfPageRequest(index, width, height));
        cancellation.ThrowIfCancellationRequested();
        var picture = new Picture(width, height, pixels) { Name = $"Page {index + 1}", Wrap = TextureWrap.Clamp, Mipmaps = true };
        return new PdfPage(size, picture);
    }, cancellation);

    /// <summary>Ends the process. What was asked and is not yet answered is cancelled.</summary>
    public void Dispose() => _closing.Cancel();

    private Task<ReadResult<T>> InTurn<T>(Func<T> read, CancellationToken cancellation) where T : class =>
        ReadResult<T>.InBackground(_gate, () =>
        {
            try { return read(); }
            finally { _closing.Token.ThrowIfCancellationRequested(); }
        }, cancellation);

    private PdfDocument Start()
    {
        _closing.Token.ThrowIfCancellationRequested();
        _child?.Dispose();
        _child = GuardedProcess.Start<PdfWorker>(Limits);
        _closing.Token.Register(_child.Dispose);
        PageCount = BitConverter.ToInt32(_child.Ask(_file));
        return PageCount > 0 ? this : throw new InvalidDataException("It has no pages.");
    }

    private PdfPageSize SizeOf(int index)
    {
        if (index < 0 || index >= PageCount) throw new InvalidDataException($"It has no page {index + 1L}.");
        var size = MemoryMarshal.Read<Vector2>(Ask(new PdfPageRequest(index)));
        return new PdfPageSize(size.X, size.Y);
    }

    private byte[] Ask(PdfPageRequest request)
    {
        if (_harmfulPages.TryGetValue(request.Index, out var error)) throw new InvalidDataException(error);
        if (!_child!.IsRunning) Start();
        try { return _child.Ask(request.ToBytes()); }
        catch (InvalidDataException failure) when (!_child.IsRunning)
        {
            _harmfulPages[request.Index] = failure.Message;
            throw;
        }
    }
}
