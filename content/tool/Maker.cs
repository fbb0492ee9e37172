namespace Kovra.ContentTool;

/// <summary>
/// Makes files that nobody has to draw or model by hand. Derive from it; that is all it takes to be used. Makers run side
/// by side on threads of their own.
/// </summary>
internal abstract class Maker
{
    public static IEnumerable<Maker> All =>
        from type in typeof(Maker).Assembly.GetTypes()
        where type.IsSubclassOf(typeof(Maker)) && !type.IsAbstract
        select (Maker)Activator.CreateInstance(type)!;

    /// <summary>
    /// The folder below .build/content that belongs to this maker alone, such as "packs/furniture" for a bundle,
    /// "served/media" for the content service or "resources/people" for what programs bring along.
    /// </summary>
    public abstract string Folder { get; }

    /// <summary>
    /// Folders below content/ whose files it depends on: where its code lies, and what it reads. It works again when one of
    /// them has changed.
    /// </summary>
    public abstract string[] Sources { get; }

    /// <summary>A program that it can do without, at the price of something that it leaves out; null for most.</summary>
    public virtual string? Program => null;

    /// <summary>Whether it has all that it takes to leave nothing out.</summary>
    public bool IsComplete => Program == null || (Environment.GetEnvironmentVariable("PATH") ?? "").Split(Path.PathSeparator)
        .Any(folder => File.Exists(Path.Join(folder, OperatingSystem.IsWindows() ? $"{Program}.exe" : Program)));

    /// <summary>An empty file stands in for what could not be made this time; the next start tries again.</summary>
    public abstract void Make(string folder);
}
