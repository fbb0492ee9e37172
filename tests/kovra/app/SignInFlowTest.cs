/*
 * Drives the lobby through sign-in, verification, avatar choice and the opening of the spaces, and
 * checks requests, panels, notices and log. The constructor scripts a backend on which a sign-in
 * succeeds, and each test then changes the answers it is about. Hold keeps an answer back until
 * Release, which lets a test act while a request is under way. Open starts the lobby, with a
 * stored token if asked, and Until lets it run until a condition holds. Log text serves both to
 * look for secrets and to learn that a step has finished.
 */
using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>The shipped lobby in front of a backend that shows every byte.</summary>
public sealed class SignInFlowTest : IDisposable
{
    private const string Token = "0f9e8d7c6b5a", Password = TestLobby.Password;
    /// <summary>
    /// A profile that needs no further step: the number is verified and avatar 2 is in the list
    /// that the constructor scripts. It therefore leads straight to the dashboard.
    /// </summary>
    private const string Complete = """{"isSmsVerified":true,"selectedAvatar":2}""";

    private readonly ScriptedBackend _backend = new();
    private readonly HeardLog _heard = new();

    public SignInFlowTest()
    {
        // Four dollar signs make four braces the mark of an inserted value, so the three closing
        // braces at the end stay plain JSON.
        const string login = $$$$"""{"data":{"token":"{{{{Token}}}}","user":{"id":1,"firstName":"Mina"}}}""";
        _backend.Say("login", login).Say("emailLogin", login).Say("validateToken", """{"valid":true}""")
            .Say("getAvatarUrls", $$"""[{"id":2,"glbUrl":"{{_backend.Address}}/2.glb"}]""").Say("/2.glb", "glTF")
            .Say("sendSmsVerification", "{}").Say("submitSmsVerification", "{}");
        HaveProfile(Complete);
    }

    public void Dispose()
    {
        _heard.Dispose();
        _backend.Dispose();
    }

    [Fact]
    public void A_login_is_one_form_without_a_token_and_ends_on_the_dashboard_with_no_secret_in_the_log()
    {
        using var lobby = Open();
        lobby.SignIn(" 09123456789 ");

        // Only the first five requests are compared, so later ones do not matter here. Their order
        // also makes the indexes 0 and 1 below the login and the profile.
        Assert.Equal(["login", "getInfo", "getAvatarUrls", "getAvatarUrls", "/2.glb"], _backend.Endpoints[..5]);
        Assert.Single(_backend.Requests, request => request.Method == "POST");
        var (login, info) = (_backend.Requests[0], _backend.Requests[1]);
        Assert.Equal($"mobileNumber=09123456789&password={Password}", login.Text);
        Assert.DoesNotContain("Authorization", login.Headers.Keys);
        Assert.Equal($"Token {Token}", info.Headers["Authorization"]);
        Assert.False(lobby.Navigation.CanGoBack());
        Assert.Equal("", lobby.Screens.inputLoginPassword!.Text);
        // Shows that the log does record the login request, without which the absence of secrets
        // in the next line would prove nothing.
        Assert.Contains("/api/v1/login", _heard.Text);
        Assert.DoesNotMatch($"{Password}|{Token}", _heard.Text);
    }

    /// <summary>
    /// The second address begins like a phone number, so the @ has to decide. It travels as %40
    /// because the body is an encoded form.
    /// </summary>
    [Theory]
    [InlineData("a@b.co", "a%40b.co")]
    [InlineData("09123456789@b.co", "09123456789%40b.co")]
    public void An_address_goes_to_the_login_by_e_mail(string address, string sent)
    {
        using var lobby = Open();
        lobby.SignIn(address);
        Assert.Equal(("/api/v1/emailLogin", $"email={sent}&password={Password}"), (_backend.Requests[0].Path, _backend.Requests[0].Text));
    }

