/*
 * Compares the local voice's mute and microphone state with what was last painted on each tick,
 * and repaints the sign and words only when they differ.
 */
using Kovra.Engine;

/// <summary>The face of the tablet's mute button. It shows what the server says, however the change came about.</summary>
public sealed class VoiceMuteButton : FollowsLanguage
{
    public Image? sign;
    public Label? words;
    public Picture? openIcon, mutedIcon;

    private (bool IsMuted, bool HasMicrophone) _shown;

    /// <summary>
    /// Without a local voice this counts as unmuted with a microphone, so the button reads "Mute"
    /// and not "No mic".
    /// </summary>
    private static (bool IsMuted, bool HasMicrophone) Present =>
        NetworkVoiceChat.Local is { } voice ? (voice.IsMuted, voice.HasMicrophone) : (false, true);

    protected override void Tick()
    {
        if (_shown != Present) Apply();
    }

    protected override void Apply()
    {
        _shown = Present;
        // Muted is matched first: a muted user without a microphone sees "Unmute".
        var (text, icon, color) = _shown switch
        {
            { IsMuted: true } => ("Unmute", mutedIcon, Theme.Danger),
            { HasMicrophone: false } => ("No mic", mutedIcon, Theme.WarmAccent),
            _ => ("Mute", openIcon, Theme.Accent),
        };
        words?.Text = Texts.Of(text);
        sign?.Picture = icon;
        sign?.Color = color;
    }
}
