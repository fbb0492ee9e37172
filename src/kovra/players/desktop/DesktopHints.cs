using Kovra.Engine;

/// <summary>
/// The hints at the foot of the screen. They can be pressed in place of their keys, so that a finger finds the way out of a
/// room too.
/// </summary>
public sealed class DesktopHints : Behaviour
{
    public Button? helpButton, tabletButton;

    /// <summary>The keys of the two buttons. While somebody writes, they are letters until Escape.</summary>
    public Label?[] keys = [];

    /// <summary>In a cinema's seat the tablet stays away, and with it the usual way to mute.</summary>
    public SceneObject[] cinemaHints = [];

    private Windows_InfoPanelToggle? _help;
    private Windows_NetworkCharacterController? _player;
    private bool _showsEscape;
    private string[] _keyNames = [];

    protected override void OnStarted()
    {
        _help = Find<Windows_InfoPanelToggle>();
        _player = SceneObject.FindInParents<Windows_NetworkCharacterController>();
        if (_help != null) helpButton?.Clicked.AddListener(_help.Toggle);
        if (_player != null) tabletButton?.Clicked.AddListener(_player.ToggleTablet);
        // The help would lie over its buttons, the way out of the room among them.
        _player?.TabletVisibilityChanged.AddListener(isOut =>
        {
            if (isOut) _help?.Close();
        });
        _keyNames = [.. keys.Select(key => key?.Text ?? "")];
    }

    protected override void LateTick()
    {
        tabletButton?.SceneObject.ActiveSelf = _player is { HasTabletKey: true };
        foreach (var hint in cinemaHints) hint.ActiveSelf = _player is { HasTabletKey: false, View360: not { isActive: true } };
        ShowEscape(WindowsInputGate.IsTypingInUI());
    }

    private void ShowEscape(bool isNeeded)
    {
        if (isNeeded == _showsEscape) return;
        _showsEscape = isNeeded;
        foreach (var (key, name) in keys.Zip(_keyNames)) key?.Text = isNeeded ? $"Esc, {name}" : name;
    }
}
