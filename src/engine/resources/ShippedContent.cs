namespace Kovra.Engine;

/// <summary>Finds the files that come with a program: beside it once it is published, else in the checkout that it was built in.</summary>
public static class ShippedContent
{
    private static readonly string Root = FindRoot();

    /// <summary>The folder of this name that people write in, and the one that the content tool fills. Either may be missing.</summary>
    public static string[] Folders(string name) => [Path.Combine(Root, "content", name), Path.Combine(Root, ".build", "content", name)];

    private static string FindRoot()
    {
        // In a checkout the content tool's folder lies nearer to the program than the sources do, and has the same name.
        for (var folder = AppContext.BaseDirectory; folder != null; folder = Path.GetDirectoryName(folder))
            if (Path.GetFileName(folder) != ".build" && Directory.Exists(Path.Combine(folder, "content", "resources"))) return folder;
        return AppContext.BaseDirectory;
    }
}
