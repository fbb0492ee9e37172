/*
 * Checks which video addresses a player takes, and with which error it turns down the others.
 * Outcome prepares a player in a new TestWorld and returns its error or "prepared"; films and
 * redirects come from servers on this machine. Tests about ffmpeg as a process use StartClient
 * instead: it starts this same executable with the variable Role set, and PlayWhenAsked takes that
 * process over and reports through standard output, while a line on standard input makes it stop
 * the video.
 */
using System.Diagnostics;
using System.Runtime.CompilerServices;
using System.Text;
using Kovra.Engine;
using static Kovra.Tests.TestFilms;

namespace Kovra.Tests;

/// <summary>Address and file come from another guest.</summary>
public sealed class HarmfulVideosTest
{
    private const string Role = "KOVRA_TEST_PLAYS";

    [Theory]
    [InlineData("http://127.0.0.1.example/film.mp4")]
    [InlineData("tcp://127.0.0.1:9")]
    [InlineData("FILE")]
    [InlineData("file://FILE")]
    [InlineData("concat:FILE")]
    [InlineData("subfile,,start,0,end,0,,:FILE")]
    [InlineData("../../../../../../../..FILE")]
    [InlineData("-i FILE")]
    public void No_address_reaches_a_local_file_or_another_protocol(string address)
    {
        var file = Path.Combine(Path.GetTempPath(), $"kovra-private-{Guid.NewGuid():N}.mp4");
        // A film that would play, so a refusal cannot be due to the contents.
        File.WriteAllBytes(file, Colours);
        try { Assert.Equal(VideoErrors.AddressRefused, Outcome(address.Replace("FILE", file))); }
        finally { File.Delete(file); }
    }

    [Theory]
    [InlineData("underwater-360.mp4")]
    [InlineData("file:///C:/Somebody%20else/Kovra/underwater-360.mp4")]
    public void A_shipped_video_is_found_by_its_name(string address) => Assert.Equal("prepared", Outcome(address));

    /// <summary>
    /// The first row proves that redirects are followed at all; in the last one the address leads
    /// to itself and has to be given up. A forbidden target counts as NotFetched here, though the
    /// same http address given directly is AddressRefused.
    /// </summary>
    [Theory]
    [InlineData("/film.mp4", "prepared")]
    [InlineData("http://127.0.0.1.example/film.mp4", VideoErrors.NotFetched)]
    [InlineData("file:///etc/hostname", VideoErrors.NotFetched)]
    [InlineData("/moved", VideoErrors.NotFetched)]
    public void Redirects_obey_the_same_rules(string target, string outcome)
    {
        using var service = new LocalServer((request, reply) =>
            request.Path == "/moved" ? reply.Send(302, "", $"Location: {target}") : reply.Send(200, Colours));
        Assert.Equal(outcome, Outcome($"{service.Address}/moved"));
    }

    [Fact]
    public void A_certificate_that_nobody_vouches_for_is_refused()
    {
        using var authority = new TestAuthority();
        using var certificate = authority.Certify("localhost", 1);
        using var service = new LocalServer((_, reply) => reply.Send(200, Colours), certificate);
        Assert.Equal(VideoErrors.NotFetched, Outcome($"https://localhost:{service.Port}/film.mp4"));
    }

    [Theory]
    [InlineData("#EXTM3U\n#EXT-X-TARGETDURATION:6\n#EXTINF:6,\nOTHER/film.mp4\n#EXT-X-ENDLIST\n")]
    [InlineData("ffconcat version 1.0\nfile OTHER/film.mp4\n")]
    [InlineData("<html>Please sign in at OTHER</html>")]
    public void A_file_cannot_lead_to_another_service(string text)
    {
        using var other = Serve(Colours);
        using var service = Serve(Encoding.ASCII.GetBytes(text.Replace("OTHER", other.Address)));
        Assert.Equal(VideoErrors.Unreadable, Outcome($"{service.Address}/film.m3u8"));
        // Unreadable alone would also fit a request that came to nothing; the empty list shows
        // that none was made.
        Assert.Empty(other.Requests);
    }

