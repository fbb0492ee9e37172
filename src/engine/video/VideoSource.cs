using System.Net;

namespace Kovra.Engine;

/// <summary>Where the bytes of a video come from. An address may be another guest's, so this decides what it can reach.</summary>
internal sealed class VideoSource
{
    public const long LargestFile = 8L << 30;

    private readonly VideoClip? _clip;
    private readonly string _url = "";

    public VideoSource(VideoClip clip) => _clip = clip;

    private VideoSource(string url) => _url = url;

    /// <summary>
    /// A web address that <see cref="Http"/> allows. Of a path or a file address only the name counts, and means the shipped
    /// video of that name: so it plays on every machine, and no other local file ever does.
    /// </summary>
    public static VideoSource Of(string address)
    {
        var isAbsolute = Uri.TryCreate(address, UriKind.Absolute, out var uri);
        if (isAbsolute && !uri!.IsFile)
            return HttpTransfer.IsAllowed(uri) ? new VideoSource(address) : throw Refused($"Its scheme is {uri.Scheme}.");
        var name = $"media/{(isAbsolute ? uri!.LocalPath : address).Split('/', '\\')[^1]}";
        return !name.Contains('#') && Resources.Shipped.Has<VideoClip>(name)
            ? new VideoSource(Resources.Shipped.Load<VideoClip>(name)!)
            : throw Refused("It names none of the shipped videos.");

        static VideoException Refused(string why) => new(VideoErrors.AddressRefused, why);
    }

    /// <summary>The file from a byte on, or from an earlier one where the source cannot seek.</summary>
    public async Task<Opened> Open(long from, CancellationToken cancellation)
    {
        if (_clip?.Open() is { } file)
            return file.CanSeek ? new Opened(file, file.Seek(from, SeekOrigin.Begin), file.Length, file) : new Opened(file, 0, null, file);

        var request = new HttpRequest("GET", _url) { Headers = { ["Range"] = $"bytes={from}-" } };
        var response = await HttpTransfer.Follow(request, cancellation);
        var range = response.Content.Headers.ContentRange;
        var length = range != null ? range.Length : response.Content.Headers.ContentLength;
        var isBehindEnd = from >= length && response.StatusCode == HttpStatusCode.RequestedRangeNotSatisfiable;
        if (isBehindEnd) return new Opened(Stream.Null, from, length, response);
        if (response.IsSuccessStatusCode && !(length > LargestFile) && !(range?.From > from))
            return new Opened(await response.Content.ReadAsStreamAsync(cancellation), range?.From ?? 0, length, response);

        response.Dispose();
        throw length > LargestFile
            ? new VideoException(VideoErrors.TooLarge, $"It has {length >> 20} MB.")
            : new VideoException(VideoErrors.NotFetched, $"The service answered {(int)response.StatusCode}.");
    }

    /// <param name="Position">Where in the file the stream begins.</param>
    /// <param name="Length">Of the whole file, if that is known.</param>
    public sealed record Opened(Stream Bytes, long Position, long? Length, IDisposable Owner) : IDisposable
    {
        public void Dispose() => Owner.Dispose();
    }
}
