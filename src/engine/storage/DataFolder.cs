namespace Kovra.Engine;

/// <summary>
/// The folder in which this process keeps what must outlive it. It belongs to one process at a time, and what lies in
/// it is for the eyes of its user alone.
/// </summary>
public sealed class DataFolder : IDisposable
{
    private readonly FileStream _claim;

    private DataFolder(string path, FileStream claim)
    {
        Path = path;
        _claim = claim;
        Saves = new SaveStore(System.IO.Path.Combine(path, "saves"));
        Preferences = new SaveStore(System.IO.Path.Combine(path, "preferences"));
    }

    public string Path { get; }
    public SaveStore Saves { get; }
    public SaveStore Preferences { get; }

    /// <summary>Fails with a sentence for the user when another process has the folder, or when it cannot be written.</summary>
    public static DataFolder Open(string path)
    {
        if (path == "") throw new InvalidOperationException("This world has no data folder. Give it LaunchSettings that name one.");
        path = System.IO.Path.GetFullPath(path);
        FileStream claim;
        try
        {
            PrivateFiles.MakeFolder(path);
            // The system lets go of the lock when the process ends, however it ends.
            claim = PrivateFiles.Open(System.IO.Path.Combine(path, "in-use"), FileMode.OpenOrCreate, FileShare.None);
        }
        catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
        {
            throw new IOException($"The data folder {path} cannot be used; another Kovra may be using it. "
                + $"Give this one its own with KOVRA_DATA_FOLDER. ({failure.Message})", failure);
        }
        try { return new DataFolder(path, claim); }
        catch
        {
            claim.Dispose();
            throw;
        }
    }

    /// <summary>Where a program keeps its data when no setting says otherwise.</summary>
    public static string DefaultFor(string program) => System.IO.Path.Combine(
        Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.DoNotVerify),
        "Kovra", program);

    public void Dispose()
    {
        Saves.Dispose();
        Preferences.Dispose();
        _claim.Dispose();
    }
}
