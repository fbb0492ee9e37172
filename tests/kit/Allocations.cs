namespace Kovra.Tests;

public static class Allocations
{
    /// <summary>
    /// The runtime allocates for itself now and then, when it translates code anew. What the tested code does is in every
    /// round, so one clean round of several is proof enough.
    /// </summary>
    public static void AssertNone(Action round)
    {
        var least = long.MaxValue;
        for (var i = 0; i < 5 && least > 0; i++)
        {
            var before = GC.GetAllocatedBytesForCurrentThread();
            round();
            least = Math.Min(least, GC.GetAllocatedBytesForCurrentThread() - before);
        }
        Assert.Equal(0, least);
    }
}
