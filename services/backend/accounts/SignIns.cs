using System.Security.Cryptography;
using System.Text;

namespace Kovra.Backend;

/// <summary>Who holds which token. Only the tokens' hashes are kept: a copy of the database signs nobody in.</summary>
public sealed class SignIns(Database database)
{
    private const string Scheme = "Token ";

    /// <summary>Gives back the new token. A person may have several, one for each device.</summary>
    public string Begin(Person person)
    {
        var token = Convert.ToHexStringLower(RandomNumberGenerator.GetBytes(32));
        database.Write($"INSERT INTO sign_ins (token, person) VALUES ({Hash(token)}, {person.Id})");
        return token;
    }

    public Person? WhoHolds(string token) =>
        database.Read($"SELECT people.* FROM people JOIN sign_ins ON people.id = sign_ins.person WHERE token = {Hash(token)}",
            People.Take).FirstOrDefault();

    /// <summary>Learns who asks, and turns strangers away from what is <see cref="ForMembers"/>.</summary>
    public async Task Check(HttpContext context, RequestDelegate next)
    {
        var header = context.Request.Headers.Authorization.ToString();
        var person = header.StartsWith(Scheme, StringComparison.Ordinal) ? WhoHolds(header[Scheme.Length..]) : null;
        if (person != null) context.Features.Set(person);

        var members = context.GetEndpoint()?.Metadata.GetMetadata<ForMembers>();
        if (members == null || person != null && (person.HasEnteredCode || members.AlsoNewcomers)) await next(context);
        else if (person != null) await Answer.TurnedAway(StatusCodes.Status403Forbidden, "Not verified.").ExecuteAsync(context);
        else await Answer.TurnedAway(StatusCodes.Status401Unauthorized,
            header == "" ? "Authentication credentials were not provided." : "Invalid token.").ExecuteAsync(context);
    }

    private static string Hash(string token) => Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(token)));
}

/// <summary>Marks the endpoints that answer only who has signed in.</summary>
/// <param name="AlsoNewcomers">Also who has not entered the code yet.</param>
public sealed record ForMembers(bool AlsoNewcomers = false);
