using System.Globalization;
using System.Security.Cryptography;
using Microsoft.Data.Sqlite;

namespace Kovra.Backend;

/// <summary>A time to meet, in somebody's space or in a room of its own. Whoever has the code can come.</summary>
public sealed record Meeting
{
    public int Id { get; init; }
    public required int Creator { get; init; }
    public required string Name { get; init; }
    public required string Description { get; init; }

    /// <summary>In universal time.</summary>
    public required DateTime StartsAt { get; init; }

    public required string Code { get; init; }

    /// <summary>Either a space or a template is given.</summary>
    public int? Space { get; init; }

    public int? Template { get; init; }
    public required int Server { get; init; }
    public int[] Invited { get; init; } = [];
    public bool IsLocked { get; init; }
}

public sealed class Meetings(Database database)
{
    /// <summary>Of one person.</summary>
    public const int MostAhead = 100;

    /// <summary>Of one person, past ones included: there are a million codes for everybody.</summary>
    private const int Most = 10_000;

    private const string TimeFormat = "yyyy-MM-dd'T'HH:mm:ss'Z'";

    /// <summary>What began before is over.</summary>
    public static DateTime DaysPast => DateTime.UtcNow.AddDays(-1);

    public static string Write(DateTime time) => time.ToString(TimeFormat, CultureInfo.InvariantCulture);

    public static bool TryReadTime(string? text, out DateTime time) => DateTime.TryParse(
        text, CultureInfo.InvariantCulture, DateTimeStyles.AssumeUniversal | DateTimeStyles.AdjustToUniversal, out time);

    public Meeting? Find(int id) => Those($"SELECT * FROM meetings WHERE id = {id}").FirstOrDefault();
    public Meeting? FindByCode(string code) => Those($"SELECT * FROM meetings WHERE code = {code}").FirstOrDefault();

    /// <summary>Those that this person made, is invited to or has come to. The next one is first, those of days past are last.</summary>
    public List<Meeting> Of(Person person) => Those($"""
        SELECT * FROM meetings
        WHERE creator = {person.Id}
            OR id IN (SELECT meeting FROM invitations WHERE person = {person.Id})
            OR id IN (SELECT meeting FROM arrivals WHERE person = {person.Id})
        ORDER BY starts_at < {Write(DaysPast)}, starts_at
        """);

    /// <param name="except">A meeting that is about to change, or 0.</param>
    public bool HasRoomFor(Person creator, int except) => database.Read($"""
        SELECT count(*) < {Most} AND total(starts_at >= {Write(DaysPast)}) < {MostAhead} AS has_room
        FROM meetings WHERE creator = {creator.Id} AND id <> {except}
        """, row => row.Truth("has_room"))[0];

    /// <summary>Whoever comes by the code has the meeting in their list from then on, and need not ask for the code again.</summary>
    public void NoteArrival(Meeting meeting, Person guest) =>
        database.Write($"INSERT OR IGNORE INTO arrivals (meeting, person) VALUES ({meeting.Id}, {guest.Id})");

    public int Add(Meeting meeting)
    {
        var id = 0;
        database.Together(() =>
        {
            id = database.Add($"""
                INSERT INTO meetings (creator, name, description, starts_at, code, space, template, server, is_locked)
                VALUES ({meeting.Creator}, {meeting.Name}, {meeting.Description}, {Write(meeting.StartsAt)}, {meeting.Code},
                    {meeting.Space}, {meeting.Template}, {meeting.Server}, {meeting.IsLocked})
                """);
            Invite(id, meeting.Invited);
        });
        return id;
    }

    public void Change(Meeting meeting) => database.Together(() =>
    {
        database.Write($"""
            UPDATE meetings SET name = {meeting.Name}, description = {meeting.Description}, starts_at = {Write(meeting.StartsAt)},
                space = {meeting.Space}, template = {meeting.Template}, server = {meeting.Server} WHERE id = {meeting.Id}
            """);
        database.Write($"DELETE FROM invitations WHERE meeting = {meeting.Id}");
        Invite(meeting.Id, meeting.Invited);
    });

    /// <summary>False when there is no such meeting, or when somebody else made it.</summary>
    public bool Delete(int id, Person creator) => database.Write($"DELETE FROM meetings WHERE id = {id} AND creator = {creator.Id}") > 0;

    /// <summary>Six digits that no other meeting has.</summary>
    public string NewCode()
    {
        while (true)
        {
            var code = RandomNumberGenerator.GetString("0123456789", 6);
            if (FindByCode(code) == null) return code;
        }
    }

    private void Invite(int meeting, int[] people)
    {
        foreach (var person in people.Distinct()) database.Write($"INSERT INTO invitations (meeting, person) VALUES ({meeting}, {person})");
    }

    private List<Meeting> Those(FormattableString statement)
    {
        var meetings = database.Read(statement, Take);
        return [.. meetings.Select(meeting => meeting with
        {
            Invited = [.. database.Read($"SELECT person FROM invitations WHERE meeting = {meeting.Id} ORDER BY person",
                row => row.Number("person"))],
        })];
    }

    private static Meeting Take(SqliteDataReader row) => new()
    {
        Id = row.Number("id"),
        Creator = row.Number("creator"),
        Name = row.Text("name"),
        Description = row.Text("description"),
        StartsAt = TryReadTime(row.Text("starts_at"), out var time) ? time : default,
        Code = row.Text("code"),
        Space = row.NumberOrNone("space"),
        Template = row.NumberOrNone("template"),
        Server = row.Number("server"),
        IsLocked = row.Truth("is_locked"),
    };
}
