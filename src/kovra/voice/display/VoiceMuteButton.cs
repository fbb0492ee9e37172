using Kovra.Engine;

/// <summary>Mutes and unmutes the person at this client. It shows what the server says, however the change came about.</summary>
[Requires(typeof(Button))]
public sealed class VoiceMuteButton : FollowsLanguage
{
    public Picture? openIcon, mutedIcon;

    private bool _showsMuted;

    private static bool IsMuted => NetworkVoiceChat.Local is { IsMuted: true };

    protected override void OnStarted() => Find<Button>()!.Clicked.AddListener(() => NetworkVoiceChat.Local?.CmdSetMute(!IsMuted));

    protected override void Tick()
    {
        if (_showsMuted != IsMuted) Apply();
    }

    protected override void Apply()
    {
        _showsMuted = IsMuted;
        var button = Find<Button>()!;
        button.Text = Texts.Of(_showsMuted ? "Unmute" : "Mute");
        button.Icon = _showsMuted ? mutedIcon : openIcon;
        button.Look = _showsMuted ? ButtonLook.Danger : ButtonLook.Normal;
    }
}
