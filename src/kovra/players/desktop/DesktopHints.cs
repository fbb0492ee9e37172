using Kovra.Engine;

/// <summary>
/// The hints at the foot of the screen. They can be pressed in place of their keys, so that a finger finds the way out of a
/// room too, and they tell how to get back a pointer that tablet or laser have taken away with them.
/// </summary>
public sealed class DesktopHints : Behaviour
{
    public Button? helpButton, tabletButton;
    public SceneObject? pointerHint;

    protected override void OnStarted()
    {
        if (Find<Windows_InfoPanelToggle>() is { } help) helpButton?.Clicked.AddListener(help.Toggle);
        if (SceneObject.FindInParents<Windows_NetworkCharacterController>() is { } player)
            tabletButton?.Clicked.AddListener(player.CmdToggleTablet);
    }

    protected override void LateTick() =>
        pointerHint?.ActiveSelf = Screen.Current.CursorLocked && !Input.IsMouseHeld(Windows_NetworkCharacterController.RightButton);
}
