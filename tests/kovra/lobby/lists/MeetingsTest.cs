/*
 * Follows meetings through the lobby: creating one in the form, passing on its code, and joining
 * by code or from the list. Joins end in a room whose contents tell which one was loaded, Table
 * for the atrium and Tree for the garden. OpenForm, Join and FindListed bring the lobby to the
 * state a test starts from, and they wait for panels, focus and rows, since loading runs over
 * several frames. Replaced backend answers serve one request unless told otherwise, so a second
 * try meets the real data. Expected errors are announced before the step that logs them.
 */
using Kovra.API;
using Kovra.Engine;

namespace Kovra.Tests.Lists;

public sealed class MeetingsTest(LobbyServices services) : SignedInTest(services)
{
    private const string Create = "AddMetting_Panel/Button_Register", Status = "AddMetting_Panel/Footer/Status";
    private const string NameField = "Input/Name_InputField", TimeField = "Input/Name_InputField (1)";

    /// <summary>
    /// Template_2 is the garden with its Tree, while the user's own space is the atrium with its
    /// Table, so the landmark proves that the choice in the form reached the other client.
    /// </summary>
    [Theory]
    [InlineData(false, "Tree")]
    [InlineData(true, "Table")]
    public void A_new_meeting_shows_its_code_and_the_code_opens_it_on_another_client(bool inMySpace, string landmark)
    {
        var host = OpenForm();
        host.Fill(NameField, "Retrospective");
        host.Click(inMySpace ? "UseSpace" : "Template_2");
        host.Click(Create);
        host.Until(() => host.Panel == "MeetingCode_Panel");

        var boxes = host.Find<MeetingCodeInput>("MeetingCode_Panel");
        var code = boxes.Code;
        Assert.Equal($"Meeting created. Join code: {code}", host.Notice);
        // Lets the notice finish fading in, so that its alpha can be compared with exactly 1.
        host.World.Seconds(0.3f);
        Assert.Equal((1, Theme.Accent), (host.Find<OpacityGroup>("Notice").Alpha, host.Find<Image>("Notice/Sign").Color));
        Assert.All(boxes.digitFields, box => Assert.True(box is { ReadOnly: true, Text.Length: 1 }));
        // The boxes here only display the code, so an attempt to write into one must change
        // nothing.
        host.Fill("MeetingCode_Panel/Code/Digit 1", "7");
        Assert.Equal(code, boxes.Code);
        Copy("MeetingCode_Panel/Copy");
        host.Click("Button_Acknowledge");
        // Leaving the panel empties the boxes, yet going back must show the same code again, and
        // one step further the form with the name still in it.
        Assert.Equal(("Dashboard_Panel", ""), (host.Panel, boxes.Code));
        host.Click("NavBar/Back_Button");
        Assert.Equal(("MeetingCode_Panel", code), (host.Panel, boxes.Code));
        Copy("MeetingCode_Panel/Copy");
        host.Click("NavBar/Back_Button");
        Assert.Equal(("AddMetting_Panel", "Retrospective"), (host.Panel, host.Find<TextField>(NameField).Text));
        host.Click("NavBar/Back_Button");
        Assert.Equal("JoinMeeting_Panel", host.Panel);
        host.Until(() => RowOfCode() != null);
        Copy($"{RowOfCode()!.Name}/Copy");

        // The session is static, so from here on ClientSessionManager tells about the guest and no
        // longer about the host.
        var guest = SignIn(Jonas);
        Join(guest, code);
        guest.Until(() => Search.ByName(landmark) != null);
        // A meeting outside a space has a room server of its own; the two demo spaces have these ports.
        if (inMySpace) Assert.Equal(7777, ClientSessionManager.ScenePort);
        else Assert.True(ClientSessionManager.ScenePort > 7778);

        // Null until the list has loaded. The search is repeated on each call, and it also checks
        // that the row shows the start time as today.
        SelectMeetingButton? RowOfCode()
        {
            var rows = host["JoinMeeting_Panel/Mine"].FindAllInChildren<SelectMeetingButton>();
            return rows.Find(row => row.meetingCodeText!.Text.StartsWith($"Code: {code} · today at "));
        }

        void Copy(string button)
        {
            // Emptied first, because a code left by an earlier copy would let a dead button pass.
            host.Input.Clipboard.Text = "";
            host.Click(button);
            Assert.Equal((code, "Copied"), (host.Input.Clipboard.Text, host.Notice));
        }
    }

