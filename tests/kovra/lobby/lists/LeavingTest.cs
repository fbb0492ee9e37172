/*
 * Checks that work still under way when the user navigates away or signs out neither shows up
 * later nor blocks what comes next. The tests delay a backend answer or start a task without
 * waiting, leave in the meantime, and then wait for a sign that the late answer has been handled
 * before they assert. That wait matters: without it a check for something absent would pass simply
 * because nothing had arrived yet.
 */
using Kovra.API;
using Kovra.Engine;

namespace Kovra.Tests.Lists;

/// <summary>The user goes elsewhere, or signs out, with things half done.</summary>
public sealed class LeavingTest(LobbyServices services) : SignedInTest(services)
{
    [Fact]
    public void The_next_person_finds_nothing_of_the_one_before()
    {
        var lobby = SignIn();
        lobby.Click("Spaces_Button");
        lobby.Until(() => lobby.Panel == "RoomList_Panel");
        lobby.Click("NavBar/Back_Button");
        lobby.Click("Meetings_Button");
        // Two of the six digits, so that the code boxes are left half filled.
        lobby.Type("12");
        lobby.Click("Button_CreateMeeting");
        var mySpaces = lobby.Find<Dropdown>("MySpaces");
        lobby.Until(() => mySpaces.Options.Length == 5);
        // Inactive fields are filled as well, so that a field which is not cleared at logout gives
        // itself away by its 7.
        foreach (var field in lobby["Screen"].FindAllInChildren<TextField>(alsoInactive: true)) field.Text = "7";
        lobby.Click("AddMetting_Panel/Back_Button");

        lobby.Click("LogOut");
        lobby.SignIn(Emma, endsOn: "AvatartSelection_Panel");

        var written = lobby["Screen"].FindAllInChildren<TextField>(alsoInactive: true).Where(field => field.Text != "");
        // Text may remain only in fields under MeetingCode_Panel; a path anywhere else fails the
        // test.
        Assert.DoesNotContain(written.Select(field => field.SceneObject.Path), path => !path.Contains("MeetingCode_Panel"));
        Assert.Empty(lobby["RoomList_Panel"].FindAllInChildren<RoomListItem>(alsoInactive: true));
        Assert.Equal(["No available spaces"], mySpaces.Options);
        Assert.DoesNotContain(lobby["Screen"].FindAllInChildren<AvatarListItem>(), row => row.selectionHighlight!.Enabled);
    }

    [Fact]
    public void Spaces_that_come_after_the_logout_are_not_shown()
    {
        var lobby = SignIn();
        Services.Backend.Trouble(new { path = "/api/v1/getSpace", delay = 1 });
        lobby.Click("Spaces_Button");
        lobby.Click("LogOut");
        // The busy mark going off tells that the delayed request has ended. Its own flag is read,
        // because a hidden parent says nothing about the request.
        lobby.Until(() => !lobby["Spaces_Button/BusyMark"].ActiveSelf);
        Assert.Equal("AuthPanel", lobby.Panel);
    }

    [Fact]
    public void Spaces_for_a_meeting_that_come_after_the_logout_are_not_offered_to_the_next_person()
    {
        var lobby = SignIn();
        var hasAnswer = false;
        // The listener marks the arrival of the late answer. The two frames after it give the
        // dropdown time to change, should anything still write to it.
        KovraApiManager.Instance.OnMySpacesLoaded.AddListener(_ => hasAnswer = true);
        Services.Backend.Trouble(new { path = "/api/v1/getSpace", delay = 1 });
        lobby.Navigation.NavigateTo("AddMetting_Panel", true);
        lobby.Frames();
        lobby.Navigation.Logout();
        lobby.Until(() => hasAnswer);
        lobby.Frames(2);
        Assert.Equal(["No available spaces"], lobby.Find<Dropdown>("MySpaces").Options);
    }

    [Fact]
    public void A_meeting_that_is_found_after_the_user_went_back_is_not_entered()
    {
        var lobby = SignIn();
        lobby.Click("Meetings_Button");
        var join = lobby.Screens.JoinMeetingByCodeAsync("246810");
        // Going back happens before the lookup can finish. Once the join task has ended, the lobby
        // scene must still be active and the port unchanged.
        lobby.Navigation.GoBack();
        lobby.Until(() => join.IsCompleted);
        Assert.Equal(("Lobby_Windows", 7777), (World.Current.Scenes.Active.Name, (int)ClientSessionManager.ScenePort));
    }

    [Theory]
    [InlineData("getSpace", "Dashboard_Panel", "Spaces_Button", "RoomList_Panel")]
    [InlineData("getAvatarUrls", "Dashboard_Panel", "Avatar_Button", "AvatartSelection_Panel")]
    [InlineData("getAssetBundleRooms", "JoinMeeting_Panel", "Button_CreateMeeting", "AddMetting_Panel")]
    public void Who_went_elsewhere_while_a_panel_was_on_its_way_can_ask_for_it_again(string slow, string from, string button, string panel)
    {
        var lobby = SignIn();
        Services.Backend.Trouble(new { path = $"/api/v1/{slow}", delay = 3 });
        // The first round starts a slow load and the second leaves it by navigating back, then
        // clicks the same button. If the abandoned load still kept the button busy, the second
        // click would be lost and the panel would not open.
        for (var visit = 0; visit < 2; visit++)
        {
            lobby.Navigation.NavigateTo(from, true);
            lobby.Frames(2);
            lobby.Click(button);
        }
        lobby.Until(() => lobby.Panel == panel);
    }

    [Fact]
    public void A_lookup_that_was_left_does_not_hold_up_the_next_one()
    {
        var lobby = SignIn();
        Services.Backend.Trouble(new { path = "/api/v1/getMeetingByCode", delay = 3 });
        // The second join starts while the first lookup is still waiting on its delay of 3
        // seconds, so it must not be turned away as a duplicate.
        for (var visit = 0; visit < 2; visit++)
        {
            lobby.Navigation.NavigateTo("JoinMeeting_Panel", true);
            _ = lobby.Screens.JoinMeetingByCodeAsync("246810");
        }
        lobby.Until(() => Search.ByName("Tree") != null);
    }

    [Fact]
    public void An_avatar_that_is_saved_after_the_logout_is_not_kept_on_the_device()
    {
        var lobby = SignIn(Sara);
        lobby.Click("Avatar_Button");
        lobby.Until(() => lobby.Screens.selectAvatarButton!.Interactable);
        lobby.Screens.OnSelectAvatarButtonClicked();
        // Saving has been started but not answered, so the backend's consent arrives when nobody
        // is signed in.
        lobby.Navigation.Logout();
        // An empty status text is the sign that the save has run to its end.
        lobby.Until(() => lobby.Screens.avatarStatusText!.Text == "");
        Assert.False(ClientSessionManager.HasSelectedAvatar);
    }
}
