/*
 * Builds a temporary folder that holds the room server's build output, its resources and a test's
 * rooms, so that the server finds its content relative to itself. Program is the path to start,
 * and Dispose deletes the whole folder.
 */
namespace Kovra.Tests;

/// <summary>A copy of the room server outside the checkout, with its content beside it and a test's own rooms to open.</summary>
internal sealed class InstalledRoomServer : IDisposable
{
    private readonly string _folder = Directory.CreateTempSubdirectory("kovra-installed-").FullName;

    public InstalledRoomServer(TestCatalog rooms)
    {
        var built = Repository.Program("Kovra.RoomServer");
        Copy(Path.GetDirectoryName(built)!, "");
        Copy(Repository.File("content", "resources"), "content/resources");
        // Both resource folders merge into one target. File.Copy refuses to overwrite, so a
        // relative path that occurs in both throws here.
        Copy(Repository.File(".build", "content", "resources"), "content/resources");
        Copy(rooms.Folder, "content/served");
        Program = Path.Combine(_folder, Path.GetFileName(built));
    }

    public string Program { get; }

    /// <summary>Among the shipped ones.</summary>
    public void AddTemplate(string name, string document) =>
        File.WriteAllText(Path.Combine(_folder, "content", "resources", $"{name}.template.yaml"), document);

    public void Dispose() => Directory.Delete(_folder, recursive: true);

    private void Copy(string source, string target)
    {
        foreach (var file in Directory.EnumerateFiles(source, "*", SearchOption.AllDirectories))
        {
            // The path below source is kept: with target "content/served", source/a/b.yaml lands
            // at content/served/a/b.yaml.
            var copy = new FileInfo(Path.Combine(_folder, target, Path.GetRelativePath(source, file)));
            copy.Directory!.Create();
            File.Copy(file, copy.FullName);
        }
    }
}
