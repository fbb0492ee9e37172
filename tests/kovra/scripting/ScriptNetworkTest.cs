/*
 * Tests what Lua scripts send between a server and its guests, and what a script on the server can
 * do to players, seats and voices. Scripts.RoomWith opens a room and waits until its server has
 * loaded the scripts; a test then lets people enter, runs Lua on one peer, lets room time pass,
 * and reads globals or objects on the others. Globals belong to one peer, so calls and heard in
 * talk.lua tell who received what. The later tests take their scripts and scene from the guide
 * through ExamplesOfGuide, so a change to that document can fail them.
 */
using System.Numerics;
using System.Text.RegularExpressions;
using Kovra.Engine;

namespace Kovra.Tests.Scripting;

public sealed class ScriptNetworkTest : IDisposable
{
    /// <summary>
    /// xUnit makes a new instance for each test case, so no folder is shared between tests. Hear
    /// packs its arguments with table.pack, which keeps their number in n, so that a nil among them
    /// is still counted.
    /// </summary>
    private readonly ScriptFolder _scripts = new("Floor", ("talk.lua", """
        calls = 0
        function Awake() role = Network.isServer and "server" or Network.isClient and "client" end
        function Hear(...) calls = calls + 1 heard = table.pack(...) end
        """));

    public void Dispose() => _scripts.Dispose();

    /// <summary>
    /// The letter before the first bar chooses how the rest is read, and what does not fit comes
    /// back as text. "i|3000000000" lies above the int limit of 2147483647 and stays a string;
    /// "f|0.1" passes through a float and returns as 0.10000000149011612; "s|i|5" is cut at the
    /// first bar only, so text that looks like a tag survives. A bool is the exception: "yes" gives
    /// false, not the text.
    /// </summary>
    [Theory]
    [InlineData("n|", null)]
    [InlineData(null, null)]
    [InlineData("b|1", true)]
    [InlineData("b|yes", false)]
    [InlineData("i| -12 ", -12.0)]
    [InlineData("i|3000000000", "3000000000")]
    [InlineData("f|0.1", 0.10000000149011612)]
    [InlineData("f|1E+3", 1000.0)]
    [InlineData("f|abc", "abc")]
    [InlineData("s|i|5", "i|5")]
    [InlineData("x|abc", "abc")]
    [InlineData("abc", "abc")]
    [InlineData("", "")]
    public void Arguments_are_read_by_their_tag(string? element, object? value) => Assert.Equal([value], LuaEngine.DecodeArgs([element]));

    [Fact]
    public void Commands_reach_the_server_and_its_calls_every_client()
    {
        using var room = Scripts.RoomWith(_scripts);
        var mina = room.Enter();
        var jonas = room.Enter("Jonas");
        Assert.Equal("server false nil true", room.Server.Run("return role, Network.clientActive, Network.localPlayer, BUILD.isServer"));
        Assert.Equal("client Mina", mina.Run("return role, Network.localPlayer:GetComp('NetworkBasePlayer').playerUsername"));

        // Each side makes one call that is its to make and one that is not. The two wrong ones
        // must end in a log line and leave the counts at 1.
        mina.Run("Network:SendCmd('Hear', nil, true, 2.5) Network:SendRpc('Hear')");
        room.Server.Run("Network:SendRpc('Hear', 'سلام', 7, self) Network:SendCmd('Hear')");
        room.Seconds(0.2f);
        // Unpacking up to heard.n matters because the first argument is nil, at which a plain
        // unpack could stop.
        const string ask = "return calls, table.unpack(heard, 1, heard.n)";
        Assert.Equal("1 nil true 2.5", room.Server.Run(ask));
        Assert.All([mina, jonas], person => Assert.Equal("1 سلام 7 [RoomScripts]", person.Run(ask)));
        Assert.True(room.Logged("[LuaNet] SendRpc 'Hear': not server!"));
        Assert.True(room.Logged("[LuaNet] Skipping cmd/Hear — network client not ready yet."));
        Assert.Contains("at most 3", mina.Run("Network:SendCmd('Hear', 1, 2, 3, 4)"));

        // SendRpcExcept leaves out the owner of the bridge. Once the first guest owns it, her
        // count stays at 1 while the other guest's goes to 2.
        room.Server.Do(() => room.Server.Find<LuaNetworkBridge>().NetworkObject!.GiveTo(mina.OnServer.Owner!));
        room.Server.Run("Network:SendRpcExcept('Hear')");
        room.Seconds(0.2f);
        Assert.Equal("1 true", mina.Run("return calls, Network.isOwned"));
        Assert.Equal("2 false", jonas.Run("return calls, Network.isOwned"));
    }

