/*
 * Keeps whether the help is open, and starts a fade whenever that changes. The key and the public
 * methods all end in Show, which does nothing until OnCreated has found a panel and its opacity
 * group. IsOpen turns at once, ahead of the fade, so a second press halfway through turns it back.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Fades the panel that explains the keys in and out.</summary>
public sealed class Windows_InfoPanelToggle : Behaviour
{
    public SceneObject? infoPanel;
    public Key toggleKey = Key.C;
    public float fadeDuration = 0.35f;
    public AnimationCurve fadeInCurve = AnimationCurve.EaseInOut(0, 0, 1, 1);
    public AnimationCurve fadeOutCurve = AnimationCurve.EaseInOut(0, 1, 1, 0);

    private OpacityGroup? _canvasGroup;
    private Routine? _fade;

    [NotInScenes] public bool IsOpen { get; private set; }

    public void Toggle() => Show(!IsOpen);

    public void Open() => Show(true);

    public void Close() => Show(false);

    protected override void OnCreated()
    {
        if (infoPanel == null) return;
        EnsureRootCanvasVisible(infoPanel);
        _canvasGroup = infoPanel.FindOrAdd<OpacityGroup>();
        PanelFade.Finish(_canvasGroup, IsOpen);
    }

    protected override void Tick()
    {
        if (Input.WentDown(toggleKey) && NetworkClient.Active && NetworkClient.LocalPlayer != null && !WindowsInputGate.IsTypingInUI())
            Toggle();
    }

    private static void EnsureRootCanvasVisible(SceneObject panel)
    {
        if (panel.FindInParents<Canvas>(alsoInactive: true) is not { } canvas) return;
        canvas.SceneObject.ActiveSelf = true;
        // A squared length below 1e-10 is a scale shorter than 0.00001, at which nothing could be
        // seen. A small one such as 0.01 on each axis gives 0.0003 and is kept.
        if (canvas.Transform.LocalScale.LengthSquared() < 1e-10f) canvas.Transform.LocalScale = Vector3.One;
    }

    private void Show(bool open)
    {
        if (open == IsOpen || _canvasGroup == null) return;
        IsOpen = open;
        if (open)
        {
            EnsureRootCanvasVisible(_canvasGroup.SceneObject);
            _canvasGroup.SceneObject.ActiveSelf = true;
        }
        // Otherwise the old fade and the new one would work on the same group at once.
        StopRoutine(_fade);
        _fade = StartRoutine(PanelFade.Run(_canvasGroup, open, fadeDuration, open ? fadeInCurve : fadeOutCurve));
    }
}
