/*
 * Checks the load test's bots from both ends: the server's copies, which do the moving, and the
 * copies, voice packets and bytes that reach a guest. In each test Mina enters a room and uses Ask
 * to send the server messages that spawn bots and switch their voices, meeting or stress on and
 * off. Game time then passes, and positions or counters are compared with those from before. She
 * is included in playerCount, so there is one bot fewer than it says.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using static NetworkRoomLoadTestRunner;

namespace Kovra.Tests.LoadTest;

/// <summary>Bots, as the server moves them and as a guest sees and hears them.</summary>
public sealed class LoadTestBotTest
{
    [Fact]
    public void A_bot_wanders_at_its_pace_and_its_copy_follows_on_two_legs()
    {
        using var room = LoadTestKit.NewRoom();
        var mina = room.Enter();
        mina.Ask(new BenchmarkSpawnMessage { playerCount = 2 });
        var bot = room.Server.Bots().Single();
        var (origin, last) = (bot.Transform.Position, bot.Transform.Position);
        var farthest = 0f;
        for (var second = 0; second < 40; second++)
        {
            // Distance is taken in a straight line once a second, so a turn or a pause only makes
            // it shorter; hence just the upper limit says something about the pace.
            room.Seconds(1);
            // The last bit of its way to a goal is one step.
            Assert.InRange(Vector3.Distance(bot.Transform.Position, last), 0, 2.55f + bot.waypointReachDistance);
            last = bot.Transform.Position;
            farthest = Math.Max(farthest, Vector3.Distance(last, origin));
        }
        // Of the 25 metres around its start; the half second of the answer has led it away from there already.
        Assert.InRange(farthest, 2, 26.4f);
        var copy = mina.Copy(bot);
        Assert.InRange(Vector3.Distance(copy.Transform.Position, bot.Transform.Position), 0, 1);
        Assert.True(copy.SceneObject.FindInChildren<AvatarWalkAnimation>()!.IsWalking);
        Assert.Contains(copy.SceneObject.FindAllInChildren<SkinnedMeshRenderer>(), skin => skin is { IsActive: true, Mesh: not null });
    }

    [Fact]
    public void In_a_meeting_bots_keep_their_seats_look_around_and_speak_by_turns()
    {
        using var room = LoadTestKit.NewRoom();
        var mina = room.Enter();
        mina.Ask(new BenchmarkSpawnMessage { playerCount = 4 });
        // Nobody walks and everybody takes turns of one second of speech and one of silence, so
        // each bot speaks for about half of the time.
        var meeting = MeetingSimulationSettings.Default10SitStyle with
        {
            MoveActiveRatio = 0,
            ActiveSpeakerRatio = 1,
            TalkMinSeconds = 1,
            TalkMaxSeconds = 1,
            SilentMinSeconds = 1,
            SilentMaxSeconds = 1,
        };
        mina.Ask(MeetingSettingsToMessage(true, meeting));
        var bots = room.Server.Bots();
        var seats = bots.ConvertAll(bot => bot.Transform.Position);
        var heard = Heard(mina);
        room.Seconds(20);
        Assert.Equal(seats, bots.ConvertAll(bot => bot.Transform.Position));
        Assert.All(bots, bot => Assert.InRange(Rotation.Difference(0, bot.Transform.Angles.X), -12.1f, 12.1f));
        // Three bots that speak for 10 of the 20 seconds at 50 packets a second make about 3 *
        // 500; the range allows a fifth less or more.
        Assert.InRange(Heard(mina) - heard, 3 * 400, 3 * 600);

        mina.Ask(MeetingSettingsToMessage(true, meeting with { ActiveSpeakerRatio = 0, MoveActiveRatio = 1, SeatedBetweenWalksMax = 8 }));
        // Read again after the switch to silence, so that the equality at the end means not a
        // single packet in 25 s.
        heard = Heard(mina);
        var farthest = new float[bots.Count];
        for (var frame = 0; frame < 25 * 60; frame++)
        {
            // Looks at every frame, because a bot may be back near its seat when the time is up.
            room.Frames();
            for (var i = 0; i < bots.Count; i++)
                farthest[i] = Math.Max(farthest[i], Vector3.Distance(bots[i].Transform.Position, seats[i]));
        }
        // Everybody must have walked at least 1.75 m from the seat, and nobody more than 5 m.
        Assert.All(farthest, metres => Assert.InRange(metres, 0.35f * 5, 5));
        Assert.Equal(heard, Heard(mina));
    }

    [Theory]
    [InlineData(30, 30)]
    [InlineData(50, 50)]
    [InlineData(60, 50)]
    public void A_voice_keeps_its_rate_if_the_server_is_quick_enough(int framesPerSecond, int packetsPerSecond)
    {
        // A bot sends at most one packet a frame and at most 50 a second: 30 frames give 30
        // packets, and 60 frames still give 50.
        using var room = new TestRoom(settings: static usual => usual with { LoadTest = true }, framesPerSecond: framesPerSecond);
        var mina = room.Enter();
        mina.Ask(new BenchmarkSpawnMessage { playerCount = 2 });
        mina.Ask(new BenchmarkVoiceLoadMessage { enabled = true });
        var heard = Heard(mina);
        room.Seconds(10);
        Assert.InRange(Heard(mina) - heard, 10 * packetsPerSecond - 2, 10 * packetsPerSecond + 2);
    }

    [Fact]
    public void A_bot_is_heard_as_a_steady_tone()
    {
        using var room = LoadTestKit.NewRoom();
        // Naming an output is what opens the sound in her world; without it there would be nothing
        // to listen to.
        var mina = room.Enter("Mina", settings: usual => usual with { Sound = "heard.wav" });
        var ears = new Ears(room, mina);
        mina.Ask(new BenchmarkSpawnMessage { playerCount = 2 });
        Assert.False(ears.HearAnything());
        mina.Ask(new BenchmarkVoiceLoadMessage { enabled = true });
        // Longer than the second that goes round.
        var (left, _, quietest) = ears.Listen(2.5f);
        Assert.InRange(left, 0.03f, 0.08f);
        // A gap where the tone starts over would pull the quietest part far below the level of the
        // whole.
        Assert.True(quietest > left / 2, $"The tone breaks off: {quietest} of {left}.");
        // A message with nothing set has enabled false, and so switches the voices off.
        mina.Ask(new BenchmarkVoiceLoadMessage());
        Assert.False(ears.HearAnything());
    }

    [Fact]
    public void A_hard_test_swings_parts_whose_traffic_reaches_the_clients()
    {
        using var room = LoadTestKit.NewRoom();
        var mina = room.Enter();
        // Makes five bots with 16 swinging parts each, so 80 parts send their own updates once the
        // stress is on.
        mina.Ask(new BenchmarkSpawnMessage { playerCount = 6, boneNetworkTransformCount = 16 });
        var before = BytesOfASecond();
        mina.Ask(new BenchmarkHardStressMessage { enabled = true, enableMovement = true, enableBoneStress = true, syncInterval = 0.033f });
        Assert.True(BytesOfASecond() > 4 * before);
        mina.Ask(new BenchmarkHardStressMessage { syncInterval = 0.033f });
        room.Seconds(1);
        // Falls below the first reading because enableMovement is now off too, while at the start
        // the bots were wandering.
        Assert.True(BytesOfASecond() < before);

        // The counter only grows, so two readings a second apart are subtracted. Each call
        // therefore moves the game on by a second.
        long BytesOfASecond()
        {
            var bytes = mina.Do(() => NetworkClient.BytesReceived);
            room.Seconds(1);
            return mina.Do(() => NetworkClient.BytesReceived) - bytes;
        }
    }

    /// <summary>
    /// Counts from the start of the person's world, so tests compare two readings. Do makes sure
    /// that it is read in that world and not in the current one.
    /// </summary>
    private static long Heard(Person person) => person.Do(() => NetworkLoadTestBot.VoicePacketsHeard);
}
