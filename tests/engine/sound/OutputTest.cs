/*
 * Checks where the sound of a world goes: to a chosen device, to a file, or through the system
 * library. Each test connects some outputs to the SoundStage of its TestWorld, lets time pass, and
 * looks at what was opened or how far a source has played. Sockets stands in for real devices and
 * notes in Heard which one is open. The tests with failing files share one rule: whatever happens
 * to the output, PlayedSeconds must go on.
 */
using Kovra.Engine;

namespace Kovra.Tests.Sounds;

public sealed class OutputTest : IDisposable
{
    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    private sealed class Sockets : IOutputs
    {
        public List<string> Plugged = [];
        public string Heard = "nowhere";
        public uint Plugs;
        /// <summary>
        /// Changes with the list of names and also with Plugs alone, so a device that was plugged
        /// in again shows although its name never left.
        /// </summary>
        public int State => HashCode.Combine(string.Join(' ', Plugged), Plugs);
        public IReadOnlyList<string> Names => Plugged;
        public uint PlugOf(string name) => Plugs;

        public IDisposable? Open(string name, Mixer mixer)
        {
            Heard = name == "" ? "preferred" : name;
            return new Plug(this);
        }

        private sealed class Plug(Sockets sockets) : IDisposable
        {
            /// <summary>
            /// Closing overwrites Heard whichever plug it is. An old device closed after the new
            /// one was opened would therefore leave "nowhere" and fail the tests, so the order is
            /// checked, too.
            /// </summary>
            public void Dispose() => sockets.Heard = "nowhere";
        }
    }

    [Fact]
    public void Sound_follows_the_chosen_device_when_it_goes_and_comes_back()
    {
        var sockets = new Sockets { Plugged = ["Monitor", "Headset"] };
        SoundStage.Of(_test.World).Connect(sockets);
        Assert.Equal("preferred", sockets.Heard);
        Sound.Output = "Headset";
        // A new choice takes effect at once, while changes among the devices are given 1.1 seconds
        // to be noticed.
        Assert.Equal("Headset", sockets.Heard);
        Pull("Headset");
        // Monitor is still there, but the fallback is the preferred device, not the next name in
        // the list.
        Assert.Equal("preferred", sockets.Heard);
        Pull("Monitor");
        Assert.Equal("nowhere", sockets.Heard);
        sockets.Plugged = ["Headset"];
        _test.Seconds(1.1f);
        // Sound.Output was not set again: the choice outlives the absence of its device.
        Assert.Equal("Headset", sockets.Heard);

        void Pull(string name)
        {
            sockets.Plugged = [.. sockets.Plugged.Where(other => other != name)];
            _test.Seconds(1.1f);
        }
    }

    [Fact]
    public void A_device_with_a_loose_plug_is_opened_anew()
    {
        var sockets = new Sockets { Plugged = ["Headset"] };
        SoundStage.Of(_test.World).Connect(sockets);
        Sound.Output = "Headset";
        (sockets.Plugs, sockets.Heard) = (1, "nowhere");
        // The names stay as they were and Heard was reset by hand, so just a second Open can bring
        // "Headset" back.
        _test.Seconds(1.1f);
        Assert.Equal("Headset", sockets.Heard);
    }

    [Fact]
    public void Without_a_device_the_sound_can_be_read_in_a_file()
    {
        var path = Path.GetTempFileName();
        SoundStage.Of(_test.World).Connect(new SimulatedOutputs(path));
        var source = Ear.Steady();
        source.Loop = false;
        source.PlayedSeconds = 0.9f;
        _test.Until(() => !source.IsPlaying);
        // The file is read after the world has closed it.
        _test.World.Dispose();
        var heard = WavFile.Read("Heard", File.ReadAllBytes(path));
        File.Delete(path);
        Assert.Equal((2, Sound.Rate), (heard.Channels, heard.Rate));
        // From 0.9 seconds on, a tenth of a second is left, at most 4800 frames of two samples
        // each. The lower bound leaves room for the fade-in, whose samples are not yet 0.5.
        Assert.InRange(heard.Samples!.Count(sample => Math.Abs(sample - 0.5f) < 0.001f), 2 * 4500, 2 * 4800);
    }

    [Fact]
    public void A_file_that_cannot_be_made_keeps_no_sound_from_playing()
    {
        SoundStage.Of(_test.World).Connect(new SimulatedOutputs("/nowhere/heard.wav"));
        var source = Ear.Steady();
        _test.Until(() => source.PlayedSeconds > 0.1f);
    }

    [Fact]
    public void A_full_disk_keeps_no_sound_from_playing()
    {
        using var full = new FullDevice();
        SoundStage.Of(_test.World).Connect(new SimulatedOutputs(FullDevice.Path));
        var source = Ear.Steady();
        _test.Until(() => source.PlayedSeconds > 0.5f);
        // Closing the output on the full device is part of the test: it must not throw either.
        _test.World.Dispose();
    }

    [Fact]
    public void A_file_that_has_become_as_long_as_files_can_be_keeps_no_sound_from_playing()
    {
        Assert.SkipUnless(OperatingSystem.IsLinux(), "Only some systems can be told how long a file may become.");
        var path = Path.GetTempFileName();
        using (new FullDisk(bytes: 10_000))
        {
            SoundStage.Of(_test.World).Connect(new SimulatedOutputs(path));
            var source = Ear.Steady();
            _test.Until(() => source.PlayedSeconds > 0.5f);
            // Disposed while the limit still holds, so nothing can be added afterwards and the
            // length stays at exactly 10,000 bytes.
            _test.World.Dispose();
        }
        Assert.Equal(10_000, new FileInfo(path).Length);
        File.Delete(path);
    }

    [Fact]
    public void The_system_library_plays_and_records_also_after_its_server_was_gone()
    {
        // SDL reads the hint when its audio starts, so it has to be set before Sound.Open. The
        // dummy driver needs no hardware.
        SDL.SDL3.SDL_SetHint(SDL.SDL3.SDL_HINT_AUDIO_DRIVER, "dummy"u8);
        Sound.Open();
        Assert.NotEmpty(Sound.Outputs);
        Sound.Output = Sound.Outputs[0];
        var source = Ear.Steady();
        source.Loop = false;
        var recording = Microphones.Start(Microphones.Names[0], 1, 16_000);
        // One second at 16,000 hertz gives a Length of 16,000 samples, so the 1600 below are a
        // tenth of a second.
        Assert.Equal((16_000, 16_000), (recording!.Rate, recording.Length));
        _test.Until(() => source.PlayedSeconds > 0.1f && recording.Position > 1600);

        SoundServer.Disconnect();
        var reader = new RecordingReader(recording);
        _test.Until(() => Sound.Outputs.Count > 0 && reader.Available > 1600);
    }
}
