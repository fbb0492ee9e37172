/*
 * Drives the lobby's tooltip with a simulated pointer and simulated time, and checks what a user
 * could see of it. The hover tests go through RestOn, which points at a control and lets time run,
 * and then read Shown, which is null unless the tooltip is active and has some opacity. xUnit
 * builds a new instance for each test case, so pointer and clock carry over only between the steps
 * of one test.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class TooltipTest : IDisposable
{
    private readonly TestLobby _lobby = new();

    /// <summary>None while nothing can be seen of it.</summary>
    private string? Shown =>
        _lobby.Find<OpacityGroup>("Tooltip") is { IsActive: true, Alpha: > 0 } ? _lobby.Find<Label>("Tooltip").Text : null;

    public void Dispose() => _lobby.Dispose();

    [Fact]
    public void It_comes_when_the_mouse_has_rested_and_changes_with_the_control()
    {
        // Together with the 0.4 s below this brackets the delay: nothing at 0.2 s, the text by 0.4
        // s.
        RestOn("Settings", 0.2f);
        Assert.Null(Shown);
        RestOn("WordMark", 1);
        Assert.Null(Shown);

        RestOn("Settings", 0.4f);
        Assert.Equal("Language, display and sound", Shown);
        RestOn("Exit", 0.5f);
        Assert.Equal("Close Kovra. You stay signed in.", Shown);
        RestOn("WordMark", 0.3f);
        // Stricter than Shown being null, which an active tooltip with an alpha of 0 would also
        // satisfy.
        Assert.False(_lobby["Tooltip"].Active);
    }

    [Fact]
    public void It_and_a_notice_are_seen_while_game_time_stands_still()
    {
        // With a scale of 0 anything timed by game time would never appear or fade in.
        World.Current.Clock.Scale = 0;
        NotificationManager.Instance!.ShowNotification("Wait");
        RestOn("Settings", 1);
        Assert.Equal("Language, display and sound", Shown);
        Assert.Equal(1, _lobby.Find<OpacityGroup>("Notice").Alpha);
    }

    [Fact]
    public void A_click_hides_it_and_still_reaches_the_button()
    {
        RestOn("Login_Password/Eye", 0.5f);
        Assert.NotNull(Shown);
        _lobby.Click("Login_Password/Eye");
        _lobby.World.Seconds(0.3f);

        Assert.Null(Shown);
        Assert.True(_lobby.Screens.passwordToggleLoginPassword!.isVisible);
    }

    [Fact]
    public void It_goes_with_its_control()
    {
        RestOn("Exit", 0.5f);
        _lobby["Exit"].Find<TooltipTrigger>()!.Enabled = false;
        _lobby.World.Seconds(0.3f);
        Assert.Null(Shown);
    }

    [Theory]
    [InlineData(0, 0)]
    [InlineData(1279, 719)]
    public void Without_a_delay_it_stands_inside_the_canvas_at_once(float x, float y)
    {
        _lobby.PointAt(new Vector2(x, y));
        TooltipManager.Instance!.Show("A text that is longer than the way to the edge", 0);

        var tooltip = _lobby.Find<RectTransform>("Tooltip");
        // Free space between the tooltip's edge and the canvas edge, for a position measured from
        // the centre. A tooltip 500 wide at x = 700 leaves 960 - 700 - 250 = 10. Abs lets one
        // formula serve both corners.
        var gap = new Vector2(1920, 1080) / 2 - Vector2.Abs(tooltip.AnchoredPosition) - tooltip.Size / 2;
        Assert.InRange(tooltip.Size.X, 400, 600);
        Assert.Equal(10, gap.X, 0.1f);
        Assert.InRange(gap.Y, 9.9f, 64);
    }

    private void RestOn(string control, float seconds)
    {
        _lobby.PointAt(control);
        _lobby.World.Seconds(seconds);
    }
}
