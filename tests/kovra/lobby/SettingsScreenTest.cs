/*
 * Checks that the settings screen and the stored settings agree in both directions: controls write
 * what is chosen, and stored values show up in the controls. Open starts a lobby without a backend
 * and without microphones, lets the test store its own values before the lobby is built, then
 * clicks through to a section and waits for it to slide in. The last tests build SettingUI and
 * HalfCircleLayout by themselves in a bare TestWorld, without a lobby.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class SettingsScreenTest
{
    [Theory]
    [InlineData("Display", "Quality", "QualityLevel", 2, "Best")]
    [InlineData("Display", "FrameRate", "TargetFrameRate", 120, "120")]
    [InlineData("Sound", "Volume", "MasterVolume", 2, "2.00")]
    [InlineData("Sound", "MicrophoneVolume", "MicVolume", 2, "2.00")]
    [InlineData("Sound", "MicrophoneGate", "MicGate", 2, "2.00")]
    public void A_slider_that_is_dragged_to_its_end_stores_and_shows_that(
        string section, string setting, string key, float stored, string shown)
    {
        using var lobby = Open(section);
        lobby.PointAt($"{setting}/Slider");
        lobby.Input.FeedMouseButton(0, true);
        lobby.Frames();
        // The button is still down, so this move is a drag. It runs 200 pixels past the slider's
        // middle, beyond its end, and the value must stop at the maximum.
        lobby.PointAt(lobby.Input.MousePosition + new Vector2(200, 0));

        // The fallback of -1 is none of the expected values, so a key that was never stored fails
        // here.
        Assert.Equal(stored, World.Current.Data.Saves.Load(key, -1f));
        Assert.Equal(shown, lobby.Find<Label>($"{setting}/Value").Text);
    }

    [Fact]
    public void What_is_stored_is_shown_without_being_written_back_and_changes_from_elsewhere_follow()
    {
        using var lobby = Open("Display", () => ClientSessionManager.TargetFrameRate = 75);
        // 75 is not a rate the slider offers, so it shows 60. The stored 75 must survive: opening
        // the screen may not write the rounded value back.
        Assert.Equal(("60", 75), (lobby.Find<Label>("FrameRate/Value").Text, ClientSessionManager.TargetFrameRate));

        ClientSessionManager.TargetFrameRate = 90;
        // The slider holds the number of a step and not the rate itself; 90 is step 2.
        Assert.Equal(2, lobby.Find<Slider>("FrameRate").Value);
    }

    [Fact]
    public void VSync_stays_off()
    {
        using var lobby = Open("Display", () => ClientSessionManager.VSync = true);
        var vsync = lobby.Find<Toggle>("VSync");
        Assert.False(vsync.Interactable);

        vsync.IsOn = true;
        // Covers both sides: the toggle falls back to off, and the true that was stored before the
        // lobby opened is gone too.
        Assert.False(vsync.IsOn || ClientSessionManager.VSync);
    }

    [Fact]
    public void A_language_is_stored_at_once_and_spoken_by_the_next_lobby()
    {
        using var lobby = Open("General");
        lobby.Click("Language/Choice/Next");
        Assert.Equal(("Persian", 1), (World.Current.Data.Saves.Load("Language", ""), ClientSessionManager.LanguageIndex));
        Assert.Equal("فارسی", lobby.Find<Label>("Language/Choice/Entry").Text);
        // The button still reads English, since the running lobby keeps its language. The notice
        // says so, with the Persian name in the line right after, as the dot in the pattern does
        // not match a line break.
        Assert.Equal("Settings", lobby.Find<Button>("NavBar/Settings").Text);
        Assert.Matches("next start.*\n.*فارسی", lobby.Notice);

        // Opens the lobby again in the same world, so the stored language is still there, as after
        // a restart.
        ProgramStart.Open(World.Current, "Lobby_Windows");
        lobby.Frames(2);
        Assert.Equal("تنظیمات", lobby.Find<Button>("NavBar/Settings").Text);
    }

    [Fact]
    public void Microphones_are_stepped_through_in_a_ring_or_chosen_by_their_dot()
    {
        // The choice starts at Desk, index 0. Previous wraps to 2, Next wraps back to 0 and goes
        // on to 1, and "Dots/Dot" finds the first of the equally named dots, which leads to 0.
        using var lobby = Open("Sound", () => Microphones.Simulate("Desk=440;Headset=300;Camera=200"));
        (string, int, string)[] steps = [("Previous", 2, "Camera"), ("Next", 0, "Desk"), ("Next", 1, "Headset"), ("Dots/Dot", 0, "Desk")];
        foreach (var (button, index, name) in steps)
        {
            lobby.Click($"Microphone/Choice/{button}");
            Assert.Equal((index, name), (ClientSessionManager.MicDeviceIndex, ClientSessionManager.MicrophoneDevice));
            Assert.Equal(name, lobby.Find<Label>("Microphone/Choice/Entry").Text);
            Assert.Equal(index, lobby["Microphone/Choice/Dots"].FindAllInChildren<Image>().FindIndex(dot => dot.Color == Theme.Accent));
        }

        // As the tablet stores it.
        (ClientSessionManager.MicDeviceIndex, ClientSessionManager.MicrophoneDevice) = (2, "Headset");
        // Index 2 would be Camera: where index and name disagree, the name decides.
        Assert.Equal("Headset", lobby.Find<UICarousel>("Microphone").GetValue());
    }

    [Fact]
    public void Until_a_microphone_is_chosen_the_one_is_shown_that_the_room_will_hear()
    {
        using var lobby = Open("Sound", () => Microphones.Simulate("Headset=440;Desk microphone=300"));
        // The default is not simply the first entry: Headset has index 0, yet the one at index 1
        // is shown. Previous then leads to Headset.
        Assert.Equal("Desk microphone", lobby.Find<UICarousel>("Microphone").GetValue());
        lobby.Click("Microphone/Choice/Previous");
        Assert.Equal("Headset", ClientSessionManager.MicrophoneDevice);
    }

    [Fact]
    public void Without_a_microphone_no_name_is_stored()
    {
        using var lobby = Open("Sound", () => ClientSessionManager.MicrophoneDevice = "Lost");
        // Open has simulated an empty list, so stepping has nowhere to go. It must clear the stale
        // name and not fail.
        lobby.Click("Microphone/Choice/Next");
        Assert.Equal(("No Device", ""), (lobby.Find<UICarousel>("Microphone").GetValue(), ClientSessionManager.MicrophoneDevice));
    }

    [Fact]
    public void Sections_slide_in_one_at_a_time_also_when_the_screen_is_left_halfway()
    {
        using var lobby = Open("General");
        var sections = lobby.Find<SettingPanelManager>("Sections");
        // The indexes asked for are -1 to 3. General, at 0, is already shown, and -1 and 3 lie
        // outside, which leaves 1 and 2.
        Assert.Equal([false, false, true, true, false], Enumerable.Range(-1, 5).Select(sections.CanShow));

        // Each index differs from the one before, because the section that is shown cannot be
        // shown again. The second Show comes while the first still slides and must be ignored, and
        // leaving the screen midway may not leave a section half faded or two of them active.
        foreach (var index in (int[])[2, 1, 0, 1])
        {
            sections.Show(index);
            sections.Show((index + 1) % 3);
            lobby.Click("Back_Button");
            lobby.Click("Settings");
            lobby.World.Seconds(0.5f);

            Assert.Same(sections.panels[index], Assert.Single(sections.panels, panel => panel.Active));
            Assert.Equal(1, sections.panels[index].FindInParents<OpacityGroup>()!.Alpha);
        }
    }

    [Fact]
    public void The_name_is_that_of_whoever_is_signed_in_now()
    {
        using var services = new DemoServices();
        using var lobby = new TestLobby(services.Backend);
        lobby.Click("Settings");
        Assert.Equal("Not signed in", lobby.Find<Label>("Account/Value").Text);

        lobby.Click("Back_Button");
        lobby.SignIn();
        lobby.Click("Settings");
        Assert.Equal("Mina Rahimi", lobby.Find<Label>("Account/Value").Text);
    }

    [Fact]
    public void Clearing_the_cache_removes_the_rooms_and_frees_the_button_again()
    {
        using var lobby = Open("General");
        var room = Path.Combine(RemoteContent.Current.Caches.Current.Path, "room.bundle");
        File.WriteAllText(room, "walls");
        lobby.Click("ClearCache_Button");
        // Waits for both, since the file may be gone before the button is free again.
        lobby.Until(() => !File.Exists(room) && lobby.Find<Button>("ClearCache_Button").Interactable);
    }

    [Fact]
    public void The_screen_with_tabs_shows_one_tab_and_writes_back_what_its_controls_can_hold()
    {
        using var world = new TestWorld();
        (ClientSessionManager.MasterVolume, ClientSessionManager.TargetFrameRate) = (0.5f, 90);
        var tabs = new SceneObject("Settings").Add<SettingUI>(tabs =>
        {
            (tabs.generalPanel, tabs.audioPanel) = (new SceneObject("General"), new SceneObject("Audio"));
            tabs.audioButton = new SceneObject("Tab").Add<Button>();
            (tabs.volumeSlider, tabs.fpsDropdown) = (new SceneObject("Volume").Add<Slider>(), new SceneObject("Rate").Add<Dropdown>());
        });
        // No frame has passed since Add, so the controls must take over the stored values as soon
        // as the component is there.
        Assert.Equal((0.5f, "90 FPS"), (tabs.volumeSlider!.Value, tabs.fpsDropdown!.ChosenText));

        tabs.audioButton!.Click();
        tabs.fpsDropdown.Value = 1;
        Assert.Equal((false, true, 72), (tabs.generalPanel!.Active, tabs.audioPanel!.Active, ClientSessionManager.TargetFrameRate));

        tabs.Enabled = false;
        // This slider ends at 1, so enabling the screen again turns the stored 1.5 into 1. It also
        // returns to the general tab, although audio was chosen last.
        ClientSessionManager.MasterVolume = 1.5f;
        tabs.Enabled = true;
        Assert.Equal((true, 1f), (tabs.generalPanel.Active, ClientSessionManager.MasterVolume));
    }

    [Theory]
    [InlineData(1, 0, 0, 300)]
    [InlineData(3, 0, 300, 0)]
    [InlineData(3, 2, -300, 0)]
    public void A_half_circle_runs_from_the_right_over_the_top(int count, int index, float x, float y)
    {
        using var world = new TestWorld();
        var layout = new SceneObject("Arc").Add<HalfCircleLayout>();
        layout.items = [.. Enumerable.Range(0, count).Select(_ => new SceneObject("Item").Add<RectTransform>())];
        world.Frames();

        var item = layout.items[index];
        Assert.InRange(Vector2.Distance(new Vector2(x, y), item.AnchoredPosition), 0, 0.01f);
        Assert.InRange(Vector3.Distance(new Vector3(-x, -y, 0) / 300, item.Up), 0, 0.01f);
    }

    private static TestLobby Open(string section, Action? before = null)
    {
        var lobby = new TestLobby(before: () =>
        {
            // Comes first, so that the microphones of this machine play no part and a test's own
            // Simulate in before replaces the empty list.
            Microphones.Simulate("");
            before?.Invoke();
        });
        lobby.Click("Settings");
        lobby.Click($"{section}_Button");
        lobby.World.Seconds(0.5f);
        return lobby;
    }
}