    /// <summary>
    /// The second row wraps the number in invisible Unicode direction marks, which can come along
    /// when a number is copied.
    /// </summary>
    [Theory]
    [InlineData("0912 345-6789")]
    [InlineData("\u202a09123456789\u202c")]
    public void A_number_as_an_address_book_writes_it_is_sent_as_mere_digits(string copied)
    {
        using var lobby = Open();
        lobby.SignIn(copied);
        Assert.StartsWith("mobileNumber=09123456789&", _backend.Requests[0].Text);
    }

    /// <summary>
    /// The first number has only 7 digits, the second has 12 and begins with 98 once its signs are
    /// dropped, and the password is one character short.
    /// </summary>
    [Theory]
    [InlineData("0912345", Password, "A phone number has 11 digits and begins with 09.")]
    [InlineData("+98 912 345 6789", Password, "A phone number has 11 digits and begins with 09.")]
    [InlineData("09123456789", "1234567", "A password has at least 8 characters.")]
    public void What_cannot_be_right_is_told_and_not_sent(string identifier, string password, string notice)
    {
        using var lobby = Open();
        LogIn(lobby, identifier, password);

        Assert.Equal(notice, lobby.Notice);
        Assert.True(lobby.Screens.authCanvasGroup!.Interactable);
        // The log is checked as well, because a request just begun might not have reached the
        // backend yet.
        Assert.DoesNotContain("[API Post]", _heard.Text);
        Assert.Empty(_backend.Requests);
    }

    /// <summary>
    /// In the first row the blank entry is dropped, texts of one field are joined by a semicolon
    /// and fields by a bar, and a single string is accepted in place of a list. A page of HTML is
    /// never shown and gives the general notice, while the last two messages are replaced by fuller
    /// sentences.
    /// </summary>
    [Theory]
    [InlineData(400, """{"message":"M","errors":{"email":["taken"," ","bad"],"name":"required"}}""",
        "M: E-mail: taken; bad | Name: required")]
    [InlineData(502, "<html>Bad gateway</html>", "Something went wrong. Please try again in a moment.")]
    [InlineData(400, """{"message":"shortpassword"}""", "A password has at least 8 characters.")]
    [InlineData(403, """{"message":"User is NOT VERIFIED"}""", "Your number could not be verified. Check the code, or ask for a new one.")]
    public void A_refused_login_is_told_in_the_words_of_the_table_or_else_of_the_backend(int status, string body, string notice)
    {
        _backend.Say("login", body, status);
        using var lobby = Open();
        lobby.World.ExpectError($"Status: {status}");
        LogIn(lobby, TestLobby.Mina, Password);
        lobby.Until(() => lobby.Notice != "");

        Assert.Equal((notice, "AuthPanel", true), (lobby.Notice, lobby.Panel, lobby.Screens.authCanvasGroup!.Interactable));
    }

    [Fact]
    public void A_login_that_fails_on_this_device_is_told()
    {
        using var lobby = Open();
        lobby.World.ExpectError("OnLoginClickedAsync failed");
        // With the store closed the failure arises on the device, although the backend still
        // answers the login with a user.
        World.Current.Data.Saves.Dispose();
        LogIn(lobby, TestLobby.Mina, Password);
        lobby.Until(() => lobby.Notice == "Something went wrong. Please try again in a moment.");
        Assert.True(lobby.Screens.authCanvasGroup!.Interactable);
    }

    [Fact]
    public void A_number_that_is_not_verified_gets_one_code_and_the_code_leads_to_the_avatars()
    {
        HaveProfile("""{"isSmsVerified":false,"selectedAvatar":2}""");
        using var lobby = Open();
        lobby.SignIn(endsOn: "Verification_Panel");
        lobby.Type("1234");
        // Calls the handler directly with only four digits entered. The notice must come at once,
        // and the digits must stay, as the 5 typed next completes 12345.
        Search.First<ApplicationManager>()!.OnSubmitSmsVerificationClicked();
        Assert.Equal("Please enter all 5 digits of the code.", lobby.Notice);

        lobby.Type("5");
        lobby.Click("Button_Submit");
        lobby.Until(() => lobby.Panel == "AvatartSelection_Panel" && lobby.Screens.authCanvasGroup!.Interactable);

        // One code is sent in all, so neither the incomplete attempt nor the submission asks for
        // another.
        Assert.Single(_backend.Endpoints, "sendSmsVerification");
        Assert.Equal("verificationSmsCode=12345", Assert.Single(_backend.Requests, sent => sent.Path.Contains("submit")).Text);
        // The word boundaries matter: a phone number such as 09123456789 contains 12345 and may
        // stand in the log without failing this check.
        Assert.DoesNotMatch(@"\b12345\b", _heard.Text);
    }

