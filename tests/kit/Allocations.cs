namespace Kovra.Tests;

public static class Allocations
{
    /// <summary>
    /// The runtime allocates for itself now and then, when it translates code anew. What the tested code does is in every
    /// round, so one clean round of several is proof enough.
    /// </summary>
    /// <param name="bytesSoFar">Counts in place of the whole thread, where only a part of the round is in question.</param>
    public static void AssertNone(Action round, Func<long>? bytesSoFar = null)
    {
        bytesSoFar ??= GC.GetAllocatedBytesForCurrentThread;
        var least = long.MaxValue;
        for (var i = 0; i < 5 && least > 0; i++)
        {
            var before = bytesSoFar();
            round();
            least = Math.Min(least, bytesSoFar() - before);
        }
        Assert.Equal(0, least);
    }
}