    [Fact]
    public void The_host_joins_a_new_meeting_without_typing_its_code_and_sees_its_name_while_it_loads()
    {
        var host = OpenForm();
        host.Fill(NameField, "Retrospective");
        host.Click("Template_2");
        host.Click(Create);
        host.Until(() => host.Panel == "MeetingCode_Panel");
        // Taken before the join, so that its text can be read after the room has loaded without
        // searching for the label again.
        var place = host.Screens.txtPlaceLoading!;
        host.Click("Button_JoinNow");
        host.Until(() => Search.ByName("Tree") != null);
        Assert.Equal("Retrospective", place.Text);
    }

    [Fact]
    public void A_wrong_code_is_looked_up_once_and_leaves_its_boxes_to_the_right_one_in_Persian_digits_too()
    {
        var lobby = SignIn();
        lobby.World.ExpectError("Status: 404");
        lobby.World.ExpectError("Failed to get meeting");
        // The delay keeps the first lookup open while the button is clicked a second time. Join
        // has already clicked it once, so a count of 1 shows that the second click sent nothing.
        Services.Backend.Trouble(new { path = "/api/v1/getMeetingByCode/000000", delay = 0.5 });
        Join(lobby, "000000");
        lobby.Click("Button_JoinMeeting");
        lobby.Until(() => lobby.Notice == "Meeting not found. Check the code and try again.");
        Assert.Equal((1, ""), (Services.Count("getMeetingByCode/000000"), lobby.Screens.meetingCodeInput!.Code));

        // These are the Persian digits for 246810. They are typed without clicking a box first, so
        // the focus must have returned to the emptied boxes, and Return must submit them.
        lobby.Type("۲۴۶۸۱۰");
        lobby.Keys(Key.Return);
        lobby.Until(() => Search.ByName("Tree") != null);
    }

    [Fact]
    public void Whoever_falls_out_of_a_meeting_finds_empty_boxes_and_the_meeting_in_the_list_below()
    {
        var guest = SignIn(Jonas);
        Join(guest, "246810");
        guest.Until(() => Search.ByName("Tree") != null);

        // Signing in again stands for coming back from the room. The meeting joined by code must
        // now be listed, although the boxes are empty.
        guest = SignIn(Jonas);
        guest.Click("Meetings_Button");
        Assert.Equal("", guest.Screens.meetingCodeInput!.Code);
        guest.Click($"{FindListed(guest, "شب شعر").Name}/Join");
        guest.Until(() => Search.ByName("Tree") != null);
    }

    [Theory]
    [InlineData(true, "Tree")]
    [InlineData(false, "Table")]
    public void A_meeting_of_the_list_waits_for_the_code_that_is_being_looked_up(bool codeIsRight, string landmark)
    {
        var lobby = SignIn();
        if (!codeIsRight) Refuse("getMeetingByCode");
        lobby.Click("Meetings_Button");
        var listed = FindListed(lobby, "Weekly planning");
        // The lookup is started but not awaited, and the listed meeting is selected while it is
        // pending. A right code wins and leads to the Tree; a refused one lets the selection go
        // ahead to the Table.
        _ = lobby.Screens.JoinMeetingByCodeAsync("246810");
        listed.OnMeetingSelected();
        // Waits for whichever room comes first, so that the wrong one fails at the assertion and
        // not by a timeout.
        lobby.Until(() => (Search.ByName("Tree") ?? Search.ByName("Table")) != null);
        Assert.NotNull(Search.ByName(landmark));
    }

