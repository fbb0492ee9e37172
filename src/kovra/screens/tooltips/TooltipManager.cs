using System.Numerics;
using Kovra.Engine;

/// <summary>Shows the one tooltip of its canvas beside the mouse. Its delays are real time.</summary>
public sealed class TooltipManager : Behaviour
{
    private static readonly NameHash ShowTrigger = "Show", HideTrigger = "Hide";

    /// <summary>A child of the canvas, with anchors and pivot in the middle.</summary>
    public RectTransform? tooltipPanel;
    public Label? descriptionText;

    /// <summary>With the triggers "Show" and "Hide".</summary>
    public Animator? tooltipAnimator;

    /// <summary>From the mouse to the middle of the tooltip.</summary>
    public Vector2 offset = new(15, -15);
    public bool followCursor = true;
    public bool clampToScreen = true;
    public float screenPadding = 10;
    public float showDelay = 0.3f, hideDelay;

    private RectTransform? canvasRect;
    private Routine? showRoutine, hideRoutine;
    private bool isVisible;

    public static TooltipManager? Instance => SceneSingleton.Get<TooltipManager>();

    /// <summary>A negative delay stands for <see cref="showDelay"/>.</summary>
    public void Show(string text, float delay = -1)
    {
        CancelRoutines();
        showRoutine = StartRoutine(ShowRoutine(text, delay < 0 ? showDelay : delay));
    }

    /// <summary>A negative delay stands for <see cref="hideDelay"/>.</summary>
    public void Hide(float delay = -1)
    {
        CancelRoutines();
        // Triggers also call when they are switched off together with the whole scene.
        if (IsActive) hideRoutine = StartRoutine(HideRoutine(delay < 0 ? hideDelay : delay));
    }

    /// <summary>At once, without fading.</summary>
    public void ForceHide()
    {
        CancelRoutines();
        isVisible = false;
        tooltipAnimator?.ResetTrigger(ShowTrigger);
        tooltipAnimator?.ResetTrigger(HideTrigger);
        tooltipPanel?.SceneObject.ActiveSelf = false;
    }

    public void CancelShow() => StopRoutine(showRoutine);
    public void CancelHide() => StopRoutine(hideRoutine);

    /// <summary>The panel takes the size of the text at once, so that it can be placed.</summary>
    public void SetContent(string text)
    {
        descriptionText?.Text = text;
        tooltipPanel?.LayOutNow();
    }

    protected override void OnCreated() => SceneSingleton.Register(this);

    protected override void OnStarted()
    {
        canvasRect = (SceneObject.FindInParents<Canvas>() ?? Search.First<Canvas>())?.Transform as RectTransform;
        tooltipPanel?.SceneObject.ActiveSelf = false;
    }

    protected override void Tick()
    {
        if (isVisible && followCursor) UpdatePosition();
    }

    private void CancelRoutines()
    {
        CancelShow();
        CancelHide();
    }

    private IEnumerator<Wait> ShowRoutine(string text, float delay)
    {
        if (delay > 0) yield return Wait.RealSeconds(delay);
        tooltipPanel?.SceneObject.ActiveSelf = true;
        SetContent(text);
        UpdatePosition();
        Switch(from: HideTrigger, to: ShowTrigger);
        isVisible = true;
    }

    private IEnumerator<Wait> HideRoutine(float delay)
    {
        if (delay > 0) yield return Wait.RealSeconds(delay);
        if (!isVisible) yield break;
        Switch(from: ShowTrigger, to: HideTrigger);
        isVisible = false;
        // By the next frame the animator is in the state that fades it out.
        yield return Wait.Frame;
        yield return Wait.RealSeconds(tooltipAnimator?.StateOf()?.Length ?? 0);
        tooltipPanel?.SceneObject.ActiveSelf = false;
    }

    private void Switch(NameHash from, NameHash to)
    {
        tooltipAnimator?.ResetTrigger(from);
        tooltipAnimator?.SetTrigger(to);
    }

    private void UpdatePosition()
    {
        if (canvasRect == null || tooltipPanel == null) return;
        var point = canvasRect.FromScreen(SceneObject.World.Input.MousePosition) + offset;
        tooltipPanel.AnchoredPosition = clampToScreen ? ClampToCanvas(point, canvasRect.Size, tooltipPanel.Size) : point;
    }

    private Vector2 ClampToCanvas(Vector2 point, Vector2 canvasSize, Vector2 tooltipSize)
    {
        var reach = (canvasSize - tooltipSize) / 2 - new Vector2(screenPadding);
        return Vector2.Min(Vector2.Max(point, -reach), reach);
    }
}
