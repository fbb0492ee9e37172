using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Text;
using System.Text.RegularExpressions;

namespace Kovra.Engine;

/// <summary>
/// Serves one video to ffmpeg over the loopback, so that ffmpeg never sees the real address. Left to itself it would follow
/// any redirect and trust any certificate; here the rules of <see cref="Http"/> hold.
/// </summary>
internal sealed partial class VideoRelay
{
    private static readonly TimeSpan LongestSilence = TimeSpan.FromSeconds(15);

    private readonly VideoSource _source;
    private readonly CancellationToken _closing;
    private long _bytesFetched;

    // Other users of this machine can reach the port too.
    private readonly string _path = $"/{RandomNumberGenerator.GetHexString(32)}";

    /// <summary>Listens until it is cancelled.</summary>
    public VideoRelay(VideoSource source, CancellationToken closing)
    {
        _source = source;
        _closing = closing;
        var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        Address = $"http://{listener.LocalEndpoint}{_path}";
        _ = Task.Run(() => Accept(listener), CancellationToken.None);
    }

    public string Address { get; }

    /// <summary>Grows while something arrives.</summary>
    public long BytesFetched => Interlocked.Read(ref _bytesFetched);

    /// <summary>Why the last request failed, of which ffmpeg learns only that it did.</summary>
    public VideoException? Failure { get; private set; }

    private async Task Accept(TcpListener listener)
    {
        using var closing = listener;
        try
        {
            while (true) _ = Serve(await listener.AcceptSocketAsync(_closing));
        }
        catch (Exception end) when (end is OperationCanceledException or SocketException) { /* The video is closed. */ }
    }

    private async Task Serve(Socket socket)
    {
        // Else the system fetches megabytes ahead, for each seek.
        socket.SendBufferSize = 1 << 16;
        await using var reader = new NetworkStream(socket, ownsSocket: true);
        using var silence = CancellationTokenSource.CreateLinkedTokenSource(_closing);
        silence.CancelAfter(LongestSilence);
        try
        {
            if (await ReadRequest(reader, silence.Token) is not { } from) return;
            using var file = await _source.Open(from, silence.Token);
            Failure = null;
            if (await TrySend(reader, Encoding.ASCII.GetBytes(Head(from, file.Length)))) await Copy(file, from, reader, silence);
        }
        catch (Exception failure)
        {
            var detail = failure is OperationCanceledException ? "The service does not answer." : failure.GetBaseException().Message;
            Failure = failure as VideoException ?? new VideoException(VideoErrors.NotFetched, detail);
        }
    }

    /// <summary>The first byte that is asked for; null when it is not our ffmpeg that asks.</summary>
    private async Task<long?> ReadRequest(Stream reader, CancellationToken cancellation)
    {
        var bytes = new byte[4096];
        var request = "";
        while (!request.EndsWith("\r\n\r\n", StringComparison.Ordinal))
        {
            var count = await reader.ReadAsync(bytes.AsMemory(request.Length), cancellation);
            if (count == 0) return null;
            request += Encoding.ASCII.GetString(bytes, request.Length, count);
        }
        if (!request.StartsWith($"GET {_path} ", StringComparison.Ordinal)) return null;
        return Range().Match(request) is { Success: true } range ? long.Parse(range.Groups[1].Value) : 0;
    }

    [GeneratedRegex(@"\r\nRange: bytes=([0-9]{1,18})-")]
    private static partial Regex Range();

    private static string Head(long from, long? length)
    {
        var lines = length == null ? "200 OK"
            : from >= length ? "416 Range Not Satisfiable"
            : $"206 Partial Content\r\nContent-Range: bytes {from}-{length - 1}/{length}\r\nContent-Length: {length - from}";
        return $"HTTP/1.1 {lines}\r\nConnection: close\r\n\r\n";
    }

    /// <summary>What a service without byte ranges sends too early is skipped, so ffmpeg can seek in its files too.</summary>
    private async Task Copy(VideoSource.Opened file, long from, Stream reader, CancellationTokenSource silence)
    {
        var buffer = new byte[1 << 16];
        for (var position = file.Position; position <= VideoSource.LargestFile;)
        {
            silence.CancelAfter(LongestSilence);
            var count = await file.Bytes.ReadAsync(buffer, silence.Token);
            Interlocked.Add(ref _bytesFetched, count);
            // While the video is paused, ffmpeg takes nothing for as long as it likes.
            silence.CancelAfter(Timeout.InfiniteTimeSpan);
            var early = (int)Math.Clamp(from - position, 0, count);
            if (count == 0 || !await TrySend(reader, buffer.AsMemory(early..count))) return;
            position += count;
        }
        throw new VideoException(VideoErrors.TooLarge, "It has no end.");
    }

    /// <summary>False when ffmpeg has hung up, as it does whenever it seeks.</summary>
    private async ValueTask<bool> TrySend(Stream reader, ReadOnlyMemory<byte> bytes)
    {
        try
        {
            await reader.WriteAsync(bytes, _closing);
            return true;
        }
        catch (IOException) { return false; }
    }
}
