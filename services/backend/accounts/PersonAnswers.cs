namespace Kovra.Backend;

/// <summary>People as they travel: the "user" that signs in, and the "customer" with the profile.</summary>
public sealed class PersonAnswers(Links links)
{
    public object User(Person person) => new
    {
        id = person.Id,
        firstName = person.FirstName,
        lastName = person.LastName,
        email = person.Email,
        roles = person.Roles,
    };

    public object Customer(Person person)
    {
        var avatar = Catalogue.Avatar(person.Avatar);
        return new
        {
            id = CustomerId(person),
            jobTitle = person.JobTitle,
            user = person.Id,
            userId = person.Id,
            username = person.Username,
            mobileNumber = person.MobileNumber,
            profileImg = avatar == null ? null : links.To(avatar.Thumbnail),
            profileGlb = avatar == null ? null : links.To(avatar.Model),
            isSmsVerified = person.IsSmsVerified,
            isEmailVerified = person.IsEmailVerified,
            selectedAvatar = avatar?.Id,
        };
    }

    public object Avatar(Avatar avatar) => new
    {
        id = avatar.Id,
        name = avatar.Name,
        gender = avatar.Gender,
        glbUrl = links.To(avatar.Model),
        thumbnail = links.To(avatar.Thumbnail),
    };

    /// <summary>Never the number of the user: whoever mixes the two up shall notice.</summary>
    private static int CustomerId(Person person) => 1000 + person.Id;
}
