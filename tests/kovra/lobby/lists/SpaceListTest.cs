/*
 * Plays through the list of spaces as a user meets it: choosing, entering, creating and deleting a
 * space, and the ways in which entering can fail. OpenList leads to the usual list with its one
 * Enter button, OpenDirectList puts up the other list, whose rows each enter by themselves.
 * Answers that differ from the usual are set on Services before the client signs in, and errors
 * are announced with ExpectError before the step that causes them. Whether a join went to the
 * right server is read from the static ClientSessionManager, and whether a room was loaded from an
 * object in it, such as "Tree" or "Table".
 */
using System.Text.Json.Nodes;
using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.Tests.Lists;

public sealed class SpaceListTest(LobbyServices services) : SignedInTest(services)
{
    private const string Enter = "Button_EnterSpace", Status = "RoomList_Panel/Footer/Status";

    [Fact]
    public void A_space_is_chosen_and_entered_at_its_own_server()
    {
        var lobby = OpenList();
        var mine = lobby["Content/Mine"].Transform.Children.Select(row => row.Name);
        // The order counts as well as the content: the header comes first, and Space_10 follows
        // Space_9, which sorting by name would not give.
        Assert.Equal(["SectionHeader", "Space_1", "Space_2", "Space_8", "Space_9", "Space_10"], mine);
        Assert.True(lobby["Space_1/Delete"].Active);
        Assert.False(lobby["Space_3/Delete"].Active);
        lobby.Until(() => lobby.Find<RoomListItem>("Space_3").roomImage!.Picture != null);

        // Space_4 has to be scrolled into view to be clicked, and the same four notches back bring
        // Space_1 and Space_2 within reach again.
        Scroll(-4);
        lobby.Click("Space_4");
        Assert.StartsWith("This space is locked", lobby.Notice);
        Scroll(4);
        // A locked space gives a notice but is not chosen, so there is still nothing to enter.
        Assert.False(lobby.Find<Button>(Enter).Interactable);
        lobby.Click("Space_1");
        lobby.Click("Space_2");
        Assert.False(lobby["Space_1/Chosen"].Active);
        Assert.True(lobby["Space_2/Chosen"].Active);

        lobby.Click(Enter);
        lobby.Until(() => Search.ByName("Tree") != null);
        lobby.Frames(3);
        // The lobby's own manager is gone once the room is there, so entering replaces the lobby
        // and does not lie on top of it.
        Assert.Null(UiManager.Instance);
        Assert.Equal(("127.0.0.1", 7778), (ClientSessionManager.SceneIP, (int)ClientSessionManager.ScenePort));

        void Scroll(int notches)
        {
            // The wheel acts on what is under the pointer, so the pointer goes to the list first.
            // The frames after it let the scrolling come to rest.
            lobby.PointAt("RoomList_Panel/List");
            lobby.Input.FeedWheel(new(0, notches));
            lobby.Frames(30);
        }
    }

    /// <summary>
    /// The first four ports are refused before an address is stored, so that stays empty: "77a7" is
    /// no number, 70000 is beyond the highest port 65535, and neither an empty text nor 0 names a
    /// port. With 7000 the server is accepted and its address stored, and the join fails only
    /// later, at a scene that is missing or unknown.
    /// </summary>
    [Theory]
    [InlineData("77a7", "rooms/atrium", "is no number", "not set up", "")]
    [InlineData("70000", "rooms/atrium", "is no number", "not set up", "")]
    [InlineData("", "rooms/atrium", "is no number", "not set up", "")]
    [InlineData("0", "rooms/atrium", "is no number", "not set up", "")]
    [InlineData("7000", null, "no addressable scene address", "no room yet", "127.0.0.9")]
    [InlineData("7000", "rooms/unknown", "rooms/unknown", "could not be loaded", "127.0.0.9")]
    public void A_join_that_fails_says_why_and_leaves_the_button_usable(
        string port, string? path, string error, string told, string storedAddress)
    {
        Services.Answer("getSpace", new { spaces = new[] { LobbyServices.Space(port, path) } });
        var lobby = OpenList();
        lobby.World.ExpectError(error);
        lobby.Click("Space_1");
        lobby.Click(Enter);
        lobby.Until(() => lobby.Find<Label>(Status).Text.Contains(told));
        Assert.False(lobby.Screens.panelLoading!.Active);
        Assert.True(lobby.Find<Button>(Enter).Interactable);
        Assert.Equal(storedAddress, ClientSessionManager.SceneIP);

        // After the failure another space is entered in the same client, which shows that the
        // broken join left nothing behind that blocks the next.
        lobby.Click("Space_3");
        lobby.Click(Enter);
        lobby.Until(() => Search.ByName("Table") != null);
    }