    [Fact]
    public void Who_takes_a_thing_or_comes_near_with_a_headset_is_told_as_their_player()
    {
        using var room = Scripts.RoomWith(_scripts, """
              - template: RoomScripts
              - { name: Ball, position: [0, 1.2, 0.5], SphereCollider: { radius: 0.1 }, GrabInteractable: }
              - { name: Porch, position: [0, 1, 4], BoxCollider: { size: [3, 2, 3], isTrigger: true } }
            """);
        var sara = room.EnterHeadset();
        // The listener has to be in place before the grip, since the event comes only once. What
        // it passes on must be the player's own object, on which GetComp finds the name, and not a
        // hand.
        sara.Run("Find('Ball'):AddListener('GrabInteractable', 'SelectEntered', function(e) taker = e.InteractorObject end)");
        sara.MoveHand(new Vector3(0, 1.2f, 0.5f));
        sara.Grip();
        const string name = ":GetComp('NetworkBasePlayer').playerUsername";
        Assert.Equal("Sara", sara.Run($"return taker{name}"));

        sara.Run("Find('Porch'):OnEnter(function(other) visits, visitor = (visits or 0) + 1, other end)");
        // The porch is 3 deep around z = 4, so it spans 2.5 to 5.5 and this move ends inside it.
        // One arrival must count as one visit, whatever parts of the person touch the trigger.
        room.Server.Do(() => sara.OnServer.ServerTeleportTo(0, 0, 4, applyYaw: false, yaw: 0));
        room.Seconds(0.5f);
        Assert.Equal("1 Sara", sara.Run($"return visits, visitor{name}"));
    }

    [Fact]
    public void A_flood_from_one_guest_or_one_script_is_cut_short_and_the_next_guest_is_heard()
    {
        using var room = Scripts.RoomWith(_scripts);
        var mina = room.Enter();
        var jonas = room.Enter("Jonas");
        // Calls the bridge directly, so nothing on the Lua side can hold the calls back and the
        // limit has to come from further down.
        for (var i = 0; i < 1000; i++) mina.Find<LuaNetworkBridge>().CmdSend("Hear", []);
        mina.Find<LuaNetworkBridge>().CmdSend(null, null);
        room.Seconds(0.3f);
        // The lower bound shows that a guest is not silenced outright, the upper one that more
        // than half of the 1000 calls were dropped.
        Assert.InRange(int.Parse(room.Server.Run("return calls")), 100, 450);

        // The small command goes out ahead of about nine million characters and must still arrive,
        // although the other guest has just flooded the server. No script defines Other, so heard
        // keeps "mine". Both guests must stay connected.
        jonas.Run("Network:SendCmd('Hear', 'mine') local s = ('x'):rep(9000) for i = 1, 1000 do Network:SendCmd('Other', s) end");
        room.Seconds(0.5f);
        Assert.Equal("mine", room.Server.Run("return heard[1]"));
        Assert.True(mina.IsIn && jonas.IsIn);
    }

    [Fact]
    public void Calls_wait_for_the_bridge_in_order_and_for_ten_seconds_at_most()
    {
        using var room = Scripts.RoomWith(_scripts);
        // These calls are made before the guest is in the room, so they have to wait for the
        // bridge. The last argument heard is 2, which shows that they were sent on in the order
        // they were made.
        room.Enter(before: () => Scripts.Run("Network:SendCmd('Hear', 1) Network:SendCmd('Hear', 2)"));
        room.Seconds(0.6f);
        Assert.True(room.Logged("flushing 2 pending call(s)."));
        Assert.Equal("2 2", room.Server.Run("return calls, heard[1]"));

        room.ExpectError("[LuaNet] Flush timed out — 1 call(s) dropped.");
        // With its object inactive the bridge does not become ready, so a waiting call can only
        // run out of time. Two calls are made but one is reported as dropped: the call from before
        // the reload must not be carried over.
        room.Server.Do(() => room.Server.Find<LuaNetworkBridge>().SceneObject.ActiveSelf = false);
        room.Server.Run("Network:SendCmd('Hear')");
        room.Server.Find<LuaEngine>().ReloadFromServer();
        room.Server.Run("Network:SendRpc('Hear')");
        // One second more than the limit, after which the helper object that waits for the bridge
        // must be gone as well.
        room.Seconds(11);
        Assert.Null(room.Server.Do(() => Search.ByName("[LuaNet] FlushRunner")));
    }

