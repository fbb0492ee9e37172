/*
 * Checks what can be seen of an avatar's movement: mouth, eyelids, walking clips and the weight of
 * the rig override. Each test sets voice levels or calls the walk directly, lets the world run for
 * some frames, and then reads shape weights or the place of a foot. World time passes only through
 * these frames, at fifty to the second, so the times below are exact and do not depend on the
 * machine.
 */
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class AvatarAnimationTest : IDisposable
{
    private readonly TestWorld _world = new();
    /// <summary>
    /// Stays below the world, because field initialisers run in order and the figure is built
    /// inside that world.
    /// </summary>
    private readonly Figure _figure = new Figure().Wear("1.glb");

    public void Dispose() => _world.Dispose();

    [Theory]
    [InlineData(1, 1, 0, 72, 45)]
    [InlineData(0.5f, 0, 0, 24.04f, 9.56f)]
    [InlineData(0.5f, 0.5f, 0.5f, 41.66f, 22.17f)]
    [InlineData(0.05f, 0, 0, 4.587f, 1.824f)]
    public void The_mouth_follows_the_voice_and_closes_when_it_ends(float level, float low, float high, float mouth, float jaw)
    {
        var voice = _figure.Voice;
        (voice.LipSyncLevel, voice.LipSyncLowBand, voice.LipSyncHighBand) = (level, low, high);
        _world.Frames();
        // After one frame the mouth has begun to open but is at most half way, at 72 no further
        // than 36, so a jump to the target fails.
        Assert.InRange(Weight("mouthOpen"), 0.01f, mouth / 2);
        _world.Seconds(0.6f);
        Assert.Equal(mouth, Weight("mouthOpen"), 0.02f);
        Assert.Equal(jaw, Weight("jawOpen"), 0.02f);

        (voice.LipSyncLevel, voice.LipSyncLowBand, voice.LipSyncHighBand) = (0, 0, 0);
        _world.Seconds(0.4f);
        Assert.InRange(Weight("mouthOpen"), 0, 0.5f);
    }

    [Theory]
    [InlineData(null)]
    [InlineData("2.glb")]
    [InlineData("odd-parts.glb")]
    [InlineData("no-face-shapes.glb")]
    [InlineData("other-format.fbx")]
    public void Both_eyes_close_together_every_three_seconds_whatever_is_worn(string? file)
    {
        var figure = file == null ? new Figure() : new Figure().Wear(file);
        var closedAt = new List<double>();
        while (Time.Now < 7)
        {
            _world.Frames();
            Assert.Equal(Weight("eyeBlinkLeft", figure), Weight("eyeBlinkRight", figure));
            if (Weight("eyeBlinkLeft", figure) > 99) closedAt.Add(Time.Now);
        }
        // The list gets an entry for each frame above 99. Two entries therefore mean two blinks,
        // each fully closed for a single frame.
        Assert.Equal([3.1, 6.3], closedAt, (one, other) => Math.Abs(one - other) < 0.06);
        Assert.Equal(0, Weight("eyeBlinkLeft", figure));
    }

    [Fact]
    public void Eyes_do_not_stay_closed_when_blinking_is_switched_off()
    {
        // Switches off in the middle of a blink, the only moment at which the lids could get
        // stuck.
        _world.Until(() => Weight("eyeBlinkLeft") > 50);
        _figure.Avatar.Find<AvatarEyeBlink>()!.Enabled = false;
        _world.Frames();

        Assert.Equal(0, Weight("eyeBlinkLeft"));
    }

    [Fact]
    public void The_walk_starts_and_stops_with_the_speed()
    {
        var clips = _figure.Avatar.Find<ClipPlayer>()!;
        // The order of the rows matters. Walking starts at 0.12 but goes on at 0.08, a speed below
        // the 0.1 that did not start it, and ends at 0.04. Without the wish to move even 7.5 gives
        // Idle.
        foreach (var (wantsMove, speed, clip, rate) in ((bool, float, string, float)[])
        [
            (true, 0.1f, "Idle", 1), (true, 0.12f, "Walk", 1), (true, 0.08f, "Walk", 1), (true, 9, "Walk", 1.35f),
            (true, 7.5f, "Walk", 1), (true, 0.04f, "Idle", 1), (false, 7.5f, "Idle", 1),
        ])
        {
            _figure.Walk.UpdateLocomotion(wantsMove, speed);
            _world.Seconds(0.2f);

            Assert.Equal((clip, rate), (clips.Current!.Name, clips.Current.Speed));
            Assert.Equal(clip == "Walk", StrideOverOneSecond() > 0.3f);
        }
    }

    [Fact]
    public void The_rig_override_rests_while_clips_play_and_gets_its_weight_back()
    {
        var rigOverride = _figure.Avatar.Add<AvatarRigPoseOverride>(added => added.rigOverrideWeight = 0.7f);
        // The override was added after the figure was built, so the walk has to look again before
        // it can hold it back.
        _figure.Walk.Refresh();
        _figure.Walk.UpdateLocomotion(wantsMove: true, speed: 2);
        _figure.Walk.UpdateLocomotion(wantsMove: false, speed: 0);
        // Standing still is not enough to give the weight back, because the Idle clip is playing.
        // Only StopLocomotion restores the 0.7.
        Assert.Equal(0, rigOverride.rigOverrideWeight);

        _figure.Walk.StopLocomotion();
        Assert.Equal(0.7f, rigOverride.rigOverrideWeight);
        Assert.Equal(0, StrideOverOneSecond());
    }

    [Fact]
    public void A_person_who_walks_speaks_and_blinks_allocates_nothing()
    {
        _figure.Voice.LipSyncLevel = 0.5f;
        // Four seconds, so that every round has its blink.
        Allocations.AssertNone(() =>
        {
            for (var frame = 0; frame < 200; frame++)
            {
                _figure.Walk.UpdateLocomotion(wantsMove: true, speed: 3);
                _world.Frames();
            }
        });
    }

    /// <summary>The most that any part in sight shows of a shape.</summary>
    private float Weight(string shape, Figure? of = null) =>
        (of ?? _figure).Shown.Max(skin => skin.GetWeight(skin.Mesh!.FindBlendShape(shape)));

    /// <summary>
    /// Runs the world for 50 frames and returns how far apart the foremost and hindmost places of
    /// the left foot were. A resting foot gives 0.
    /// </summary>
    private float StrideOverOneSecond()
    {
        var places = new List<float>();
        for (var frame = 0; frame < 50; frame++)
        {
            _world.Frames();
            places.Add(_figure.Bone("LeftFoot").Position.Z);
        }
        return places.Max() - places.Min();
    }
}
