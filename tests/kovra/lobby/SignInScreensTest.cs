/*
 * Goes through signing in, registering, entering the code sent by SMS and logging out, mostly with
 * the keyboard, against a demo backend. Enter types into whatever has the focus and presses
 * Return, so these tests depend on the screens moving the focus on, and they wait for Focus before
 * typing on a new panel. Trouble makes the backend delay or refuse a request, and ExpectError
 * announces an error before the request that causes it. The backend is shared by the tests while
 * each gets its own lobby.
 */
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class SignInScreensTest(DemoServices services) : IClassFixture<DemoServices>, IDisposable
{
    /// <summary>
    /// xUnit makes a new instance for each test, so the lobby is fresh but the users on the shared
    /// backend remain. That is why the registrations use different phone numbers.
    /// </summary>
    private readonly TestLobby _lobby = new(services.Backend);

    private static string? Focus => EventSystem.Current!.Selected?.Name;

    public void Dispose() => _lobby.Dispose();

    [Fact]
    public void Keys_alone_lead_to_the_dashboard_also_those_of_a_Persian_keyboard()
    {
        // Nothing is clicked: the number field has the focus from the start, the first Return
        // leads to the password and the second submits.
        Enter("۰۹۱۲۳۴۵۶۷۸۹", TestLobby.Password);
        _lobby.Until(() => _lobby.Panel == "Dashboard_Panel");

        Assert.Equal("Hello, Mina", _lobby.Find<Label>("Greeting").Text);
        Assert.False(_lobby.Navigation.CanGoBack());
    }

    [Fact]
    public void After_a_wrong_password_the_user_is_told_and_types_on()
    {
        _lobby.World.ExpectError("Status: 401");
        Enter(TestLobby.Mina, TestLobby.Password[..^1]);
        _lobby.Until(() => _lobby.Notice != "");
        Assert.Equal("The phone number or the password is wrong.", _lobby.Notice);

        _lobby.Frames();
        // Only the missing last letter is typed. This signs in only if the field has kept its text
        // and has the focus again with the cursor at the end.
        Enter(TestLobby.Password[^1..]);
        _lobby.Until(() => _lobby.Panel == "Dashboard_Panel");
    }

    [Theory]
    [InlineData("Settings")]
    [InlineData("ShowRegister_Button")]
    public void Trouble_puts_the_cursor_into_its_field_and_goes_with_its_form(string wayOut)
    {
        // Four digits are too few, so the focus must return to the number although Return was last
        // pressed in the password.
        Enter("0912", TestLobby.Password);
        _lobby.World.Seconds(0.3f);
        var notice = _lobby.Find<OpacityGroup>("Notice");
        Assert.Equal(("Login_Identifier", 1, Theme.Danger), (Focus, notice.Alpha, _lobby.Find<Image>("Notice/Sign").Color));

        _lobby.Click(wayOut);
        _lobby.World.Seconds(0.3f);
        Assert.Equal(0, notice.Alpha);
    }

    [Fact]
    public void While_a_request_is_under_way_the_form_is_locked_and_shows_it()
    {
        // The delay of a second keeps the request open long enough to see the locked form.
        services.Backend.Trouble(new { path = "/api/v1/login", delay = 1 });
        Enter(TestLobby.Mina, TestLobby.Password);
        Assert.False(_lobby.Find<Button>("Login_Button").IsInteractable);
        Assert.True(_lobby["Login/BusyMark"].Active);

        // ActiveSelf asks the mark itself. Active would also be false because the panel around it
        // is hidden, and so would prove nothing.
        _lobby.Until(() => _lobby.Panel == "Dashboard_Panel" && !_lobby["Login/BusyMark"].ActiveSelf);
    }

    [Theory]
    [InlineData("09125550001", "12345")]
    [InlineData("09125550002", "۱۲۳۴۵")]
    public void A_new_user_registers_and_enters_the_code_without_a_click_into_it(string number, string code)
    {
        Register(number);
        _lobby.Until(() => _lobby.Notice == "We have sent you a code by SMS." && Focus == "Digit 1");
        Assert.Equal("Verification_Panel", _lobby.Panel);
        Assert.Contains(number, _lobby.Find<Label>("Verification_Panel/Heading/Hint").Text);

        Enter(code);
        _lobby.Until(() => _lobby.Panel == "AvatartSelection_Panel");
    }

    [Fact]
    public void Who_closes_the_program_before_the_code_has_come_enters_it_at_the_next_start()
    {
        Register("09125550003");
        _lobby.Until(() => _lobby.Panel == "Verification_Panel" && Focus == "Digit 1");
        ProgramStart.Open(World.Current, "Lobby_Windows");
        // The old lobby already fulfils the condition below, so the new one gets two frames to
        // take its place first.
        _lobby.Frames(2);
        _lobby.Until(() => _lobby.Panel == "Verification_Panel" && Focus == "Digit 1");
        Enter("12345");
        _lobby.Until(() => _lobby.Panel == "AvatartSelection_Panel");
    }

    [Fact]
    public void A_wrong_code_is_told_and_a_new_one_can_be_asked_for_or_another_account_taken()
    {
        _lobby.World.ExpectError("Status: 400");
        _lobby.SignIn("09120000004", endsOn: "Verification_Panel");
        _lobby.Type("99999");
        _lobby.Click("Button_Submit");
        _lobby.Until(() => _lobby.Notice.StartsWith("The code is wrong"));
        _lobby.Frames();
        // The result is exactly "12" with the focus on the third box, so the refused digits are
        // gone and typing has begun again at the first.
        _lobby.Type("12");
        Assert.Equal(("12", "Digit 3"), (_lobby.Screens.GetSmsVerificationCode(), Focus));

        _lobby.Click("BtnResendCode");
        _lobby.Until(() => _lobby.Screens.GetSmsVerificationCode() == "" && Focus == "Digit 1");

        _lobby.Click("OtherAccount_Button");
        Assert.Equal("AuthPanel", _lobby.Panel);
        Assert.False(ClientSessionManager.UserExist());
    }

    [Fact]
    public void Who_asks_for_one_code_after_another_reads_why_no_more_come()
    {
        _lobby.World.ExpectError("Status: 429");
        Register("09125550004");
        _lobby.Until(() => _lobby.Panel == "Verification_Panel" && Focus == "Digit 1");
        for (var i = 0; i < 5; i++)
        {
            _lobby.Click("BtnResendCode");
            // The button is locked while a request runs; a click before it is free would be lost
            // and fewer codes asked for. Which of the requests is refused does not matter, as the
            // notice is read after the last.
            _lobby.Until(() => _lobby.Find<Button>("BtnResendCode").IsInteractable);
        }
        Assert.Equal("Several codes were sent. Use the last one, or wait a minute.", _lobby.Notice);
    }

    [Fact]
    public void While_a_sign_in_from_before_is_checked_no_form_is_shown_and_when_it_is_refused_the_form_comes()
    {
        _lobby.SignIn();
        _lobby.World.ExpectError("Status: 401");
        // The check of the stored sign-in is held for half a second, so the state in between can
        // be seen, and is then refused.
        services.Backend.Trouble(new { path = "/api/v1/validateToken", delay = 0.5, status = 401 });
        ProgramStart.Open(World.Current, "Lobby_Windows");
        _lobby.Frames(2);
        Assert.Equal((true, false), (_lobby["Resuming"].Active, _lobby["Login"].Active));

        _lobby.Until(() => Focus == "Login_Identifier");
        Assert.False(_lobby["Resuming"].Active);
    }

    [Fact]
    public void Logout_leaves_nothing_of_the_user_on_the_screen()
    {
        _lobby.SignIn();
        // Fills a form that is hidden behind the dashboard and makes its password readable, to
        // show that logging out also resets what is not on the screen.
        _lobby.Screens.inputRegisterPassword!.Text = "half a form";
        _lobby.Screens.passwordToggleRegisterPassword!.SetState(true);
        _lobby.Navigation.NavigateTo("Dashboard_Panel", true);
        _lobby.Click("LogOut");

        Assert.Equal("AuthPanel", _lobby.Panel);
        Assert.False(ClientSessionManager.UserExist());
        Assert.False(_lobby["NavBar/Back_Button"].Active);
        Assert.All(_lobby["AuthPanel"].FindAllInChildren<TextField>(alsoInactive: true), field => Assert.Equal("", field.Text));
        Assert.Equal(TextContent.Password, _lobby.Screens.inputRegisterPassword.Content);
    }

    [Fact]
    public void Tab_goes_round_the_fields_of_the_form_that_is_shown()
    {
        Assert.Equal(["Login_Password", "Login_Identifier"], Tabs(2));
        // With nothing selected, going backwards begins at the last field. With two fields this
        // gives the same order as going forwards from the first.
        EventSystem.Current!.Selected = null;
        Assert.Equal(["Login_Password", "Login_Identifier"], Tabs(2, Key.LeftShift));

        _lobby.Click("ShowRegister_Button");
        _lobby.Frames();
        Assert.Equal("Register_FirstName", Focus);
        string[] others = ["Register_LastName", "Register_Identifier", "Register_Password", "Register_Confirm"];
        Assert.Equal([.. others, "Register_FirstName"], Tabs(5));
        // Backwards from the first name comes the confirmation, then the rest in reverse, and the
        // fifth step closes the ring.
        Assert.Equal([.. others.Reverse(), "Register_FirstName"], Tabs(5, Key.LeftShift));
    }

    [Fact]
    public void The_eye_shows_the_password_and_hides_it_again()
    {
        var toggle = _lobby.Screens.passwordToggleLoginPassword!;
        (TextContent, Picture?)[] steps = [(TextContent.Text, toggle.eyeOpenSprite), (TextContent.Password, toggle.eyeClosedSprite)];
        foreach (var expected in steps)
        {
            _lobby.Click("Login_Password/Eye");
            Assert.Equal(expected, (_lobby.Screens.inputLoginPassword!.Content, _lobby.Find<Image>("Login_Password/Eye").Picture));
        }
    }

    private void Register(string number)
    {
        // This click leaves the focus in the first name, so the five texts fill the form in the
        // order of its fields and the last Return sends it.
        _lobby.Click("ShowRegister_Button");
        Enter("Lena", "Berg", number, "a good password", "a good password");
    }

    /// <summary>Each text, and Return after it.</summary>
    private void Enter(params string[] texts)
    {
        foreach (var text in texts)
        {
            _lobby.Type(text);
            _lobby.Keys(Key.Return);
        }
    }

    /// <summary>
    /// The held keys are pressed and released anew with each Tab, and the focus is noted after
    /// each, so the list shows the way taken and not just its end.
    /// </summary>
    private List<string?> Tabs(int count, params Key[] held) => [.. Enumerable.Range(0, count).Select(_ =>
    {
        _lobby.Keys([.. held, Key.Tab]);
        return Focus;
    })];
}