    /// <summary>
    /// Verification comes before the avatar: the last profile lacks both and leads to the code. A
    /// profile of null counts as lacking only the avatar.
    /// </summary>
    [Theory]
    [InlineData(Complete, "Dashboard_Panel")]
    [InlineData("""{"isSmsVerified":true,"selectedAvatar":null}""", "AvatartSelection_Panel")]
    [InlineData("null", "AvatartSelection_Panel")]
    [InlineData("""{"isSmsVerified":false}""", "Verification_Panel")]
    public void A_sign_in_from_last_time_goes_on_where_the_profile_says(string customer, string panel)
    {
        HaveProfile(customer);
        using var lobby = Open(signedIn: true);
        lobby.Until(() => lobby.Panel == panel && lobby.Screens.authCanvasGroup!.Interactable);
        Assert.Equal(("/api/v1/validateToken", $"token={Token}"), (_backend.Requests[0].Path, _backend.Requests[0].Text));
        Assert.DoesNotContain(Token, _heard.Text);
    }

    /// <summary>
    /// Status 200 is not enough: without a valid of true the token is dropped. The first row shows
    /// a notice other than the message in the body, while the detail of a 401 is shown as it
    /// stands. An answer of 502 also ends the sign-in, unlike a backend that does not answer at
    /// all.
    /// </summary>
    [Theory]
    [InlineData(200, """{"valid":false,"message":"The token is not valid."}""", "Please sign in again. It has been a while.")]
    [InlineData(200, "{}", "You are not signed in. Please sign in again.")]
    [InlineData(401, """{"detail":"Expired."}""", "Expired.")]
    [InlineData(502, "<html>Bad gateway</html>", "Something went wrong. Please try again in a moment.")]
    public void A_token_that_is_not_confirmed_is_forgotten_with_a_notice_of_five_seconds(int status, string body, string notice)
    {
        _backend.On("validateToken", reply => reply.Send(status, body));
        // Opening the lobby already sends the token, but the expected error can only be announced
        // to the world that Open creates. Holding the answer keeps the error from coming before
        // the announcement.
        _backend.Hold("validateToken");
        using var lobby = Open(signedIn: true);
        if (status != 200) lobby.World.ExpectError($"Status: {status}");
        _backend.Release("validateToken");
        lobby.Until(() => lobby.Notice != "");

        Assert.Equal((notice, "AuthPanel", true), (lobby.Notice, lobby.Panel, lobby.Screens.authCanvasGroup!.Interactable));
        Assert.False(ClientSessionManager.UserExist());
        // At 4.9 seconds the notice is still fully visible, and at 5.3 it has to be gone, which
        // leaves 0.3 seconds after the fifth for fading.
        lobby.World.Seconds(4.9f);
        Assert.Equal(1, NoticeOpacity);
        lobby.World.Seconds(0.4f);
        Assert.Equal(0, NoticeOpacity);
    }

    [Fact]
    public void A_new_attempt_takes_the_notice_about_the_last_one_away()
    {
        // The second attempt stays unanswered, so no new notice can appear and the opacity of 0
        // belongs to the old one.
        _backend.Hold("login");
        using var lobby = Open();
        LogIn(lobby, TestLobby.Mina, "short");
        lobby.World.Seconds(0.3f);
        Assert.Equal(1, NoticeOpacity);

        LogIn(lobby, TestLobby.Mina, Password);
        lobby.World.Seconds(0.3f);
        Assert.Equal(0, NoticeOpacity);
    }

