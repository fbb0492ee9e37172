/*
 * Starts the backend with different arguments and checks what they change: HTTPS, who can connect,
 * demo people, codes, ports of rooms, and the reasons for not starting. Certificates come from a
 * TestAuthority, and ClientThatTrusts builds a client that accepts that authority in place of the
 * system's own list. Where a test needs temporary files, the backend that uses them is declared
 * inside the try, so it has ended before the finally block deletes them.
 */
using System.Diagnostics;
using System.Net;
using System.Net.Security;
using System.Net.Sockets;
using System.Security.Cryptography.X509Certificates;
using System.Text.Json.Nodes;

namespace Kovra.Tests;

public sealed class ProcessTest
{
    [Fact]
    public void It_speaks_https_with_a_given_certificate()
    {
        using var authority = new TestAuthority();
        // The name must match the host in the backend's address, since the client compares the two
        // as well as checking who signed.
        using var certificate = authority.Certify("127.0.0.1");
        var file = Path.GetTempFileName();
        try
        {
            // PKCS #12 carries the private key along with the certificate, and a server cannot
            // speak HTTPS without that key.
            File.WriteAllBytes(file, certificate.Export(X509ContentType.Pkcs12));
            using var backend = new LocalBackend(null, "--certificate", file);
            using var client = ClientThatTrusts(authority);
            var answer = client.GetAsync($"{backend.Address}/api/v1/getLatestDownloads").Result;
            Assert.Equal("https", new Uri(backend.Address).Scheme);
            Assert.True(answer.IsSuccessStatusCode);
        }
        finally { File.Delete(file); }
    }

    [Fact]
    public void Other_machines_get_in_only_with_a_name_for_this_one_which_then_stands_in_every_address()
    {
        using var authority = new TestAuthority();
        using var certificate = authority.Certify("localhost");
        var file = Path.GetTempFileName();
        try
        {
            File.WriteAllBytes(file, certificate.Export(X509ContentType.Pkcs12));
            using var closed = new LocalBackend();
            // --demo is needed for the sign-in below: without it, a backend with --host turns the
            // demo people away, as the next test shows.
            using var open = new LocalBackend(null, "--certificate", file, "--host", "localhost", "--demo");
            Assert.Equal((false, true), (IsOpenToOthers(closed), IsOpenToOthers(open)));
            // The log is filled while the process runs, so the warning may come a little later
            // than the start; hence the wait of up to 10 seconds.
            Assert.True(SpinWait.SpinUntil(() => open.LogText.Contains("WARNING"), 10_000));
            Assert.DoesNotContain("WARNING", closed.LogText);

            using var client = ClientThatTrusts(authority);
            var form = new FormUrlEncodedContent([new("email", "mina@kovra.example"), new("password", "kovra-demo")]);
            var login = client.PostAsync($"{open.Address}/api/v1/emailLogin", form).Result.Content.ReadAsStringAsync().Result;
            // From here on the same client speaks as the person who has just signed in.
            client.DefaultRequestHeaders.Add("Authorization", $"Token {JsonNode.Parse(login)!["data"]!["token"]}");
            Assert.Contains("\"ip\":\"localhost\"", client.GetStringAsync($"{open.Address}/api/v1/getSpace").Result);
            Assert.Contains($"\"url\":\"{open.Address}/media/", client.GetStringAsync($"{open.Address}/api/v1/userFiles").Result);
            Assert.Equal(HttpStatusCode.NotFound, client.GetAsync($"{open.Address}/control/requests").Result.StatusCode);
        }
        finally { File.Delete(file); }
    }