    /// <summary>
    /// None of these answers says that the code is wrong. A body that is not JSON gives a general
    /// sentence, 401 asks for a new sign-in, and a message sent by the backend is shown word for
    /// word.
    /// </summary>
    [Theory]
    [InlineData(502, "<html>Bad gateway</html>", "Something went wrong. Please try again in a moment.")]
    [InlineData(401, """{"detail":"Invalid token."}""", "Please sign in again. It has been a while.")]
    [InlineData(429, """{"message":"Too many wrong tries. Wait a minute, and try again."}""",
        "Too many wrong tries. Wait a minute, and try again.")]
    public void A_code_that_nobody_could_look_up_is_not_called_wrong_and_stays_for_another_try(int status, string body, string notice)
    {
        var lobby = SignIn();
        lobby.World.ExpectError($"Status: {status}");
        lobby.World.ExpectError("Failed to get meeting");
        Services.Backend.Trouble(new { path = "/api/v1/getMeetingByCode", status, body });
        Join(lobby, "246810");
        lobby.Until(() => lobby.Notice == notice);

        // Nothing is typed again: the boxes must still hold 246810 for this click to succeed.
        lobby.Click("Button_JoinMeeting");
        lobby.Until(() => Search.ByName("Tree") != null);
    }

    /// <summary>
    /// Each case gives a port, a room path, the error expected in the log and the words shown to
    /// the user. The first two have no usable port, the third has no path, and the last names a
    /// room that is not in the catalogue.
    /// </summary>
    [Theory]
    [InlineData("none", "rooms/atrium", "is no number", "not set up")]
    [InlineData("", "rooms/atrium", "is no number", "not set up")]
    [InlineData("7000", "", "no addressable scene address", "This meeting has no room configured.")]
    [InlineData("7000", "rooms/unknown", "rooms/unknown", "Failed to join meeting.")]
    public void After_a_join_that_failed_the_same_code_can_be_tried_again(string port, string path, string error, string told)
    {
        var lobby = SignIn();
        lobby.World.ExpectError(error);
        Services.Answer("getMeetingByCode", new { meeting = new { name = "Odd", spaceData = LobbyServices.Space(port, path) } });
        Join(lobby, "123456");
        // The message may stand in the notice or in the panel's status line, so both are searched
        // as one text.
        lobby.Until(() => (lobby.Notice + lobby.Find<Label>("JoinMeeting_Panel/Status").Text).Contains(told));
        Assert.False(lobby.Screens.panelLoading!.Active);

        // The broken answer was used up by the first try, so the same code now gets the backend's
        // own meeting.
        lobby.Click("Button_JoinMeeting");
        lobby.Until(() => Search.ByName("Table") != null);
    }

    [Fact]
    public void A_meeting_in_a_space_is_held_on_the_computer_of_that_space_whatever_other_servers_there_are()
    {
        // With two servers the form offers a choice between them. Choosing a space must take that
        // choice away, since the space brings its own server.
        var other = new { id = 2, name = "Other", ip = "127.0.0.8" };
        Services.Answer("getServers", new { servers = new[] { other, other with { id = 3 } } });
        var lobby = OpenForm();
        lobby.Until(() => lobby.Shows("Input/Server"));
        lobby.Click("UseSpace");
        Assert.False(lobby.Shows("Input/Server"));

        Services.Answer("getMeetingByCode", new
        {
            meeting = new { name = "Review", port = "", serverData = other, spaceData = LobbyServices.Space("7001") }
        });
        lobby.Click("NavBar/Back_Button");
        // Typed keys go to the selected field, so the first box needs the focus before the code is
        // typed.
        lobby.Until(() => EventSystem.Current!.Selected?.Name == "Digit 1");
        lobby.Type("123456");
        lobby.Click("Button_JoinMeeting");
        lobby.Until(() => Search.ByName("Table") != null);
        Assert.Equal(("127.0.0.9", 7001), (ClientSessionManager.SceneIP, (int)ClientSessionManager.ScenePort));
    }

    [Fact]
    public void The_form_says_how_many_fit_into_the_chosen_room_or_space()
    {
        var lobby = OpenForm();
        var caption = lobby.Find<Label>("AddMetting_Panel/Room");
        Assert.Equal("Template room", caption.Text);
        lobby.Click("Template_1");
        Assert.Equal("Template room · At most 20 people", caption.Text);
        // UseSpace takes the first entry of the dropdown, which holds 12 people; value 1 below is
        // the second, which holds 20.
        lobby.Click("UseSpace");
        Assert.Equal("Your space · At most 12 people", caption.Text);
        lobby.Find<Dropdown>("MySpaces").Value = 1;
        Assert.Equal("Your space · At most 20 people", caption.Text);
    }

