/*
 * Checks how the lobby treats Persian, which is language index 1: screens are mirrored and numbers
 * change their digits, while codes keep theirs. The language is set before the lobby is built, so
 * that its screens start out in it.
 */
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class LanguageTest
{
    [Fact]
    public void A_Persian_screen_is_turned_round_but_a_code_is_not()
    {
        using var lobby = new TestLobby(before: () => ClientSessionManager.LanguageIndex = 1);
        Assert.True(X("Login") < X("Welcome"));

        lobby.Navigation.NavigateTo("Verification_Panel", false);
        lobby.Frames();
        Assert.True(X("SmsCode/Digit 1") < X("SmsCode/Digit 5"));

        float X(string path) => lobby.Find<RectTransform>(path).ScreenPoint!.Value.X;
    }

    [Fact]
    public void Numbers_get_the_digits_of_the_language_and_codes_stay()
    {
        using var lobby = new TestLobby(before: () => ClientSessionManager.LanguageIndex = 1);
        Assert.Equal("ظرفیت: ۴۰", Texts.Of("Capacity: {0}", 40));
        Assert.Equal("۱٫۴۰", Texts.Of("{0:F2}", 1.4f));
        // The code is passed as a string, and only values passed as numbers get Persian digits.
        Assert.Equal("کد: 123456", Texts.Of("Code: {0}", "123456"));
    }

    [Fact]
    public void A_text_that_code_has_written_stays_when_its_panel_is_shown_again()
    {
        using var lobby = new TestLobby();
        var title = lobby.Find<Label>("Login/Heading/Title");
        title.Text = "Good evening";
        // Going to the settings and back shows the panel a second time, which must not bring back
        // the title's translated text.
        lobby.Click("Settings");
        lobby.Click("Back_Button");
        Assert.Equal("Good evening", title.Text);
    }
}
