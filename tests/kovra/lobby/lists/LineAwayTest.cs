/*
 * Checks what the lobby says and does when the backend cannot be reached or answers only in part.
 * Each test signs in while the line is still good, then breaks it, opens a panel and looks for the
 * message in the visible labels or the notice. Two of them restore the line and open the panel
 * again, which must bring the missing entries without a new sign-in.
 */
using Kovra.Engine;

namespace Kovra.Tests.Lists;

public sealed class LineAwayTest(LobbyServices services) : SignedInTest(services)
{
    private const string NotAllLoaded = "Not everything could be loaded. Please try again.";

    [Theory]
    [InlineData("Meetings_Button", NotAllLoaded, "Content/Meeting_1")]
    [InlineData("Spaces_Button", NotAllLoaded, "Space_1")]
    [InlineData("Avatar_Button", "The avatars could not be loaded", "Avatar_1")]
    public void A_list_that_failed_is_not_called_empty_and_is_asked_for_again_when_its_panel_opens(string button, string told, string row)
    {
        var lobby = SignIn();
        LoseLine(lobby);
        if (button == "Avatar_Button") lobby.World.ExpectError("No playable avatars");
        lobby.Click(button);
        lobby.Until(() => Says(told));
        // Catches claims of emptiness such as "No available spaces". NotAllLoaded begins with
        // "Not" and has no space after "No", so it does not match.
        Assert.DoesNotContain(Search.All<Label>(), label => label.Text.StartsWith("No ", StringComparison.Ordinal));

        Services.Backend.EndTrouble();
        lobby.Click("NavBar/Back_Button");
        lobby.Click(button);
        lobby.Until(() => lobby.Shows(row) && !Says(told));
    }

    [Fact]
    public void Of_the_spaces_those_that_arrived_are_shown()
    {
        var lobby = SignIn();
        lobby.World.ExpectError("Status: 500");
        lobby.World.ExpectError("Failed to load my spaces");
        // Only this request fails. Space_3 comes from another one, and must be shown next to the
        // message.
        Services.Backend.Trouble(new { path = "/api/v1/getSpace", status = 500, times = 0 });
        lobby.Click("Spaces_Button");
        lobby.Until(() => lobby.Shows("Space_3") && Says(NotAllLoaded));
    }

    [Fact]
    public void A_form_opens_without_its_rooms_and_spaces_and_says_that_they_are_missing()
    {
        var lobby = SignIn();
        lobby.Click("Meetings_Button");
        LoseLine(lobby);
        lobby.Click("Button_CreateMeeting");
        lobby.Until(() => lobby.Panel == "AddMetting_Panel" && lobby.Notice == NotAllLoaded);

        Services.Backend.EndTrouble();
        lobby.Click("NavBar/Back_Button");
        lobby.Click("Button_CreateMeeting");
        lobby.Until(() => lobby.Shows("Template_1") && lobby.Find<Dropdown>("MySpaces").Options.Length > 1);
    }

    private static bool Says(string sentence) => Search.All<Label>().Exists(label => label.Text == sentence);

    private void LoseLine(TestLobby lobby)
    {
        // Errors have to be announced before the requests that log them.
        lobby.World.ExpectError("NoInternet");
        lobby.World.ExpectError("Failed to load");
        // The short path covers the backend's operations under /api, and times = 0 keeps the line
        // down until EndTrouble.
        Services.Backend.Trouble(new { path = "/api", drop = true, times = 0 });
    }
}