    [Fact]
    public void A_second_notice_replaces_the_first_and_has_its_own_five_seconds()
    {
        using var lobby = Open();
        foreach (var text in (string[])["First", "Second"])
        {
            NotificationManager.Instance!.ShowNotification(text);
            // The second text is checked about eight seconds after the first was shown. A timer
            // left over from the first would have hidden it one second into its own time.
            lobby.World.Seconds(4);
            Assert.Equal((text, 1), (lobby.Notice, NoticeOpacity));
        }
    }

    [Fact]
    public void A_line_that_is_away_for_a_minute_signs_nobody_out()
    {
        const string Sign = "Resuming/OutOfReach";
        var isBack = false;
        // Returning without sending leaves the request unanswered. The variable is read at each
        // request, so once it is set a later try succeeds without a new script.
        _backend.On("validateToken", reply => isBack ? reply.Send(200, """{"valid":true}""") : Task.CompletedTask);
        using var lobby = Open(signedIn: true);
        lobby.World.ExpectError("NoInternet");
        lobby.Until(() => lobby.Shows(Sign));
        lobby.World.Seconds(60);
        // Going to the settings and back must neither lose the sign nor uncover the login form.
        lobby.Click("NavBar/Settings");
        lobby.Click("NavBar/Back_Button");
        Assert.Equal((true, false), (lobby.Shows(Sign), lobby.Shows("Login_Button")));

        isBack = true;
        // Set before the dashboard opens, as it is on arrival there that the text is expected as a
        // notice.
        Notice.AfterReturn = "You were in a room.";
        lobby.Until(() => lobby.Panel == "Dashboard_Panel");
        Assert.Equal((Token, "You were in a room."), (ClientSessionManager.GetUserToken(), lobby.Notice));
    }

    /// <summary>
    /// The middle row answers with status 200, but its user has an id of null and cannot be parsed.
    /// It must be treated like the two failures with status 500.
    /// </summary>
    [Theory]
    [InlineData("getInfo", "", 500)]
    [InlineData("getInfo", """{"user":{"id":null}}""", 200)]
    [InlineData("getAvatarUrls", "", 500)]
    public void After_a_faulty_answer_the_profile_from_last_time_leads_to_the_dashboard(string endpoint, string body, int status)
    {
        // The address of the one avatar is offered separately, so it can be found even when the
        // whole list fails.
        _backend.Say(endpoint, body, status).Say("getAvatarUrl/2", $$"""{"glbUrl":"{{_backend.Address}}/2.glb"}""");
        using var lobby = Open(signedIn: true, new Customer { is_sms_verified = true, selected_avatar = 2 });
        lobby.World.ExpectError(status == 200 ? "API Parse Error" : "Status: 500");
        lobby.World.ExpectError("[KovraApiManager] Failed to load");
        lobby.Until(() => lobby.Panel == "Dashboard_Panel" && lobby.Screens.authCanvasGroup!.Interactable);
        Assert.Equal((2, $"{_backend.Address}/2.glb"), (ClientSessionManager.SelectedAvatarId, ClientSessionManager.SelectedAvatarGlbUrl));
    }

    [Fact]
    public void Whoever_waits_for_an_answer_is_told_after_some_seconds_while_the_request_goes_on()
    {
        _backend.Hold("validateToken");
        using var lobby = Open(signedIn: true);
        lobby.Until(() => lobby.Shows("SignOut_Button"));
        _backend.Release("validateToken");
        lobby.Until(() => lobby.Panel == "Dashboard_Panel");
        // The request that was held is the one that gets answered. Offering to sign out must not
        // cancel or repeat it.
        Assert.Single(_backend.Endpoints, "validateToken");
    }

