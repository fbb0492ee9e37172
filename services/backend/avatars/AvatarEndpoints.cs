/*
 * Lists the catalogue's avatars and stores which one a member picks. Reads need Catalogue alone; a
 * choice is checked there, then written through People.
 */
namespace Kovra.Backend;

/// <summary>The people that somebody can appear as.</summary>
public sealed class AvatarEndpoints(People people, PersonAnswers answers)
{
    private sealed record Choice(int avatarId);

    public void Map(IEndpointRouteBuilder members)
    {
        // Without a gender the list is whole; a given one must match exactly, case included.
        members.MapGet("getAvatarUrls", (string? gender) =>
                Answer.Data(Catalogue.Avatars.Where(avatar => gender == null || avatar.Gender == gender).Select(answers.Avatar)))
            // Clients ask for it with each profile, and it is the same for everybody.
            .WithMetadata(new ForMembers(AlsoNewcomers: true));
        members.MapGet("getAvatarUrl/{id:int}", (int id) =>
            Catalogue.Avatar(id) is { } avatar ? Answer.Data(answers.Avatar(avatar)) : Answer.NotFound("This avatar"));
        members.MapPost("setSelectedAvatar", Choose);
    }

    private IResult Choose(Person me, Choice choice)
    {
        // Looked up before the write, so an unknown number leaves the stored choice as it was.
        if (Catalogue.Avatar(choice.avatarId) is not { } avatar) return Answer.NotFound("This avatar");
        people.ChooseAvatar(me, avatar.Id);
        // The write does not change me, so a copy carries the new number into the answer.
        var customer = answers.Customer(me with { Avatar = avatar.Id });
        return Answer.Data(new { message = "That suits you.", customer, selectedAvatar = answers.Avatar(avatar) });
    }
}
