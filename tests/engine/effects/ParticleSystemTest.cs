/*
 * Runs particle systems through simulated time in a TestWorld and checks how many particles live,
 * when a system counts as playing, and where its particles are. The tests choose rates, lifetimes
 * and durations so that the expected counts follow by simple sums, and read them from Count and
 * Bounds.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Effects;

public sealed class ParticleSystemTest : IDisposable
{
    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    [Fact]
    public void As_many_are_in_the_air_as_are_born_in_a_lifetime()
    {
        var spray = new SceneObject("Spray").Add<ParticleSystem>(system => (system.PerSecond, system.Lifetime) = (100, 0.5f));
        _test.Seconds(2);
        // 100 a second that live 0.5 seconds make 50 at a time, give or take one at the edge of a
        // frame.
        Assert.InRange(spray.Count, 49, 51);
        spray.MostParticles = 20;
        _test.Seconds(1);
        Assert.Equal(20, spray.Count);

        spray.Pause();
        _test.Seconds(1);
        // The pause lasts twice a lifetime and still nobody dies, so ageing stands still as well.
        Assert.Equal((20, false), (spray.Count, spray.IsPlaying));
        spray.Play();
        spray.Stop();
        // Stop only ends the births: the system goes on playing until its last particle has died.
        Assert.Equal((true, false), (spray.IsPlaying, spray.IsGivingOut));
        _test.Seconds(1);
        Assert.Equal((0, false), (spray.Count, spray.IsPlaying));
    }

    [Fact]
    public void Whatever_a_room_asks_for_there_are_not_too_many()
    {
        var bomb = new SceneObject("Bomb").Add<ParticleSystem>(system =>
            (system.MostParticles, system.Burst, system.PerSecond) = (int.MaxValue, int.MaxValue, float.MaxValue));
        _test.Frames(3);
        // The system's own ceiling holds even when MostParticles asks for more.
        Assert.InRange(bomb.Count, 1, 20_000);
    }

    [Fact]
    public void A_burst_comes_once_or_with_every_round_and_takes_others_along()
    {
        static void Once(ParticleSystem system)
        {
            system.PlaysAtStart = false;
            system.Loop = false;
            system.Duration = 1;
            system.PerSecond = 0;
            system.Burst = 7;
            system.Lifetime = 10;
        }
        var bang = new SceneObject("Bang").Add<ParticleSystem>(Once);
        var smoke = new SceneObject("Smoke", bang.Transform).Add<ParticleSystem>(Once);
        _test.Frames();
        Assert.Equal(0, smoke.Count);
        smoke.Loop = true;
        bang.Play();
        // Playing bang also plays its child smoke. Rounds of 1 second begin at 0, 1 and 2, so
        // smoke gets 3 * 7 = 21 and bang, without a loop, 7; a lifetime of 10 lets none die
        // meanwhile.
        _test.Seconds(2.5f);
        Assert.Equal((7, 21), (bang.Count, smoke.Count));
    }

    [Fact]
    public void They_fly_and_fall_and_stay_behind_only_in_the_world()
    {
        var stones = new SceneObject("Stones").Add<ParticleSystem>(system =>
        {
            system.Burst = 1;
            system.PerSecond = 0;
            system.Radius = 0;
            system.Angle = 0;
            system.Size = 0;
            system.Speed = 10;
            system.Gravity = 1;
            system.Lifetime = 5;
        });
        _test.Frames(2);
        stones.Transform.Position = new Vector3(3, 0, 0);
        _test.Seconds(1);
        Assert.Equal(3, stones.Bounds.Center.X, 2);
        // After a second the upward speed is down to 10 - 9.81 = 0.19, so the extra frames before
        // it hardly change the height of about 5.1, compared here in whole metres.
        Assert.Equal(10 - 9.81f / 2, stones.Bounds.Center.Y, 0);

        stones.Clear();
        stones.Stop();
        stones.InWorld = true;
        // The new stone is born at x = 3 and has to stay there when its object goes on to 9.
        stones.Play();
        _test.Frames(2);
        stones.Transform.Position = new Vector3(9, 0, 0);
        _test.Frames();
        Assert.Equal(3, stones.Bounds.Center.X, 2);
    }
}
