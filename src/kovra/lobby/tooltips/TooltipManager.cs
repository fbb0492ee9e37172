using System.Numerics;
using Kovra.Engine;

/// <summary>Shows the one tooltip of its canvas beside the mouse. Its delays are real time.</summary>
public sealed class TooltipManager : Behaviour
{
    private static readonly NameHash ShowTrigger = "Show", HideTrigger = "Hide";
    private static TooltipManager? _instance;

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

    private RectTransform? _canvasRect;
    private Routine? _showRoutine, _hideRoutine;
    private bool _isVisible;

    public static TooltipManager? Instance => _instance.OrNone();

    /// <summary>A negative delay stands for <see cref="showDelay"/>.</summary>
    public void Show(string text, float delay = -1)
    {
        CancelRoutines();
        _showRoutine = StartRoutine(ShowRoutine(text, delay < 0 ? showDelay : delay));
    }

    /// <summary>A negative delay stands for <see cref="hideDelay"/>.</summary>
    public void Hide(float delay = -1)
    {
        CancelRoutines();
        // Triggers also call when they are switched off together with the whole scene.
        if (IsActive) _hideRoutine = StartRoutine(HideRoutine(delay < 0 ? hideDelay : delay));
    }

    /// <summary>At once, without fading.</summary>
    public void ForceHide()
    {
        CancelRoutines();
        _isVisible = false;
        tooltipAnimator?.ResetTrigger(ShowTrigger);
        tooltipAnimator?.ResetTrigger(HideTrigger);
        tooltipPanel?.SceneObject.ActiveSelf = false;
    }

    protected override void OnCreated() => SceneSingleton.Register(ref _instance, this);

    protected override void OnStarted()
    {
        _canvasRect = (SceneObject.FindInParents<Canvas>() ?? Search.First<Canvas>())?.Transform as RectTransform;
        tooltipPanel?.SceneObject.ActiveSelf = false;
    }

    protected override void Tick()
    {
        if (_isVisible && followCursor) UpdatePosition();
    }

    private void CancelRoutines()
    {
        StopRoutine(_showRoutine);
        StopRoutine(_hideRoutine);
    }

    private IEnumerator<Wait> ShowRoutine(string text, float delay)
    {
        if (delay > 0) yield return Wait.RealSeconds(delay);
        descriptionText?.Text = text;
        tooltipPanel?.SceneObject.ActiveSelf = true;
        tooltipPanel?.LayOutNow();
        UpdatePosition();
        Switch(from: HideTrigger, to: ShowTrigger);
        _isVisible = true;
    }

    private IEnumerator<Wait> HideRoutine(float delay)
    {
        if (delay > 0) yield return Wait.RealSeconds(delay);
        if (!_isVisible) yield break;
        Switch(from: ShowTrigger, to: HideTrigger);
        _isVisible = false;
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
        if (_canvasRect == null || tooltipPanel == null) return;
        var point = _canvasRect.FromScreen(SceneObject.World.Input.MousePosition) + offset;
        tooltipPanel.AnchoredPosition = clampToScreen ? ClampToCanvas(point, _canvasRect.Size, tooltipPanel.Size) : point;
    }

    private Vector2 ClampToCanvas(Vector2 point, Vector2 canvasSize, Vector2 tooltipSize)
    {
        var reach = (canvasSize - tooltipSize) / 2 - new Vector2(screenPadding);
        return Vector2.Min(Vector2.Max(point, -reach), reach);
    }
}
