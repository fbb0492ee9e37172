using System.Security.Cryptography;
using System.Text.RegularExpressions;

namespace Kovra.Backend;

/// <summary>Signing in and up, proving a phone number or an e-mail address, and who somebody is.</summary>
public sealed partial class AccountEndpoints(
    People people, SignIns signIns, PersonAnswers answers, UserFiles files, Guesses guesses, bool isOpenToOthers, ILogger log)
{
    /// <summary>For whoever tries Kovra alone: no message leaves this machine.</summary>
    public const string UsualCode = "12345";

    /// <summary>Of new people on a machine of their own, who want to see the host's controls. It counts in every room.</summary>
    private const string RoomHost = "VIP Admin";

    public void Map(IEndpointRouteBuilder open, IEndpointRouteBuilder members)
    {
        open.MapPost("login", (Fields form) => SignIn(people.FindByMobileNumber(form["mobileNumber"]), form["password"], "phone number"))
            .AddEndpointFilter(guesses.LimitFor("mobileNumber"));
        open.MapPost("emailLogin", (Fields form) => SignIn(people.FindByEmail(form["email"]), form["password"], "e-mail address"))
            .AddEndpointFilter(guesses.LimitFor("email"));
        open.MapPost("signup", (Fields form) => SignUp(form, byEmail: false));
        open.MapPost("emailSignup", (Fields form) => SignUp(form, byEmail: true));
        // Room servers ask about their guests, too: the token that counts is the one in the form.
        open.MapPost("validateToken", (Fields form) => Validate(form["token"]));
        members.MapGet("getInfo", Info);

        members.MapGet("sendSmsVerification", (Person me) =>
        {
            var code = NewCode();
            people.SendSmsCode(me, code);
            return Sent(me, me.MobileNumber, code);
        });
        members.MapGet("sendEmailVerification", (Person me) =>
        {
            var code = NewCode();
            people.SendEmailCode(me, code);
            return Sent(me, me.Email, code);
        });
        members.MapPost("submitSmsVerification", (Person me, Fields form) => Verified(people.TakeSmsCode(me, form["verificationSmsCode"])))
            .AddEndpointFilter(guesses.Limit);
        members.MapPost("submitEmailVerification", (Person me, Fields form) =>
                Verified(people.TakeEmailCode(me, form["verificationEmailCode"])))
            .AddEndpointFilter(guesses.Limit);
    }

    private async Task<IResult> SignIn(Person? person, string password, string identifier) => await people.HasPassword(person, password)
        ? Answer.Data(new { token = signIns.Begin(person!), user = answers.User(person!), customer = answers.Customer(person!) })
        : Answer.Refusal(StatusCodes.Status401Unauthorized, $"The {identifier} or the password is wrong.");

    private async Task<IResult> SignUp(Fields form, bool byEmail)
    {
        var (mobileNumber, email, password) = (form["mobileNumber"], form["email"], form["password"]);
        var mistakes = new Mistakes();
        if (byEmail || email != "")
        {
            mistakes.Unless(EmailAddress().IsMatch(email), "email", "This is no e-mail address.");
            mistakes.Unless(people.FindByEmail(email) == null, "email", "This e-mail address has an account already.");
        }
        if (!byEmail || mobileNumber != "")
        {
            mistakes.Unless(MobileNumber().IsMatch(mobileNumber), "mobileNumber", "A mobile number has 11 digits and begins with 09.");
            mistakes.Unless(people.FindByMobileNumber(mobileNumber) == null, "mobileNumber", "This number has an account already.");
        }
        mistakes.Unless(password.Length is >= 8 and <= 64, "password", "A password has 8 to 64 characters.");
        mistakes.Unless(form["username"] != "", "username", "A user name is needed.");
        if (mistakes.Any) return mistakes.Answer("The account could not be made.");

        var person = people.Find(people.Add(new Person
        {
            FirstName = form["firstName"],
            LastName = form["lastName"],
            Username = form["username"],
            MobileNumber = mobileNumber == "" ? null : mobileNumber,
            Email = email == "" ? null : email,
            JobTitle = form["jobTitle"],
            Roles = isOpenToOthers ? [] : [RoomHost],
        }, await Passwords.Hash(password)))!;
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

    private IResult Info(Person me)
    {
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

    /// <summary>The log is the messenger: whoever runs this service passes the code on.</summary>
    private IResult Sent(Person me, string? to, string code)
    {
        log.LogInformation("The code for {Name} at {To} is {Code}", me.FirstName, to, code);
        return Answer.Data(new { message = "The code is on its way." });
    }

    private static IResult Verified(bool right) => right
        ? Answer.Data(new { message = "Thank you, that was the right code." })
        : Answer.Refusal(StatusCodes.Status400BadRequest, "The code is wrong. Ask for a new one if you cannot find it.");

    [GeneratedRegex(@"^09[0-9]{9}\z")]
    private static partial Regex MobileNumber();

    [GeneratedRegex(@"^[^@\s]+@[^@\s]+\.[^@\s]+\z")]
    private static partial Regex EmailAddress();
}
