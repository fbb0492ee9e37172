/*
 * Runs the lobby as a phone shows it and checks that its pages, the on-screen keyboard and the
 * overlay in which text is typed fit together. Open starts a fresh TestLobby with the device set
 * to Phone, on the backend that the class fixture shares between the tests. Tap feeds a touch and
 * then steps frames, so the keyboard and the overlay have settled when it returns, and KeyOf finds
 * a key of that keyboard by its name. Layout is judged by ThumbRule and by comparing the overlay's
 * bar with the keyboard's height. The last test leaves the phone and resizes a desktop window
 * instead.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class PhoneLobbyTest(DemoServices services) : IClassFixture<DemoServices>
{
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void On_every_page_controls_fit_a_thumb_and_the_keyboard_never_covers_what_is_typed_in(int language)
    {
        // The language is set before the lobby opens, because a lobby that is already running
        // keeps the language it started with.
        using var lobby = Open(() => ClientSessionManager.LanguageIndex = language);
        Check("sign in");
        lobby.Click("ShowRegister_Button");
        Check("register");
        lobby.Click("ShowLogin_Button");
        lobby.SignIn();
        Check("dashboard");

        Go("Spaces_Button", "Space_1", "spaces");
        Go("Button_AddSpace", "AddRoomSpace_Panel/Scroll View/Viewport/Content", "new space");
        Back("Dashboard_Panel");
        Go("Meetings_Button", "JoinMeeting_Panel", "join");
        Go("Button_CreateMeeting", "AddMetting_Panel", "new meeting");
        Back("Dashboard_Panel");
        Go("Avatar_Button", "AvatartSelection_Panel", "avatars");
        Back("Dashboard_Panel");
        Go("NavBar/Settings", "Settings_Panel", "general");
        Go("Display_Button", "Display/Quality", "display");
        Go("Sound_Button", "Sound/Output", "sound");

        void Go(string button, string shown, string page)
        {
            lobby.Click(button);
            // Waits for the page and also until no ClipPlayer is found, so that Check does not
            // measure something that is still moving.
            lobby.Until(() => lobby.Shows(shown) && Search.All<ClipPlayer>().Count == 0);
            Check(page);
        }

        void Back(string panel)
        {
            // Stops once the panel is reached, after three clicks at most, because some pages lie
            // deeper than others. The 30 frames let a step back finish before Panel is read, which
            // throws if two panels are active at once.
            for (var i = 0; i < 3 && lobby.Panel != panel; i++)
            {
                lobby.Click("NavBar/Back_Button");
                lobby.Frames(30);
            }
        }

        void Check(string page)
        {
            lobby.Frames(40);
            Pictures.Save(lobby["Canvas"].Find<Canvas>()!.Draw(), $"phone {language} {page}");
            // Comparing the joined offenders with an empty string makes a failure print them,
            // which a bare count would not.
            Assert.Equal("", string.Join('\n', ThumbRule.Offenders()));
            foreach (var field in Search.All<TextField>().Where(field => field.Name != "Overlay_Input"))
            {
                Tap(lobby, field);
                // Single demands that exactly one field is being edited. With an overlay this may
                // be another field than the tapped one, so the field is looked up again.
                var written = ThumbRule.AreaOnScreen(Search.All<TextField>().Single(one => one.IsEditing).Rect);
                // The upper bound is the lower edge of the field being edited: with a keyboard 300
                // high, that field must begin at 300 or above. The lower bound of 200 fails the
                // test when no keyboard has come up.
                Assert.InRange(lobby.Input.OnScreenKeyboard.Height, 200, written.Y);
                lobby.Keys(Key.Escape);
            }
        }
    }

    [Fact]
    public void A_password_is_typed_above_the_keyboard_as_dots_and_not_left_there_and_its_last_key_signs_in()
    {
        using var lobby = Open();
        var number = lobby.Find<TextField>("Login_Identifier");
        var password = lobby.Find<TextField>("Login_Password");
        var overlay = lobby.Find<TextField>("Overlay_Input");
        Tap(lobby, number);
        lobby.Type("۰۹");
        Tap(lobby, password);
        foreach (var key in "abc") Tap(lobby, KeyOf($"{key}"));
        // The Persian digits have arrived as "09". The overlay has taken over the dots of the
        // password field, and that field is locked while the overlay edits it; the number field,
        // which was left, is free again.
        Assert.Equal(("09", "abc", TextContent.Password), (number.Text, password.Text, overlay.Content));
        Assert.Equal((true, false), (number.Interactable, password.Interactable));

        // The number is still two digits long, so signing in ends in the notice about its length.
        // That notice proves that the key has submitted the form and not just closed the keyboard.
        Tap(lobby, KeyOf("Return"));
        Assert.Equal(("abc", "", true, 0), (password.Text, overlay.Text, password.Interactable, lobby.Input.OnScreenKeyboard.Height));
        Assert.Equal("A phone number has 11 digits and begins with 09.", lobby.Notice); // It has tried to sign in.
    }

    [Fact]
    public void The_keyboard_leaves_the_list_of_meetings_in_sight_until_somebody_wants_to_type_a_code()
    {
        using var lobby = Open();
        lobby.SignIn();
        lobby.Click("Meetings_Button");
        lobby.Frames(30);
        Assert.Equal(0, lobby.Input.OnScreenKeyboard.Height);
        Tap(lobby, lobby.Find<TextField>("JoinMeeting_Panel/Code/Digit 1"));
        Assert.NotEqual(0, lobby.Input.OnScreenKeyboard.Height);
        // Digit 1 alone was tapped, so "12" is complete only if typing moves on to the second box
        // by itself.
        lobby.Type("12");
        Assert.Equal("12", lobby.Screens.meetingCodeInput!.Code);
    }

    [Fact]
    public void The_last_key_goes_on_to_the_next_field_with_the_keyboard_still_there()
    {
        using var lobby = Open();
        lobby.Click("ShowRegister_Button");
        var (first, last) = (lobby.Find<TextField>("Register_FirstName"), lobby.Find<TextField>("Register_LastName"));
        Tap(lobby, first);
        lobby.Type("Sara");
        Tap(lobby, KeyOf("Return"));
        // No second tap: the text goes to whatever has the focus, so it lands in the last name
        // only if Return has moved on.
        lobby.Type("Nouri");
        Assert.Equal(("Sara", "Nouri"), (first.Text, last.Text));
    }

    [Fact]
    public void The_overlay_waits_until_the_keyboard_has_stopped_moving()
    {
        using var lobby = Open();
        var bar = (RectTransform)lobby["TextOverlay/Bar"].Transform;
        // Click takes three frames where Tap would take over thirty, so the bar has no time to
        // settle before the window starts to change.
        lobby.Click("Login_Identifier");
        // The height grows by 4 in each round, from 840 to 1076, so nothing holds still while the
        // loop runs. The bar must stay below the bottom edge until then.
        for (var frame = 0; frame < 60; frame++)
        {
            lobby.Input.FeedWindowSize(new Vector2(400, 840 + 4 * frame));
            lobby.Frames();
        }
        Assert.True(bar.AnchoredPosition.Y < 0);

        lobby.Frames(30);
        Assert.Equal(lobby.Input.OnScreenKeyboard.Height, bar.AnchoredPosition.Y);
    }

    [Fact]
    public void The_overlay_stays_on_top_of_the_keyboard_when_the_phone_is_turned()
    {
        using var lobby = Open();
        Tap(lobby, lobby.Find<TextField>("Login_Identifier"));
        var bar = (RectTransform)lobby["TextOverlay/Bar"].Transform;
        foreach (var (width, height) in ((int, int)[])[(840, 400), (400, 840)])
        {
            lobby.Input.FeedWindowSize(new Vector2(width, height));
            lobby.Frames(30);
            Assert.Equal(lobby.Input.OnScreenKeyboard.Height, bar.AnchoredPosition.Y);
        }
    }

    [Fact]
    public void Without_an_overlay_a_field_is_written_in_directly()
    {
        using var lobby = Open();
        lobby["TextOverlay"].DestroyNow();
        lobby.Click("ShowRegister_Button");
        var field = lobby.Find<TextField>("Register_FirstName");
        EventSystem.Current!.Selected = field.SceneObject;
        Assert.True(field.IsEditing);
    }

    [Fact]
    public void A_desktop_window_that_was_narrow_gets_its_wide_layout_back()
    {
        using var lobby = new TestLobby();
        var card = (RectTransform)lobby["AuthPanel/Login"].Transform;
        var wide = ThumbRule.AreaOnScreen(card);
        // The wide area is measured before the window shrinks, so coming back to 1280 x 720 must
        // restore position and size exactly.
        Assert.True(AreaIn(500, 900).Width > 450);
        Assert.Equal(wide, AreaIn(1280, 720));

        Rect AreaIn(int width, int height)
        {
            Screen.Current.Resize(width, height);
            card.SceneObject.FindInParents<Canvas>()!.LayOutNow();
            lobby.Frames(2);
            return ThumbRule.AreaOnScreen(card);
        }
    }

    private TestLobby Open(Action? before = null) =>
        new(services.Backend, before, usual => usual with { Device = DeviceKind.Phone });

    private static Button KeyOf(string text) => Search.All<Button>().Single(button => button.Name == $"Key {text}");

    /// <summary>
    /// Began and Ended are fed before the next frame is stepped. Unlike a click through TestLobby,
    /// this does not scroll: a control without a screen point throws.
    /// </summary>
    private static void Tap(TestLobby lobby, Control control)
    {
        lobby.Input.FeedTouch(1, control.Rect.ScreenPoint!.Value, TouchPhase.Began);
        lobby.Input.FeedTouch(1, control.Rect.ScreenPoint!.Value, TouchPhase.Ended);
        lobby.Frames(30);
    }
}
