namespace Kovra.Tests;

/// <summary>Finds files of the repository from wherever a test was built to.</summary>
public static class Repository
{
    public static string Root { get; } = FindRoot();

    public static string File(params string[] path) => Path.Combine([Root, .. path]);

    /// <summary>A program of Kovra, built like these tests.</summary>
    public static string Program(string name)
    {
        var build = new DirectoryInfo(AppContext.BaseDirectory).Name;
        return File(".build", "bin", name, build, OperatingSystem.IsWindows() ? $"{name}.exe" : name);
    }

    private static string FindRoot()
    {
        for (var folder = new DirectoryInfo(AppContext.BaseDirectory); folder != null; folder = folder.Parent)
            if (System.IO.File.Exists(Path.Combine(folder.FullName, "Kovra.slnx"))) return folder.FullName;
        throw new InvalidOperationException("These tests run from within the repository: they read its documents and start its programs.");
    }
}
