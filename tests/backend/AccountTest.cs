/*
 * Checks the backend's account endpoints through real requests: signing in and up, entering the
 * sent code, checking tokens, and what is kept over a restart. A test posts or gets through a
 * caller, then compares status and JSON. xUnit makes the shared backend once for the class and
 * promises no order of tests, so accounts made in one test can still be there in another. Only the
 * restart test starts backends of its own, on a temporary folder.
 */
using System.Text;
using System.Text.Json.Nodes;

namespace Kovra.Tests;

public sealed class AccountTest(SharedBackend shared) : IClassFixture<SharedBackend>
{
    /// <summary>
    /// Both rows lead to the same account: only the endpoint and the identifying field change, the
    /// password and the expected user do not.
    /// </summary>
    [Theory]
    [InlineData("login", "mobileNumber", "09123456789")]
    [InlineData("emailLogin", "email", "Mina@Kovra.example")]
    public void Signing_in_gives_a_token_that_counts(string endpoint, string field, string identifier)
    {
        var data = shared.Stranger.Post(endpoint, (field, identifier), ("password", "kovra-demo"))["data"]!;
        Assert.Equal("Mina", (string)data["user"]!["firstName"]!);
        Assert.Equal(1, (int)data["customer"]!["selectedAvatar"]!);

        // A new caller that has nothing but the token, so the answer below depends on the token
        // alone.
        var mina = new Caller(shared.Backend.Address, (string)data["token"]!);
        var info = mina.Get("getInfo")["data"]!;
        Assert.Equal("VIP Admin", (string)info["user"]!["roles"]![0]!);
        Assert.True((bool)info["customer"]!["isSmsVerified"]!);
    }

    [Fact]
    public void A_wrong_password_and_an_unknown_number_get_the_same_answer()
    {
        // The password differs from the right one only by a space at its end, so this also fails
        // if the backend trims passwords.
        var wrong = shared.Stranger.Post("login", ("mobileNumber", "09123456789"), ("password", "kovra-demo "));
        var unknown = shared.Stranger.Post("login", ("mobileNumber", "09999999999"), ("password", "kovra-demo"));
        Assert.Equal(401, wrong.Status);
        // The whole text is compared too, since any difference would tell which numbers have an
        // account.
        Assert.Equal((wrong.Status, wrong.Text), (unknown.Status, unknown.Text));
    }

    [Fact]
    public void A_new_account_counts_once_the_code_was_entered_that_was_sent()
    {
        var newcomer = shared.Newcomer();
        // This is the very code that is accepted further down, so the 400 comes from nothing
        // having been sent, not from a wrong number.
        Assert.Equal(400, newcomer.Post("submitSmsVerification", ("verificationSmsCode", "12345")).Status); // None was sent yet.
        Assert.Equal(200, newcomer.Get("sendSmsVerification").Status);
        // A wrong try must not use up the code: the right one is accepted below without a second
        // sending.
        Assert.Equal(400, newcomer.Post("submitSmsVerification", ("verificationSmsCode", "54321")).Status);

        // At the next start, the program finds the sign-in valid and asks for the code. A room server finds nobody.
        Assert.True((bool)shared.Stranger.Post("validateToken", ("token", newcomer.Token!))["data"]!["valid"]!);
        var info = newcomer.Get("getInfo")["data"]!;
        // Until the code is entered, the customer is there but the user is null; the token counts
        // as valid all the same.
        Assert.Equal((false, null), ((bool)info["customer"]!["isSmsVerified"]!, info["user"]));
        Assert.Equal(403, newcomer.Get("getPublicSpaces").Status);
        Assert.Equal(403, newcomer.Upload("Photo", [1], "photo.jpg", "image/jpeg").Status);

        Assert.Equal(200, newcomer.Post("submitSmsVerification", ("verificationSmsCode", "12345")).Status);
        // Asked again, since the node read before does not change with the account.
        info = newcomer.Get("getInfo")["data"]!;
        Assert.Equal((true, "Guest"), ((bool)info["customer"]!["isSmsVerified"]!, (string)info["user"]!["firstName"]!));
        Assert.Equal(200, newcomer.Get("getPublicSpaces").Status);
    }