    [Fact]
    public void Huge_files_and_huge_pictures_are_refused()
    {
        // Only the length is announced and no body sent, so the header must be enough to refuse.
        using var endless = new LocalServer((_, reply) => reply.Begin(200, "Content-Length: 999000000000"));
        Assert.Equal(VideoErrors.TooLarge, Outcome(endless.Address));
        // One plain colour packs into a small file, so it is the 6400 x 6400 pixels that must be
        // refused.
        using var huge = Serve(Make("mov", "-f lavfi -i color=s=6400x6400,format=gray -frames 1 -c:v png"));
        Assert.Equal(VideoErrors.Unreadable, Outcome(huge.Address));
    }

    [Fact]
    public void Without_ffmpeg_the_player_says_what_to_install()
    {
        using var client = StartClient(path: "/nowhere");
        var outcome = client.StandardOutput.ReadLine();
        client.Kill();
        Assert.Equal(VideoErrors.NoFfmpeg, outcome);
    }

    [Theory]
    [InlineData("killed")]
    [InlineData("stopped")]
    public void No_ffmpeg_outlives_its_video_or_a_killed_client(string how)
    {
        Assert.SkipUnless(OperatingSystem.IsLinux(), "Only here are the children of a process easy to find.");
        using var client = StartClient();
        try
        {
            Assert.Equal("prepared", client.StandardOutput.ReadLine());
            var child = Assert.Single(Directory.GetDirectories("/proc"), folder => char.IsDigit(folder[^1])
                && StateOf(folder) is [_, var parent, ..] && parent == $"{client.Id}");
            // A line of input leads to Stop while the client stays alive in its second ReadLine,
            // so there ffmpeg's end cannot come from the client's.
            if (how == "killed") client.Kill();
            else client.StandardInput.WriteLine();
            // No stat file means gone; Z is a process that has ended but was not yet collected by
            // its parent.
            Assert.True(SpinWait.SpinUntil(() => StateOf(child) is [] or ["Z", ..], TimeSpan.FromMinutes(1)));
        }
        finally { client.Kill(); }

        static string[] StateOf(string folder)
        {
            // Cuts behind the name in brackets, which may hold spaces: "81 (ffmpeg) S 40 1" gives
            // S, 40, 1, so the state comes first and the parent second.
            try { return File.ReadAllText($"{folder}/stat").Split(") ")[^1].Split(' '); }
            catch (IOException) { return []; }
        }
    }

    /// <summary>In a process that <see cref="StartClient"/> made: prepares a video, stops it after a line of input, and stays.</summary>
    [ModuleInitializer]
    internal static void PlayWhenAsked()
    {
        // A module initialiser also runs in the ordinary test process, which has no such variable
        // and goes on to its tests.
        if (Environment.GetEnvironmentVariable(Role) is not { } address) return;
        // The parent reads the first line of output as the outcome.
        Log.ToConsole = false;
        var player = Prepare(new World(new LaunchSettings()), address);
        Console.WriteLine(player.Error ?? "prepared");
        Console.ReadLine();
        player.Stop();
        Console.ReadLine();
        Environment.Exit(0);
    }

    private static Process StartClient(string? path = null)
    {
        var start = new ProcessStartInfo(Environment.ProcessPath!) { RedirectStandardInput = true, RedirectStandardOutput = true };
        start.Environment[Role] = "underwater-360.mp4";
        if (path != null) start.Environment["PATH"] = path;
        return Process.Start(start)!;
    }

    private static string Outcome(string address)
    {
        using var test = new TestWorld();
        return Prepare(test.World, address).Error ?? "prepared";
    }

    private static VideoPlayer Prepare(World world, string address)
    {
        var player = new SceneObject("Player").Add<VideoPlayer>();
        player.Url = address;
        player.Prepare();
        world.Await(() => player.IsPrepared || player.Error != null, 0.02f);
        return player;
    }
}
