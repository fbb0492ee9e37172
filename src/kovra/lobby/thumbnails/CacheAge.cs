/// <summary>How long the lobby trusts what it has kept. Times are ticks of UTC.</summary>
public static class CacheAge
{
    public static long Now => DateTime.UtcNow.Ticks;

    /// <summary>
    /// What has no time counts as old, and so does what comes from the future: the device's clock ran ahead then, and nothing
    /// would be renewed until that day.
    /// </summary>
    public static bool IsExpired(long cachedAtUtcTicks, double ttlHours) =>
        cachedAtUtcTicks <= 0 || cachedAtUtcTicks > Now || TimeSpan.FromTicks(Now - cachedAtUtcTicks).TotalHours >= ttlHours;
}
