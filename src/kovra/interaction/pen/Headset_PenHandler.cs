using System.Numerics;
using Kovra.Engine;

/// <summary>The pen of a headset: it draws from its tip while the trigger is pulled. Only finished strokes leave the client.</summary>
[Order(LaserPointerController.AfterArms)]
public sealed class Headset_PenHandler : HeadsetTool
{
    /// <summary>A trigger that came down with the grip does not draw, unless it stays down for so many seconds.</summary>
    private const float PatienceAfterGrab = 3;

    /// <summary>Of the preview. The finished line has that of its template.</summary>
    public Material? lineMaterial;

    /// <summary>Metres.</summary>
    public float lineWidth = 0.02f;
    public float minPointDistance = 0.005f;
    public string drawLineTemplateName = "DrawLineObject";
    public SceneObject? penObject;
    public Transform? penTip;
    public Transform? penSpawnPoint;

    /// <summary>In the spawn point's space; the second in degrees.</summary>
    public Vector3 spawnPositionOffset, spawnRotationOffset;
    public float triggerThreshold = 0.5f;

    private readonly PenStroke _stroke = new("PenPreviewLine", "[Headset_PenHandler] NetworkObjectSpawner instance not found!");
    private bool drawingInputEnabled;
    private Routine? _waitForPress;

    [NotInScenes] public bool IsToolActive { get; private set; }
    public bool IsCurrentlyDrawing => _stroke.IsInProgress;

    public override bool IsOut => IsToolActive;
    protected override SceneObject? Tool => penObject;
    protected override Transform? SpawnPoint => penSpawnPoint;
    protected override Vector3 FallbackScale => new(0.1f, 0.07120803f, 0.1f);

    private Vector3 TipPosition => (penTip ?? penObject?.Transform)?.Position ?? default;
    private bool IsTriggerDown => GetTriggerValue() >= triggerThreshold;

    public void SetToolActive(bool enabled)
    {
        IsToolActive = enabled;
        if (enabled)
        {
            Recall(spawnPositionOffset, spawnRotationOffset);
            return;
        }
        _stroke.Cancel();
        PutAway();
        HideForOthers();
    }

    public override void ToggleTool() => SetToolActive(!IsToolActive);

    public void UpdateToolActiveState(bool active) => SetToolActive(active);

    // Late, when the pen has followed the hand.
    protected override void LateTick()
    {
        if (!IsToolActive || !IsGrabbed || !drawingInputEnabled) return;
        if (GetTriggerValue() > triggerThreshold)
        {
            if (IsCurrentlyDrawing) _stroke.Continue(TipPosition);
            else _stroke.Start(TipPosition, new PenStroke.Style(lineMaterial, lineWidth, minPointDistance, drawLineTemplateName));
        }
        else if (IsCurrentlyDrawing)
        {
            _stroke.Finish();
            DisableDrawingUntil(WaitForNextTriggerPress());
        }
    }

    protected override void OnDestroyed()
    {
        _stroke.Cancel();
        base.OnDestroyed();
    }

    protected override void OnGrabbed()
    {
        IsToolActive = true;
        // Caught again before it was known for a drop.
        _stroke.Finish();
        DisableDrawingUntil(EnableDrawingAfterDelay());
        Log.Info($"[Headset_PenHandler] Pen grabbed by hand index: {GrabbingHandIndex}");
    }

    protected override void OnReleased()
    {
        drawingInputEnabled = false;
        StopRoutine(_waitForPress);
    }

    protected override void OnDropped() => _stroke.Finish();

    protected override void OnThrownAway()
    {
        IsToolActive = false;
        _stroke.Cancel();
        Log.Info("[Headset_PenHandler] Pen thrown away → deactivated until recalled");
    }

    /// <summary>A throw and a recall reach the others through the pen's own events; this has none.</summary>
    private void HideForOthers()
    {
        if (playerRig?.SceneObject.FindInChildren<LocalObjectVisibilitySync>() is not { } visibility) return;
        if (visibility.localObjects.Find(entry => entry.targetObject == penObject) is { } pen) visibility.HideObject(pen.objectId);
    }

    private void DisableDrawingUntil(IEnumerator<Wait> wait)
    {
        drawingInputEnabled = false;
        StopRoutine(_waitForPress);
        _waitForPress = StartRoutine(wait);
    }

    private IEnumerator<Wait> EnableDrawingAfterDelay()
    {
        var givesUpAt = Time.Now + PatienceAfterGrab;
        do yield return Wait.Frame;
        while (IsTriggerDown && Time.Now < givesUpAt);
        if (!IsTriggerDown) Log.Info("[Headset_PenHandler] Trigger released after grab — ready to draw on next press");
        while (!IsTriggerDown) yield return Wait.Frame;
        drawingInputEnabled = true;
        Log.Info("[Headset_PenHandler] Fresh trigger press detected — drawing enabled");
    }

    private IEnumerator<Wait> WaitForNextTriggerPress()
    {
        while (IsTriggerDown) yield return Wait.Frame;
        while (!IsTriggerDown) yield return Wait.Frame;
        drawingInputEnabled = true;
    }
}
