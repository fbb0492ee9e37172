using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Slides from one section of the settings to another. Two containers take turns: the new section comes in the one that
/// does not hold the old.
/// </summary>
public sealed class SettingPanelManager : Behaviour
{
    private static readonly NameHash Left = "Left", Right = "Right", IsRight = "IsRight";

    /// <summary>The first one is shown at the start, in the right container.</summary>
    public List<SceneObject> panels = [];

    /// <summary>In the order of the panels; that of the shown one is marked.</summary>
    public List<Button> sectionButtons = [];

    /// <summary>Has to call <see cref="OnTransitionComplete"/> at the end of each slide.</summary>
    public Animator? animator;
    public Transform? leftContainer, rightContainer;

    private SceneObject? currentPanel, incomingPanel;

    private bool IsAnimating => incomingPanel != null;

    public bool CanShow(int panelIndex) =>
        !IsAnimating && panelIndex >= 0 && panelIndex < panels.Count && panels[panelIndex] != currentPanel;

    public void Show(int panelIndex)
    {
        if (!CanShow(panelIndex) || animator == null) return;
        var isRight = animator.GetBool(IsRight);
        PrepareIncoming(panels[panelIndex], isRight ? rightContainer : leftContainer);
        animator.SetTrigger(isRight ? Left : Right);
        animator.SetBool(IsRight, !isRight);
        Mark(panelIndex);
    }

    public void OnTransitionComplete()
    {
        if (!IsAnimating) return;
        currentPanel?.ActiveSelf = false;
        (currentPanel, incomingPanel) = (incomingPanel, null);
    }

    protected override void OnStarted()
    {
        currentPanel = panels[0];
        Mark(0);
    }

    private void PrepareIncoming(SceneObject panel, Transform? container)
    {
        incomingPanel = panel;
        panel.Transform.SetParent(container, keepWorldPose: false);
        if (panel.Transform is RectTransform rect)
        {
            (rect.AnchorMin, rect.AnchorMax) = (Vector2.Zero, Vector2.One);
            (rect.OffsetMin, rect.OffsetMax) = (Vector2.Zero, Vector2.Zero);
        }
        panel.ActiveSelf = true;
    }

    private void Mark(int panelIndex)
    {
        foreach (var (index, button) in sectionButtons.Index())
            (button.NormalColor, button.TextColor) = index == panelIndex ? (Theme.Raised, Theme.Accent) : (Color.Clear, Color.Clear);
    }
}