    [Fact]
    public void Who_does_not_want_to_wait_for_the_line_signs_out_and_finds_the_form()
    {
        _backend.On("validateToken", _ => Task.CompletedTask);
        using var lobby = Open(signedIn: true);
        lobby.World.ExpectError("NoInternet");
        lobby.Until(() => lobby.Shows("SignOut_Button"));
        lobby.Click("SignOut_Button");
        lobby.Until(() => lobby.Shows("Login_Button") && lobby.Screens.authCanvasGroup!.Interactable);
        // Gives anything left of the abandoned check time to act, so that the panel and the form
        // are examined after it and not before.
        lobby.World.Seconds(5);
        Assert.Equal(("AuthPanel", false), (lobby.Panel, ClientSessionManager.UserExist()));
        lobby.Fill("Login_Identifier", "0912");
        Assert.Equal("0912", lobby.Find<TextField>("Login_Identifier").Text);
    }

    /// <summary>
    /// Each row stops the sign-in at a different request, since the code that goes on after any of
    /// them could still act on a closed lobby.
    /// </summary>
    [Theory]
    [InlineData("validateToken")]
    [InlineData("getInfo")]
    [InlineData("getAvatarUrls")]
    public void A_lobby_that_closes_while_the_backend_is_slow_signs_nobody_out_and_opens_nothing(string slow)
    {
        _backend.Hold(slow);
        using var lobby = Open(signedIn: true);
        lobby.World.ExpectError("NoInternet");
        lobby.Until(() => _backend.Endpoints.Contains(slow));
        Search.First<ApplicationManager>()!.SceneObject.Destroy();
        // The held request must first give up, which the log shows as NoInternet. Only then could
        // late code sign out, open a panel or show a notice, so checking earlier would prove
        // nothing.
        lobby.Until(() => lobby.Screens.authCanvasGroup!.Interactable && _heard.Text.Contains("NoInternet"));

        Assert.Equal((Token, "AuthPanel", ""), (ClientSessionManager.GetUserToken(), lobby.Panel, lobby.Notice));
    }

    [Fact]
    public void A_second_click_on_the_spaces_does_not_open_them_twice()
    {
        // Holding the first list keeps the opening under way while the second click arrives.
        _backend.Say("getSpace", "{}").Say("getTeamMembersSpaces", "{}").Say("getPublicSpaces", "{}").Hold("getSpace");
        using var lobby = Open();
        lobby.SignIn();
        lobby.Click("Spaces_Button");
        lobby.Click("Spaces_Button");
        _backend.Release("getSpace");
        lobby.Until(() => lobby.Panel == "RoomList_Panel");
        // Splitting gives one piece more than there are matches, so 2 means one request and a
        // second opening would give 3.
        Assert.Equal(2, _heard.Text.Split("/getSpace\n").Length);
    }

    /// <summary>
    /// Both answers lead to the same notice here. The word Expired from the backend is not shown,
    /// though it is when the token is checked at the start.
    /// </summary>
    [Theory]
    [InlineData(200, """{"valid":false}""")]
    [InlineData(401, """{"detail":"Expired."}""")]
    public void Whose_sign_in_runs_out_in_the_open_lobby_is_led_to_a_new_one_and_not_to_an_empty_list(int status, string body)
    {
        using var lobby = Open();
        lobby.SignIn();
        lobby.World.ExpectError("Status: 401");
        lobby.World.ExpectError("[KovraApiManager] Failed to load");
        foreach (var list in (string[])["getSpace", "getTeamMembersSpaces", "getPublicSpaces"]) _backend.Say(list, "{}", 401);
        _backend.Say("validateToken", body, status);
        lobby.Click("Spaces_Button");
        lobby.Until(() => lobby.Panel == "AuthPanel");

        Assert.Equal("Please sign in again. It has been a while.", lobby.Notice);
        Assert.False(ClientSessionManager.UserExist());
    }