    [Fact]
    public void Who_has_no_storage_left_is_told_so_and_gets_in_when_there_is_some()
    {
        var lobby = OpenList();
        lobby.World.ExpectError("Addressables");
        // A directory now holds the name .write_test in the data folder, so no file can be written
        // there under that name. The join takes this for a lack of storage.
        var inTheWay = Directory.CreateDirectory(Path.Combine(World.Current.Data.Path, ".write_test"));
        // A room that was kept from earlier could be entered without a download, and then the lack
        // of storage would not show.
        Search.First<AddressableSceneLoader>()!.ClearAllCache();
        lobby.Click("Space_2");
        lobby.Click(Enter);
        lobby.Until(() => lobby.Find<Label>(Status).Text.Contains("Free some storage"));

        // Space_2 is still chosen after the failure, so removing the obstacle and pressing Enter
        // again is enough.
        inTheWay.Delete();
        lobby.Click(Enter);
        lobby.Until(() => Search.ByName("Tree") != null);
    }

    /// <summary>
    /// In the first case the whole server is null in the answer, in the second it is an object
    /// whose address is null. They fail with different errors but tell the user the same.
    /// </summary>
    [Theory]
    [InlineData("server info is null", null)]
    [InlineData("has no address", """{ "ip": null }""")]
    public void A_space_without_a_server_does_not_lead_into_the_room_that_was_visited_last(string error, string? server)
    {
        var room = new { id = 9, path = "rooms/atrium" };
        // The port and the room are in order here, so that only the server can be the reason for
        // the failure.
        var space = new { id = 1, name = "Odd one", port = "7777", server = JsonNode.Parse(server ?? "null"), assetBundleRoomId = room };
        Services.Answer("getSpace", new { spaces = new[] { space } });
        var lobby = OpenList();
        lobby.World.ExpectError(error);
        // This stands for an earlier visit. The address is static and outlives a join, so a space
        // without its own could otherwise lead to that server. It is set after the list is open
        // and before the space is chosen.
        ClientSessionManager.SceneIP = "127.0.0.1";
        lobby.Click("Space_1");
        lobby.Click(Enter);
        lobby.Until(() => lobby.Find<Label>(Status).Text.Contains("not set up"));
        Assert.False(lobby.Screens.panelLoading!.Active);
    }

    [Fact]
    public void The_lookup_service_says_where_a_room_is_or_that_it_knows_none()
    {
        var lobby = SignIn();
        var lookup = new SceneObject("Lookup").Add<RoomLoader>();
        lookup.apiUrl = $"{Services.Backend.Address}/rooms";
        lobby.World.ExpectError("Failed to get room: ");
        var lines = new List<string>();
        void Note(LogLevel level, string line) => lines.Add(line);
        Log.Written += Note;
        foreach (var name in (string[])["Garden", "no/such room"])
        {
            // Each lookup runs to its end before the next begins. The lines gathered then hold the
            // outcome of both names when they are checked.
            var asking = lookup.StartRoutine(lookup.LoadRoom(name));
            lobby.Until(() => asking.HasEnded);
        }
        Log.Written -= Note;
        Assert.Contains("Scene Address: rooms/garden", lines);
        // Exactly one such line means that the unknown room failed and "Garden" did not.
        Assert.Single(lines, line => line.StartsWith("Failed to get room: "));
    }

