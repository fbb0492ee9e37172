/*
 * Drives the lobby's panels through NavigationManager, UiManager and real clicks, and checks which
 * panel, buttons and loading display result. NavigationManager keeps the stack of earlier panels,
 * UiManager shows and hides them, and the events of AddressableSceneLoader steer the loading
 * panel. Each test has its own lobby, and warnings are collected from the log, since some misuse
 * shows up only there.
 */
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class NavigationTest : IDisposable
{
    private readonly TestLobby _lobby = new();
    private readonly List<string> _warnings = [];

    /// <summary>
    /// Log.Written is static and would keep this instance alive and listening after its test, so
    /// Dispose takes the handler off again.
    /// </summary>
    public NavigationTest() => Log.Written += Note;

    public void Dispose()
    {
        Log.Written -= Note;
        _lobby.Dispose();
    }

    [Theory]
    [InlineData("AuthPanel", false, "Settings Exit")]
    [InlineData("Dashboard_Panel", false, "Settings Exit")]
    [InlineData("Verification_Panel", false, "Settings")]
    [InlineData("RoomList_Panel", true, "Back_Button Settings")]
    [InlineData("Settings_Panel", true, "Back_Button")]
    public void Each_panel_has_the_buttons_that_fit_it(string panel, bool addToStack, string buttons)
    {
        _lobby.Navigation.NavigateTo(panel, addToStack);

        Assert.Equal(panel, _lobby.Panel);
        // The names are compared in the order in which the buttons lie in the bar.
        Assert.Equal(buttons, string.Join(' ', _lobby["NavBar"].FindAllInChildren<Button>().Select(button => button.Name)));
    }

    [Fact]
    public void From_the_settings_there_is_a_way_back_to_the_very_first_panel()
    {
        // The first panel was not reached by a call in this test, yet it must be on the stack when
        // the settings open.
        _lobby.Click("Settings");
        Assert.Equal("Settings_Panel", _lobby.Panel);
        _lobby.Click("Back_Button");
        Assert.Equal("AuthPanel", _lobby.Panel);
    }

    [Fact]
    public void One_click_goes_back_one_step_however_often_the_buttons_were_wired()
    {
        // Both calls wire the buttons again. If the handlers piled up, one click would take
        // several panels off the stack.
        _lobby.Screens.RegisterNavigationButtons();
        _lobby.Navigation.RebindNavigationButtons(missingOnly: false);
        // Going to the panel that is already shown adds a step as well, so the stack ends as
        // AuthPanel, Dashboard_Panel, RoomList_Panel, and the first click leads from
        // RoomList_Panel to itself.
        foreach (var panel in (string[])["Dashboard_Panel", "RoomList_Panel", "RoomList_Panel"]) _lobby.Navigation.NavigateTo(panel, true);

        foreach (var panel in (string[])["RoomList_Panel", "Dashboard_Panel", "AuthPanel"])
        {
            _lobby.Click("NavBar/Back_Button");
            Assert.Equal(panel, _lobby.Panel);
        }
        // With an empty stack the panel stays and only a warning is written.
        _lobby.Navigation.GoBack();
        Assert.Equal("AuthPanel", _lobby.Panel);
        Assert.Contains("No previous panel in navigation stack", _warnings);
    }

    [Fact]
    public void An_unknown_panel_hides_all_and_an_empty_list_changes_nothing()
    {
        var panels = _lobby.Screens.panels;
        // With no list there is nothing to show in place of the current panel, so the call must
        // return before it hides anything.
        _lobby.Screens.panels = [];
        _lobby.Screens.ShowPanel("Dashboard_Panel");
        _lobby.Screens.panels = panels;
        Assert.Equal("AuthPanel", _lobby.Panel);

        // Panel names are compared with their case. No panel matches, so all are hidden and none
        // is current.
        _lobby.Screens.ShowPanel("dashboard_panel");
        Assert.Null(_lobby.Panel);
        Assert.Contains("[UiManager] Cannot show 'Dashboard_Panel' — panels list is empty.", _warnings);
        Assert.Contains("Panel with name 'dashboard_panel' not found.", _warnings);
    }

    /// <summary>
    /// The case of the scene's name does not matter, and an ending such as "_android" is allowed.
    /// </summary>
    [Theory]
    [InlineData("lobby_android", "Dashboard_Panel")]
    [InlineData("Atrium", null)]
    public void Only_a_scene_named_like_a_lobby_is_navigated(string sceneName, string? current)
    {
        NavigationManager? navigation = null;
        _lobby.World.World.Scenes.LoadNow(sceneName, _ => navigation = new SceneObject("Navigation").Add<NavigationManager>());
        navigation!.NavigateTo("Dashboard_Panel", true);

        Assert.Equal(current, navigation.CurrentPanel);
        // The panel was to be put on the stack, but in the lobby scene there was none before it,
        // and in the other scene the call has no effect.
        Assert.False(navigation.CanGoBack());
    }

    [Fact]
    public void A_second_controller_removes_itself()
    {
        var first = _lobby.Screens;
        var second = new SceneObject("Second").Add<UiManager>();
        // The second controller goes away within this frame; the first must stay the instance.
        _lobby.Frames();

        Assert.False(second.SceneObject.Exists());
        Assert.Same(first, UiManager.Instance);
    }

    /// <summary>
    /// Values outside 0 to 1 are clamped. Halves go to the even number: 12.5 becomes 12 and 37.5
    /// becomes 38.
    /// </summary>
    [Theory]
    [InlineData(-0.2f, "0%")]
    [InlineData(0.125f, "12%")]
    [InlineData(0.375f, "38%")]
    [InlineData(1.7f, "100%")]
    public void Progress_is_shown_in_whole_percent(float progress, string text)
    {
        AddressableSceneLoader.Instance!.OnDownloadProgress.Invoke(progress);

        Assert.Equal(text, _lobby.Screens.txtLoading!.Text);
        // The bar follows the clamped value itself, not the rounded percentage.
        Assert.Equal(Math.Clamp(progress, 0, 1), _lobby.Screens.fillBarLoading!.FillAmount);
    }

    [Fact]
    public void The_loading_panel_follows_the_loader_and_covers_the_buttons()
    {
        var (loader, screens) = (AddressableSceneLoader.Instance!, _lobby.Screens);
        var row = new SceneObject("Row", active: false).Add<RoomListItem>(row => row.roomImage = _lobby.Find<Image>("Wallpaper"));

        // The title is what follows the last slash of either kind, without ".scene" and with a
        // capital first letter. The point in "v1.2" must not be taken for an ending.
        loader.OnDownloadStarted.Invoke(@"rooms\new/roof v1.2.scene", row);
        Assert.Equal("Roof v1.2", screens.txtTitleLoading!.Text);
        // The loading panel lies over the button and catches the click.
        _lobby.Click("Settings");
        Assert.Equal("AuthPanel", _lobby.Panel);

        loader.OnDownloadCompleted.Invoke("Roof");
        Assert.Equal("100%", screens.txtLoading!.Text);
        // Loading starts without a row, so the picture from the start of the download must stay.
        // The percentage begins again at 0.
        loader.OnSceneLoadStarted.Invoke("Roof", null);
        Assert.Equal("0%", screens.txtLoading.Text);
        Assert.Same(row.roomImage!.Picture, screens.contentLoading!.Picture);

        loader.OnSceneLoadCompleted.Invoke("Roof");
        Assert.False(screens.panelLoading!.Active);
    }

    [Fact]
    public void A_lobby_that_is_opened_again_is_the_only_one_that_listens_to_the_loader()
    {
        var loader = AddressableSceneLoader.Instance!;
        // The loader stays while the lobby is replaced, so a controller that did not take its
        // handlers off would still be called after its scene is gone.
        ProgramStart.Open(_lobby.World.World, "Lobby_Windows");
        _lobby.Frames(2);

        Assert.Equal(1, loader.OnDownloadStarted.ListenerCount);
        // The count alone could belong to the old controller; this shows that the new one is
        // listening.
        loader.OnDownloadStarted.Invoke("Roof", null);
        Assert.True(_lobby.Screens.panelLoading!.Active);
    }

    /// <summary>
    /// Errors and plain messages are left out, so the tests only look for warnings.
    /// </summary>
    private void Note(LogLevel level, string text)
    {
        if (level == LogLevel.Warning) _warnings.Add(text);
    }
}
