/*
 * Fetches the sample media over HTTP from a local content service and decodes them with real
 * libraries, so that a broken, mislabelled or blank sample fails here. The tests for pictures,
 * documents, videos and sounds share one Media fixture, which holds the service and the client.
 * Listen decodes a sound and checks its loudness before a test looks at its length. The icons are
 * the exception: they are loaded from the program's own resources.
 */
using System.Diagnostics;
using System.Text.Json.Nodes;
using Kovra.Engine;
using PDFtoImage;
using SkiaSharp;

// The PDF library runs on every system that these tests do.
#pragma warning disable CA1416

namespace Kovra.Tests;

/// <summary>Each sample is what its name says, as the content service hands it out.</summary>
public sealed class MediaSamplesTest(MediaSamplesTest.Media media) : IClassFixture<MediaSamplesTest.Media>
{
    [Theory]
    [InlineData("tiles.png", SKEncodedImageFormat.Png, true)]
    [InlineData("valley.jpg", SKEncodedImageFormat.Jpeg, false)]
    [InlineData("reef.webp", SKEncodedImageFormat.Webp, false)]
    [InlineData("icons/icon_pdf.png", SKEncodedImageFormat.Png, true)]
    [InlineData("emoji/emoji-smile.png", SKEncodedImageFormat.Png, true)]
    public void Pictures_decode(string file, SKEncodedImageFormat format, bool hasClearCorners)
    {
        var bytes = media.Get(file);
        // The codec recognises the format from the bytes, so a JPEG named .png would be caught.
        using var codec = SKCodec.Create(new MemoryStream(bytes));
        Assert.Equal(format, codec.EncodedFormat);
        Assert.True(PictureFile.TryDecode(bytes, out var picture, out var trouble), trouble);
        // Alpha is 0 in a clear corner and 1 in a filled one; the middle must be opaque either
        // way.
        Assert.Equal((hasClearCorners ? 0 : 1, 1), (picture.ColorAt(0, 0).A, picture.ColorAt(picture.Width / 2, picture.Height / 2).A));
    }

    [Theory]
    [InlineData("one-page.pdf", 1)]
    [InlineData("ten-pages.pdf", 10)]
    [InlineData("demo-sample.pdf", 4)]
    public void Documents_have_their_pages_and_no_two_look_alike(string file, int count)
    {
        // A low resolution is enough to tell pages apart and keeps rendering quick. ToList renders
        // once, as the pages are gone through several times.
        var pages = Conversion.ToImages(media.Get(file), options: new RenderOptions(Dpi: 20)).ToList();
        Assert.Equal(count, pages.Count);
        Assert.Distinct(pages.Select(page => Convert.ToBase64String(page.Bytes)));
        // More than 20 different colours rule out a blank page.
        Assert.All(pages, page => Assert.True(page.Pixels.Distinct().Count() > 20));
        pages.ForEach(page => page.Dispose());
    }

    [Theory]
    [InlineData("balloons.mp4", 16, 9)]
    [InlineData("underwater-360.mp4", 2, 1)]
    public void Videos_stream_with_all_their_pictures_and_with_sound(string file, int wide, int high)
    {
        // With -count_frames ffprobe decodes the stream and reports nb_read_frames, which must
        // equal the nb_frames that the file claims. A truncated video would differ. The program
        // must be on the PATH.
        string[] arguments = ["-v", "error", "-count_frames", "-show_streams", "-of", "json", media.AddressOf(file)];
        using var probe = Process.Start(new ProcessStartInfo("ffprobe", arguments) { RedirectStandardOutput = true })!;
        var video = JsonNode.Parse(probe.StandardOutput.ReadToEnd())!["streams"]![0]!;
        Assert.Equal(("h264", (string?)video["nb_frames"]), ((string?)video["codec_name"], (string?)video["nb_read_frames"]));
        // Compares the ratio without dividing: 1920 by 1080 gives 1920 * 9 = 17280 = 1080 * 16.
        Assert.Equal((int)video["width"]! * high, (int)video["height"]! * wide);
        Assert.InRange(Listen(file).Seconds, 7.9f, 8.2f);
    }

    [Fact]
    public void Sounds_are_short()
    {
        // The names come from the build's output folder, the bytes from the service. The check for
        // an empty list matters because Assert.All passes on one.
        var files = Directory.GetFiles(Repository.File(".build", "content", "served", "media", "sounds"));
        Assert.NotEmpty(files);
        Assert.All(files, file => Assert.InRange(Listen($"sounds/{Path.GetFileName(file)}").Seconds, 0.05f, 2));
    }

    [Fact]
    public void The_program_brings_icons_and_emoji_along()
    {
        using var test = new TestWorld();
        foreach (var name in (string[])["icon_image", "icon_video", "icon_pdf", "icon_3d", "icon_file", "emoji-heart"])
            Assert.InRange(Resources.Shipped.Load<Picture>(name)!.Width, 128, 256);
    }

    /// <summary>Also sees that it is neither silent nor cut off at its loudest.</summary>
    private SoundClip Listen(string file)
    {
        var clip = SoundFile.Decode(file, media.Get(file));
        // Room for one value per channel in each frame: 1000 stereo frames need 2000.
        var samples = new float[clip.Frames * clip.Channels];
        clip.Read(samples);
        Assert.InRange(samples.Max(MathF.Abs), 0.1f, 0.95f);
        return clip;
    }

    /// <summary>
    /// Created once for the class and disposed after its last test, so the service starts a single
    /// time.
    /// </summary>
    public sealed class Media : IDisposable
    {
        private readonly LocalContent _service = new();
        private readonly HttpClient _client = new();

        public string AddressOf(string file) => $"{_service.Address}/media/{file}";

        /// <summary>
        /// Blocks until the download ends. A status that is not a success throws, so a missing
        /// sample fails its test.
        /// </summary>
        public byte[] Get(string file) => _client.GetByteArrayAsync(AddressOf(file)).Result;

        public void Dispose()
        {
            _client.Dispose();
            _service.Dispose();
        }
    }
}
