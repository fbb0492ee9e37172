/*
 * Drives the client's sign-in form from outside, as a user would. One test registers a user and
 * starts the client three times on the same data folder, collecting the logs to search them for
 * secrets. The other puts a TLS server with a test certificate in the backend's place and counts
 * the requests that reach it. The helpers at the end wait for interface objects, click and type.
 */
namespace Kovra.Tests;

/// <summary>What only a whole process can show: which authorities it trusts, what outlives it, and all that it writes.</summary>
public sealed class SignInTest : IDisposable
{
    private const string Password = "a password of her own";

    private readonly DirectoryInfo _folder = Directory.CreateTempSubdirectory("kovra-sign-in-");

    public void Dispose() => _folder.Delete(recursive: true);

    [Fact]
    public void A_new_user_stays_signed_in_through_a_start_that_is_quit_while_the_backend_is_slow_and_no_log_holds_a_secret()
    {
        using var backend = new LocalBackend();
        string logs;
        // This process has to end before the next starts, because every start here uses the same
        // data folder.
        using (var first = Start(backend.Address))
        {
            Click(first, "ShowRegister_Button");
            Enter(first, "Lena", "Berg", "09125550001", Password, Password);
            WaitFor(first, "Verification_Panel");
            // The panel can show up while a request is still running, and the form takes no input
            // until that is over.
            WaitUntilBusyIs(first, false);
            Click(first, "Canvas/Screen/SignIn/Verification_Panel/SmsCode/Digit 1");
            // The digits are typed singly after a click on the first field, with no click in
            // between, so the focus has to move on by itself.
            foreach (var digit in "86420") first.Do("type", new { text = $"{digit}" });
            Click(first, "Button_Submit");
            WaitForNotice(first, "The code is wrong. Ask for a new one if you cannot find it.");
            first.Quit();
            logs = first.LogText;
        }

        // The saved sign-in is checked at the next start. The delay holds that check up, so that
        // the client is quit in the middle of it.
        backend.Trouble(new { path = "/api/v1/validateToken", delay = 600 });
        using (var impatient = Start(backend.Address))
        {
            WaitUntilBusyIs(impatient, true);
            impatient.Do("wait", new { seconds = 2 });
            Assert.Equal(0, impatient.Quit());
            logs += impatient.LogText;
        }

        using var next = Start(backend.Address);
        // Reaching this panel without typing anything shows that the account outlived the
        // interrupted start.
        WaitFor(next, "Verification_Panel");
        next.Quit();
        logs += next.LogText + backend.LogText + File.ReadAllText(PathOf("client/log.txt"));
        // Shows that the collected logs do contain the requests, without which the search for
        // secrets would prove nothing.
        Assert.Contains("/api/v1/validateToken", logs);
        // A dot stands for each space, so that a form-encoded "a+password+of+her+own" is found as
        // well. The other two patterns are the typed code and any separate run of 64 hexadecimal
        // digits.
        Assert.DoesNotMatch($@"{Password.Replace(' ', '.')}|\b86420\b|\b[0-9a-f]{{64}}\b", logs);
    }

    [Theory]
    [InlineData("127.0.0.1", "The phone number or the password is wrong.", 1)]
    [InlineData("backend.example", "Kovra cannot be reached. Check your internet connection and try again.", 0)]
    public void A_trusted_certificate_counts_only_for_the_host_that_it_names(string host, string notice, int passwordsSent)
    {
        Assert.SkipUnless(OperatingSystem.IsLinux(), "Only here can a process be given an authority of its own.");
        using var authority = new TestAuthority();
        using var certificate = authority.Certify(host);
        // It answers everything with 401, so the notice about a wrong password proves that the
        // request got through.
        using var backend = new LocalServer((_, reply) => reply.Send(401, "The phone number or the password is wrong."), certificate);
        File.WriteAllText(PathOf("authority.pem"), authority.Certificate.ExportCertificatePem());

        using var client = Start($"https://127.0.0.1:{backend.Port}", ("SSL_CERT_FILE", PathOf("authority.pem")));
        Click(client, "Login_Identifier");
        Enter(client, "09123456789", Password);
        WaitForNotice(client, notice);
        Assert.Equal(passwordsSent, backend.Requests.Count);
    }

    private static void WaitFor(PilotedProgram client, string thing) => client.Do("wait", new { @object = thing, atMost = 50 });

    /// <summary>
    /// Busy is read from the form's Interactable, which is its opposite.
    /// </summary>
    private static void WaitUntilBusyIs(PilotedProgram client, bool busy) =>
        client.Do("wait", new { @object = "SignIn", component = "OpacityGroup", member = "Interactable", @is = !busy, atMost = 50 });

    private static void WaitForNotice(PilotedProgram client, string text) => client.Do("wait",
        new { @object = "Notice", component = "NotificationManager", member = "notificationText.Text", @is = text, atMost = 50 });

    private static void Click(PilotedProgram client, string thing)
    {
        WaitFor(client, thing);
        client.Do("click", new { @object = thing });
    }

    /// <summary>Each text, and Return after it.</summary>
    private static void Enter(PilotedProgram client, params string[] texts)
    {
        foreach (var text in texts)
        {
            client.Do("type", new { text });
            client.Do("tap", new { key = "Return" });
        }
    }

    private string PathOf(string name) => Path.Combine(_folder.FullName, name);

    /// <summary>
    /// The extra settings come after the common ones, and the data folder is the same for every
    /// client of one test.
    /// </summary>
    private PilotedProgram Start(string backend, params (string, string)[] more) => new("client", null,
    [
        ("KOVRA_DATA_FOLDER", PathOf("client")), ("KOVRA_DISPLAY", "None"), ("KOVRA_BACKEND", backend),
        ("KOVRA_CONTENT", "http://127.0.0.1:1"), .. more,
    ]);
}
