using Kovra.Scripting;

/// <summary>The global "TutorialVoices". In a room without a voice-over it does nothing.</summary>
public sealed class LuaTutorialVoicesGlobal(Interpreter script) : HostObject(script)
{
    public void PlayWelcome() => TutorialTaskVoicePlayer.FindInScene()?.PlayWelcome();
    public void PlayWelcomeThenTask(int taskId) => TutorialTaskVoicePlayer.FindInScene()?.PlayWelcomeThenTask(taskId);
    public void Play(int taskId) => TutorialTaskVoicePlayer.FindInScene()?.PlayForTask(taskId);
    public void Stop() => TutorialTaskVoicePlayer.FindInScene()?.Stop();

    public override string ToString() => "TutorialVoices";
}
