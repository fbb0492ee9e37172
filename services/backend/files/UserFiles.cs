using System.Security.Cryptography;
using Microsoft.Data.Sqlite;

namespace Kovra.Backend;

/// <param name="Owner">Null when it is everybody's, also of people who sign up later.</param>
public sealed record UserFile(int Id, int? Owner, string Name, string MimeType, string StoredAs, string CreatedAt);

/// <summary>
/// What people uploaded. Only kinds that rooms can show are taken. A file lies under a name of our own that nobody can
/// guess: whoever has its link sees it, since people show their files to each other.
/// </summary>
public sealed class UserFiles(Database database, Links links, string folder)
{
    public const long BiggestBytes = 64 << 20;

    /// <summary>For all files of one account together.</summary>
    public const long MostBytes = 512 << 20;

    // Smaller ones count as much, since each takes a place in lists, too.
    private const long LeastBytes = 64 << 10;

    private readonly SemaphoreSlim _turn = new(1);

    /// <summary>Numbers up to this belong to the sample files.</summary>
    private const int LastSample = 100;

    /// <summary>With the ending under which each is stored.</summary>
    private static readonly Dictionary<string, string> Endings = new(StringComparer.OrdinalIgnoreCase)
    {
        ["image/jpeg"] = ".jpg",
        ["image/png"] = ".png",
        ["image/webp"] = ".webp",
        ["video/mp4"] = ".mp4",
        ["video/quicktime"] = ".mov",
        ["video/webm"] = ".webm",
        ["video/x-matroska"] = ".mkv",
        ["video/ogg"] = ".ogv",
        ["video/x-msvideo"] = ".avi",
        ["application/pdf"] = ".pdf",
        ["model/gltf-binary"] = ".glb",
        ["model/gltf+json"] = ".gltf",
        ["model/obj"] = ".obj",
        ["model/vnd.fbx"] = ".fbx",
    };

    /// <summary>As people know them.</summary>
    public static string Kinds => string.Join(", ", Endings.Values);

    /// <summary>Null for one that is not taken. For most models browsers know no type; then the ending of the name tells.</summary>
    public static string? TypeOf(IFormFile file) => file.ContentType is { } type && Endings.ContainsKey(type)
        ? type.ToLowerInvariant()
        : Endings.FirstOrDefault(kind => kind.Value == EndingOf(file.FileName)).Key;

    /// <summary>This person's own files and everybody's as they travel, the newest first.</summary>
    public object[] For(Person person, string? type = null) =>
    [
        .. from file in database.Read($"SELECT * FROM files WHERE owner = {person.Id} OR owner IS NULL ORDER BY id DESC", Take)
           where type == null || type == Type(file.MimeType)
           select Tell(file),
        .. from sample in Catalogue.Files
           where type == null || type == Type(sample.MimeType)
           select Tell(sample),
    ];

    public UserFile? Find(int id) => database.Read($"SELECT * FROM files WHERE id = {id}", Take).FirstOrDefault();

    public UserFile? FindStored(string storedAs) =>
        database.Read($"SELECT * FROM files WHERE stored_as = {storedAs}", Take).FirstOrDefault();

    public string PathOf(string storedAs) => Path.Combine(folder, storedAs);

    /// <summary>Null where the owner has no room left for it.</summary>
    /// <param name="owner">Null to give it to everybody.</param>
    /// <param name="mimeType">Its <see cref="TypeOf"/>.</param>
    public async Task<object?> Add(Person? owner, string name, IFormFile file, string mimeType)
    {
        var storedAs = Convert.ToHexStringLower(RandomNumberGenerator.GetBytes(16)) + Endings[mimeType];
        Directory.CreateDirectory(folder);
        // One after the other, or many at once would all find the same room.
        await _turn.WaitAsync();
        try
        {
            if (owner != null && BytesOf(owner) + file.Length > MostBytes) return null;
            await using (var stored = File.Create(PathOf(storedAs))) await file.CopyToAsync(stored);
            var id = database.Add($"""
                INSERT INTO files (id, owner, name, mime_type, stored_as, created_at)
                VALUES ((SELECT 1 + max(ifnull(max(id), 0), {LastSample}) FROM files), {owner?.Id}, {name},
                    {mimeType}, {storedAs}, {Meetings.Write(DateTime.UtcNow)})
                """);
            return Tell(Find(id)!);
        }
        catch
        {
            File.Delete(PathOf(storedAs)); // The first part of a file would keep a full disk full.
            throw;
        }
        finally { _turn.Release(); }
    }

    private long BytesOf(Person owner) => database
        .Read($"SELECT stored_as FROM files WHERE owner = {owner.Id}", row => new FileInfo(PathOf(row.Text("stored_as"))))
        .Sum(static file => Math.Max(file.Exists ? file.Length : 0, LeastBytes));

    private static string EndingOf(string name) =>
        Path.GetExtension(name).ToLowerInvariant() is var ending && ending == ".jpeg" ? ".jpg" : ending;

    private object Tell(UserFile file) =>
        Tell(file.Id, file.Name, file.MimeType, links.Absolute($"/media/files/{file.StoredAs}"), file.CreatedAt);

    private object Tell(SampleFile file) => Tell(file.Id, file.Name, file.MimeType, links.Absolute(file.Path), createdAt: null);

    private static object Tell(int id, string name, string mimeType, string url, string? createdAt) => new
    {
        id,
        name,
        type = Type(mimeType),
        mimeType,
        thumbnail = Type(mimeType) == "image" ? url : null,
        url,
        createdAt,
    };

    /// <summary>"image", "video", "pdf" or "model".</summary>
    private static string Type(string mimeType) => mimeType == "application/pdf" ? "pdf" : mimeType.Split('/')[0];

    private static UserFile Take(SqliteDataReader row) =>
        new(row.Number("id"), row.NumberOrNone("owner"), row.Text("name"), row.Text("mime_type"), row.Text("stored_as"),
            row.Text("created_at"));
}