    /// <summary>
    /// The public list is filled in both rows, so the lobby has something to show. Refused or empty
    /// lists of one's own must still lead to a check of the token.
    /// </summary>
    [Theory]
    [InlineData(401, "{}")]
    [InlineData(200, """{"spaces":[]}""")]
    public void Whose_sign_in_has_run_out_is_told_also_where_everybody_may_see_the_public_spaces(int status, string own)
    {
        using var lobby = Open();
        lobby.SignIn();
        if (status == 401) lobby.World.ExpectError("Status: 401");
        if (status == 401) lobby.World.ExpectError("[KovraApiManager] Failed to load");
        _backend.Say("getSpace", own, status).Say("getTeamMembersSpaces", own, status)
            .Say("getPublicSpaces", """{"publicSpaces":[{"id":6,"name":"Plaza"}]}""");
        // Held so that the spaces finish loading first. The refusal then arrives late and must
        // still lead back to the form.
        _backend.Say("validateToken", """{"valid":false}""").Hold("validateToken");
        lobby.Click("Spaces_Button");
        lobby.Until(() => _heard.Text.Contains("Spaces loaded."));
        _backend.Release("validateToken");
        lobby.Until(() => lobby.Panel == "AuthPanel");
        Assert.Equal(("Please sign in again. It has been a while.", false), (lobby.Notice, ClientSessionManager.UserExist()));
    }

    [Fact]
    public void Who_leaves_the_dashboard_before_the_spaces_are_there_is_not_signed_out_unseen()
    {
        using var lobby = Open();
        lobby.SignIn();
        foreach (var list in (string[])["getSpace", "getTeamMembersSpaces", "getPublicSpaces"]) _backend.Say(list, "{}");
        // Held until the dashboard has been left, so that the refusal arrives while the settings
        // are open. It must then neither sign out nor leave a notice.
        _backend.Say("validateToken", """{"valid":false}""").Hold("validateToken");
        lobby.Click("Spaces_Button");
        lobby.Click("NavBar/Settings");
        _backend.Release("validateToken");
        lobby.Until(() => _heard.Text.Contains("Spaces loaded."));
        lobby.World.Seconds(1);
        Assert.Equal(("", true), (lobby.Notice, ClientSessionManager.UserExist()));
    }

    [Fact]
    public void A_backend_that_is_silent_is_not_waited_for_twice_until_the_list_opens()
    {
        using var lobby = Open();
        lobby.SignIn();
        foreach (var list in (string[])["getSpace", "getTeamMembersSpaces", "getPublicSpaces"]) _backend.Hold(list);
        lobby.Click("Spaces_Button");
        // This wait is the check itself: the token has to be asked about although all three lists
        // are still held and none is ever released.
        lobby.Until(() => _backend.Endpoints.Contains("validateToken"));
    }

    [Fact]
    public void A_refusal_without_words_is_blamed_on_the_code_only_where_one_was_sent()
    {
        using var lobby = Open();
        // An empty message stays empty for a login, yet the table turns the same empty text into
        // the notice about the code. Callers therefore have to keep the two cases apart.
        Assert.Equal("", ApplicationManager.GetApiErrorMessage(ApiResponse<User>.Error("", ApiErrorType.Server, 500)));
        Assert.StartsWith("Your number could not be verified", ApplicationManager.LocalizeApiMessage(""));
    }

    private static float NoticeOpacity => NotificationManager.Instance!.Find<OpacityGroup>()!.Alpha;

    /// <summary>
    /// Fills in the form and clicks without waiting for an outcome, so each test can wait for the
    /// notice or panel it expects.
    /// </summary>
    private static void LogIn(TestLobby lobby, string identifier, string password)
    {
        lobby.Fill("Login_Identifier", identifier);
        lobby.Fill("Login_Password", password);
        lobby.Click("Login_Button");
    }

    /// <summary>
    /// The customer is inserted as raw JSON, so the text null becomes a real null. A later call
    /// replaces the answer set by the constructor.
    /// </summary>
    private void HaveProfile(string customer) => _backend.Say("getInfo", $$"""{"customer":{{customer}}}""");

    /// <summary>
    /// The user is stored before the lobby starts, which makes it find a sign-in from last time.
    /// The profile only counts together with signedIn.
    /// </summary>
    private TestLobby Open(bool signedIn = false, Customer? profile = null) => new(
        before: signedIn ? () => ClientSessionManager.CurrentUser = new User { token = Token, customer = profile } : null,
        settings: usual => usual with { Backend = _backend.Address });
}
