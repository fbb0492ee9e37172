namespace Kovra.Engine;

internal static class FileMoves
{
    private const int MostTries = 20, MillisecondsBetweenTries = 15;

    /// <summary>
    /// Puts a finished file in the place of another, if there is one. Windows moves no file that somebody has open, and virus
    /// scanners open every new one for a moment; so there it may take several tries.
    /// </summary>
    public static void Replace(string path, string finished)
    {
        for (var tries = 1; ; tries++)
        {
            try
            {
                File.Move(finished, path, overwrite: true);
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
