/*
 * Checks what the tablet does apart from its apps: the fading sticker menu, rejoining, the clock,
 * notices and its use of memory. The constructor brings Mina in with the tablet in hand, and each
 * test starts from there in a room of its own. Tests of the clock put Evening in place of the real
 * time, so that the expected text is fixed.
 */
using System.Globalization;
using Kovra.Engine;
using Kovra.UI;

namespace Kovra.Tests.Tablets;

public sealed class TabletShellTest : IDisposable
{
    private readonly TestRoom _room = new();
    private readonly Person _mina;

    public TabletShellTest()
    {
        _mina = _room.Enter();
        _mina.TakeOutTablet();
    }

    /// <summary>
    /// Looked up at each use, so it belongs to the tablet that Mina has at that moment.
    /// </summary>
    private OpacityGroup Stickers => _mina.Tablet.stickerMenuPanel!.Find<OpacityGroup>()!;

    public void Dispose() => _room.Dispose();

    [Fact]
    public void A_second_press_turns_the_stickers_back_from_where_their_fade_has_come_to()
    {
        _mina.Press("Button_Stickers");
        _room.Seconds(0.1f);
        _mina.Press("Button_Stickers");
        // Between the two ends: the fade turns round where it is and jumps neither to hidden nor
        // to full. Presses are refused at once, before it is over.
        Assert.InRange(Stickers.Alpha, 0.2f, 0.8f);
        Assert.False(Stickers.Interactable);
        _room.Seconds(0.4f);
        Assert.False(Stickers.SceneObject.Active);
    }

    [Fact]
    public void Stickers_that_were_put_away_half_faded_in_can_be_used_the_next_time()
    {
        _mina.Press("Button_Stickers");
        // Puts the tablet away in the middle of the fade. The menu must be complete when it comes
        // out again, not stuck half visible and deaf to presses.
        _mina.Tap(Key.T);
        _mina.TakeOutTablet();
        Assert.True(Stickers is { Alpha: 1, Interactable: true, BlocksPointers: true });

        _mina.Press("Back");
        _room.Until(() => !Stickers.SceneObject.Active);
    }

    [Fact]
    public void Rejoining_gives_a_new_player_whose_tablet_works_and_the_others_see_only_that_one()
    {
        var jonas = _room.Enter("Jonas");
        // The second round presses the button on the tablet of the new player, which shows that
        // this one works too.
        for (var time = 0; time < 2; time++)
        {
            var seenBefore = _mina.SeenBy(jonas);
            _mina.Press("Button_Rejoin");
            _room.Await(() => seenBefore.IsDestroyed && _mina.IsIn);
            _room.Seconds(1);
            // Mina and Jonas: a third would be a player left over from before the rejoining.
            Assert.Equal(2, jonas.Do(() => Search.All<NetworkBasePlayer>().Count));
            _mina.TakeOutTablet();
        }
        Assert.True(_mina.Own<TabletOwnership>().CanInteract());
        Assert.False(jonas.Copy(_mina.Own<TabletOwnership>()).CanInteract());
    }

    [Theory]
    [InlineData(true, true, "21:05:30")]
    [InlineData(true, false, "21:05")]
    [InlineData(false, true, "09:05:30 PM")]
    [InlineData(false, false, "09:05 PM")]
    public void The_clock_shows_the_local_time_within_a_second(bool hours24, bool seconds, string expected)
    {
        var clock = _mina.Own<TabletClock>();
        clock.Source = new Evening();
        clock.use24HourFormat = hours24;
        clock.showSeconds = seconds;
        // Slightly more than the second within which the clock has to take up the new source and
        // format.
        _room.Seconds(1.1f);
        // The word for the afternoon is that of the machine's language.
        Assert.Equal(expected.Replace("PM", CultureInfo.CurrentCulture.DateTimeFormat.PMDesignator), clock.timeText!.Text);
    }

    [Fact]
    public void A_script_that_stops_the_time_of_the_room_does_not_stop_the_tablet()
    {
        // Fade, clock and notice must run on unscaled time; on that of the room none of them would
        // move on.
        _mina.World.Clock.Scale = 0;
        _mina.Own<TabletClock>().Source = new Evening();
        _mina.Do(() => TabletNotice.ShowTrouble("Write something first."));
        _mina.Press("Button_Stickers");
        _room.Seconds(1.1f);
        Assert.True(Stickers.Interactable);
        Assert.StartsWith("21:05", _mina.Own<TabletClock>().timeText!.Text);
        _room.Seconds(8);
        Assert.False(_mina.Reads("Write something first."));
    }

    [Fact]
    public void An_open_tablet_makes_no_garbage()
    {
        _mina.Own<TabletClock>().Source = new Evening();
        // Lets the opening settle first. As Evening stands still, the clock has no new text to
        // write during the measurement.
        _room.Seconds(2);
        _mina.AssertNoAllocations();
    }

    /// <summary>
    /// A time that stands still at 19:05:30 UTC in a zone two hours ahead, hence 21:05:30 whatever
    /// the zone of the machine.
    /// </summary>
    private sealed class Evening : TimeProvider
    {
        public override TimeZoneInfo LocalTimeZone { get; } = TimeZoneInfo.CreateCustomTimeZone("East", TimeSpan.FromHours(2), "", "");

        public override DateTimeOffset GetUtcNow() => new(2026, 3, 1, 19, 5, 30, TimeSpan.Zero);
    }
}
