/*
 * Types, pastes and deletes in the row of five single-digit fields that takes the SMS code, and
 * checks the digits together with the focused field. Each test gets its own lobby, and Show brings
 * up the panel before keys are sent. Digits gives the row as text with "_" for an empty field,
 * while focus is an index from 0, or -1 for none. The scene objects are numbered from 1, so "Digit
 * 2" has index 1.
 */
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class DigitRowTest : IDisposable
{
    private readonly TestLobby _lobby = new();

    private MeetingCodeInput Row => _lobby.Find<MeetingCodeInput>("SmsCode");

    /// <summary>"12_4_".</summary>
    private string Digits => string.Concat(Row.digitFields.Select(digit => digit!.Text == "" ? "_" : digit.Text));

    public void Dispose() => _lobby.Dispose();

    /// <summary>
    /// Signs that are no digits are skipped, Persian digits become Latin ones, and what comes after
    /// the fifth digit is dropped. The focus waits on the next empty field and stops at index 4.
    /// </summary>
    [Theory]
    [InlineData("123", "123__", 3)]
    [InlineData("12345", "12345", 4)]
    [InlineData("123456", "12345", 4)]
    [InlineData("-1x 2", "12___", 2)]
    [InlineData("۱۲۳۴۵", "12345", 4)]
    public void Typing_moves_from_field_to_field(string typed, string digits, int focus)
    {
        Show();
        _lobby.Type(typed);

        Assert.Equal((digits, focus), (Digits, Row.GetSelectedFieldIndex()));
        // The code can be submitted only when no field is empty.
        Assert.Equal(!digits.Contains('_'), Row.submitButton!.Interactable);
    }

    /// <summary>
    /// In the first row the paste starts at the second field, so "12345" has room for just "1234"
    /// and the 5 falls off. The last row shows that old digits are overwritten.
    /// </summary>
    [Theory]
    [InlineData("", 2, "1-2 345", "_1234", 4)]
    [InlineData("", 1, "Code: ۵۴۳۲۱\n", "54321", 4)]
    [InlineData("", 1, "12", "12___", 2)]
    [InlineData("99999", 1, "12345", "12345", 4)]
    public void A_pasted_code_is_spread_from_the_field_that_was_clicked(string before, int field, string pasted, string digits, int focus)
    {
        Show();
        _lobby.Type(before);
        _lobby.Click($"SmsCode/Digit {field}");
        _lobby.Paste(pasted);

        Assert.Equal((digits, focus), (Digits, Row.GetSelectedFieldIndex()));
    }

    [Fact]
    public void Digits_that_come_within_one_frame_are_not_lost()
    {
        Show();
        _lobby.Type("1");
        // All three signs wait for the same frame, so the focus has to move on between them and
        // not only once per frame.
        _lobby.Input.FeedText("234");
        _lobby.Frames();
        Assert.Equal("1234_", Digits);
    }

    [Fact]
    public void Backspace_takes_a_digit_away_and_from_an_empty_field_goes_back()
    {
        Show();
        _lobby.Type("12");
        // After "12" the focus is on the empty third field. Backspace there only steps back; the
        // next one deletes the 2 and stays. So each digit takes two presses, and at the start of
        // the row further presses do nothing.
        foreach (var expected in ((string, int)[])[("12___", 1), ("1____", 1), ("1____", 0), ("_____", 0), ("_____", 0)])
        {
            _lobby.Keys(Key.Backspace);
            Assert.Equal(expected, (Digits, Row.GetSelectedFieldIndex()));
        }
    }

    [Fact]
    public void A_digit_is_replaced_in_its_place()
    {
        Show();
        _lobby.Type("1234");
        _lobby.Click("SmsCode/Digit 2");
        _lobby.Type("7");
        // The focus stays on the replaced digit instead of moving on, as it does after an empty
        // field is filled.
        Assert.Equal(("1734_", 1), (Digits, Row.GetSelectedFieldIndex()));
    }

    [Fact]
    public void A_code_that_is_put_on_display_before_its_panel_was_ever_shown_stays_and_cannot_be_changed()
    {
        // The row has not been shown yet, so what it does on its first showing must neither empty
        // these digits nor take the focus.
        Row.SetDisplayCode("54-321");
        Show();
        Assert.Equal(-1, Row.GetSelectedFieldIndex());
        _lobby.Click("SmsCode/Digit 2");
        _lobby.Type("7");
        Assert.Equal("54321", Digits);
        Assert.True(Row.submitButton!.Interactable);

        // Empties the fields and also unlocks them again.
        Row.ClearDisplay();
        _lobby.Click("SmsCode/Digit 1");
        _lobby.Type("7");
        Assert.Equal("7____", Digits);
    }

    [Fact]
    public void Only_a_complete_code_is_handed_on()
    {
        var (changes, completed) = (new List<string>(), new List<string>());
        Row.OnCodeChanged.AddListener(changes.Add);
        Row.OnCodeComplete.AddListener(completed.Add);
        Show();

        _lobby.Type("123");
        // With three digits this must hand on nothing, which the single entry at the end confirms.
        Row.SubmitCode();
        Assert.False(_lobby.Screens.TryGetCompleteSmsCode(out var code, out var errorKey));
        Assert.Equal((null, "RequireSmsCode"), (code, errorKey));

        _lobby.Type("45");
        Row.SubmitCode();
        Assert.Equal(["1", "12", "123", "1234", "12345"], changes);
        // One entry only, although the fifth digit and the call of SubmitCode both came with a
        // full code.
        Assert.Equal(["12345"], completed);
    }

    /// <summary>
    /// Leaves the row ready for keys: the tests type right after it without clicking, so the first
    /// field must have the focus by then.
    /// </summary>
    private void Show()
    {
        _lobby.Navigation.NavigateTo("Verification_Panel", false);
        _lobby.Frames(2);
    }
}
