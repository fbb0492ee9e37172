using System.Diagnostics;

namespace Kovra.Tests;

public static class Patience
{
    /// <summary>Only ends a test that hangs. What works comes sooner, also while other programs keep all cores busy.</summary>
    public static readonly TimeSpan Limit = TimeSpan.FromMinutes(5);

    /// <summary>Steps until it is so, and leaves other threads time in between.</summary>
    public static void Until(Func<bool> condition, Action step, string what, Func<string>? details = null)
    {
        for (var waited = Stopwatch.StartNew(); !condition(); Thread.Sleep(1))
        {
            if (waited.Elapsed > Limit) Assert.Fail($"It never came to this: {what}\n{details?.Invoke()}");
            step();
        }
    }

    /// <summary>For what other processes do.</summary>
    public static void Until(Func<bool> condition, string what) => Until(condition, () => Thread.Sleep(100), what);
}
