using System.Security.Cryptography;
using System.Text;
using System.Text.RegularExpressions;

namespace Kovra.Backend;

/// <summary>Signing in and up, proving a phone number or an e-mail address, and who somebody is.</summary>
public sealed partial class AccountEndpoints(
    People people, SignIns signIns, PersonAnswers answers, UserFiles files, RateLimit guesses, bool isOpenToOthers, ILogger log)
{
    /// <summary>For whoever tries Kovra alone: no message leaves this machine.</summary>
    public const string UsualCode = "12345";

    /// <summary>Of new people on a machine of their own, who want to see the host's controls. It counts in every room.</summary>
    private const string RoomHost = "VIP Admin";

    /// <summary>Elsewhere each costs money, and rings a phone that may be somebody else's.</summary>
    private readonly RateLimit _messages = new(5, TimeSpan.FromSeconds(30), "Several codes were sent. Use the last one, or wait a minute.");

    // Each takes a core for a while. A crowd that signs up keeps nobody from signing in.
    // Waiting comes before the count of wrong tries: who hangs up meanwhile has tried nothing.
    private readonly Turns _signIns = new(RateLimit.Household, ofEach: 1, together: 2), _signUps = new(RateLimit.Household, 1, 1);

    public void Map(IEndpointRouteBuilder open, IEndpointRouteBuilder members)
    {
        open.MapPost("login", (Fields form) => SignIn(form["mobileNumber"], form["password"], "phone number"))
            .AddEndpointFilter(_signIns.Wait).AddEndpointFilter(guesses.LimitFor("mobileNumber"));
        open.MapPost("emailLogin", (Fields form) => SignIn(form["email"], form["password"], "e-mail address"))
            .AddEndpointFilter(_signIns.Wait).AddEndpointFilter(guesses.LimitFor("email"));
        open.MapPost("signup", (Fields form) => SignUp(form, byEmail: false))
            .AddEndpointFilter(_signUps.Wait).AddEndpointFilter(guesses.LimitFor("mobileNumber", alsoRight: true));
        open.MapPost("emailSignup", (Fields form) => SignUp(form, byEmail: true))
            .AddEndpointFilter(_signUps.Wait).AddEndpointFilter(guesses.LimitFor("email", alsoRight: true));
        // Room servers ask about their guests, too: the token that counts is the one in the form.
        open.MapPost("validateToken", (Fields form) => Validate(form["token"]));

        var newcomers = members.MapGroup("").WithMetadata(new ForMembers(AlsoNewcomers: true));
        newcomers.MapGet("getInfo", Info);
        newcomers.MapGet("sendSmsVerification", (Person me) =>
        {
            var code = NewCode();
            people.SendSmsCode(me, code);
            return Sent(me, me.MobileNumber, code);
        }).AddEndpointFilter(_messages.LimitTo(static me => me.MobileNumber));
        newcomers.MapGet("sendEmailVerification", (Person me) =>
        {
            var code = NewCode();
            people.SendEmailCode(me, code);
            return Sent(me, me.Email, code);
        }).AddEndpointFilter(_messages.LimitTo(static me => me.Email));
        newcomers.MapPost("submitSmsVerification", (Person me, Fields form) =>
                Verified(people.TakeSmsCode(me, form["verificationSmsCode"])))
            .AddEndpointFilter(guesses.Limit);
        newcomers.MapPost("submitEmailVerification", (Person me, Fields form) =>
                Verified(people.TakeEmailCode(me, form["verificationEmailCode"])))
            .AddEndpointFilter(guesses.Limit);
    }

    private async Task<IResult> SignIn(string identifier, string password, string kind) =>
        people.Find(identifier, await people.Hash(identifier, password)) is { } person
            ? Answer.Data(new { token = signIns.Begin(person), user = answers.User(person), customer = answers.Customer(person) })
            : Answer.Refusal(StatusCodes.Status401Unauthorized, $"The {kind} or the password is wrong.");

    private async Task<IResult> SignUp(Fields form, bool byEmail)
    {
        var (identifier, password) = (form[byEmail ? "email" : "mobileNumber"], form["password"]);
        var mistakes = new Mistakes();
        if (byEmail) mistakes.Unless(EmailAddress().IsMatch(identifier), "email", "This is no e-mail address.");
        else mistakes.Unless(MobileNumber().IsMatch(identifier), "mobileNumber", "A mobile number has 11 digits and begins with 09.");
        mistakes.Unless(password.Length is >= 8 and <= 64, "password", "A password has 8 to 64 characters.");
        mistakes.Unless(form["username"] != "", "username", "A user name is needed.");
        if (mistakes.Any) return mistakes.Answer("The account could not be made.");

        var hash = await people.Hash(identifier, password);
        // Who signs up once more is who they were. All others get an answer that does not tell whether somebody has this number.
        var person = people.Find(identifier, hash) ?? people.Find(people.Add(new Person
        {
            FirstName = form["firstName"],
            LastName = form["lastName"],
            Username = form["username"],
            MobileNumber = byEmail ? null : identifier,
            Email = byEmail ? identifier : null,
            JobTitle = form["jobTitle"],
            Roles = isOpenToOthers ? [] : [RoomHost],
        }, hash))!;
        return Answer.Data(new
        {
            token = signIns.Begin(person),
            message = "Welcome to Kovra.",
            user = answers.User(person),
            customer = answers.Customer(person),
        });
    }

    private IResult Validate(string token)
    {
        var valid = signIns.WhoHolds(token) != null;
        var message = valid ? "The token is valid." : "The token is not valid.";
        return Answer.Data(new { status = StatusCodes.Status200OK, valid, message });
    }

    /// <summary>Room servers let nobody in without a "user". The profile alone tells a client to ask for the code.</summary>
    private IResult Info(Person me)
    {
        if (!me.HasEnteredCode) return Answer.Data(new { customer = answers.Customer(me) });
        var mine = files.For(me);
        var avatar = Catalogue.Avatar(me.Avatar);
        return Answer.Data(new
        {
            customer = answers.Customer(me),
            user = answers.User(me),
            files = mine,
            userFiles = mine,
            selectedAvatar = avatar == null ? null : answers.Avatar(avatar),
            hasSubscription = false,
        });
    }

    private string NewCode() => isOpenToOthers ? RandomNumberGenerator.GetString("0123456789", UsualCode.Length) : UsualCode;

    /// <summary>
    /// The log is the messenger: whoever runs this service passes the code on. A name can be anything, also a sentence that fills the
    /// line and goes on below with another code. So it comes second, is cut, and loses its digits.
    /// </summary>
    private IResult Sent(Person me, string? to, string code)
    {
        var name = string.Concat(me.FirstName.EnumerateRunes().Where(static letter => !Rune.IsNumber(letter)).Take(40));
        log.LogInformation("The code {Code} is for {Name} at {To}", code, name, to);
        return Answer.Data(new { message = "The code is on its way." });
    }

    private static IResult Verified(bool right) => right
        ? Answer.Data(new { message = "Thank you, that was the right code." })
        : Answer.Refusal(StatusCodes.Status400BadRequest, "The code is wrong. Ask for a new one if you cannot find it.");

    [GeneratedRegex(@"^09[0-9]{9}\z")]
    private static partial Regex MobileNumber();

    /// <summary>In visible letters alone: the log shows it beside a code.</summary>
    [GeneratedRegex(@"^[!-?A-~]+@[!-?A-~]+\.[!-?A-~]+\z")]
    private static partial Regex EmailAddress();
}
