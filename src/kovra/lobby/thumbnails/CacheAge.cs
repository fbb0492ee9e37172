/// <summary>How long the lobby trusts what it has kept. Times are ticks of UTC.</summary>
public static class CacheAge
{
    public static long Now => DateTime.UtcNow.Ticks;

    /// <summary>What has no time counts as old.</summary>
    public static bool IsExpired(long cachedAtUtcTicks, double ttlHours) =>
        cachedAtUtcTicks <= 0 || TimeSpan.FromTicks(Now - cachedAtUtcTicks).TotalHours >= ttlHours;
}