    [Fact]
    public void A_new_space_shows_in_the_list_and_can_be_deleted_there()
    {
        var lobby = OpenList();
        lobby.Click("Button_AddSpace");
        // The panel alone is not enough to wait for: the servers arrive later, and whether their
        // choice is shown depends on how many there are.
        lobby.Until(() => lobby.Panel == "AddRoomSpace_Panel" && lobby.Find<Dropdown>("Server/Choice").Options.Length > 0);
        Assert.False(lobby.Shows("Input/Server")); // There is only one.
        lobby.Click("Template_3");
        Assert.StartsWith("This room is locked", lobby.Notice);
        // The form names one fault at a time, in the order template, name, capacity. Each step
        // below mends just the fault named before, so a changed order of the checks shows up as a
        // wrong notice.
        Submit("Please select a template room.");
        lobby.Click("Template_2");
        // Choosing a template also clears the complaint about the missing one.
        Assert.Equal("", lobby.Find<Label>("AddRoomSpace_Panel/Footer/Status").Text);
        Submit("Please enter a space name.");
        // The spaces around the name are dropped on the way, as the new row is looked up as
        // "Workshop".
        lobby.Fill("Input/Name/Input", " Workshop ");
        foreach (var capacity in (string[])["", "0", "-3"])
        {
            lobby.Fill("Capacity/Input", capacity);
            Submit("Please enter a valid capacity.");
        }
        // The digits are Persian ones and must be read as 500, which the row shows later. A
        // capacity above that of the template is accepted.
        lobby.Fill("Capacity/Input", "۵۰۰"); // In a room that is made for 40.
        // Only the next request is refused, so the same form, left as it is, goes through at the
        // second press.
        Refuse("addSpace");
        Submit("Failed: No addSpace now.");
        Submit("Space created successfully.");

        Assert.Equal("RoomList_Panel", lobby.Panel);
        var row = Assert.Single(lobby["Content/Mine"].FindAllInChildren<RoomListItem>(), row => row.roomNameText!.Text == "Workshop");
        Assert.Equal("Capacity: 500", row.detailText!.Text);
        lobby.Click($"{row.Name}/Delete");
        lobby.Click($"{row.Name}/Delete"); // A double click asks once.
        Assert.Equal("Delete for all?", lobby.Find<Button>($"{row.Name}/Delete/Question").Text);
        Refuse("deleteSpace");
        Confirm();
        // A refused deletion gives the backend's words as the notice and leaves the row, which the
        // next click uses again.
        lobby.Until(() => lobby.Notice == "No deleteSpace now.");
        lobby.Click($"{row.Name}/Delete");
        Confirm();
        lobby.Until(() => row.IsDestroyed);
        Assert.Equal("Space 'Workshop' deleted.", lobby.Notice);
        // Five are left, the same number of own spaces as before the new one was added.
        Assert.Equal(5, lobby["Content/Mine"].FindAllInChildren<RoomListItem>().Count);

        void Confirm()
        {
            lobby.Frames(60);
            lobby.Click($"{row.Name}/Delete/Question");
        }

        // Waiting for the notice covers both the faults found in the form at once and the answers
        // that come from the backend later. The text is passed on as well, to name what was waited
        // for.
        void Submit(string notice)
        {
            lobby.Click("Button_Register");
            lobby.Until(() => lobby.Notice == notice, notice);
        }
    }

    [Fact]
    public void Without_sections_the_own_spaces_come_first_and_an_empty_list_says_what_to_do()
    {
        var lobby = OpenList();
        var screens = lobby.Screens;
        // A catalog without a single space stands for a user who has none, and brings up the hint
        // in place of rows.
        screens.LoadRoomButtons(new UserSpacesCatalog());
        Assert.True(lobby["RoomList_Panel/Empty"].Active);

        (screens.roomButtonContainer, screens.myRoomButtonContainer) = (screens.myRoomButtonContainer, null);
        // With the container for own spaces set to null, both kinds go into the one that is left.
        // The own space 8 must come before the team's space 2 despite the higher number, and only
        // it can be deleted.
        screens.LoadRoomButtons(new UserSpacesCatalog { mySpaces = [new() { id = 8 }], teamMemberSpaces = [new() { id = 2 }] });
        var rows = screens.roomButtonContainer!.SceneObject.FindAllInChildren<RoomListItem>(alsoInactive: true);
        Assert.Equal([("Space_8", true), ("Space_2", false)], rows.Select(row => (row.Name, row.deleteButton!.SceneObject.ActiveSelf)));
        Assert.False(lobby["RoomList_Panel/Empty"].Active);
    }

    [Fact]
    public void A_row_that_enters_by_itself_tells_its_progress_and_its_arrival_though_it_is_gone_by_then()
    {
        var lobby = OpenDirectList();
        lobby.Until(() => Search.All<SelectRoomButton>().TrueForAll(row => row.RoomIcon!.Texture != null));
        Pictures.Save(lobby.Find<Canvas>("Canvas").Draw(), "spaces that are entered at once");
        // The results are gathered in lists outside the row, as the row itself goes away with the
        // lobby when the room arrives.
        var (progress, arrived) = (new List<float>(), new List<int>());
        SelectRoomButton.OnDownloadProgress.AddListener(progress.Add);
        SelectRoomButton.OnSceneLoaded.AddListener(space => arrived.Add(space.id));
        try
        {
            lobby.Click("Space_2/Enter");
            lobby.Until(() => arrived.Count > 0);
        }
        finally
        {
            // Both events are static and would keep these listeners, and call them in later tests,
            // if a failed wait skipped their removal.
            SelectRoomButton.OnDownloadProgress.RemoveAllListeners();
            SelectRoomButton.OnSceneLoaded.RemoveAllListeners();
        }
        Assert.Equal([2], arrived);
        Assert.NotNull(Search.ByName("Tree"));
        Assert.Equal(7778, ClientSessionManager.ScenePort);
        // Progress starts at 0, reaches 1 and ends with a 0 that is reported after the full value.
        // Whoever shows a bar from it has to expect that last step back.
        Assert.Equal((0, 1, 0), (progress[0], progress.Max(), progress[^1]));
    }

