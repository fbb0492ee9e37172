using Kovra.Engine;

/// <summary>
/// Moves the hints of a canvas into the middle of what the open help leaves free. Persian ones are wide enough to lie over it,
/// and whoever asks how to put a thing down needs both.
/// </summary>
public sealed class BesideHelp : Behaviour
{
    private Windows_InfoPanelToggle? _help;
    private float _shift;

    protected override void OnStarted() =>
        _help = SceneObject.FindInParents<Windows_NetworkCharacterController>()?.SceneObject.FindInChildren<Windows_InfoPanelToggle>();

    protected override void LateTick()
    {
        var shift = _help is { IsOpen: true, infoPanel.Transform: RectTransform panel } ? (panel.AnchoredPosition.X + panel.Size.X) / 2 : 0;
        if (shift == _shift) return;
        foreach (var hint in Transform.Children.OfType<RectTransform>())
            hint.AnchoredPosition = hint.AnchoredPosition with { X = shift };
        _shift = shift;
    }
}
