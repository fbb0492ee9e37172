/*
 * Holds the fixed offer of this backend as arrays in memory: servers, room templates, avatars and
 * sample files. Other code looks entries up by number through the three finder methods, or goes
 * through an array itself, as the file library does with the samples. The numbers work as keys:
 * Demo refers to them in its own constants, so a changed number has to change there too.
 */
namespace Kovra.Backend;

/// <summary>A computer on which room servers run.</summary>
public sealed record Server(int Id, string Name, string Ip);

/// <summary>A room that spaces and meetings can be held in.</summary>
public sealed record Template(int Id, string Name, string Description, string Category, int MaxPerson,
    string Picture, string Scene, bool IsLocked = false);

/// <summary>
/// Both paths come from the number alone, so an avatar with Id 3 needs files named 3.glb and 3.png
/// under avatars.
/// </summary>
public sealed record Avatar(int Id, string Name, string Gender)
{
    public string Model => $"avatars/{Id}.glb";
    public string Thumbnail => $"avatars/{Id}.png";
}

/// <summary>A file that everybody finds in the library, so that there is something to show from the first minute.</summary>
public sealed record SampleFile(int Id, string Name, string MimeType, string Path);

/// <summary>What this backend offers and nobody can change through it. For paths see <see cref="Links"/>.</summary>
public static class Catalogue
{
    public static readonly Server[] Servers =
    [
        new(1, "This computer", "127.0.0.1"),
    ];

    /// <summary>
    /// The last part of each picture path must be a key in Pictures, or the picture is answered as
    /// not found. Numbers 1, 2, 4, 5 and 6 are repeated as constants in Demo.
    /// </summary>
    public static readonly Template[] Templates =
    [
        new(1, "Atrium", "A bright meeting room with a round table and ten seats.", "Meetings", 20,
            "/media/pictures/atrium.png", "rooms/atrium"),
        new(2, "Garden", "Paths, trees, water and a small stage under the open sky.", "Walks", 40,
            "/media/pictures/garden.jpg", "rooms/garden"),
        new(3, "Auditorium", "A big hall for talks. Not open yet.", "Talks", 200, "/media/pictures/auditorium.webp",
            "rooms/auditorium", IsLocked: true),
        new(4, "Cinema", "Twelve armchairs under a dome, and films that go all the way round.", "Films", 12,
            "/media/pictures/cinema.jpg", "rooms/cinema"),
        new(5, "Playground", "A fair at dusk, with rides, an obstacle course and portals.", "Fun", 20,
            "/media/pictures/playground.jpg", "rooms/playground"),
        new(6, "Workshop", "A generator, and somebody who teaches how to start it.", "Training", 8,
            "/media/pictures/workshop.jpg", "rooms/workshop"),
    ];

    public static readonly Avatar[] Avatars =
    [
        new(1, "Mina", "female"),
        new(2, "Jonas", "male"),
        new(3, "Sara", "female"),
        new(4, "Arash", "male"),
        new(5, "Emma", "female"),
        new(6, "David", "male"),
    ];

    /// <summary>
    /// Numbers must be unique and stay at 100 or below, because uploaded files are numbered from
    /// 101 and both kinds are asked for through the same route. Paths are made absolute only when a
    /// file is told or redirected to.
    /// </summary>
    public static readonly SampleFile[] Files =
    [
        new(1, "Welcome.pdf", "application/pdf", "media/demo-sample.pdf"),
        new(2, "Under the sea (360).mp4", "video/mp4", "media/underwater-360.mp4"),
        new(3, "Atrium.png", "image/png", "/media/pictures/atrium.png"),
        new(4, "Mina.glb", "model/gltf-binary", "avatars/1.glb"),
        new(5, "Meeting well.pdf", "application/pdf", "media/ten-pages.pdf"),
        new(6, "Agenda.pdf", "application/pdf", "media/one-page.pdf"),
        new(7, "Balloons.mp4", "video/mp4", "media/balloons.mp4"),
        new(8, "Valley.jpg", "image/jpeg", "media/valley.jpg"),
        new(9, "Reef.webp", "image/webp", "media/reef.webp"),
        new(10, "Tiles.png", "image/png", "media/tiles.png"),
    ];

    /// <summary>When all of this came to be.</summary>
    public const string MadeAt = "2026-01-01T00:00:00Z";

    /// <summary>
    /// An unknown number gives null, not an exception: Template(0), the number Demo uses for an
    /// unfurnished space, matches no entry.
    /// </summary>
    public static Template? Template(int id) => Array.Find(Templates, template => template.Id == id);
    public static Server? Server(int id) => Array.Find(Servers, server => server.Id == id);
    public static Avatar? Avatar(int id) => Array.Find(Avatars, avatar => avatar.Id == id);
}