    [Fact]
    public void While_one_row_enters_its_space_another_cannot_put_its_own_server_in_the_way()
    {
        var lobby = OpenDirectList();
        var (garden, atrium) = (lobby.Find<Button>("Space_2/Enter"), lobby.Find<Button>("Space_1/Enter"));
        // No frame passes between the two clicks, so the second one meets a join that has only
        // begun. The port must still be that of Space_2 right after it, as the room would
        // otherwise be entered at another space's server.
        garden.Click();
        atrium.Click();
        Assert.Equal(7778, ClientSessionManager.ScenePort);
        lobby.Until(() => Search.ByName("Tree") != null);
    }

    /// <summary>
    /// A port that is refused leaves the address empty and the port at 7777. In the last case the
    /// server is valid and gets stored, and the blank path makes the loader try the number 42 of
    /// the space as the scene, which does not exist.
    /// </summary>
    [Theory]
    [InlineData("port", "rooms/atrium", "is no number", "")]
    [InlineData("", "rooms/atrium", "is no number", "")]
    [InlineData("7777", " ", "'42'", "127.0.0.9")] // Without a scene, the number of the space is tried.
    public void Such_a_row_is_usable_again_after_a_failure(string port, string path, string error, string storedAddress)
    {
        Services.Answer("getSpace", new { spaces = new[] { LobbyServices.Space(port, path, id: 42) } });
        var lobby = OpenDirectList();
        lobby.World.ExpectError(error);
        lobby.Click("Space_42/Enter");
        lobby.Until(() => lobby.Find<Button>("Space_42/Enter").Interactable);
        // Interactable and Busy are checked together: a row that can be clicked again but still
        // looks busy would count as failed too.
        Assert.False(lobby["Space_42/Busy"].Active);
        Assert.Equal((storedAddress, 7777), (ClientSessionManager.SceneIP, (int)ClientSessionManager.ScenePort));
    }

    [Fact]
    public void When_its_download_breaks_off_the_loading_panel_goes()
    {
        var lobby = OpenDirectList();
        lobby.World.ExpectError("Download failed");
        // The catalog can still be read, and only the bundle itself is missing, so the failure
        // comes in the middle of entering and not before it.
        Services.Rooms.Service.Trouble(new { path = "/Android/garden.bundle", status = 404 });
        var attempts = 0;
        AddressableSceneLoader.Instance!.OnDownloadStarted.AddListener((_, _) => attempts++);
        lobby.Click("Space_2/Enter");
        lobby.Until(() => lobby.Find<Button>("Space_2/Enter").Interactable);
        // One started download means that the failure is not followed by another attempt on its
        // own.
        Assert.Equal((1, false), (attempts, lobby.Screens.panelLoading!.Active));
    }

    [Fact]
    public void Loads_that_overlap_show_each_space_once()
    {
        var lobby = OpenDirectList();
        var list = Search.First<GetRoomList>()!;
        var rows = Search.All<SelectRoomButton>().Count;
        var answers = 0;
        KovraApiManager.Instance.OnAllSpacesLoaded.AddListener(_ => answers++);
        // The second load starts before the first has answered. If each answer only added its
        // rows, the list would show the spaces twice.
        list.FetchRooms();
        list.FetchRooms();
        lobby.Until(() => answers == 2);
        // A few more frames let the list settle after the second answer, so that rows still being
        // added or taken away are not miscounted.
        lobby.Frames(3);
        Assert.Equal(rows, Search.All<SelectRoomButton>().Count);
    }

    [Fact]
    public void A_room_can_be_downloaded_and_loaded_by_its_address_alone()
    {
        var lobby = SignIn();
        // The address is looked up in the catalog, so the catalog has to be there before a room is
        // asked for.
        lobby.Until(() => lobby.Screens.ActiveLoader!.IsCatalogLoaded);
        lobby.Screens.DownloadRoomScene("rooms/garden");
        lobby.Until(() => Search.ByName("Tree") != null);
        // Loading by address involves no space and hence no server, so the session's address stays
        // empty.
        Assert.Equal("", ClientSessionManager.SceneIP);
    }

    /// <summary>
    /// Goes to the list by the dashboard's button and returns once its panel is the current one.
    /// Pictures in the rows may still be loading then.
    /// </summary>
    private TestLobby OpenList()
    {
        var lobby = SignIn();
        lobby.Click("Spaces_Button");
        lobby.Until(() => lobby.Panel == "RoomList_Panel");
        return lobby;
    }

    /// <summary>
    /// Puts the shipped template of the direct list on the screen, with the dashboard hidden so
    /// that it does not lie in the way of clicks. It returns at the first row, so callers that need
    /// pictures wait for them on their own.
    /// </summary>
    private TestLobby OpenDirectList()
    {
        var lobby = SignIn();
        lobby["Dashboard_Panel"].ActiveSelf = false;
        Resources.Shipped.Load<Template>("DirectRoomList")!.Instantiate(lobby.Screens.Transform);
        lobby.Until(() => Search.First<SelectRoomButton>() != null);
        return lobby;
    }
}
