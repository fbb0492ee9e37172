/*
 * Serves the routes for planning, changing, cancelling and listing meetings, and for finding one
 * by its code. Add and Edit both pass the request body through Check and, when it finds no
 * mistake, through Take, which builds the Meeting to be stored. The stored meeting is then read
 * back and shaped by RoomAnswers. Edit accepts the creator alone, while FindByCode asks for
 * nothing but the code.
 */
namespace Kovra.Backend;

/// <summary>Meetings: making them, finding them, and finding the way in by code.</summary>
public sealed class MeetingEndpoints(Meetings meetings, Spaces spaces, People people, RoomAnswers answers, RateLimit guesses)
{
    private const int LongestName = 200, LongestDescription = 2000;
    /// <summary>
    /// No end is stored with a meeting, so Overview takes this length to tell whether one is
    /// running.
    /// </summary>
    private static readonly TimeSpan UsualLength = TimeSpan.FromHours(1);

    /// <summary>The request body that creates or changes a meeting. A new one has no number yet.</summary>
    private sealed record Wish(
        string name, string dateTime, bool useSpace, int[] userIds, string description = "", int? spaceId = null, int? assetBundle = null,
        int? serverId = null, int meetingId = 0);

    public void Map(IEndpointRouteBuilder members)
    {
        members.MapGet("getUserMeetings", (Person me) => Answer.Data(new { meetings = meetings.Of(me).Select(answers.Meeting) }));
        // The code is enough to get the meeting, with no look at who is invited, so tries on this
        // route are limited.
        members.MapGet("getMeetingByCode/{code}", FindByCode).AddEndpointFilter(guesses.Limit);
        members.MapGet("getMeetingsAndSpaces", Overview);
        members.MapPost("addMeeting", Add);
        members.MapPost("editMeeting", Edit);
        members.MapDelete("deleteMeeting/{id:int}", (Person me, int id) =>
            meetings.Delete(id, me)
                ? Answer.Data(new { message = "The meeting is cancelled." })
                : Answer.NotFound("This meeting of yours"));
        members.MapGet("getServerDatetime", () =>
        {
            var now = Meetings.Write(DateTime.UtcNow); // As in 2026-06-28T14:30:00Z
            // Cuts by position: characters 0 to 9 are 2026-06-28, 11 to 18 are 14:30:00, and the T
            // and Z fall away. Another format in Meetings.Write would break both parts.
            return Answer.Data(new { date = now[..10], time = now[11..19], datetime = now });
        });
    }

    private IResult FindByCode(Person me, string code)
    {
        if (meetings.FindByCode(code) is not { } meeting) return Answer.NotFound("A meeting with this code");
        // This GET does more than read: a successful lookup also notes that the caller came.
        meetings.NoteArrival(meeting, me);
        return Answer.Data(new { meeting = answers.Meeting(meeting) });
    }

    /// <summary>With two dates, only the meetings from the first to the last day. Spaces are always open.</summary>
    private IResult Overview(Person me, string? startDate, string? endDate)
    {
        // Without dates these bounds let all meetings through. Once either date is given, both are
        // parsed and replace them.
        var (from, to) = (DateTime.MinValue, DateTime.MaxValue);
        if (startDate != null || endDate != null)
        {
            var mistakes = new Mistakes();
            mistakes.Unless(Meetings.TryReadTime(startDate, out from), "startDate", "This is no date.");
            mistakes.Unless(Meetings.TryReadTime(endDate, out to), "endDate", "This is no date.");
            if (mistakes.Any) return mistakes.Answer("The dates make no sense.");
        }

        var now = DateTime.UtcNow;
        var rows = new List<object>();
        foreach (var meeting in meetings.Of(me))
        {
            // Compares whole days, both ends included: with an endDate of 2026-06-28, a meeting at
            // 23:00 that day is still listed.
            if (meeting.StartsAt.Date < from.Date || meeting.StartsAt.Date > to.Date) continue;
            var space = meeting.Space is { } id ? spaces.Find(id) : null;
            // The meeting's own template goes first, then that of its space; 0 is the number of a
            // space not furnished yet.
            var template = Catalogue.Template(meeting.Template ?? space?.Template ?? 0);
            // The end is excluded: a meeting from 14:30 runs at 15:29:59 and no longer at 15:30.
            rows.Add(answers.Row(meeting, space, template, now >= meeting.StartsAt && now < meeting.StartsAt + UsualLength));
        }
        // The dates do not touch spaces. OfTeam leaves out the caller's own, so no space comes
        // twice.
        rows.AddRange(spaces.Of(me).Concat(spaces.OfTeam(me)).Select(space => answers.Row(space, Catalogue.Template(space.Template))));
        return Answer.Data(rows);
    }

