using System.Text;

namespace Kovra.Tests;

public sealed class AccountTest(SharedBackend shared) : IClassFixture<SharedBackend>
{
    [Theory]
    [InlineData("login", "mobileNumber", "09123456789")]
    [InlineData("emailLogin", "email", "Mina@Kovra.example")]
    public void Signing_in_gives_a_token_that_counts(string endpoint, string field, string identifier)
    {
        var data = shared.Stranger.Post(endpoint, (field, identifier), ("password", "kovra-demo"))["data"]!;
        Assert.Equal("Mina", (string)data["user"]!["firstName"]!);
        Assert.Equal(1, (int)data["customer"]!["selectedAvatar"]!);

        var mina = new Caller(shared.Backend.Address, (string)data["token"]!);
        var info = mina.Get("getInfo")["data"]!;
        Assert.Equal("VIP Admin", (string)info["user"]!["roles"]![0]!);
        Assert.True((bool)info["customer"]!["isSmsVerified"]!);
    }

    [Fact]
    public void A_wrong_password_and_an_unknown_number_get_the_same_answer()
    {
        var wrong = shared.Stranger.Post("login", ("mobileNumber", "09123456789"), ("password", "kovra-demo "));
        var unknown = shared.Stranger.Post("login", ("mobileNumber", "09999999999"), ("password", "kovra-demo"));
        Assert.Equal(401, wrong.Status);
        Assert.Equal((wrong.Status, wrong.Text), (unknown.Status, unknown.Text));
    }

    [Fact]
    public void A_new_person_proves_the_number_with_the_code_that_was_sent()
    {
        var guest = shared.Guest();
        Assert.Equal(400, guest.Post("submitSmsVerification", ("verificationSmsCode", "12345")).Status); // None was sent yet.
        Assert.Equal(200, guest.Get("sendSmsVerification").Status);
        Assert.Equal(400, guest.Post("submitSmsVerification", ("verificationSmsCode", "54321")).Status);
        Assert.False((bool)guest.Get("getInfo")["data"]!["customer"]!["isSmsVerified"]!);
        Assert.Equal(200, guest.Post("submitSmsVerification", ("verificationSmsCode", "12345")).Status);
        Assert.True((bool)guest.Get("getInfo")["data"]!["customer"]!["isSmsVerified"]!);
    }

    [Theory]
    [InlineData("signup", "mobileNumber", "0912345", "password", "long enough",
        "mobileNumber: A mobile number has 11 digits and begins with 09.")]
    [InlineData("signup", "mobileNumber", "09123456789", "password", "short",
        "mobileNumber: This number has an account already. password: A password has 8 to 64 characters.")]
    [InlineData("emailSignup", "email", "MINA@kovra.example", "password", "long enough",
        "email: This e-mail address has an account already.")]
    public void What_is_wrong_with_a_new_account_is_said_for_each_field(string endpoint, string field,
        string value, string second, string secondValue, string mistakes)
    {
        var answer = shared.Stranger.Post(endpoint, (field, value), (second, secondValue), ("username", "new"));
        Assert.Equal(400, answer.Status);
        Assert.Equal(mistakes, string.Join(' ',
            answer["data"]!["errors"]!.AsObject().Select(entry => $"{entry.Key}: {string.Join(' ', entry.Value!.AsArray())}")));
    }

    [Theory]
    [InlineData("getInfo")]
    [InlineData("getSpace")]
    [InlineData("getPublicSpaces")]
    [InlineData("getMeetingByCode/123456")]
    [InlineData("userFile/1")]
    [InlineData("getAvatarUrls")]
    public void Strangers_are_turned_away(string endpoint)
    {
        Assert.Equal(401, shared.Stranger.Get(endpoint).Status);
        var forged = new Caller(shared.Backend.Address, "0123456789abcdef").Get(endpoint);
        Assert.Equal((401, "Invalid token."), (forged.Status, (string)forged["detail"]!));
    }

    [Fact]
    public void A_room_server_asks_about_the_token_of_its_guest()
    {
        var roomServer = shared.Stranger;
        Assert.True((bool)roomServer.Post("validateToken", ("token", shared.Jonas.Token!))["data"]!["valid"]!);
        Assert.False((bool)shared.Mina.Post("validateToken", ("token", "forged"))["data"]!["valid"]!);
    }

    [Fact]
    public void A_sign_in_and_a_chosen_avatar_outlive_the_process_but_no_secret_lies_on_the_disk()
    {
        var folder = Directory.CreateTempSubdirectory("kovra-backend-");
        try
        {
            string token;
            using (var first = new LocalBackend(folder.FullName))
            {
                token = (string)new Caller(first.Address)
                    .Post("login", ("mobileNumber", "09120000005"), ("password", "kovra-demo"))["data"]!["token"]!;
                var emma = new Caller(first.Address, token);
                Assert.Null(emma.Get("getInfo")["data"]!["customer"]!["selectedAvatar"]);
                Assert.Equal(404, emma.PostJson("setSelectedAvatar", new { avatarId = 7 }).Status);
                Assert.Equal(5, (int)emma.PostJson("setSelectedAvatar", new { avatarId = 5 })["data"]!["customer"]!["selectedAvatar"]!);
            }
            using (var second = new LocalBackend(folder.FullName))
                Assert.Equal(5, (int)new Caller(second.Address, token).Get("getInfo")["data"]!["customer"]!["selectedAvatar"]!);

            var kept = string.Concat(folder.GetFiles().Select(file => Encoding.Latin1.GetString(File.ReadAllBytes(file.FullName))));
            Assert.Contains("emma@kovra.example", kept);
            Assert.DoesNotContain(token, kept);
            Assert.DoesNotContain("kovra-demo", kept);
        }
        finally { folder.Delete(recursive: true); }
    }
}
