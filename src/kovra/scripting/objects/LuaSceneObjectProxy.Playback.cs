/*
 * Lets scripts drive the animator, the sound source and the spoken tutorial of a scene object.
 * Animator and sound members look only on the object itself and fall back to a default without the
 * component. The voice-over differs: VoiceOver tries the object first and then the whole scene, so
 * any object can start it.
 */
using Kovra.Engine;
using Kovra.Scripting;

// Animation, sound and the voice-over.
public sealed partial class LuaSceneObjectProxy
{
    public float animSpeed { get => Animation?.Speed ?? 1; set => Animation?.Speed = value; }

    public bool playing => Speaker?.IsPlaying ?? false;
    public float volume { get => Speaker?.Volume ?? 0; set => Speaker?.Volume = value; }
    public float pitch { get => Speaker?.Pitch ?? 1; set => Speaker?.Pitch = value; }
    public bool loop { get => Speaker?.Loop ?? false; set => Speaker?.Loop = value; }
    public bool mute { get => Speaker?.Mute ?? false; set => Speaker?.Mute = value; }

    private Animator? Animation => Live.Find<Animator>();
    private SoundSource? Speaker => Live.Find<SoundSource>();
    /// <summary>
    /// Asks LiveObject and not Live, so a destroyed object raises no error here but leads on to the
    /// player found in the scene.
    /// </summary>
    private TutorialTaskVoicePlayer? VoiceOver => LiveObject?.Find<TutorialTaskVoicePlayer>() ?? TutorialTaskVoicePlayer.FindInScene();

    public void PlayAnim(string state) => Animation?.Play(PlainValues.HashOf(state));

    /// <summary>Fades over. `t` is no time but a share of the length of the present state.</summary>
    public void BlendAnim(string state, float t)
    {
        // Without an animator or a present state the length is 0, and so is the fade.
        var length = Animation?.StateOf()?.Length ?? 0;
        // In a state of 2 s, a `t` of 0.25 fades for 0.5 s. A length that is not finite would give
        // a fade that never ends or is no number, so it becomes 0.
        Animation?.Play(PlainValues.HashOf(state), fadeSeconds: float.IsFinite(length) ? t * length : 0);
    }

    public void SetBool(string p, bool v) => Animation?.SetBool(PlainValues.HashOf(p), v);
    public void SetInt(string p, int v) => Animation?.SetInt(PlainValues.HashOf(p), v);
    public void SetFloat(string p, float v) => Animation?.SetFloat(PlainValues.HashOf(p), v);
    public void SetTrigger(string p) => Animation?.SetTrigger(PlainValues.HashOf(p));
    public void ResetTrigger(string p) => Animation?.ResetTrigger(PlainValues.HashOf(p));
    public bool GetBool(string p) => Animation?.GetBool(PlainValues.HashOf(p)) ?? false;
    public int GetInt(string p) => Animation?.GetInt(PlainValues.HashOf(p)) ?? 0;
    public float GetFloat(string p) => Animation?.GetFloat(PlainValues.HashOf(p)) ?? 0;

    public void Play() => Speaker?.Play();
    public void Stop() => Speaker?.Stop();
    public void Pause() => Speaker?.Pause();
    public void Resume() => Speaker?.Resume();

    public void PlayWelcomeVoice() => VoiceOver?.PlayWelcome();
    public void PlayWelcomeThenTaskVoice(int taskId) => VoiceOver?.PlayWelcomeThenTask(taskId);

    /// <summary>
    /// Unlike the two welcome calls, this and StopTaskVoice do nothing once the object is gone, as
    /// VoiceOver alone would still find a player in the scene.
    /// </summary>
    public void PlayTaskVoice(int taskId)
    {
        if (!IsNull) VoiceOver?.PlayForTask(taskId);
    }

    public void StopTaskVoice()
    {
        if (!IsNull) VoiceOver?.Stop();
    }
}
