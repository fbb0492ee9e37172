namespace Kovra.Engine;

/// <summary>
/// Windows moves and deletes no file that somebody has open, and virus scanners open every new one for a moment; so there it may
/// take several tries. Some, such as backups, let nobody even read it meanwhile.
/// </summary>
internal static class FileMoves
{
    private const int MostTries = 20, MillisecondsBetweenTries = 15;

    /// <summary>Puts a finished file in the place of another, if there is one.</summary>
    public static void Replace(string path, string finished) => Try(() => File.Move(finished, path, overwrite: true));

    public static void Delete(string path) => Try(() => File.Delete(path));

    public static byte[] Read(string path)
    {
        byte[] bytes = [];
        Try(() => bytes = File.ReadAllBytes(path));
        return bytes;
    }

    private static void Try(Action change)
    {
        for (var tries = 1; ; tries++)
        {
            try
            {
                change();
                return;
            }
            catch (Exception failure) when (OperatingSystem.IsWindows() && tries < MostTries
                && failure is UnauthorizedAccessException or IOException and not (FileNotFoundException or DirectoryNotFoundException))
            {
                Thread.Sleep(MillisecondsBetweenTries);
            }
        }
    }
}
