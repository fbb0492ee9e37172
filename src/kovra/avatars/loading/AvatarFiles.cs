using Kovra.Engine;

/// <summary>
/// Models on disk, each with a sidecar that holds the address it came from. The work is done on other threads, one piece at
/// a time, since the lobby and a room may ask for the same model at once.
/// </summary>
internal static class AvatarFiles
{
    private static readonly Lock Disk = new();

    /// <summary>The same in every run and on every device, unlike the hash that texts have of their own.</summary>
    public static int StableHash(string text)
    {
        var (even, odd) = (5381, 5381);
        for (var i = 0; i < text.Length && text[i] != 0; i++)
            if (i % 2 == 0) even = unchecked(even * 33) ^ text[i];
            else odd = unchecked(odd * 33) ^ text[i];
        return unchecked(even + odd * 1566083941);
    }

    /// <summary>None unless the model is there and came from this very address.</summary>
    public static Task<byte[]?> ReadAsync(string path, string url, CancellationToken ct) => Task.Run(() =>
    {
        lock (Disk)
        {
            var matches = File.Exists(path) && File.Exists(SidecarOf(path)) && File.ReadAllText(SidecarOf(path)).Trim() == url;
            return matches ? File.ReadAllBytes(path) : null;
        }
    }, ct);

    /// <summary>A disk that is full costs another download next time, and not the avatar.</summary>
    public static Task WriteAsync(string path, string url, byte[] model) => Task.Run(() =>
    {
        lock (Disk)
        {
            try
            {
                Directory.CreateDirectory(Path.GetDirectoryName(path)!);
                // Only a whole model has a sidecar, so a write that was cut off is never used.
                File.Delete(SidecarOf(path));
                File.WriteAllBytes(path, model);
                File.WriteAllText(SidecarOf(path), url);
            }
            catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
            {
                Log.Warning($"[ServerAvatarLoader] A model cannot be kept on this device. {failure.Message}");
            }
        }
    });

    public static Task DeleteAsync(string path) => Task.Run(() =>
    {
        lock (Disk)
        {
            if (!File.Exists(path)) return;
            File.Delete(SidecarOf(path));
            File.Delete(path);
        }
    });

    private static string SidecarOf(string path) => path + ".url";
}
