/*
 * Measures what a client on a slow line still receives while the others keep the room busy. The
 * constructor fills a room of twenty on a simulated network; each test then lets one more join and
 * narrows that newcomer's port. The first test floods the room and watches voices, movement and
 * the final state, the second checks that a line recovers after long messages, and the third that
 * a hopeless backlog ends the connection. Dispose takes down the room before the network it runs
 * on.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Tests.Transport;

namespace Kovra.Tests.Netcode.Manager;

/// <summary>Somebody who comes on 500 kbit/s into a full room, in which one sends as much as they may.</summary>
public sealed class NarrowLineTest : IDisposable
{
    /// <summary>
    /// The first four people speak, the last one floods, and all but the last walk.
    /// </summary>
    private const int People = 20, Speakers = 4, FramesPerSecond = 50, Seconds = 10;
    /// <summary>
    /// Bits to bytes: 500,000 / 8 = 62,500.
    /// </summary>
    private const double BytesPerSecond = 500_000 / 8;

    private readonly TestNetwork _network = new();
    private readonly TestPeers _room;

    public NarrowLineTest() => _room = new TestPeers(clients: People, network: _network);

    public void Dispose()
    {
        _room.Dispose();
        _network.Dispose();
    }

    [Theory]
    [InlineData("exact poses", 48)]
    [InlineData("waves", 100)]
    public void Hears_all_who_speak_sees_all_who_walk_and_misses_nothing_in_the_end(string flood, int inEachFrame)
    {
        var people = _room.Clients.ConvertAll(static client => client.Player!.SceneObject.Find<Guest>()!);
        var flooder = people[^1];
        Step(1);
        var narrow = _room.Join();
        // Must follow the join directly, while the newcomer's port is still the last one opened.
        _network.NarrowLastPort(BytesPerSecond);
        // Gives the newcomer time to receive everybody under full load; the lookup of copies below
        // needs them to be there.
        Step(3);

        var copies = people.ConvertAll(person => narrow.Copy(person)!);
        var heard = copies[0].Heard.Count;
        var seen = copies.ConvertAll(static _ => (Place: default(Vector3), Frame: 0));
        var longestUnseen = 0;
        Step(Seconds, frame =>
        {
            for (var i = 0; i < People - 1; i++)
            {
                // Notes the frame in which a walker was last seen to move. One that moved in frame
                // 10 and not since counts as unseen for 3 frames in frame 13.
                if (copies[i].Transform.Position != seen[i].Place) seen[i] = (copies[i].Transform.Position, frame);
                longestUnseen = Math.Max(longestUnseen, frame - seen[i].Frame);
            }
        });
        // Ten seconds of 50 frames make 500 calls per speaker, of which at least 485 must be
        // heard.
        Assert.All(copies[..Speakers], copy => Assert.InRange(copy.Heard.Count - heard, 0.97 * Seconds * FramesPerSecond, int.MaxValue));
        // No walker may stand still for longer than 25 frames, half a second.
        Assert.InRange(longestUnseen, 0, FramesPerSecond / 2);

        // The flood counts its waves from 0 to inEachFrame - 1, so this number has not been used
        // before. Once it is the last thing told, the waves sent earlier have been dealt with and
        // the places can be compared.
        _room.Server.Do(() => _room.Server.Copy(flooder)!.RpcWave(inEachFrame));
        _room.Until(() => copies[^1].Told[^1] == $"wave {inEachFrame}");
        Assert.Equal(_room.Server.Copy(flooder)!.Transform.Position, copies[^1].Transform.Position);

        // Plays whole seconds of the busy room. The frame number starts at 0 in each call, and
        // afterFrame sees the state after the peers have moved on.
        void Step(int seconds, Action<int>? afterFrame = null)
        {
            for (var frame = 0; frame < seconds * FramesPerSecond; frame++)
            {
                foreach (var walker in people[..^1]) walker.Transform.Position += 0.02f * Vector3.UnitX;
                // Four voices of 80 bytes at 50 frames a second make 16,000 bytes a second before
                // any overhead, about a quarter of the narrow line.
                _room.Server.Do(() => people[..Speakers].ForEach(speaker => _room.Server.Copy(speaker)!.RpcSpeak(frame, new byte[80])));
                for (var i = 0; i < inEachFrame; i++)
                {
                    // Waves are sent from the server's copy, jumps from the flooder's own client.
                    // Adding i makes each jump differ from the one before, so none can be left out
                    // as unchanged.
                    if (flood == "waves") _room.Server.Do(() => _room.Server.Copy(flooder)!.RpcWave(i));
                    else flooder.JumpTo((frame + i) * Vector3.UnitY);
                }
                _room.Frames();
                afterFrame?.Invoke(frame);
            }
        }
    }

    [Fact]
    public void Learns_of_a_change_at_once_when_the_line_has_recovered_from_a_long_message_and_the_room_is_quiet()
    {
        var speaker = _room.Server.Copy(_room.Clients[0].Player!.SceneObject.Find<Guest>()!)!;
        var narrow = JoinOnNarrowLine();
        var told = narrow.Copy(speaker)!.Told;
        // The first fills the line, and so the second is held back.
        for (var i = 0; i < 2; i++)
        {
            _room.Server.Do(() => speaker.RpcHear(new byte[MessageLimits.LongestFromClient]));
            _room.Frames();
        }
        // Both long messages must have arrived before the quiet time starts, or the wave would be
        // measured against a line that is still full.
        _room.Until(() => told.Count(static one => one.StartsWith("voice", StringComparison.Ordinal)) == 2);
        _room.Seconds(2);

        _room.Server.Do(() => speaker.RpcWave(1));
        // A tenth of a second is 5 frames at 50 a second: the earlier jam must not slow down a
        // single small call.
        _room.Seconds(0.1f);
        Assert.Equal("wave 1", told[^1]);
    }

    [Fact]
    public void Who_would_need_minutes_for_what_waits_is_dropped_before_it_costs_the_server_more()
    {
        var speaker = _room.Server.Copy(_room.Clients[0].Player!.SceneObject.Find<Guest>()!)!;
        var narrow = JoinOnNarrowLine();
        var sent = 0;
        var drawing = new byte[MessageLimits.LongestFromClient];
        // Sends one long message per frame until the newcomer finds itself cut off.
        for (; narrow.Do(() => NetworkClient.Connected); sent += drawing.Length)
        {
            // Bounds the loop: if the server has not given up after ten times the longest reliable
            // message, the test fails instead of running on.
            Assert.InRange(sent, 0, 10 * MessageLimits.LongestReliable);
            _room.Server.Do(() => speaker.RpcHear(drawing));
            _room.Frames();
        }
        // Another listener got the same messages on an ordinary line and must not be dropped with
        // the slow one.
        Assert.DoesNotContain("disconnected", _room.Clients[1].Manager.Notices);
    }

    /// <summary>
    /// Narrows the line before the player arrives, then waits for that player, so that callers can
    /// look up copies at once.
    /// </summary>
    private TestPeers.Peer JoinOnNarrowLine()
    {
        var narrow = _room.Join();
        _network.NarrowLastPort(BytesPerSecond);
        _room.Until(() => narrow.Player != null);
        return narrow;
    }
}
