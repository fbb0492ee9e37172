using System.Diagnostics;

namespace Kovra.Tests;

public static class Patience
{
    /// <summary>Steps until it is so, and leaves other threads time in between. The minute only ends a test that hangs.</summary>
    public static void Until(Func<bool> condition, Action step, string what, Func<string>? details = null)
    {
        for (var waited = Stopwatch.StartNew(); !condition(); Thread.Sleep(1))
        {
            if (waited.Elapsed.TotalMinutes > 1) Assert.Fail($"It never came to this: {what}\n{details?.Invoke()}");
            step();
        }
    }
}