    [Fact]
    public void The_form_says_what_it_lacks_and_stays_usable_whatever_fails()
    {
        var lobby = OpenForm();
        Submit("Meeting name is required.");
        lobby.Fill(NameField, "Review");
        // Editing a field clears the old message, so a status never outlives the mistake it speaks
        // of.
        Assert.Equal("", lobby.Find<Label>(Status).Text);
        Submit("Select an available template room.");
        lobby.Click("Template_1");

        lobby.World.ExpectError("Could not get server date/time.");
        // The word "now" is resolved with the server's clock, so a refused request must end in a
        // message and leave the form open.
        Refuse("getServerDatetime");
        lobby.Fill(TimeField, "now");
        Submit("Could not get server date/time.");
        lobby.Fill(TimeField, "soon");
        Submit("Invalid date/time. Use format: 2026-06-28T14:30:00Z");

        // Without a token the answer is there before the routine has had to wait.
        lobby.Fill(TimeField, "2016-06-28 14:30");
        // A time typed without an offset counts as UTC but is told in local time: 14:30 is
        // announced as 16:30 on a computer two hours ahead. The invariant culture keeps the names
        // of day and month in English on any machine.
        var hereItIs = new DateTimeOffset(2016, 6, 28, 14, 30, 0, default).ToLocalTime();
        var told = FormattableString.Invariant($"It begins on {hereItIs:dddd, d MMMM yyyy} at {hereItIs:HH:mm}.");
        Assert.Equal(told, lobby.Find<Label>(Status).Text);
        lobby.World.ExpectError("No authentication token");
        var user = ClientSessionManager.CurrentUser;
        ClientSessionManager.RemoveCurrentUser();
        Submit("Please sign in first.");
        // The user is put back so that the same form, still filled in, can be sent after all these
        // failures.
        ClientSessionManager.CurrentUser = user;

        lobby.Click(Create);
        lobby.Until(() => lobby.Panel == "MeetingCode_Panel");
        Assert.Matches("^It begins on .* June 2016 at ", lobby.Find<Label>("MeetingCode_Panel/Start").Text);
        var code = lobby.Find<MeetingCodeInput>("MeetingCode_Panel").Code;
        // Reads the meeting back from the backend, to show that the typed time was stored in UTC
        // and not merely displayed.
        var made = KovraApiManager.Instance.GetMeetingByCodeAsync(code, CancellationToken.None);
        lobby.Until(() => made.IsCompleted);
        Assert.Equal("2016-06-28T14:30:00Z", made.GetAwaiter().GetResult()!.date_time);

        // Successive calls expect different texts, so a message left from the step before cannot
        // satisfy the wait.
        void Submit(string status)
        {
            lobby.Click(Create);
            lobby.Until(() => lobby.Find<Label>(Status).Text == status, status);
        }
    }

    /// <summary>
    /// A time without an offset is read as UTC, and one with an offset is converted: 14:30 at
    /// +03:30 becomes 11:00Z. Fractions of a second are cut off. Years such as 1405 are read in the
    /// Persian calendar, where 1405-10-07 is 28 December 2026. Dates that do not exist give null,
    /// and 1405-12-30 is one, because the last month of that year has 29 days.
    /// </summary>
    [Theory]
    [InlineData("2026-06-28T14:30:00.75Z", "2026-06-28T14:30:00Z")]
    [InlineData("2026-06-28 14:30", "2026-06-28T14:30:00Z")]
    [InlineData("2026-06-28T14:30:00+03:30", "2026-06-28T11:00:00Z")]
    [InlineData("۲۰۲۶-۰۶-۲۸", "2026-06-28T00:00:00Z")]
    [InlineData("۱۴۰۵-۱۰-۰۷", "2026-12-28T00:00:00Z")]
    [InlineData("1405/6/31 14:30", "2026-09-22T14:30:00Z")]
    [InlineData("1405-12-30", null)]
    [InlineData("06/28/2026 2:30 PM", "2026-06-28T14:30:00Z")]
    [InlineData("28 June 2026 14:30", "2026-06-28T14:30:00Z")]
    [InlineData("2026-02-30", null)]
    [InlineData(" ", null)]
    public void Times_go_to_the_backend_in_UTC(string typed, string? sent)
    {
        // Success and result must agree: when parsing fails, the out value is null.
        Assert.Equal(sent != null, CreateMeetingUI.TryParseMeetingDateTime(typed, out var time));
        Assert.Equal(sent, time);
    }

