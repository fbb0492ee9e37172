/*
 * Tests recording from simulated microphones and from a hand-made Headset that can be unplugged.
 * Microphones.Start opens a recording whose buffer is filled as TestWorld moves time on and which
 * begins again at its start when full. Samples are compared with the computed sine wave, so a
 * lost, doubled or misplaced one shows.
 */
using Kovra.Engine;

namespace Kovra.Tests.Sounds;

public sealed class MicrophonesTest : IDisposable
{
    private readonly TestWorld _test = new();

    /// <summary>
    /// Each entry is a name and a tone, with the possible rates after "@". Without rates the wished
    /// one is taken; with "!" a microphone answers another wish with its own rate instead of
    /// refusing.
    /// </summary>
    public MicrophonesTest() => Microphones.Simulate("Desk=1000;Narrow=440@16000,8000;Old=300@44100!");
    public void Dispose() => _test.Dispose();

    [Theory]
    [InlineData("Desk", 48_000, 48_000)]
    [InlineData("Narrow", 48_000, null)]
    [InlineData("Narrow", 16_000, 16_000)]
    [InlineData("Old", 48_000, 44_100)]
    [InlineData("Unplugged", 48_000, null)]
    public void Each_microphone_has_its_own_rates(string name, int wished, int? real) =>
        Assert.Equal(real, Microphones.Start(name, 1, wished)?.Rate);

    [Fact]
    public void A_recording_goes_round_in_a_circle()
    {
        Assert.Equal(["Desk", "Narrow", "Old"], Microphones.Names);
        var recording = Microphones.Start("Desk", 1, 8000)!;
        Assert.Equal((8000, 0), (recording.Length, recording.Position));
        _test.Seconds(0.5f);
        Assert.Equal(4000, recording.Position);
        _test.Seconds(0.6f);
        // In all 1.1 seconds have passed, or 8800 samples, which is once round the 8000 and 800
        // more.
        Assert.Equal(800, recording.Position);

        // 1,000 Hz at 8,000 samples a second: a wave is 8 samples long, also across the seam.
        var heard = new float[1600];
        // Takes 800 samples up to the end of the buffer and 800 from its start. As 7200 is a
        // multiple of 8, the expected wave begins at zero.
        Assert.True(recording.Read(heard, 7200));
        for (var i = 0; i < heard.Length; i++) Assert.Equal(0.3f * MathF.Sin(i * MathF.Tau / 8), heard[i], 0.001f);
        // One sample more than the buffer holds cannot be read.
        Assert.False(recording.Read(new float[8001], 0));

        recording.Stop();
        _test.Seconds(0.5f);
        Assert.Equal((800, false), (recording.Position, recording.IsRunning));
    }

    [Fact]
    public void A_reader_takes_each_sample_once_also_across_the_seam()
    {
        var reader = new RecordingReader(Microphones.Start("Desk", 1, 8000)!);
        var heard = new List<float>();
        var piece = new float[300];
        // Five half seconds give 20,000 samples, two and a half times round the buffer. The 4000
        // of each turn are read as 13 pieces of 300 and one of 100, and then 0 ends the loop.
        for (var i = 0; i < 5; i++)
        {
            _test.Seconds(0.5f);
            Assert.Equal(4000, reader.Available);
            while (reader.Read(piece) is > 0 and var count) heard.AddRange(piece[..count]);
        }
        Assert.Equal(20_000, heard.Count);
        for (var i = 0; i < heard.Count; i++) Assert.Equal(0.3f * MathF.Sin(i * MathF.Tau / 8), heard[i], 0.001f);

        _test.Seconds(0.5f);
        // Drops the 4000 waiting samples, so nothing is left to read.
        reader.Skip();
        Assert.Equal(0, reader.Read(piece));
    }

    [Fact]
    public void A_microphone_with_a_loose_plug_is_heard_again()
    {
        var headset = new Headset();
        Recorder.Of(_test.World).Microphones = headset;
        var recording = Microphones.Start("Headset", 1, 8000)!;
        _test.Frames();
        Assert.Equal(1, recording.Position);
        // The open capture still has the old number and falls silent, so the position can pass 1
        // only if the headset is opened anew.
        headset.Plug = 1;
        _test.Seconds(1.1f);
        Assert.InRange(recording.Position, 2, 100);
    }

    [Fact]
    public void Without_any_microphone_nothing_else_is_recorded_until_it_is_back()
    {
        var headset = new Headset();
        Recorder.Of(_test.World).Microphones = headset;
        var recording = Microphones.Start("Headset", 1, 8000)!;
        // The plug keeps its number, so the open capture would go on giving samples, and Open
        // would give a new one. The missing name alone tells that the headset is gone.
        headset.IsListed = false;
        _test.Seconds(1.1f);
        var end = recording.Position;
        _test.Seconds(1);
        // The position stands still, but the recording counts as running and goes on once the
        // headset is listed again.
        Assert.Equal((end, true), (recording.Position, recording.IsRunning));
        headset.IsListed = true;
        _test.Seconds(1.1f);
        Assert.NotEqual(end, recording.Position);
    }

    /// <summary>Gives a sample in each second frame, until it is pulled out. Like a system, it opens something under any name.</summary>
    private sealed class Headset : IMicrophones
    {
        public uint Plug;
        public bool IsListed = true;
        /// <summary>
        /// Depends on both fields, so a new plug or a change in the list shows up as another
        /// number.
        /// </summary>
        public int State => HashCode.Combine(Plug, IsListed);
        public IReadOnlyList<string> Names => IsListed ? ["Headset"] : [];
        public uint PlugOf(string name) => Plug;
        public ICapture Open(string name, int rate) => new Capture(this, Plug, rate);

        private sealed class Capture(Headset headset, uint plug, int rate) : ICapture
        {
            private bool _hasGiven;

            public int Rate => rate;
            /// <summary>
            /// The flag flips on each call, giving 1, 0, 1, 0; once the plug differs from the one
            /// at opening, the result stays 0. The samples themselves are left untouched.
            /// </summary>
            public int Take(Span<float> samples) => (_hasGiven = !_hasGiven) && plug == headset.Plug ? 1 : 0;
            public void Dispose() { }
        }
    }

    [Fact]
    public void A_simulated_microphone_repeats_a_file_and_a_bad_one_is_left_out()
    {
        var path = Path.GetTempFileName();
        // The writer is disposed before the file is used, so its content is complete by then.
        using (var file = new WavWriter(path, 1, 8000)) file.Write([0, 0.25f, 0.5f, 0.25f]);
        // The second entry names a file that cannot be read and the third has no "=", so neither
        // becomes a microphone.
        Microphones.Simulate($"Speech={path}@8000;Missing=/nowhere.wav;Nonsense");
        Assert.Equal(["Speech"], Microphones.Names);
        var recording = Microphones.Start("Speech", 1, 8000)!;
        _test.Frames();
        var heard = new float[6];
        recording.Read(heard, 0);
        // Four samples fill six places, so the file starts again after the fourth.
        Assert.Equal([0, 0.25f, 0.5f, 0.25f, 0, 0.25f], heard.Select(sample => MathF.Round(sample, 3)));
        File.Delete(path);
    }
}
