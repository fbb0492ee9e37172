namespace Kovra.Engine;

/// <summary>Files that only the user of this account can read: saves and logs hold sign-in tokens and names.</summary>
internal static class PrivateFiles
{
    private const UnixFileMode OwnerOnly = UnixFileMode.UserRead | UnixFileMode.UserWrite;
    private const string Unfinished = ".new";

    /// <summary>A folder that exists already keeps its rights: it may be one that others have to enter.</summary>
    public static void MakeFolder(string path)
    {
        // On Windows the user's own folders are private by themselves.
        if (OperatingSystem.IsWindows()) Directory.CreateDirectory(path);
        else Directory.CreateDirectory(path, OwnerOnly | UnixFileMode.UserExecute);
    }

    public static FileStream Open(string path, FileMode mode, FileShare share = FileShare.Read)
    {
        var options = new FileStreamOptions { Mode = mode, Access = FileAccess.ReadWrite, Share = share, BufferSize = 0 };
        if (!OperatingSystem.IsWindows()) options.UnixCreateMode = OwnerOnly;
        var file = new FileStream(path, options);
        if (!OperatingSystem.IsWindows()) File.SetUnixFileMode(file.SafeFileHandle, OwnerOnly);
        return file;
    }

    /// <summary>However the process ends, the old or the new content is there. A power cut may cost it: no frame waits for disks.</summary>
    public static void Replace(string path, Action<Stream> write)
    {
        var next = path + Unfinished;
        try
        {
            using (var buffer = new BufferedStream(Open(next, FileMode.Create), 1 << 16)) write(buffer);
            // Whoever closes the old file last waits until the disk has done with it. Windows would not let it be replaced meanwhile.
            var old = OperatingSystem.IsWindows() || !File.Exists(path) ? null : File.OpenHandle(path);
            FileMoves.Replace(path, next);
            if (old != null) Task.Run(old.Dispose);
        }
        catch
        {
            File.Delete(next); // It may hold the last room of a full disk.
            throw;
        }
    }

    /// <summary>What a kill in the middle of <see cref="Replace"/> has left in a folder; it may hold a secret.</summary>
    public static void DeleteUnfinished(string folder)
    {
        foreach (var file in Directory.GetFiles(folder, "*" + Unfinished)) FileMoves.Delete(file);
    }
}
