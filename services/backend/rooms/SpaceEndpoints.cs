/*
 * Serves the routes that list, create and delete spaces, and the catalogue of rooms and servers a
 * new one is made from. Map binds them, Spaces reads and writes the rows, and RoomAnswers shapes
 * what is sent. Add validates the body first, then stores the space and reads it back for the
 * answer.
 */
namespace Kovra.Backend;

/// <summary>The spaces that somebody may enter, and what new ones are made of.</summary>
public sealed class SpaceEndpoints(Spaces spaces, RoomAnswers answers)
{
    /// <summary>The request body that creates a space.</summary>
    private sealed record Wish(string name, int capacity, int assetBundleRoomId, int serverId, string description = "");

    public void Map(IEndpointRouteBuilder members)
    {
        members.MapGet("getSpace", (Person me) => Answer.Data(new { spaces = spaces.Of(me).Select(answers.Space) }));
        members.MapGet("getTeamMembersSpaces", (Person me) =>
            Answer.Data(new { teamMemberSpaces = spaces.OfTeam(me).Select(answers.Space) }));
        members.MapGet("getPublicSpaces", () => Answer.Data(new { publicSpaces = spaces.Public().Select(answers.Space) }));
        members.MapPost("addSpace", Add);
        // Spaces.Delete gives false both for an unknown number and for somebody else's space, so
        // the two end in the same answer.
        members.MapDelete("deleteSpace/{id:int}", (Person me, int id) =>
            spaces.Delete(id, me) ? Answer.Data(new { message = "The space is deleted." }) : Answer.NotFound("This space of yours"));

        // The whole catalogue goes out at once, so count is simply its length.
        members.MapGet("getAssetBundleRooms", () => Answer.Data(new
        {
            assetBundleRooms = Catalogue.Templates.Select(answers.Template),
            pagination = new { count = Catalogue.Templates.Length },
        }));
        members.MapGet("getServers", () => Answer.Data(new { servers = Catalogue.Servers.Select(answers.Server) }));
        members.MapGet("getServersStatus", () => Answer.Data(new { servers = Catalogue.Servers.Select(answers.Server) }));
    }

    private IResult Add(Person me, Wish wish)
    {
        var mistakes = new Mistakes();
        mistakes.Unless(!string.IsNullOrWhiteSpace(wish.name), "name", "A name is needed.");
        mistakes.Unless(wish.capacity > 0, "capacity", "There has to be a place for one person at least.");
        // The pattern fails for an unknown room as well as for a locked one.
        mistakes.Unless(Catalogue.Template(wish.assetBundleRoomId) is { IsLocked: false }, "assetBundleRoomId",
            "This room cannot be used.");
        // RoomAnswers.Space later looks this server up without a null test, so an unknown number
        // must not be stored.
        mistakes.Unless(Catalogue.Server(wish.serverId) != null, "serverId", "This server does not exist.");
        if (mistakes.Any) return mistakes.Answer("The space could not be made.");

        // Id stays 0, which the INSERT turns into NULL so that SQLite picks the number. IsPublic
        // stays false, so a new space is not among the public ones.
        var id = spaces.Add(new Space
        {
            Owner = me.Id,
            Name = wish.name,
            Description = wish.description,
            Capacity = wish.capacity,
            Template = wish.assetBundleRoomId,
            Server = wish.serverId,
        });
        return Answer.Data(new { space = answers.Space(spaces.Find(id)!), message = "The space is ready." });
    }
}