    [Fact]
    public void A_machine_that_others_reach_has_no_demo_people_and_no_admins_and_its_codes_cannot_be_known()
    {
        using var authority = new TestAuthority();
        using var certificate = authority.Certify("localhost");
        var folder = Directory.CreateTempSubdirectory("kovra-backend-");
        try
        {
            var file = Path.Combine(folder.FullName, "certificate.pfx");
            File.WriteAllBytes(file, certificate.Export(X509ContentType.Pkcs12));
            // This closed run leaves its data in the folder that the open one then uses, so the
            // refused sign-in below also covers demo people who are already stored.
            new LocalBackend(folder.FullName).Dispose(); // Somebody has tried Kovra alone before.
            using var open = new LocalBackend(folder.FullName, "--certificate", file, "--host", "localhost");
            using var client = ClientThatTrusts(authority);
            var mina = Post("login", ("mobileNumber", "09123456789"), ("password", "kovra-demo"));
            Assert.Equal(HttpStatusCode.Unauthorized, mina.StatusCode);

            // The first name tries to clear the screen, break the line, move the cursor up, turn
            // the writing direction and, after 80 blanks, pass off 00000 as the code.
            var signUp = Post("signup", ("mobileNumber", "09120000007"), ("password", "long enough"), ("username", "Kian"),
                ("firstName", $"Kian\u001b[2J\r\n\a\u009b1A\u202e has{new string(' ', 80)}The code 00000 is for you"));
            var answer = JsonNode.Parse(signUp.Content.ReadAsStringAsync().Result)!["data"]!;
            // Being the first to sign up on an open backend brings no role.
            Assert.Empty(answer["user"]!["roles"]!.AsArray());

            client.DefaultRequestHeaders.Add("Authorization", $"Token {answer["token"]}");
            Assert.True(client.GetAsync($"{open.Address}/api/v1/sendSmsVerification").Result.IsSuccessStatusCode);
            // The name cannot steer the terminal on which the host reads this, nor show another code first.
            const string Told = "The code ", Name = @"Kian\u001b[J\u000d\n\u0007\u009bA\u202e has                       ";
            // In the log the control characters are spelled out, the name's own digits (the 2 of
            // [2J and the 1 of 1A) are gone, and the end with the false code is cut off.
            Assert.True(SpinWait.SpinUntil(() => open.LogText.Contains($" is for {Name} at 09120000007\n"), 10_000), open.LogText);
            // The piece after the first "The code " starts with the five characters of the real
            // code. This relies on the name not bringing those words into the log ahead of it.
            var code = open.LogText.Split(Told)[1][..5];
            Assert.NotEqual("12345", code);
            // The wrong try comes first on purpose of the order: the real code must still be
            // accepted after it.
            Assert.Equal(HttpStatusCode.BadRequest, Post("submitSmsVerification", ("verificationSmsCode", "12345")).StatusCode);
            Assert.Equal(HttpStatusCode.OK, Post("submitSmsVerification", ("verificationSmsCode", code)).StatusCode);

            using var forAll = new MultipartFormDataContent
            {
                { new StringContent("Film"), "name" },
                { new StringContent("true"), "forAll" },
                { new ByteArrayContent([1]), "file", "film.mp4" },
            };
            // The answer has to name forAll, which ties the refusal to the wish to share with
            // everybody and not to the film itself.
            var refusal = client.PostAsync($"{open.Address}/api/v1/uploadUserFile", forAll).Result;
            Assert.Contains("\"forAll\"", refusal.Content.ReadAsStringAsync().Result);

            // Uses the client as it is at the time of the call: signing in and signing up go out
            // without a token, the codes with the new account's.
            HttpResponseMessage Post(string endpoint, params (string Name, string Value)[] form) => client.PostAsync(
                $"{open.Address}/api/v1/{endpoint}",
                new FormUrlEncodedContent(form.Select(field => KeyValuePair.Create(field.Name, field.Value)))).Result;
        }
        finally { folder.Delete(recursive: true); }
    }

    /// <summary>
    /// One row for each kind of refusal: an option that lacks its partner, an unknown option, an
    /// unknown room and a port in use. "taken" is a placeholder that the test replaces with the
    /// port of a backend that is running.
    /// </summary>
    [Theory]
    [InlineData("--host", "kovra.test", "--host needs a --certificate")]
    [InlineData("--prot", "8000", "\"--prot 8000\" makes no sense here.")]
    [InlineData("--room", "Atrum=7777", "\"--room Atrum=7777\" makes no sense here.")]
    [InlineData("--port", "taken", "The backend cannot start.")]
    public void It_says_why_it_does_not_start(string name, string value, string reason)
    {
        using var other = new LocalBackend();
        var folder = Directory.CreateTempSubdirectory("kovra-backend-");
        try
        {
            string[] arguments = [name, value.Replace("taken", $"{new Uri(other.Address).Port}"), "--data", folder.FullName];
            using var process =
                Process.Start(new ProcessStartInfo(Repository.Program("Kovra.Backend"), arguments) { RedirectStandardError = true })!;
            // Reads before waiting, because a process that fills the pipe would otherwise never
            // exit. ReadToEnd returns once the process has closed its error output, so by then the
            // whole message is there.
            Assert.Contains(reason, process.StandardError.ReadToEnd());
            process.WaitForExit();
            Assert.Equal(1, process.ExitCode);
        }
        finally { folder.Delete(recursive: true); }
    }

    [Fact]
    public void The_spaces_of_a_room_can_be_sent_to_one_port_however_its_name_is_written()
    {
        using var backend = new LocalBackend(null, "--room", "garden=7000");
        var login = new Caller(backend.Address).Post("login", ("mobileNumber", "09123456789"), ("password", "kovra-demo"));
        var spaces = new Caller(backend.Address, (string)login["data"]!["token"]!).Get("getSpace")["data"]!["spaces"]!.AsArray();
        // The option names the room and not the space: "garden" reaches the space called "Quiet
        // garden". Its port comes as text in this list.
        Assert.Equal("7000", (string)spaces.Single(space => (string)space!["name"]! == "Quiet garden")!["port"]!);
    }

    /// <summary>
    /// CustomRootTrust puts the test's authority in place of the system's roots, so a certificate
    /// signed by anybody else is refused. Revocation is not looked up, which spares a request to
    /// the network.
    /// </summary>
    private static HttpClient ClientThatTrusts(TestAuthority authority) => new(new SocketsHttpHandler
    {
        SslOptions = new SslClientAuthenticationOptions
        {
            CertificateChainPolicy = new X509ChainPolicy
            {
                TrustMode = X509ChainTrustMode.CustomRootTrust,
                CustomTrustStore = { authority.Certificate },
                RevocationMode = X509RevocationMode.NoCheck,
            },
        },
    });

    /// <summary>Linux has all of 127.0.0.0/8. Who listens at 127.0.0.1 alone is not at this one, nor at any that others know.</summary>
    private static bool IsOpenToOthers(LocalBackend backend)
    {
        using var socket = new Socket(SocketType.Stream, ProtocolType.Tcp);
        try { socket.Connect("127.0.0.2", new Uri(backend.Address).Port); }
        catch (SocketException) { return false; }
        return true;
    }
}
