using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Gives the own player in a headset the room's clipboard: a button brings it before the eyes and puts it away, and a hand can take
/// it and leave it in the air. Nobody else sees it.
/// </summary>
public sealed class Headset_GeneratorTaskListHandler : NetworkComponent
{
    public const string DefaultClipboardName = "ClipBoard";

    private const string Prefix = "[Headset_GeneratorTaskListHandler] ";

    /// <summary>Metres along each side of a clipboard that shows nothing to measure.</summary>
    private const float UsualSide = 0.3f;

    public string clipboardObjectName = DefaultClipboardName;

    /// <summary>On the player. A shown clipboard stays there until a hand takes it.</summary>
    public Transform? taskListSpawnPoint;

    /// <summary>In the spawn point's space, and degrees.</summary>
    public Vector3 spawnPositionOffset, spawnRotationOffset;

    /// <summary>Otherwise it is turned as the spawn point is.</summary>
    public bool facePlayerCamera = true;
    public bool useRightControllerAButton = true;

    private SceneObject? _taskListInstance;
    private GrabInteractable? _grabInteractable;
    private Headset_NetworkPlayerRig? _playerRig;
    private Vector3 _savedWorldScale;
    private bool _followSpawnPoint;

    public bool IsTaskListReady => _taskListInstance.Exists();
    [NotInScenes] public bool IsTaskListVisible { get; private set; }

    private Transform? Eyes => _playerRig?.localPlayer?.cameraAnchor;

    public void ToggleTaskList()
    {
        if (!IsLocalPlayer || !TryAssignSceneClipboard()) return;
        if (IsTaskListVisible) HideTaskList();
        else ShowTaskList();
    }

    public void ShowTaskList()
    {
        if (!IsLocalPlayer || !TryAssignSceneClipboard()) return;
        DockToSpawnPoint();
        _taskListInstance!.ActiveSelf = true;
        IsTaskListVisible = true;
        var clipboard = _taskListInstance.Transform;
        GeneratorPlatformTaskListUI.Instance?.RegisterHeadsetChecklist(clipboard,
            GeneratorPlatformTaskListUI.FindChecklistContentRoot(clipboard));
    }

    public void AttachToSpawnPoint() => ShowTaskList();

    public void HideTaskList()
    {
        if (!IsLocalPlayer) return;
        _followSpawnPoint = IsTaskListVisible = false;
        _taskListInstance.OrNone()?.ActiveSelf = false;
        GeneratorPlatformTaskListUI.Instance?.UnregisterHeadsetChecklist();
    }

    protected override void OnStarted()
    {
        _playerRig = SceneObject.FindInParents<Headset_NetworkPlayerRig>(alsoInactive: true);
        if (IsLocalPlayer && TryAssignSceneClipboard()) HideTaskList();
    }

    protected override void Tick()
    {
        // On a seat, the button is for standing up.
        var isAsked = useRightControllerAButton && IsLocalPlayer && Headset.Current.Right.Primary.WentDown;
        if (isAsked && _playerRig?.networkSit == null) ToggleTaskList();
    }

    protected override void LateTick()
    {
        if (_followSpawnPoint && IsTaskListVisible && _taskListInstance.Exists()) ApplySpawnPose(_taskListInstance.Transform);
    }

    protected override void OnDestroyed()
    {
        if (!_taskListInstance.Exists()) return;
        _grabInteractable?.SelectEntered.RemoveListener(OnGrabbed);
        GeneratorPlatformTaskListUI.Instance?.UnregisterHeadsetChecklist();
        // After a lost connection the user gets a new player, which looks for a clipboard that is shown.
        if (!_taskListInstance.IsBeingDestroyed) _taskListInstance.ActiveSelf = true;
    }

    // ---- the clipboard of the scene ----

    private bool TryAssignSceneClipboard()
    {
        if (_taskListInstance.Exists()) return true;
        if (string.IsNullOrWhiteSpace(clipboardObjectName)) clipboardObjectName = DefaultClipboardName;
        if (Search.ByName(clipboardObjectName) is not { } clipboard)
        {
            Log.Warning($"{Prefix}Scene object '{clipboardObjectName}' not found.");
            return false;
        }
        if (taskListSpawnPoint == null)
        {
            Log.Warning($"{Prefix}Assign Task List Spawn Point in the inspector.");
            return false;
        }
        _taskListInstance = clipboard;
        _savedWorldScale = clipboard.Transform.WorldScale;
        MakeGrabbable(clipboard);
        foreach (var canvas in clipboard.FindAllInChildren<Canvas>(alsoInactive: true))
            if (canvas.Mode == CanvasMode.World && Eyes?.Find<Camera>() is { } camera) canvas.Camera = camera;
        return true;
    }

    private void MakeGrabbable(SceneObject clipboard)
    {
        var body = clipboard.FindOrAdd<RigidBody>();
        (body.IsKinematic, body.UsesGravity) = (true, false);
        if (clipboard.Find<Collider>() == null) AddCollider(clipboard);

        _grabInteractable = clipboard.FindOrAdd<GrabInteractable>();
        _grabInteractable.TracksScale = _grabInteractable.ThrowsOnRelease = false;
        _grabInteractable.SelectEntered.AddListener(OnGrabbed);
    }

    private static void AddCollider(SceneObject clipboard)
    {
        var parts = clipboard.FindAllInChildren<Renderer>(alsoInactive: true).Select(part => part.Bounds).ToList();
        var bounds = parts.Count > 0
            ? parts.Aggregate((all, part) => all.Including(part))
            : new Bounds(clipboard.Transform.Position, new Vector3(UsualSide / 2));
        var box = clipboard.Add<BoxCollider>();
        box.Center = clipboard.Transform.ToLocalPoint(bounds.Center);
        box.Size = bounds.Size.LengthSquared() < 0.001f ? new Vector3(UsualSide) : bounds.Size;
        // A solid one would push whoever carries it before them.
        box.IsTrigger = true;
    }

    // ---- where it is ----

    private void DockToSpawnPoint()
    {
        var clipboard = _taskListInstance!.Transform;
        clipboard.SetParent(null);
        ApplySpawnPose(clipboard);
        clipboard.LocalScale = _savedWorldScale;
        foreach (var canvas in clipboard.SceneObject.FindAllInChildren<Canvas>(alsoInactive: true)) canvas.LayOutNow();
        _followSpawnPoint = true;
    }

    private void ApplySpawnPose(Transform clipboard)
    {
        var position = taskListSpawnPoint!.ToWorldPoint(spawnPositionOffset);
        var toEyes = facePlayerCamera && Eyes is { } eyes ? (eyes.Position - position).Level() : default;
        var rotation = toEyes.LengthSquared() < 0.0001f ? taskListSpawnPoint.WorldRotation : Rotation.Looking(toEyes);
        clipboard.SetPose(position, rotation * Rotation.FromAngles(spawnRotationOffset));
    }

    // For good: it stays where the hand leaves it, until it is called again.
    private void OnGrabbed(InteractionEvent happened) => _followSpawnPoint = false;
}
