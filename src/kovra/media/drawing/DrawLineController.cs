using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>The pen of a desktop. A key takes it out, and a drag with the left button then draws into the air.</summary>
[Order(AfterPlayer)]
public sealed class DrawLineController : NetworkComponent
{
    /// <summary>The camera has to have turned first.</summary>
    private const int AfterPlayer = 110;
    private const int LeftButton = 0, RightButton = 1;

    /// <summary>Of the preview. The finished line has that of its template.</summary>
    public Material? lineMaterial;

    /// <summary>Metres, like the two that follow.</summary>
    public float lineWidth = 0.02f;
    public float drawDistance = 2;
    public float minPointDistance = 0.01f;
    public string drawLineTemplateName = "DrawLineObject";
    public Camera? playerCamera;

    private readonly PenStroke _stroke = new("PreviewLine", "❌ NetworkObjectSpawner instance not found! Make sure it exists in the scene.");
    private Camera? mainCamera;
    private Windows_InteractionSystem? _hand;

    [NotInScenes] public bool IsDrawingModeEnabled { get; private set; }
    public bool IsCurrentlyDrawing => _stroke.IsInProgress;

    /// <summary>It is out, and the mouse does not work the tablet or a held thing instead.</summary>
    public bool IsInHand =>
        IsDrawingModeEnabled && _hand is not ({ IsHoldingObject: true } or { characterController.IsTabletVisible: true });

    /// <summary>Through the mouse pointer.</summary>
    public Ray? PointerRay => mainCamera.OrNone()?.ScreenRay(Input.MousePosition);

    private Vector3 DrawPosition => PointerRay?.At(drawDistance) ?? default;

    public void SetDrawingMode(bool enabled)
    {
        IsDrawingModeEnabled = enabled;
        if (!enabled) _stroke.Cancel();
    }

    protected override void OnStarted()
    {
        _hand = SceneObject.FindInParents<Windows_InteractionSystem>();
        mainCamera = playerCamera ?? Camera.Main
            ?? SceneObject.FindInParents<Camera>() ?? Transform.Root.SceneObject.FindInChildren<Camera>();
    }

    protected override void Tick()
    {
        if (!IsLocalPlayer) return;
        if (Input.WentDown(Config.penDrawKey)) SetDrawingMode(!IsDrawingModeEnabled);
        if (!IsDrawingModeEnabled || (mainCamera = mainCamera.OrNone() ?? Camera.Main) == null) return;
        var isInHand = IsInHand;
        // Tablet and laser take the pointer away with them, and nobody can draw without it. The right button turns the head.
        if (isInHand && !Input.IsMouseHeld(RightButton)) _hand?.characterController?.ApplyCursorUnlocked();
        if (isInHand && Input.MouseWentDown(LeftButton) && !Input.HasJustGotFocus)
            _stroke.Start(DrawPosition, new PenStroke.Style(lineMaterial, lineWidth, minPointDistance, drawLineTemplateName));
        if (isInHand && Input.IsMouseHeld(LeftButton)) _stroke.Continue(DrawPosition);
        else if (_stroke.IsInProgress) _stroke.Finish();
    }

    protected override void OnDestroyed() => _stroke.Cancel();
}
