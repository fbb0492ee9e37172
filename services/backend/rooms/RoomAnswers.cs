/*
 * Shapes domain objects into the anonymous objects that endpoints send as JSON. Space and Meeting
 * give the full form and nest Template and Server in it, while the two Row overloads give the
 * short form for the mixed list, with the same keys for both kinds. Ports come from RoomPorts,
 * which may ask the launcher, so building an answer can do more than copy fields.
 */
namespace Kovra.Backend;

/// <summary>Templates, servers, spaces and meetings as they travel. Room ports are text here, and numbers in one list alone.</summary>
public sealed class RoomAnswers(Links links, People people, Spaces spaces, RoomPorts ports, Settings settings)
{
    public object Template(Template template) => new
    {
        id = template.Id,
        name = template.Name,
        description = template.Description,
        category = template.Category,
        maxPerson = template.MaxPerson,
        img = links.To(template.Picture),
        @private = false,
        path = settings.SceneOf(template),
        isLocked = template.IsLocked,
        active = true,
        isReportable = false,
    };

    /// <summary>
    /// A host in the settings replaces the address of each server in the catalogue.
    /// </summary>
    public object Server(Server server) => new { id = server.Id, name = server.Name, ip = settings.Host ?? server.Ip };

    /// <summary>
    /// The server must be in the catalogue, since its lookup is not tested for null. A space
    /// without a template has no assetBundleRoomId, and its missing port turns into empty text, so
    /// that key still travels.
    /// </summary>
    public object Space(Space space)
    {
        var template = Catalogue.Template(space.Template);
        return new
        {
            id = space.Id,
            name = space.Name,
            description = space.Description,
            capacity = space.Capacity,
            port = $"{ports.Of(space)}",
            user_id = space.Owner,
            assetBundleRoomId = template == null ? null : Template(template),
            serverId = space.Server,
            server = Server(Catalogue.Server(space.Server)!),
            isLocked = space.IsLocked,
            active = true,
        };
    }

    /// <summary>A meeting in a space has no room and no port of its own: it takes those of the space.</summary>
    public object Meeting(Meeting meeting)
    {
        // Finds a deleted space too: Spaces.Delete clears the owner and keeps the row, so meetings
        // planned there still get their spaceData.
        var space = meeting.Space is { } spaceId ? spaces.Find(spaceId) : null;
        // Looks at the meeting's own template alone. For a meeting in a space it stays null, the
        // port becomes empty text, and the reader finds room and port inside spaceData.
        var template = meeting.Template is { } templateId ? Catalogue.Template(templateId) : null;
        var room = template == null ? null : Template(template);
        return new
        {
            id = meeting.Id,
            name = meeting.Name,
            description = meeting.Description,
            port = $"{ports.Of(meeting)}",
            dateTime = Meetings.Write(meeting.StartsAt),
            creatorUser = meeting.Creator,
            useSpace = space != null,
            spaceId = space?.Id,
            assetBundle = template?.Id,
            code = meeting.Code,
            assetBundleRoomId = room,
            assetBundleData = room,
            spaceData = space == null ? null : Space(space),
            serverId = meeting.Server,
            serverData = Server(Catalogue.Server(meeting.Server)!),
            invitedUsers = meeting.Invited.Select(id => Invited(people.Find(id)!)),
            isLocked = meeting.IsLocked,
            active = true,
        };
    }

    /// <summary>A line of the list that shows meetings and spaces together.</summary>
    public object Row(Meeting meeting, Space? space, Template? template, bool isRunning) => new
    {
        type = "meeting",
        id = meeting.Id,
        name = meeting.Name,
        dateTime = Meetings.Write(meeting.StartsAt),
        port = (space == null ? ports.Of(meeting) : ports.Of(space)) ?? 0,
        capacity = space?.Capacity ?? template?.MaxPerson ?? 0,
        isRunning,
        isLocked = meeting.IsLocked,
        active = true,
        assetBundleRoomId = Summary(template),
    };

    /// <summary>
    /// A space is always open, so isRunning is fixed and there is no dateTime. An unfurnished one
    /// has no port and shows 0, a number here where Space writes text.
    /// </summary>
    public object Row(Space space, Template? template) => new
    {
        type = "space",
        id = space.Id,
        name = space.Name,
        port = ports.Of(space) ?? 0,
        capacity = space.Capacity,
        isRunning = true,
        isLocked = space.IsLocked,
        active = true,
        assetBundleRoomId = Summary(template),
    };

    /// <summary>Whoever makes a meeting can invite any number, so this tells no more than a name tag does.</summary>
    private static object Invited(Person person) => new { id = person.Id, username = person.FullName };

    /// <summary>
    /// Shorter than Template: a row carries the name and lock of its room, without picture or
    /// scene. Null stays null, for a row without a room.
    /// </summary>
    private static object? Summary(Template? template) =>
        template == null ? null : new { name = template.Name, isLocked = template.IsLocked, active = true };
}
