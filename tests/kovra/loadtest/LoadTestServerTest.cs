/*
 * Checks the server's side of load tests: the bytes of the requests, the bots it spawns and
 * removes, the limits it puts on numbers and the texts it answers with. Most tests open a room for
 * load tests and let a guest send a message through Ask, which waits half a second and returns the
 * status that has arrived at the guest's runner. Effects are then read from the bots that the
 * guests or the server can see. Requests to an ordinary room must be refused.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using static NetworkRoomLoadTestRunner;

namespace Kovra.Tests.LoadTest;

/// <summary>What a room server does for a test client, and what it refuses.</summary>
public sealed class LoadTestServerTest
{
    [Fact]
    public void Requests_have_their_fixed_bytes()
    {
        var spawn = new BenchmarkSpawnMessage { playerCount = 100, boneNetworkTransformCount = 16, boneSyncInterval = 1 / 30f };
        // Small whole numbers take one byte and are doubled to make room for the sign: 100 becomes
        // 200, or C8, and 16 becomes 32, or 20. The float follows as four bytes, lowest first.
        Assert.Equal("C820" + "8988083D", Hex(spawn));
        Assert.Equal("", Hex(new BenchmarkClearBotsMessage()));
        Assert.Equal("01" + "00004842", Hex(new BenchmarkVoiceLoadMessage { enabled = true, packetsPerSecond = 50 }));
        // A text starts with its byte count plus one in two bytes, so "Hi" gives 3 and then its
        // two letters.
        Assert.Equal("0300" + "4869", Hex(new BenchmarkStatusMessage { message = "Hi" }));

        var settings = MeetingSimulationSettings.Default10SitStyle;
        var message = MeetingSettingsToMessage(true, settings);
        // The order of these 16 values is the order on the wire. With the leading switch the
        // message has 1 + 16 * 4 = 65 bytes, and client and server must agree on each place.
        float[] inOrder = [0.05f, 50, 0.3f, 3, 12, 8, 25, 8, 0.33f, 5, 2.2f, 0.35f, 5, 18, 8, 28];
        Assert.Equal("01" + Convert.ToHexString([.. inOrder.SelectMany(BitConverter.GetBytes)]), Hex(message));
        Assert.Equal(settings, MessageToMeetingSettings(message));
    }

    [Fact]
    public void Bots_fill_the_room_up_to_the_wished_number_and_the_next_request_replaces_them()
    {
        using var room = LoadTestKit.NewRoom();
        var mina = room.Enter("Mina");
        var jonas = room.Enter("Jonas");
        // The two guests count as players, so 6 players need 4 bots. The 100 bone transforms are
        // cut down to 64.
        Assert.Equal("Server: spawned 4 bots for 6p + 64 bone NTs/bot.",
            mina.Ask(new BenchmarkSpawnMessage { playerCount = 6, boneNetworkTransformCount = 100 }));
        Assert.Equal(64, room.Server.Find<NetworkLoadTestBot>("LoadTestBot_3").BoneNetworkTransformCount);
        // The new bots replace the old 4 and are not added to them: 5 players less 2 guests are 3.
        // A negative bone count is taken as none and is left out of the answer.
        Assert.Equal("Server: spawned 3 bots for 5p.",
            mina.Ask(new BenchmarkSpawnMessage { playerCount = 5, boneNetworkTransformCount = -3 }));
        Assert.Equal((3, 3), (mina.Bots().Count, jonas.Bots().Count));
        // A negative player count is raised to 1. The guests already exceed that, so no bot comes,
        // and the old ones are gone too.
        Assert.Equal("Server: spawned 0 bots for 1p.", mina.Ask(new BenchmarkSpawnMessage { playerCount = -7 }));
        Assert.Equal("Server: bots cleared.", mina.Ask(new BenchmarkClearBotsMessage()));
        Assert.Empty(jonas.Bots());
    }

    [Fact]
    public void Bots_stand_in_a_circle_around_the_runner()
    {
        using var room = LoadTestKit.NewRoom();
        var runner = room.Server.Runner();
        // Nobody has entered this room, so all 5 players are bots.
        var places = room.Server.Do(() =>
        {
            Assert.True(runner.TrySpawnBots(5));
            return Search.All<NetworkLoadTestBot>().Select(bot => bot.Transform.Position - runner.Transform.Position).ToList();
        });
        // Bot i, counted from 0, stands at 360 * i / (i + 1) degrees: 0, 180, 240, 270 and 288.
        // The angle depends on the bots that are there so far and not on the final number, so the
        // circle is not evenly filled.
        foreach (var (place, degrees) in places.Zip((float[])[0, 180, 240, 270, 288]))
        {
            var (sin, cos) = MathF.SinCos(float.DegreesToRadians(degrees));
            Assert.True(Vector3.Distance(place, 20 * new Vector3(cos, 0, sin)) < 0.01f, $"A bot stands at {place} in place of {degrees}°.");
        }
    }

    [Fact]
    public void An_ordinary_room_refuses_load_tests_and_its_guests_see_no_panel()
    {
        using var room = new TestRoom();
        var mina = room.Enter();
        Assert.Equal((false, null), (mina.Runner().showGui, mina.Runner().Find<LatencyReadout>()));
        Assert.Equal(Refusal, mina.Ask(new BenchmarkSpawnMessage { playerCount = 2000 }));
        Assert.Equal(Refusal, mina.Ask(new BenchmarkHardStressMessage { enabled = true }));
        Assert.Empty(mina.Bots());

        // The client may still press start. The refusal must end the run within the second and
        // leave no tiers, instead of letting it measure an empty room.
        mina.Do(mina.Runner().RunFullBenchmark);
        room.Seconds(1);
        Assert.Equal((false, $"Client benchmark finished with no tiers.\n{Refusal}"), (mina.Runner().IsRunning, mina.Runner().Status));
    }

    [Fact]
    public void A_test_goes_on_when_no_bots_come_and_its_report_says_so()
    {
        using var room = LoadTestKit.NewRoom();
        var mina = room.Enter();
        var runner = mina.Runner().Hurry();
        // Only the server loses its template. The client cannot know that and goes through its
        // steps, so the reason must reach its status.
        room.Server.Runner().botTemplate = null;
        mina.Do(() => runner.RunSingleBenchmark(5));
        room.Until(() => !runner.IsRunning);
        Assert.EndsWith(MissingTemplate, runner.Status);
        Assert.Contains("<h2>5 Players</h2>", File.ReadAllText(runner.LastReportPath!));
    }

    [Fact]
    public void Bots_leave_with_the_client_that_asked_for_them()
    {
        using var room = LoadTestKit.NewRoom();
        var (mina, jonas) = (room.Enter("Mina"), room.Enter("Jonas"));
        mina.Ask(new BenchmarkSpawnMessage { playerCount = 10 });
        Assert.Equal(8, jonas.Bots().Count);
        mina.Kill();
        // The guest was killed without taking leave, so the server may need a while to notice the
        // loss. Up to 60 seconds are allowed for it.
        room.Until(() => jonas.Bots().Count == 0, mostSeconds: 60);
    }

    [Fact]
    public void A_number_that_is_none_or_far_too_large_does_not_reach_the_others()
    {
        using var room = LoadTestKit.NewRoom();
        var mina = room.Enter();
        mina.Ask(new BenchmarkSpawnMessage { playerCount = 3 });
        // Sent without Ask, because what counts here is the line in the server's log and not an
        // answer.
        mina.Do(() => NetworkClient.Send(new BenchmarkHardStressMessage { enabled = true, enableMovement = true, moveSpeed = float.NaN }));
        room.Seconds(1);
        Assert.True(room.Logged("with a number that is none"));
        // The largest float is a proper number and passes the check that stops NaN, so it has to
        // be held back by a limit.
        mina.Ask(new BenchmarkHardStressMessage
        {
            enabled = true,
            enableMovement = true,
            moveSpeed = float.MaxValue,
            boundsRadius = float.MaxValue,
            syncInterval = 0.033f,
        });
        room.Seconds(5);
        // NaN would fail here as well, since it sorts below 0.
        Assert.All(mina.Bots(), bot => Assert.InRange(bot.Transform.Position.Length(), 0, 600));
    }

    [Fact]
    public void Answers_tell_what_was_asked_for()
    {
        using var room = LoadTestKit.NewRoom();
        var mina = room.Enter();
        // The rate was not given and is therefore 0; the answer repeats it as it is.
        Assert.Equal("Server: stress voice ON (0 pkt/s per bot).", mina.Ask(new BenchmarkVoiceLoadMessage { enabled = true }));
        Assert.Equal("Server: stress voice OFF.", mina.Ask(new BenchmarkVoiceLoadMessage()));
        // An interval of 0 would mean an endless rate. The answer shows 1000 Hz, which is an
        // interval of one millisecond. The 30% and 35% come from the default settings.
        var meeting = MeetingSimulationSettings.Default10SitStyle with { SyncInterval = 0 };
        Assert.Equal("Server: meeting sim ON (~30% speakers, ~35% walkers, 1000 Hz).", mina.Ask(MeetingSettingsToMessage(true, meeting)));
        Assert.Equal("Server: meeting sim OFF.", mina.Ask(MeetingSettingsToMessage(false, meeting)));
        // 16 bone transforms are asked for but their switch is not set, so the answer says 0. The
        // voice rate is named even though voice is off.
        Assert.Equal("Server: HARD stress ON (move=ON, voice=OFF @50pps, bones=0, 4.5m/s).", mina.Ask(new BenchmarkHardStressMessage
        {
            enabled = true,
            enableMovement = true,
            moveSpeed = 4.5f,
            voicePacketsPerSecond = 50,
            boneNetworkTransformCount = 16,
        }));
        Assert.Equal("Server: HARD stress OFF.", mina.Ask(new BenchmarkHardStressMessage()));
    }

    /// <summary>
    /// Writes the message alone, without the header that tells its type on the wire.
    /// </summary>
    private static string Hex<T>(T message) where T : struct, INetworkMessage<T>
    {
        var writer = new MessageWriter();
        message.Write(writer);
        return Convert.ToHexString(writer.Written);
    }
}
