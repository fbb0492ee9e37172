namespace Kovra.Engine;

/// <summary>How .NET says that the disk does not take what is written.</summary>
internal static class DiskTrouble
{
    /// <summary>The second is what a file gets that has reached the greatest length of its file system or its user.</summary>
    public static bool Is(Exception failure) => failure is IOException or ArgumentOutOfRangeException;
}