    [Fact]
    public void The_server_moves_a_person_and_changes_their_voice_zone()
    {
        using var room = Scripts.RoomWith(_scripts);
        var mina = room.Enter();
        // The zone is passed as the text "3" and must reach the method as a number.
        room.Server.Run("""
            local player = FindByType("CharacterController")
            player.x = 12
            player:CallMethod("NetworkBasePlayer", "ServerSetVoiceZone", "3", true)
            """);
        room.Seconds(0.5f);
        Assert.Equal(12, mina.Position.X, 0.1f);
        Assert.Equal(3, mina.Player.VoiceZoneId);
    }

    [Fact]
    public void The_server_seats_people_through_the_operations_of_a_seat()
    {
        using var room = Scripts.RoomWith(_scripts, """
              - template: RoomScripts
              - { name: Seat 1, position: [3, 0, 0], NetworkObject: , NetworkSit: , children: [{ name: SitPoint }] }
              - { name: Seats, NetworkSitsManager: { sits: [Seat 1] } }
            """);
        var mina = room.Enter();
        // The lock is set through one seat and read from the manager, so it must hold for the
        // group and not for that seat alone.
        Assert.Equal("true", room.Server.Run("""
            local seat = Find("Seat 1"):GetComp("NetworkSit")
            seat:Call("ServerAssignPlayerByNetId", FindByType("CharacterController"):GetComp("NetworkObject").networkId)
            seat:Call("SetSeatsLocked", true)
            return Find("Seats"):GetComp("NetworkSitsManager").seatsLocked
            """));
        room.Until(() => mina.Player.networkSit != null);
    }

    [Fact]
    public void The_examples_of_the_guide_do_what_it_says()
    {
        using var examples = ExamplesOfGuide(out var objects);
        using var room = Scripts.RoomWith(examples, objects);
        var mina = room.Enter();
        // The fan has been turning since the room opened, so its angle is read first and only the
        // difference over one second counts.
        var turned = mina.Find<Transform>("Fan").Angles.Y;
        room.Seconds(1);
        Assert.Equal(90, Rotation.Difference(turned, mina.Find<Transform>("Fan").Angles.Y), 1f);

        mina.Find<Button>("Vote").Click();
        mina.Find<Button>("Vote").Click();
        // Enters after both votes, so the count must reach him as state and not as a call he was
        // there to hear.
        var jonas = room.Enter("Jonas");
        Assert.All([mina, jonas], person => Assert.Equal("2 in favour", person.Find<Label>("Count").Text));

        var lamp = jonas.Find<Light>("Lamp");
        Assert.Equal((LightType.Spot, new Color(1, 0.8f, 0.5f), 0), (lamp.Type, lamp.Color, lamp.Intensity));
        Assert.Equal(-1, lamp.Transform.Forward.Y, 0.01f);
        room.Server.Do(() => mina.OnServer.ServerTeleportTo(0, 0, 4, false, 0));
        room.Until(() => lamp.Intensity == 2);
        // This guest arrives while the lamp is on and must see it lit without having seen anybody
        // step near.
        var lampOfLatecomer = room.Enter("Sara").Find<Light>("Lamp");
        room.Until(() => lampOfLatecomer.Intensity == 2);
        // Leaving the room has to count as leaving the lamp, although nobody walks out of its
        // trigger.
        mina.Leave();
        room.Until(() => lamp.Intensity == 0 && lampOfLatecomer.Intensity == 0);
        Assert.False(room.Logged("[LuaComponentProxy]"));
    }

