namespace Kovra.Tests;

/// <summary>
/// Stands for a full disk where a file is a link to it. The system lets only one program at a time write to it, so the tests of all
/// processes take turns.
/// </summary>
public sealed class FullDevice : IDisposable
{
    public const string Path = "/dev/full";

    private FileStream? _turn;

    public FullDevice()
    {
        Assert.SkipUnless(File.Exists(Path), "Only some systems have a device that is always full.");
        Patience.Until(TryTake, "it is this test's turn");
    }

    public void TakePlaceOf(string path) => File.CreateSymbolicLink(path, Path);

    public void Dispose() => _turn?.Dispose();

    private bool TryTake()
    {
        var ticket = System.IO.Path.Combine(System.IO.Path.GetTempPath(), "kovra-full-device");
        try { _turn = File.Open(ticket, FileMode.OpenOrCreate, FileAccess.Write, FileShare.None); }
        catch (IOException) { return false; }
        return true;
    }
}
