/*
 * Plays short films that ffmpeg makes and checks picture, sound, clock and errors of the player.
 * Usually a service offers a film, Prepared gets a player ready for it, and the test steps the
 * world and asks ColourOf for the middle of the picture. Colours is red up to second 2, green up
 * to 4 and blue up to 6, so the colour tells the position. The decoder works at its own pace:
 * Await by default steps frames without time until it has caught up, while Step, Frames and
 * Seconds move the clock.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.Tests.TestFilms;

namespace Kovra.Tests;

public sealed class VideoPlayerTest
{
    [Fact]
    public void Picture_and_sound_follow_the_clock_through_pause_and_end_and_the_second_time()
    {
        using var test = new TestWorld();
        using var service = Serve(Colours);
        var mixer = Sound.MixByHand();
        var player = Prepared(test.World, service.Address);
        player.SoundSource = player.SceneObject.Add<SoundSource>();
        var ends = 0;
        player.Ended += _ => ends++;
        Assert.Equal((new PixelSize(64, 36), true, "red"), (player.Size, player.HasSound, ColourOf(player.Texture!)));
        Assert.Equal(6, player.Length, 0.1);

        var block = new float[2 * Sound.BlockFrames];
        foreach (var round in (int[])[1, 2])
        {
            double? greenAt = null, toneAt = null;
            player.Play();
            // In round 2 this shows that Play at the end went back to the beginning.
            test.World.Await(() => player.Decoder is { HasBegun: true, Start: 0 });
            while (player.IsPlaying)
            {
                // A lead of 0.15 seconds, or a finished decoder, rules out that a slow machine
                // counts as a late picture.
                test.World.Await(() => player.Decoder is { End: not null } || player.Decoder?.Reached > player.Time + 0.15);
                // One step lasts exactly as long as the block mixed after it, which keeps sound
                // and picture at the same pace.
                test.World.Step((float)Sound.BlockFrames / Sound.Rate);
                mixer.Mix(block);
                if (ColourOf(player.Texture!) == "green") greenAt ??= player.Time;
                if (block.Any(sample => sample > 0.1f)) toneAt ??= player.Time;
                // Pauses once the clock is near 1. Were it to run on through the two seconds,
                // green would first be seen near 3 instead of 2.
                if (player.Time is < 1 or > 1.02) continue;
                player.Pause();
                test.Seconds(2);
                player.Play();
            }
            Assert.Equal(2, greenAt!.Value, 0.03);
            Assert.Equal(2, toneAt!.Value, 0.05);
            Assert.Equal((round, player.Length, "blue"), (ends, player.Time, ColourOf(player.Texture!)));
        }
    }

    [Fact]
    public void Of_a_thousand_seeks_the_last_one_counts_and_few_start_a_decoder()
    {
        using var test = new TestWorld();
        using var service = Serve(Colours);
        var player = Prepared(test.World, service.Address);
        var decoders = new HashSet<VideoDecoder?>();
        for (var i = 0; i < 1000; i++)
        {
            player.Time = i % 2 == 0 ? 0.5 : 5;
            test.World.Step(0.02f);
            // A missing decoder enters the set as one null, so up to 17 entries stand for 1000
            // seeks in 20 seconds of world time.
            decoders.Add(player.Decoder);
        }
        // Not a number is ignored: the last seek, with i = 999, went to 5, and there it stays.
        player.Time = double.NaN;
        Assert.InRange(decoders.Count, 2, 17);
        Assert.Equal(5, player.Time);
        test.Until(() => ColourOf(player.Texture!) == "blue");

        player.Time = 3;
        test.Until(() => ColourOf(player.Texture!) == "green");
        player.Time = 1e9;
        test.Until(() => ColourOf(player.Texture!) == "blue");
        Assert.Equal((player.Length, false, null), (player.Time, player.IsPlaying, player.Error));
    }

    [Fact]
    public void A_loop_has_its_next_round_ready_when_the_last_one_ends()
    {
        using var test = new TestWorld();
        using var service = Serve(Colours);
        var player = Prepared(test.World, service.Address);
        var ends = 0;
        player.Ended += _ => ends++;
        player.Loop = true;
        player.Time = 5.01; // The round ends between two frames: a decoder started only then would not begin at 0.
        player.Play();
        while (ends == 0) test.Frames();

        // Checked right after the frame that raised Ended: less than 0.03 seconds of the new round
        // have passed, and the decoder is already one that begins at 0.
        Assert.True(player is { IsPlaying: true, Time: < 0.03, Decoder.Start: 0 });
        test.World.Await(() => ColourOf(player.Texture!) == "red");
    }

    [Theory]
    [InlineData("webm", "-vf fps=60", 64, 36, 0.1f, 0.5f)]
    [InlineData("webm", "-live 1", 64, 36, 0.1f, 0.5f)] // Does not tell its length.
    [InlineData("mp4", "-c copy -output_ts_offset 5", 64, 36, 0.1f, 0.5f)] // As recordings and cut-outs are.
    [InlineData("webm", "-output_ts_offset 5", 64, 36, 0.1f, 0.5f)]
    [InlineData("ogv", "-output_ts_offset 5", 64, 36, 0.1f, 0.5f)]
    [InlineData("mov", "-vf fps=2,scale=63:35 -c:v png", 63, 35, 0.1f, 0.5f)] // Has its index at the end.
    [InlineData("mp4", "-vf setsar=2", 128, 36, 0.1f, 0.5f)]
    [InlineData("mp4", "-vf scale=3840:64,setsar=1", 1920, 32, 0.1f, 0.5f)]
    [InlineData("mp4", "on its side", 36, 64, 0.5f, 0.9f)]
    public void Other_kinds_of_silent_videos_show_upright_and_end(string ending, string how, int width, int height, float x, float y)
    {
        // The red bar covers 16 of 64 columns. At x = 0.1 column 6 is red and at 0.9 column 57 is
        // blue, so a mirrored picture would fail; turned on its side, the bar lies at the bottom.
        var redAtLeft = Make("mp4", "-f lavfi -i color=blue:s=64x36:d=2,drawbox=w=16:h=36:c=red:t=fill");
        using var test = new TestWorld();
        using var service = Serve(how == "on its side" ? TurnedByPlayer(redAtLeft) : Make(ending, $"-i IN {how}", redAtLeft));
        var player = Prepared(test.World, service.Address);
        // The sizes are those to be shown: setsar=2 makes 64 columns 128 wide, and 3840 x 64 is
        // halved to 1920 x 32.
        Assert.Equal((width, height, false), (player.Texture!.Width, player.Texture.Height, player.HasSound));
        Assert.Equal(("red", "blue"), (ColourOf(player.Texture, x, y), ColourOf(player.Texture, 1 - x, 1 - y)));

        player.Play();
        test.Until(() => !player.IsPlaying);
        Assert.Null(player.Error);
        // Holds for the files whose time stamps are shifted by 5 as well, so Time counts from the
        // film's beginning.
        Assert.Equal(2, player.Time, 0.1);
    }

    [Fact]
    public void Whoever_comes_to_a_video_of_unknown_length_when_it_is_over_finds_it_at_its_end_and_can_play_it_again()
    {
        using var test = new TestWorld();
        using var service = Serve(Make("webm", "-i IN -an -live 1", Colours));
        var player = new SceneObject("Player").Add<VideoPlayer>();
        player.Url = service.Address;
        player.Play();
        // The length is not known yet, so the player cannot cut this to it; playing has to end
        // once the film turns out to be over.
        player.Time = 100;
        test.World.Await(() => player.IsPrepared || player.Error != null, 0.02f);
        test.Until(() => !player.IsPlaying);
        Assert.Null(player.Error);

        player.Time = 5;
        player.Play();
        test.World.Await(() => ColourOf(player.Texture!) == "blue");
        test.Until(() => !player.IsPlaying);
        Assert.Null(player.Error);
        Assert.Equal(6, player.Time, 0.1);
    }

    [Fact]
    public void The_slides_of_a_recorded_talk_come_on_time_however_long_each_stands()
    {
        // Takes frames 0, 50 and 100, at seconds 0, 2 and 4 and so red, green and blue, and sets
        // them 10 seconds apart under a tone of 30 seconds.
        var talk = "-i IN -f lavfi -i sine=d=30 -map 0:v -map 1 -vf select=not(mod(n\\,50)),setpts=N*10/TB -r 0.1";
        using var test = new TestWorld();
        using var service = Serve(Make("mp4", talk, Colours));
        var player = Prepared(test.World, service.Address);
        test.World.Await(() => ColourOf(player.Texture!) == "red");
        player.Play();
        while (player.Time < 10.1)
        {
            test.World.Await(() => player.Decoder!.Reached > player.Time + 0.2);
            test.World.Step(0.1f);
        }
        test.World.Await(() => ColourOf(player.Texture!) == "green");

        player.Pause();
        // Between the slides at 0 and 10, so the one that began at 0 must be shown.
        player.Time = 7;
        test.Until(() => ColourOf(player.Texture!) == "red");
    }

    [Fact]
    public void A_video_that_is_cut_off_plays_so_far_and_then_says_so()
    {
        // With faststart the index comes in front, so half the file can still be opened.
        var whole = Make("mp4", "-f lavfi -i testsrc2=s=64x36:d=8 -movflags faststart -g 10");
        using var test = new TestWorld();
        using var service = Serve(whole[..(whole.Length / 2)]);
        var player = Prepared(test.World, service.Address);
        var reached = 0.0;
        player.Play();
        while (player.IsPlaying)
        {
            reached = player.Time;
            test.Frames();
            test.World.Await(() => player.Decoder is not { End: null } decoder || decoder.Reached > player.Time + 0.05);
        }
        Assert.Equal(VideoErrors.CutOff, player.Error);
        Assert.InRange(reached, 2, 5);
    }

    [Fact]
    public void A_video_whose_line_breaks_in_the_middle_goes_on_when_it_is_back()
    {
        var (isDown, length) = (false, Colours.Length / 2);
        using var test = new TestWorld();
        // Each request reads isDown and length anew. At first the full length is announced but
        // half of it sent, so the transfer breaks off; later comes a 503, then the whole film.
        using var service = new LocalServer(async (_, reply) =>
        {
            await reply.Begin(isDown ? 503 : 200, $"Content-Length: {Colours.Length}");
            await reply.Write(Colours[..length]);
        });
        var player = Prepared(test.World, service.Address);
        isDown = true;
        player.Time = 4.5;
        // A decoder that ended without having begun is a failed try, which must not yet become the
        // player's error.
        test.World.Await(() => player.Decoder is { HasBegun: false, End: not null }, 0.02f);
        test.Frames();
        Assert.Null(player.Error);

        (isDown, length) = (false, Colours.Length);
        test.World.Await(() => ColourOf(player.Texture!) == "blue", 0.005f);
    }

    [Fact]
    public void A_video_that_nobody_sees_or_hears_has_no_decoder_and_wakes_at_the_right_moment()
    {
        using var studio = new Studio();
        using var service = Serve(Colours);
        Sound.MixByHand();
        var player = Prepared(studio.World, service.Address);
        var speaker = player.SoundSource = player.SceneObject.Add<SoundSource>();
        var look = new Material(Shaders.Unlit).SetTexture(Material.MainTexture, player.Texture);
        var wall = studio.Add(SimpleMesh.Wall(4, 4), look, new Vector3(0, 0, 5));
        player.NeverSleeps = false;
        player.Loop = true;
        player.Play();

        speaker.Mute = true;
        Assert.False(SleepsAfterFourSeconds(), "It is seen.");
        wall.Transform.Position = new Vector3(0, 0, -5);
        speaker.Mute = false;
        Assert.False(SleepsAfterFourSeconds(), "It is heard.");
        speaker.Mute = true;
        Assert.True(SleepsAfterFourSeconds());

        // The three calls took 4 seconds each and 0.3 to 0.9 more in all, so the clock now comes
        // to between 15.3 and 15.9, which after two rounds of 6 is 3.3 to 3.9: green. It has thus
        // gone on during the sleep.
        studio.World.Step(3);
        player.Pause();
        wall.Transform.Position = new Vector3(0, 0, 5);
        studio.World.Await(() => ColourOf(studio.Shoot()) == "green");

        bool SleepsAfterFourSeconds()
        {
            for (var i = 0; i < 40; i++) studio.World.Step(0.1f);
            // A start may have to wait for its turn.
            for (var i = 0; i < 3 && player.Decoder == null; i++) studio.World.Step(0.1f);
            return player.Decoder == null;
        }
    }

    [Theory]
    [InlineData(CanvasMode.Overlay)]
    [InlineData(CanvasMode.World)]
    public void A_texture_image_shows_a_video_without_its_canvas_being_drawn_again(CanvasMode mode)
    {
        using var studio = new Studio();
        using var service = Serve(Colours);
        var player = Prepared(studio.World, service.Address);
        var canvas = new SceneObject("Screen").Add<Canvas>(canvas => canvas.Mode = mode);
        canvas.Transform.Position = new Vector3(0, 0, 3);
        new SceneObject("Film", canvas.Transform).Add<TextureImage>().Texture = player.Texture;
        studio.World.Await(() => ColourOf(studio.Shoot()) == "red");
        // The version must not change while the film does. The page is kept to see later that
        // disabling the canvas empties this very picture.
        var (page, version) = (canvas.Picture!, canvas.Picture!.Version);

        player.Time = 5;
        studio.World.Await(() => ColourOf(studio.Shoot()) == "blue");
        Assert.Equal(version, canvas.Picture.Version);

        canvas.Enabled = false;
        Assert.Empty(page.Pixels);
        canvas.Enabled = true;
        studio.World.Await(() => ColourOf(studio.Shoot()) == "blue");
    }

    [Fact]
    public void On_a_server_nothing_is_fetched()
    {
        using var test = new TestWorld(usual => usual with { Device = DeviceKind.Server });
        var player = new SceneObject("Screen").Add<VideoPlayer>();
        player.Url = "tcp://127.0.0.1:9"; // A client would refuse it in the first frame.
        player.Play();
        test.Seconds(1);
        // Neither prepared nor in error: the address was not even tried.
        Assert.Equal((false, null, 0), (player.IsPrepared, player.Error, player.Length));
    }

    private static VideoPlayer Prepared(World world, string address)
    {
        var player = new SceneObject("Player").Add<VideoPlayer>();
        var isTold = false;
        // Listens before Prepare is called, so the event cannot be missed.
        player.Prepared += _ => isTold = true;
        player.NeverSleeps = true;
        player.Url = address;
        player.Prepare();
        world.Await(() => isTold || player.Error != null, 0.02f);
        Assert.Null(player.Error);
        return player;
    }
}
