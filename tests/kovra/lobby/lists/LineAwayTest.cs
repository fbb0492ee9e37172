using Kovra.Engine;

namespace Kovra.Tests.Lists;

public sealed class LineAwayTest(LobbyServices services) : SignedInTest(services)
{
    private static bool SaysSo => Search.All<Label>().Exists(label =>
        label.Text == "Kovra cannot be reached. Trying again…" && label.SceneObject.FindInParents<OpacityGroup>()?.Alpha != 0);

    [Theory]
    [InlineData("Meetings_Button", "Content/Meeting_1")]
    [InlineData("Spaces_Button", "Space_1")]
    [InlineData("Avatar_Button", "Avatar_1")]
    public void A_list_without_an_answer_is_asked_for_until_it_comes_and_not_called_empty(string button, string row)
    {
        var lobby = SignIn();
        LoseLine(lobby);
        lobby.Click(button);
        lobby.Until(() => SaysSo);
        lobby.World.Seconds(30);
        Assert.True(SaysSo);
        Assert.DoesNotContain(Search.All<Label>(), label => label.Text.StartsWith("No ", StringComparison.Ordinal));

        // The settings lead back to it.
        lobby.Click("Settings");
        lobby.World.Seconds(5);
        lobby.Click("NavBar/Back_Button");
        // The list of spaces opens only when it is there, so its button was left behind.
        if (lobby.Panel == "Dashboard_Panel") lobby.Click(button);
        lobby.Until(() => SaysSo);
        Services.Backend.EndTrouble();
        lobby.Until(() => lobby.Shows(row) && !SaysSo);
    }

    [Fact]
    public void A_form_waits_for_its_rooms_and_spaces()
    {
        var lobby = SignIn();
        lobby.Click("Meetings_Button");
        LoseLine(lobby);
        lobby.Click("Button_CreateMeeting");
        lobby.World.Seconds(10);
        Assert.Equal(("JoinMeeting_Panel", true), (lobby.Panel, SaysSo));
        Services.Backend.EndTrouble();
        lobby.Until(() => lobby.Shows("Template_1"));

        lobby.Click("NavBar/Back_Button");
        LoseLine(lobby);
        lobby.Click("Button_CreateMeeting");
        lobby.Until(() => lobby.Panel == "AddMetting_Panel" && SaysSo);
        Services.Backend.EndTrouble();
        lobby.Until(() => lobby.Find<Dropdown>("MySpaces").Options.Length > 1 && !SaysSo);
    }

    [Fact]
    public void Who_leaves_the_page_ends_the_asking()
    {
        var lobby = SignIn();
        LoseLine(lobby);
        lobby.Click("Meetings_Button");
        lobby.Until(() => SaysSo);
        lobby.Click("NavBar/Back_Button");
        lobby.World.Seconds(1);
        var asked = Services.Count("getUserMeetings");
        lobby.World.Seconds(30);
        Assert.Equal((asked, false), (Services.Count("getUserMeetings"), SaysSo));
    }

    private void LoseLine(TestLobby lobby)
    {
        lobby.World.ExpectError("NoInternet");
        lobby.World.ExpectError("Failed to load");
        Services.Backend.Trouble(new { path = "/api", drop = true, times = 0 });
    }
}