    [Fact]
    public void Signing_up_does_not_tell_who_has_an_account_and_takes_nothing_from_them()
    {
        // The first number must belong to no other test's account, or two taken numbers would be
        // compared and the test would prove nothing.
        const string Free = "09310000000", OfMina = "09123456789";
        Assert.Equal(WhatStrangerSees(Free), WhatStrangerSees(OfMina));
        // Signing up sends another first name and another password, so an overwritten account
        // would show here.
        Assert.Equal("Mina", (string)shared.Mina.Get("getInfo")["data"]!["user"]!["firstName"]!);

        // Whoever has forgotten that they have one is who they were.
        var mina = SignUp(OfMina, "kovra-demo");
        // With the right password, signing up gives back the existing account, already verified,
        // rather than a new one.
        Assert.Equal((1, true), ((int)mina["user"]!["id"]!, (bool)mina["customer"]!["isSmsVerified"]!));

        string WhatStrangerSees(string number)
        {
            var account = SignUp(number, "long enough");
            var signIn = shared.Stranger.Post("login", ("mobileNumber", number), ("password", "long enough"));
            var text = $"{account["user"]} {account["customer"]} {signIn.Status} {signIn["data"]!["customer"]}";
            // What must differ is evened out before comparing. The number goes first: an id of 12
            // would otherwise turn 09123456789 into 09ID3456789, which the other replacement no
            // longer finds.
            return text.Replace(number, "NUMBER").Replace($"{account["user"]!["id"]}", "ID");
        }

        JsonNode SignUp(string number, string password) => shared.Stranger.Post("signup",
            ("mobileNumber", number), ("password", password), ("username", number), ("firstName", "Eve"))["data"]!;
    }

    /// <summary>
    /// The second row uses a taken number, yet only the password is complained of. The third has
    /// two mistakes and expects both, in the order of the fields.
    /// </summary>
    [Theory]
    [InlineData("signup", "mobileNumber", "0912345", "password", "long enough",
        "mobileNumber: A mobile number has 11 digits and begins with 09.")]
    [InlineData("signup", "mobileNumber", "09123456789", "password", "short",
        "password: A password has 8 to 64 characters.")]
    [InlineData("emailSignup", "email", "lena", "password", "short",
        "email: This is no e-mail address. password: A password has 8 to 64 characters.")]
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
        // The token in question travels in the body, so whoever asks needs no sign-in. A bad token
        // is no error here: the answer says valid is false.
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
            // Declared outside the block, because the second backend has to accept a token that
            // the first one gave.
            string token;
            using (var first = new LocalBackend(folder.FullName))
            {
                token = (string)new Caller(first.Address)
                    .Post("login", ("mobileNumber", "09120000005"), ("password", "kovra-demo"))["data"]!["token"]!;
                var emma = new Caller(first.Address, token);
                // Nothing is chosen at first, so the 5 after the restart can only come from the
                // choice made here.
                Assert.Null(emma.Get("getInfo")["data"]!["customer"]!["selectedAvatar"]);
                Assert.Equal(404, emma.PostJson("setSelectedAvatar", new { avatarId = 7 }).Status);
                Assert.Equal(5, (int)emma.PostJson("setSelectedAvatar", new { avatarId = 5 })["data"]!["customer"]!["selectedAvatar"]!);
            }
            using (var second = new LocalBackend(folder.FullName))
                Assert.Equal(5, (int)new Caller(second.Address, token).Get("getInfo")["data"]!["customer"]!["selectedAvatar"]!);

            // Latin-1 turns each byte into one character, so plain text is found even in binary
            // files. Only files directly in the folder are read, not those in subfolders.
            var kept = string.Concat(folder.GetFiles().Select(file => Encoding.Latin1.GetString(File.ReadAllBytes(file.FullName))));
            // Shows that the search can find account data at all; without it, the two checks below
            // would also pass on an empty folder.
            Assert.Contains("emma@kovra.example", kept);
            Assert.DoesNotContain(token, kept);
            Assert.DoesNotContain("kovra-demo", kept);
        }
        finally { folder.Delete(recursive: true); }
    }
}
