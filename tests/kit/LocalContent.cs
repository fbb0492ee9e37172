namespace Kovra.Tests;

/// <summary>
/// The content service with the rooms, people and media that "./run content" made, or with another folder:
/// <c>new LocalContent().Catalog</c> is all that a program needs.
/// </summary>
/// <param name="arguments">Such as "--certificate", "file.pfx"; docs/services.md lists them.</param>
public sealed class LocalContent(params string[] arguments) : LocalService("Kovra.ContentService", arguments)
{
    public string Catalog => $"{Address}/Android/catalog.json";
}