    [Fact]
    public void Whoever_has_lost_the_code_joins_from_the_list_of_their_meetings_but_no_locked_one()
    {
        var lobby = SignIn(Jonas);
        lobby.Click("Meetings_Button");
        var list = lobby["JoinMeeting_Panel/Mine"];
        lobby.Until(() => list.FindInChildren<SelectMeetingButton>() != null);
        // Only one row may be locked, and its Join button must answer with a notice.
        var locked = list.FindAllInChildren<SelectMeetingButton>().FindAll(row => row.lockedIndicator!.Active);
        Assert.Equal("Board meeting", Assert.Single(locked).meetingNameText!.Text);
        lobby.Click($"{FindListed(lobby, "Board meeting").Name}/Join");
        Assert.StartsWith("This meeting is locked", lobby.Notice);
        // Replaces the notice about the lock. If it still stands after the next click, joining an
        // open meeting has raised no complaint.
        Notice.Show("Welcome");
        lobby.Click($"{FindListed(lobby, "Weekly planning").Name}/Join");
        Assert.Equal("Welcome", lobby.Notice);
        lobby.Until(() => Search.ByName("Table") != null);
    }

    [Fact]
    public void A_card_shows_a_meeting_with_its_code_and_answers_for_the_last_one_it_was_given()
    {
        var lobby = SignIn();
        var card = Resources.Shipped.Load<Template>("MeetingCard")!.Instantiate(lobby["Screen"].Transform).Find<MeetingListItem>()!;
        var chosen = new List<string>();
        // The card is set up twice, as when it is reused. One click must then add only 246810; two
        // entries would mean that the first callback was still attached.
        foreach (var code in (string[])["111111", "246810"]) card.Setup("Planning", code, () => chosen.Add(code));
        Assert.Equal(("Code: 246810", true), (card.codeText!.Text, card.loadingIndicator!.Active));

        card.SetSprite(null);
        lobby.Click(card.Name);
        Assert.Equal(["246810"], chosen);
        Assert.False(card.spritemeet!.IsActive, "An image without a picture is a white box.");
    }

    private static void Join(TestLobby lobby, string code)
    {
        lobby.Click("Meetings_Button");
        // Opening the panel moves the focus to the first box, and digits typed before that would
        // be lost.
        lobby.Until(() => EventSystem.Current!.Selected?.Name == "Digit 1");
        lobby.Type(code);
        lobby.Click("Button_JoinMeeting");
    }

    /// <summary>
    /// The meetings panel must already be open. Waits until a row with this name exists and then
    /// searches again for it, so the returned row is current.
    /// </summary>
    private static SelectMeetingButton FindListed(TestLobby lobby, string meeting)
    {
        lobby.Until(() => Find() != null);
        return Find()!;

        SelectMeetingButton? Find() => lobby["JoinMeeting_Panel/Mine"].FindAllInChildren<SelectMeetingButton>()
            .Find(row => row.meetingNameText!.Text == meeting);
    }

    private TestLobby OpenForm()
    {
        var lobby = SignIn();
        lobby.Click("Meetings_Button");
        lobby.Click("Button_CreateMeeting");
        // Waits for any entry in the dropdown, not for a real space, because a user without spaces
        // gets the line "No available spaces" as an entry.
        lobby.Until(() => lobby.Panel == "AddMetting_Panel" && lobby.Find<Dropdown>("MySpaces").Options.Length > 0);
        return lobby;
    }
}
