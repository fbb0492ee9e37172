/*
 * Checks which recordings sound, and when, as Lua starts and stops the spoken tutorial through
 * TutorialVoices or the methods on self. Stage builds a scene with one player and its tasks,
 * frames of 0.02 seconds move the time, and Heard names the clips that are playing at that moment.
 */
using Kovra.Engine;

namespace Kovra.Tests.Scripting;

public sealed class TutorialVoiceTest
{
    private const string Playing = "[TutorialTaskVoicePlayer] Playing task ";

    [Fact]
    public void The_task_follows_the_welcome_after_a_pause_unless_it_is_stopped()
    {
        using var stage = Stage(welcome: Recording("welcome", seconds: 1));
        Scripts.Run("TutorialVoices:PlayWelcomeThenTask(1)");
        // 60 frames are 1.2 seconds: the welcome of one second is over and the pause still runs.
        // At 75 frames, or 1.5 seconds, the task must have begun.
        stage.Frames(60);
        Assert.Empty(Heard());
        stage.Frames(15);
        Assert.Equal(["one"], Heard());
        Assert.Equal(1, stage.Log.Count($"{Playing}1 (Fuel)"));

        Scripts.Run("self:PlayWelcomeThenTaskVoice(2)");
        Assert.Equal(["welcome"], Heard());
        Scripts.Run("self:StopTaskVoice()");
        // Two seconds, well past the moment at which task 2 would have followed, so stopping must
        // cancel the waiting task too.
        stage.Frames(100);
        Assert.Empty(Heard());
    }

    [Fact]
    public void One_task_is_spoken_at_a_time_and_does_not_begin_anew_while_it_lasts()
    {
        using var stage = Stage(welcome: null);
        Scripts.Run("TutorialVoices:PlayWelcomeThenTask(1) TutorialVoices:Play(1) TutorialVoices:Play(0)");
        Assert.Equal(1, stage.Log.Count(Playing));
        Scripts.Run("TutorialVoices:Stop() TutorialVoices:Play(1) self:PlayTaskVoice(2)");
        Scripts.Run("TutorialVoices:Play(7) TutorialVoices:PlayWelcome()");
        // One line from the first run, one for task 1 begun anew after Stop, and one for task 2,
        // whose later entry wins over the earlier.
        Assert.Equal(3, stage.Log.Count(Playing));
        Assert.Equal(["later two"], Heard());
        Assert.All(["Duplicate taskId 2", "No voice configured for task 7.", "No welcome clip configured."],
            line => Assert.NotEqual(0, stage.Log.Count(line)));
    }

    [Fact]
    public void A_second_player_goes_and_the_first_begins_by_itself_when_told_to()
    {
        using var stage = Stage(welcome: null, playsFirst: true);
        new SceneObject("Second").Add<TutorialTaskVoicePlayer>();
        stage.Frames();
        Assert.Equal("Voice-over", Assert.Single(Search.All<TutorialTaskVoicePlayer>()).Name);
        Assert.Equal(["one"], Heard());
    }

    private static ScriptStage Stage(SoundClip? welcome, bool playsFirst = false) => new(make: () =>
    {
        var player = new SceneObject("Voice-over").Add<TutorialTaskVoicePlayer>();
        player.welcomeClip = welcome;
        player.playOnAwakeForFirstTask = playsFirst;
        player.taskVoices =
        [
            new() { taskId = 1, label = "Fuel", clip = Recording("one") },
            new() { taskId = 2, clip = Recording("two") },
            new() { taskId = 2, clip = Recording("later two"), audioSource = new SceneObject("Speaker").Add<SoundSource>() },
        ];
    });

    private static SoundClip Recording(string name, int seconds = 5) => new(name, new float[seconds * 8000], channels: 1, rate: 8000);

    private static IEnumerable<string> Heard() =>
        Search.All<SoundSource>().Where(source => source.IsPlaying).Select(source => source.Clip!.Name);
}
