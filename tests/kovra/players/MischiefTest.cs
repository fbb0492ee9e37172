/*
 * Sends commands that an honest client would not send, or not so often, and checks what the other
 * players and the server's log get to see. The tests cover names, avatar ids and floods of
 * commands. Those about avatars that do not exist run against a local backend, whose look-ups take
 * real time, and so wait with Await instead of counting frames.
 */
using Kovra.Engine;
using Kovra.Tests.Network;

namespace Kovra.Tests.Players;

/// <summary>What a client that was tampered with can do to the others with the commands of its player.</summary>
public class MischiefTest
{
    /// <summary>
    /// Line breaks and other control characters vanish from a name, but the joiner control inside
    /// the Persian one stays, as its spelling needs it. A missing name, or one of nothing but
    /// invisible characters or dots, becomes a guest's.
    /// </summary>
    [Theory]
    [InlineData("Eve", "Eve")]
    [InlineData("Eve\r\nMina\u2028 left.\0", "EveMina left.")]
    [InlineData("علی\u200cرضا", "علی\u200cرضا")]
    [InlineData(null, "Guest 1")]
    [InlineData("\u200b \u3164", "Guest 1")]
    [InlineData("...", "Guest 1")]
    public void Everybody_is_called_as_their_account_is_or_by_a_number(string? account, string shown)
    {
        using var room = new TestRoom();
        var (eve, jonas) = (room.EnterDesktop(account!), room.EnterDesktop("Jonas"));
        eve.Player.CmdSetUsername("Mina");
        room.Frames(10);
        Assert.Equal(shown, TagOf(eve, jonas));
        // Leyla comes in after the command, so the name that is handed to latecomers is checked
        // too.
        Assert.Equal(shown, TagOf(eve, room.EnterDesktop("Leyla")));
    }

    [Fact]
    public void An_endless_name_is_cut_between_two_letters()
    {
        using var room = new TestRoom();
        var eve = room.EnterDesktop("E" + string.Concat(Enumerable.Repeat("😀", 1000)));
        // An emoji takes two UTF-16 units, so E and 99 of them make 199. One unit more would be
        // half an emoji.
        Assert.Equal("E" + string.Concat(Enumerable.Repeat("😀", 99)), TagOf(eve, room.EnterDesktop("Jonas")));
    }

    /// <summary>
    /// A positive id is looked up and reported as loaded although the look-up fails, while the
    /// negative one ends as -1. The smallest int has no positive counterpart, so negating it
    /// overflows.
    /// </summary>
    [Theory]
    [InlineData(int.MaxValue, int.MaxValue)]
    [InlineData(int.MinValue, -1)]
    public void An_avatar_that_does_not_exist_leaves_a_person_to_look_at(int id, int worn)
    {
        using var backend = new LocalBackend();
        using var room = new TestRoom(backend: backend.Address);
        var eve = room.EnterDesktop("Eve", token: TestSession.TokenOf(backend, TestSession.Mina));
        var jonas = room.EnterDesktop("Jonas", token: TestSession.TokenOf(backend, TestSession.Jonas));
        if (id > 0) room.ExpectError("This avatar does not exist.");
        eve.Player.CmdSetAvatarIndex(id);
        room.Frames(10);
        room.Await(() => eve.SeenBy(jonas) is var seen && seen.syncedAvatarIndex == id && seen.LoadedAvatarId == worn);
        Assert.NotNull(eve.SeenBy(jonas).Avatar!.FindInChildren<SkinnedMeshRenderer>()!.Mesh);
    }

    [Fact]
    public void Of_a_flood_of_changes_the_others_hear_only_the_last()
    {
        using var room = new TestRoom();
        var (eve, jonas) = (room.EnterDesktop("Eve"), room.EnterDesktop("Jonas"));
        // These are 201 rounds: the last id is -202, and an odd number of toggles leaves the
        // tablet visible.
        for (var i = 2; i <= 202; i++)
        {
            eve.Player.CmdSetAvatarIndex(-i);
            eve.Player.CmdToggleTablet();
        }
        room.Frames(10);
        Assert.True(eve.SeenBy(jonas) is { syncedAvatarIndex: -202, IsTabletVisible: true });
        // Both clients, once each.
        Assert.Equal(2, room.CountLogged("Avatar index changed: "));
    }

    [Fact]
    public void Commands_within_the_budget_cannot_fill_the_log()
    {
        using var room = new TestRoom();
        var eve = room.EnterDesktop("Eve");
        using var log = new LogWatcher();
        // 600 frames with 30 commands each make 18000 commands, for which at most 300 lines may
        // appear. The line about leaving must still get through after the account has used up its
        // share.
        for (var frame = 0; frame < 600; frame++)
        {
            for (var i = 0; i < 30; i++) eve.Player.CmdSetUsername("Eve");
            room.Frames();
        }
        eve.Leave();
        Assert.InRange(log.Lines.Count, 1, 300);
        Assert.Equal(1, log.Count("Too many lines for account 1"));
        Assert.Equal(1, log.Count("left. 0 in the room."));
    }

    [Fact]
    public void Ever_new_avatars_that_do_not_exist_cost_the_others_one_look_up_a_second_and_the_last_one_counts()
    {
        using var backend = new LocalBackend();
        using var room = new TestRoom(backend: backend.Address);
        var eve = room.EnterDesktop("Eve", token: TestSession.TokenOf(backend, TestSession.Mina));
        var jonas = room.EnterDesktop("Jonas", token: TestSession.TokenOf(backend, TestSession.Jonas));
        room.ExpectError("This avatar does not exist.");
        for (var id = 1000; id < 1090; id++)
        {
            eve.Player.CmdSetAvatarIndex(id);
            room.Frames(2);
            // A look-up takes real time; let each one end, or its slowness would do what the pause has to.
            room.Await(() => !eve.SeenBy(jonas).IsLoadingAvatar);
        }
        // This outlasts the pause of a second between look-ups, so that the last id, 1089, gets
        // its turn without another command.
        room.Seconds(1.1f);
        room.Await(() => eve.SeenBy(jonas).LoadedAvatarId == 1089);
        Assert.InRange(Enumerable.Range(1000, 90).Count(id => room.Logged($"No model URL for avatar {id};")), 2, 6);
    }

    private static string TagOf(Person person, RoomPeer seenBy) =>
        person.SeenBy(seenBy).SceneObject.FindInChildren<CameraFollow>()!.NameText!.Text;
}
