using System.Globalization;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Kovra.Engine;

/// <summary>What ffprobe says of a video.</summary>
/// <param name="Size">As it is meant to be seen: upright, and with square pixels.</param>
/// <param name="FrameRate">At which it is shown here.</param>
/// <param name="Length">Seconds; 0 where the file does not tell, as with recordings of a browser.</param>
internal sealed record VideoFormat(PixelSize Size, double FrameRate, double Length, bool HasSound)
{
    public const double LongestLength = 7 * 24 * 3600;

    private const double LowestRate = 10, HighestRate = 30.5;

    private const string Entries = "format=start_time,duration:stream=start_time,duration,codec_type,width,height,sample_aspect_ratio"
        + ",avg_frame_rate:stream_disposition=attached_pic:stream_side_data=rotation";

    /// <summary>Few pictures that each stand for long, as in a recorded talk.</summary>
    public bool IsSlideShow => FrameRate <= LowestRate;

    /// <summary>Blocks for some tenths of a second.</summary>
    public static VideoFormat Probe(VideoRelay relay, CancellationToken cancellation)
    {
        using var ffprobe = new Ffmpeg("ffprobe", $"{Ffmpeg.Guards} -show_entries {Entries} -of json {relay.Address}", relay, cancellation);
        var answer = new byte[1 << 16];
        var length = ffprobe.Read(answer);
        return Read(answer.AsSpan(0, length)) ?? throw relay.Failure ?? new VideoException(VideoErrors.Unreadable, ffprobe.End());
    }

    /// <summary>Its size, made smaller where it does not fit.</summary>
    public PixelSize FittedInto(int longestSide)
    {
        var scale = Math.Min(1, (double)longestSide / Math.Max(Size.Width, Size.Height));
        return new PixelSize(Side(Size.Width * scale), Side(Size.Height * scale));
    }

    private static VideoFormat? Read(ReadOnlySpan<byte> json)
    {
        JsonNode? answer;
        try { answer = JsonNode.Parse(json); }
        catch (JsonException) { return null; }

        var streams = answer?["streams"]?.AsArray() ?? [];
        var video = streams.FirstOrDefault(stream => Is(stream, "video") && (int?)stream!["disposition"]?["attached_pic"] != 1);
        if ((int?)video?["width"] is not (> 0 and var width) || (int?)video["height"] is not (> 0 and var height)) return null;

        var pixelAspect = Math.Clamp(Number(video["sample_aspect_ratio"]) ?? 1, 0.25, 4);
        var size = new PixelSize((int)Math.Ceiling(width * pixelAspect - 0.01), height);
        var rotation = video["side_data_list"]?.AsArray().Select(data => (double?)data?["rotation"]).FirstOrDefault(angle => angle != null);
        if (Math.Abs(rotation ?? 0) % 180 is > 89 and < 91) size = new PixelSize(size.Height, size.Width);

        // Of 50 or 60 pictures a second every other one is taken, which moves more evenly than any 30 of them.
        var rate = Number(video["avg_frame_rate"]) ?? 30;
        rate = Math.Round(Math.Max(rate / Math.Ceiling(rate / HighestRate), LowestRate), 3);
        var length = Math.Min(LengthOf(answer!["format"], streams.Where(stream => stream == video || Is(stream, "audio"))), LongestLength);
        return new VideoFormat(size, rate, length, streams.Any(stream => Is(stream, "audio")));

        static bool Is(JsonNode? stream, string kind) => (string?)stream?["codec_type"] == kind;
    }

    /// <summary>
    /// The time of cut-outs and recordings need not begin at 0. Some kinds of file count their whole length from there all the
    /// same, and others from their beginning, but all that tell the length of a stream mean the stream alone.
    /// </summary>
    private static double LengthOf(JsonNode? whole, IEnumerable<JsonNode?> streams)
    {
        var end = streams.Max(stream => BeginningOf(stream) + Number(stream!["duration"])) ?? Number(whole?["duration"]) ?? 0;
        return Math.Max(0, end - BeginningOf(whole));

        static double BeginningOf(JsonNode? part) => Number(part?["start_time"]) ?? 0;
    }

    /// <summary>"8.5", "30000/1001" or "4:3"; null unless it is above 0.</summary>
    private static double? Number(JsonNode? text)
    {
        var parts = ((string?)text ?? "").Split('/', ':');
        var value = Parse(parts[0]) / (parts.Length > 1 ? Parse(parts[1]) : 1);
        return double.IsFinite(value) && value > 0 ? value : null;

        static double Parse(string part) => double.TryParse(part, CultureInfo.InvariantCulture, out var number) ? number : 0;
    }

    public static int Side(double pixels) => Math.Clamp((int)Math.Round(pixels), 1, Picture.LongestSide);
}