    private IResult Add(Person me, Wish wish)
    {
        if (Check(me, wish) is { Any: true } mistakes) return mistakes.Answer("The meeting could not be made.");
        // The code is drawn after the check, so a refused wish uses none up.
        var id = meetings.Add(Take(wish, me, meetings.NewCode()));
        return Answer.Data(new { message = "The meeting is planned.", meeting = answers.Meeting(meetings.Find(id)!) });
    }

    private IResult Edit(Person me, Wish wish)
    {
        // A meeting of somebody else gets the same answer as a missing one, so its existence is
        // not given away.
        if (meetings.Find(wish.meetingId) is not { } old || old.Creator != me.Id) return Answer.NotFound("This meeting of yours");
        if (Check(me, wish) is { Any: true } mistakes) return mistakes.Answer("The meeting could not be changed.");
        // Take builds a whole new Meeting, so an optional field left out of the body falls back to
        // its default: a missing description becomes empty. Code and number are carried over from
        // the old one.
        meetings.Change(Take(wish, me, old.Code) with { Id = old.Id });
        return Answer.Data(new { message = "The meeting is changed.", meeting = answers.Meeting(meetings.Find(old.Id)!) });
    }

    /// <summary>
    /// Collects the mistakes instead of stopping at the first. The later checks run even after an
    /// earlier one failed, so name, description and userIds must not be null here.
    /// </summary>
    private Mistakes Check(Person me, Wish wish)
    {
        var mistakes = new Mistakes();
        mistakes.Unless(!string.IsNullOrWhiteSpace(wish.name), "name", "A name is needed.");
        mistakes.Unless(wish.name.Length <= LongestName, "name", $"A name has at most {LongestName} characters.");
        mistakes.Unless(wish.description.Length <= LongestDescription, "description",
            $"A description has at most {LongestDescription} characters.");
        mistakes.Unless(Meetings.TryReadTime(wish.dateTime, out var start), "dateTime", "This is no date and time.");
        // It would stay in the lists of all who are invited.
        mistakes.Unless(wish.userIds.Length == 0 || start >= Meetings.DaysPast, "dateTime", "Nobody can be invited to a day that is past.");
        // An edited meeting is named as the exception, so that it does not stand in its own way at
        // the limit.
        mistakes.Unless(meetings.HasRoomFor(me, except: wish.meetingId), "dateTime",
            $"Nobody can have more than {Meetings.MostAhead} meetings ahead.");
        if (wish.useSpace)
        {
            var space = wish.spaceId is { } id ? spaces.Find(id) : null;
            // A deleted space has no owner and is not public, so it is refused here, also when an
            // edit would keep it.
            mistakes.Unless(space != null && (space.Owner == me.Id || space.IsPublic), "spaceId", "This space cannot be used.");
            mistakes.Unless(wish.assetBundle == null, "assetBundle", "A meeting in a space brings no room of its own.");
        }
        else
        {
            mistakes.Unless(Catalogue.Template(wish.assetBundle ?? 0) is { IsLocked: false }, "assetBundle", "This room cannot be used.");
            mistakes.Unless(wish.spaceId == null, "spaceId", "A meeting in a room of its own needs no space.");
        }
        mistakes.Unless(wish.serverId == null || Catalogue.Server(wish.serverId.Value) != null, "serverId", "This server does not exist.");
        mistakes.Unless(wish.userIds.All(id => people.Find(id) != null), "userIds", "Somebody who is invited has no account.");
        return mistakes;
    }

    /// <summary>
    /// Relies on Check having passed: it copies without testing. A wish without a server gets the
    /// first in the catalogue.
    /// </summary>
    private static Meeting Take(Wish wish, Person creator, string code) => new()
    {
        Creator = creator.Id,
        Name = wish.name,
        Description = wish.description,
        StartsAt = Meetings.TryReadTime(wish.dateTime, out var time) ? time : default,
        Code = code,
        Space = wish.spaceId,
        Template = wish.assetBundle,
        Server = wish.serverId ?? Catalogue.Servers[0].Id,
        Invited = wish.userIds,
    };
}
