/*
 * Checks how an avatar is chosen, saved and remembered, both in the lobby's panel and in the
 * separate AvatarSelectionUI with its fixed buttons. The tests sign a person in, click rows by
 * their avatar number, and compare the highlighted rows from Marked with what ClientSessionManager
 * holds. The rule behind them is that a click only moves the mark, while the stored avatar changes
 * after the backend has accepted it. Backend answers are replaced before the click that triggers
 * the request.
 */
using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.Tests.Lists;

public sealed class AvatarChoiceTest(LobbyServices services) : SignedInTest(services)
{
    private const string Panel = "AvatartSelection_Panel", Confirm = "Button_SelectAvatar";

    [Fact]
    public void The_own_avatar_is_marked_and_another_one_is_taken_once_the_backend_agrees()
    {
        var lobby = SignIn();
        lobby.Click("Avatar_Button");
        // Rows are there before their pictures, so the wait is for six enabled thumbnails and not
        // merely for six rows.
        lobby.Until(() => Search.All<AvatarListItem>().Count(row => row.thumbnailImage!.Enabled) == 6);
        Assert.Equal([1], Marked());
        lobby.Click("Avatar_3");
        Assert.Equal([3], Marked());
        // Gives the chosen row time to finish growing to 1.05 of its size.
        lobby.World.Seconds(1);
        Assert.Equal(1.05f, lobby["Avatar_3"].Transform.LocalScale.X, tolerance: 0.001f);

        // The refusal holds for one request. The panel must stay open with avatar 1 still stored,
        // and the same button must then succeed without choosing again.
        Refuse("setSelectedAvatar");
        lobby.Click(Confirm);
        lobby.Until(() => lobby.Notice == "No setSelectedAvatar now.");
        Assert.Equal((Panel, 1), (lobby.Panel, ClientSessionManager.SelectedAvatarId));

        lobby.Click(Confirm);
        lobby.Until(() => lobby.Panel == "Dashboard_Panel");
        Assert.Equal(3, ClientSessionManager.SelectedAvatarId);
        Assert.EndsWith("/3.glb", ClientSessionManager.SelectedAvatarGlbUrl);
    }

    [Fact]
    public void An_avatar_without_a_model_leaves_the_device_with_the_one_before()
    {
        var lobby = SignIn(Jonas);
        var before = (ClientSessionManager.SelectedAvatarId, ClientSessionManager.SelectedAvatarGlbUrl);
        lobby.Click("Avatar_Button");
        lobby.Until(() => lobby.Find<Button>(Confirm).Interactable);
        // Only the id is set, so the entry names no model file. Row 3 is given this entry, and
        // clicking it therefore chooses avatar 77.
        var bare = new AvatarUrlEntry { id = 77 };
        lobby.Find<AvatarListItem>("Avatar_3").Setup(bare, lobby.Screens.OnAvatarSelected);
        Services.Answer("setSelectedAvatar", new { customer = new { selected_avatar = bare.id } });
        // One answer serves one request, so two are laid out for this avatar; a second lookup
        // would otherwise reach the backend's own data.
        Services.Answer("getAvatarUrl/77", new { bare.id });
        Services.Answer("getAvatarUrl/77", new { bare.id });

        lobby.Click("Avatar_3");
        lobby.Click(Confirm);
        lobby.Until(() => lobby.Notice != "");
        Assert.Equal("This avatar has no 3D model file.", lobby.Notice);
        Assert.Equal(before, (ClientSessionManager.SelectedAvatarId, ClientSessionManager.SelectedAvatarGlbUrl));
    }

    [Fact]
    public void A_newcomer_whose_catalogue_did_not_come_tries_again_and_ends_on_the_dashboard()
    {
        // With times = 0 the failure lasts until EndTrouble, so the panel cannot recover before
        // Retry is clicked.
        Services.Backend.Trouble(new { path = "/api/v1/getAvatarUrls", status = 400, times = 0 });
        var lobby = SignIn(Emma, endsOn: Panel);
        lobby.World.ExpectError("on purpose");
        lobby.World.ExpectError("No playable avatars");
        lobby.Until(() => lobby["Button_Retry"].Active);
        Services.Backend.EndTrouble();
        lobby.Click("Button_Retry");
        lobby.Until(() => Search.All<AvatarListItem>().Count == 6);
        Assert.Empty(Marked());
        Assert.False(lobby.Find<Button>(Confirm).Interactable);

        lobby.Click("Avatar_5");
        lobby.Click(Confirm);
        lobby.Until(() => lobby.Panel == "Dashboard_Panel");
        // A newcomer was sent to this panel at sign-in, so the dashboard must not offer a way back
        // to it.
        Assert.False(lobby.Navigation.CanGoBack());
    }

    [Fact]
    public void Fixed_rows_take_the_avatars_in_order_and_those_left_over_are_hidden()
    {
        var lobby = SignIn(Jonas);
        var screens = lobby.Screens;
        // Select is lazy: nothing is instantiated here. The spread on the next line runs the query
        // once, which has to happen before the template is set to null.
        var rows = Enumerable.Range(0, 8).Select(_ => screens.avatarButtonTemplate!.Instantiate(lobby[Panel].Transform));
        screens.avatarButtons = [.. rows.Select(row => row.Find<AvatarListItem>()!)];
        screens.avatarButtonTemplate = null;
        var opening = screens.OpenAvatarPanelAsync(returnToPreviousPanelOnConfirm: true);
        lobby.Until(() => opening.IsCompleted);
        // Eight rows meet six avatars, so the last two must be inactive and are filtered out here.
        Assert.Equal([1, 2, 3, 4, 5, 6], screens.avatarButtons.Where(row => row.IsActive).Select(row => row.AvatarId));
        Assert.Equal([2], Marked());
    }

    [Fact]
    public void The_chooser_with_fixed_buttons_shows_one_model_and_sends_the_place_of_its_button()
    {
        var lobby = SignIn(Sara);
        var chooser = new SceneObject("Chooser").Add<AvatarSelectionUI>(made =>
        {
            // Place 0 is left empty so that a button's index is the number that is sent: the
            // button at index 2 saves avatar 2.
            made.avatarButtons = [null, new SceneObject("One").Add<Button>(), new SceneObject("Two").Add<Button>()];
            made.avatarModels = [null, new SceneObject("First model"), new SceneObject("Second model")];
            made.confirmButton = new SceneObject("Confirm").Add<Button>();
        });
        var isComplete = false;
        chooser.OnSelectionComplete.AddListener(() => isComplete = true);
        lobby.Frames();
        chooser.avatarButtons[2]!.Click();
        // The arrays end at index 2, so 3 is out of range and must leave the choice of 2 as it
        // was.
        chooser.OnAvatarClicked(3);
        Assert.Equal([null, false, true], chooser.avatarModels.Select(model => model?.Active));
        chooser.confirmButton!.Click();
        lobby.Until(() => isComplete);
        Assert.Equal(2, ClientSessionManager.SelectedAvatarId);
    }

    /// <summary>
    /// The query runs anew on each call and reads the highlights at the moment of the assertion.
    /// </summary>
    private static IEnumerable<int> Marked() =>
        Search.All<AvatarListItem>().Where(row => row.selectionHighlight!.Enabled).Select(row => row.AvatarId);
}
