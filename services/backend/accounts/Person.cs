namespace Kovra.Backend;

public sealed record Person
{
    public int Id { get; init; }
    public required string FirstName { get; init; }
    public required string LastName { get; init; }

    /// <summary>Often a phone number or an e-mail address, since the sign-up form asks for no other.</summary>
    public required string Username { get; init; }

    public string FullName => $"{FirstName} {LastName}".Trim();
    public string? MobileNumber { get; init; }
    public string? Email { get; init; }
    public string JobTitle { get; init; } = "";

    /// <summary>People of one team see each other's spaces. Empty for somebody without a team.</summary>
    public string Team { get; init; } = "";

    public string[] Roles { get; init; } = [];
    public bool IsSmsVerified { get; init; }
    public bool IsEmailVerified { get; init; }

    /// <summary>Until then this is no account yet, and good for nothing but entering it.</summary>
    public bool HasEnteredCode => IsSmsVerified || IsEmailVerified;

    /// <summary>0 until one is chosen.</summary>
    public int Avatar { get; init; }

    /// <summary>Lets an endpoint ask for whoever signed in by taking one of these.</summary>
    public static ValueTask<Person?> BindAsync(HttpContext context) => ValueTask.FromResult(context.Features.Get<Person>());
}
