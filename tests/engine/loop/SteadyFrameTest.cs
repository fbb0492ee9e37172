/*
 * Asserts that 50 frames of 100 components, which search, move and wait in routines, allocate
 * nothing once warmed up.
 */
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class SteadyFrameTest
{
    [Fact]
    public void A_steady_frame_allocates_nothing()
    {
        using var world = new TestWorld();
        for (var i = 0; i < 100; i++) new SceneObject("Lamp").Add<Lamp>();
        // Lets lists grow and routines start before the measurement.
        world.Frames(50);
        Allocations.AssertNone(() => world.Frames(50));
    }

    private sealed class Lamp : Component
    {
        /// <summary>
        /// Kept between ticks, since clearing a list keeps its capacity.
        /// </summary>
        private readonly List<Lamp> _found = [];

        protected override void OnStarted() => StartRoutine(Blink());

        protected override void Tick()
        {
            _found.Clear();
            Search.All(_found);
        }

        protected override void FixedTick() => Transform.Position += new System.Numerics.Vector3(Time.Delta, 0, 0);

        private static IEnumerator<Wait> Blink()
        {
            while (true) yield return Wait.Seconds(0.1f);
        }
    }
}
