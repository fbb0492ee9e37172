using Kovra.Engine;

/// <summary>The face of the tablet's mute button. It shows what the server says, however the change came about.</summary>
public sealed class VoiceMuteButton : FollowsLanguage
{
    public Image? sign;
    public Label? words;
    public Picture? openIcon, mutedIcon;

    private bool _showsMuted;

    private static bool IsMuted => NetworkVoiceChat.Local is { IsMuted: true };

    protected override void Tick()
    {
        if (_showsMuted != IsMuted) Apply();
    }

    protected override void Apply()
    {
        _showsMuted = IsMuted;
        words?.Text = Texts.Of(_showsMuted ? "Unmute" : "Mute");
        sign?.Picture = _showsMuted ? mutedIcon : openIcon;
        sign?.Color = _showsMuted ? Theme.Danger : Theme.Accent;
    }
}