    [Fact]
    public void Who_comes_back_after_a_lost_line_sees_what_the_others_did_meanwhile()
    {
        using var examples = ExamplesOfGuide(out var objects);
        using var room = Scripts.RoomWith(examples, objects);
        var mina = room.Enter();
        var jonas = room.Enter("Jonas");
        // A loss of 1 drops everything. The wait below ends only when both sides have noticed, so
        // the vote falls into the time he is away; Set without arguments restores the line.
        jonas.Link.Set(loss: 1);
        room.Until(() => !jonas.IsIn && !room.Server.Sees(jonas));
        mina.Find<Button>("Vote").Click();
        room.Seconds(1);
        jonas.Link.Set();
        room.Until(() => jonas.IsIn);
        room.Until(() => jonas.Find<Label>("Count").Text == "1 in favour", 5);
    }

    [Fact]
    public void The_guides_game_seats_twelve_and_lets_only_the_wolves_talk_at_night()
    {
        const int people = 12;
        var seats = Enumerable.Range(1, people).Select(number => $"Seat {number}").ToArray();
        using var examples = ExamplesOfGuide(out var objects);
        // With two dollar signs only doubled braces are filled in, so the single ones stay YAML.
        // The seats stand at x from -6 to 5, written in the invariant culture so that the minus
        // sign is one YAML can read.
        using var room = Scripts.RoomWith(examples, $$"""
            {{objects}}
              - { name: Seats, NetworkSitsManager: { sits: [{{string.Join(", ", seats)}}] } }
              - { name: Room audio, VoiceRoomAudioSettings: }
            {{string.Join('\n', seats.Select((seat, i) => FormattableString.Invariant(
                $"  - {{ name: {seat}, position: [{i - 6}, 0, 5], NetworkObject: , NetworkSit: , children: [{{ name: SitPoint }}] }}")))}}
            """);
        // ToArray lets the guests in once, here; a lazy query would let twelve more in each time
        // it was read.
        var all = seats.Select((_, number) => room.Enter($"Guest {number + 1}")).ToArray();

        // A second round shows that day undoes what night set up.
        for (var nights = 0; nights < 2; nights++)
        {
            all[0].Run("Network:SendCmd('CmdNight')");
            room.Until(() => all.All(guest => guest.Player.networkSit != null));
            room.Seconds(0.5f);
            Assert.Equal(people, all.Select(guest => guest.Player.networkSit!.Name).Distinct().Count());
            var wolves = all.Where(guest => guest.OnServer.VoiceZoneId == 100).ToArray();
            Assert.Equal(3, wolves.Length);
            // Both sides list people in the order of the array, so they compare directly: each of
            // the three wolves hears the other two, and the remaining nine hear nobody.
            Assert.All(all, ear => Assert.Equal(wolves.Contains(ear) ? wolves.Where(mouth => mouth != ear) : [], HeardBy(ear)));

            all[0].Run("Network:SendCmd('CmdDay')");
            room.Seconds(0.5f);
            Assert.All(all, ear => Assert.Equal(people - 1, HeardBy(ear).Count()));
        }
        // HeardBy reads this variable when it is called, so the newcomer is included from here on:
        // thirteen people, of whom each hears twelve.
        all = [.. all, room.Enter("Late")];
        Assert.All(all, ear => Assert.Equal(people, HeardBy(ear).Count()));

        // Asks on the listener's own peer, about that peer's copy of the speaker. The pattern "is
        // var" matches whatever it is given and only names the copy. The listener is not filtered
        // out, so the expected counts rely on CanHear being false for one's own voice.
        IEnumerable<Person> HeardBy(Person ear) =>
            all.Where(mouth => mouth.SeenBy(ear) is var speaker && ear.Do(() => VoiceAudibility.CanHear(speaker.networkVoiceChat)));
    }

    /// <summary>
    /// Sorts the guide's fenced blocks by the word after the fence. There must be exactly one yaml
    /// block, or Single throws. Each lua block must open with a line such as "-- fan.lua": what
    /// follows the first three characters becomes the file name, and the line stays in the script
    /// as a comment.
    /// </summary>
    private static ScriptFolder ExamplesOfGuide(out string objects)
    {
        var guide = File.ReadAllText(Repository.File("docs", "script-a-room.md"));
        var blocks = Regex.Matches(guide, @"```(\w+)\n(.*?)```", RegexOptions.Singleline)
            .ToLookup(block => block.Groups[1].Value, block => block.Groups[2].Value);
        objects = blocks["yaml"].Single();
        return new ScriptFolder("Floor", [.. blocks["lua"].Select(text => (text.Split('\n')[0]["-- ".Length..], text))]);
    }
}
