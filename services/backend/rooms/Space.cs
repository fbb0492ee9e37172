using Microsoft.Data.Sqlite;

namespace Kovra.Backend;

/// <summary>A room that somebody keeps, always open.</summary>
public sealed record Space
{
    public int Id { get; init; }

    /// <summary>Null once it is deleted. Meetings that were planned there still take place in it.</summary>
    public required int? Owner { get; init; }

    public required string Name { get; init; }
    public required string Description { get; init; }
    public required int Capacity { get; init; }

    /// <summary>0 for a space that is not furnished yet: it is listed, but cannot be entered.</summary>
    public required int Template { get; init; }

    public int Server { get; init; }
    public bool IsPublic { get; init; }
    public bool IsLocked { get; init; }
}

public sealed class Spaces(Database database)
{
    public Space? Find(int id) => Those($"SELECT * FROM spaces WHERE id = {id}").FirstOrDefault();
    public List<Space> Of(Person owner) => Those($"SELECT * FROM spaces WHERE owner = {owner.Id} ORDER BY id");
    public List<Space> Public() => Those($"SELECT * FROM spaces WHERE is_public ORDER BY id");

    public List<Space> OfTeam(Person member) => member.Team == "" ? [] : Those($"""
        SELECT spaces.* FROM spaces JOIN people ON people.id = spaces.owner
        WHERE people.team = {member.Team} AND people.id <> {member.Id} ORDER BY spaces.id
        """);

    public int Add(Space space) => database.Add($"""
        INSERT INTO spaces (id, owner, name, description, capacity, template, server, is_public, is_locked)
        VALUES (nullif({space.Id}, 0), {space.Owner}, {space.Name}, {space.Description}, {space.Capacity}, {space.Template},
            {space.Server}, {space.IsPublic}, {space.IsLocked})
        """);

    /// <summary>
    /// Takes it out of all lists. False when there is no such space, or when it belongs to somebody else. A meeting in it keeps the
    /// room: people may be inside, and whoever comes later has to find them and their notes.
    /// </summary>
    public bool Delete(int id, Person owner) =>
        database.Write($"UPDATE spaces SET owner = NULL, is_public = 0 WHERE id = {id} AND owner = {owner.Id}") > 0;

    private List<Space> Those(FormattableString statement) => database.Read(statement, Take);

    private static Space Take(SqliteDataReader row) => new()
    {
        Id = row.Number("id"),
        Owner = row.NumberOrNone("owner"),
        Name = row.Text("name"),
        Description = row.Text("description"),
        Capacity = row.Number("capacity"),
        Template = row.Number("template"),
        Server = row.Number("server"),
        IsPublic = row.Truth("is_public"),
        IsLocked = row.Truth("is_locked"),
    };
}
