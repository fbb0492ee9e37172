using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.UI;

/// <summary>Shows the view of one of the tablet's two cameras, or of one that stands in the room. None draws while it is hidden.</summary>
public sealed class TabletCameraPage : Behaviour
{
    /// <summary>It has no window, so a camera there draws only into a texture.</summary>
    private const int UnseenDisplay = 3;

    /// <summary>Metres of a person that a camera shows at least, above and below the eyes: the face and the shoulders.</summary>
    private const float LeastInView = 0.4f;

    public TextureImage? cameraDisplay;
    public Button? switchButton, addCameraButton;
    public Camera? frontCameraObject, backCameraObject;
    public Transform? cameraListContainer;
    public Template? cameraRowTemplate;

    /// <summary>Stands in the place of the list while that is empty.</summary>
    public SceneObject? noCamerasHint;
    public TabletSpawnPoint? defaultSpawnPoint;
    public int pictureWidth = 1280, pictureHeight = 720;

    private readonly List<SpawnedCameraData> activeCameras = [];
    private readonly Listening _listening = new();
    private SpawnedCameraData? currentlySelectedCamera;
    private TabletCameraApp? _app;
    private bool isFrontActive;
    private int totalCamerasCreated;

    /// <summary>This tablet's own: no other camera of the room draws into it.</summary>
    [NotInScenes] public RenderTexture? View { get; private set; }

    public void RequestNewCamera()
    {
        if (_app == null) return;
        if (activeCameras.Count >= _app.maxCameras)
        {
            Log.Warning($"Maximum limit of {_app.maxCameras} cameras reached!");
            TabletNotice.ShowTrouble("You have {0} cameras. Delete one first.", _app.maxCameras);
            return;
        }
        var place = defaultSpawnPoint?.Place().Position ?? default;
        // It looks at whoever has set it up, and so at those who stand with them.
        var view = Camera.Main is { } eyes ? Rotation.Looking(eyes.Transform.Position - place) : Quaternion.Identity;
        _app.CmdSpawnCamera(place, view);
    }

    public void OnSwitchButtonClicked()
    {
        if (frontCameraObject == null || backCameraObject == null) return;
        isFrontActive = !isFrontActive;
        RouteCameras();
    }

    protected override void OnCreated()
    {
        _app = NetworkClient.LocalPlayer?.SceneObject.FindInChildren<TabletCameraApp>();
        _listening.To(_app?.CameraPlaced, AddCamera);
        _listening.To(_app?.Refused, TabletNotice.ShowRefusal);
        _listening.To(switchButton?.Clicked, OnSwitchButtonClicked);
        _listening.To(addCameraButton?.Clicked, RequestNewCamera);
    }

    protected override void OnEnabled()
    {
        // As the room itself is drawn, or all its shaders would have to be compiled anew.
        View = new RenderTexture(pictureWidth, pictureHeight) { AntiAliasing = Screen.Current.Quality.AntiAliasing };
        cameraDisplay?.Texture = View;
        RouteCameras();
    }

    protected override void OnDisabled()
    {
        View?.Destroy();
        View = null;
        foreach (var entry in activeCameras) Route(entry.cameraComponent, false);
    }

    protected override void OnDestroyed() => _listening.End();

    private void AddCamera(NetworkObject thing)
    {
        var number = ++totalCamerasCreated;
        var row = Rows.Add<CameraListItemUI>(cameraRowTemplate!, cameraListContainer!, $"Camera_{number}", nameof(TabletCameraPage))!;
        var entry = new SpawnedCameraData(thing, thing.SceneObject.FindInChildren<Camera>(alsoInactive: true), row);
        if (entry.cameraComponent is { } camera) SetUp(camera);
        row.selectButton?.Text = Texts.Of("{0}", number);
        row.Setup(() => SelectDynamicCamera(entry), () => DeleteCamera(entry));
        activeCameras.Add(entry);
        SelectDynamicCamera(entry);
    }

    private static void SetUp(Camera camera)
    {
        camera.Display = UnseenDisplay;
        // The tablet hangs before the eyes, and would hide the face of whoever takes the picture.
        camera.LayerMask &= ~(1 << Layers.UI);
        // Before a wall or a window it may stand very close.
        if (Camera.Main is not { } eyes) return;
        var distance = Vector3.Distance(eyes.Transform.Position, camera.Transform.Position);
        camera.FieldOfView = MathF.Max(camera.FieldOfView, 2 * MathF.Atan2(LeastInView, distance) * Rotation.ToDegrees);
    }

    private void DeleteCamera(SpawnedCameraData entry)
    {
        activeCameras.Remove(entry);
        entry.uiElement.SceneObject.Destroy();
        Route(entry.cameraComponent, false);
        if (entry.sceneCameraObj.Exists()) _app?.CmdDestroyCamera(entry.sceneCameraObj);
        if (currentlySelectedCamera != entry) return;
        if (activeCameras is [var oldest, ..]) SelectDynamicCamera(oldest);
        else SelectDefaultCamera();
    }

    private void SelectDefaultCamera() => SelectDynamicCamera(null);

    /// <summary>Without an entry, the camera on the tablet's back.</summary>
    private void SelectDynamicCamera(SpawnedCameraData? entry)
    {
        currentlySelectedCamera = entry;
        isFrontActive = false;
        RouteCameras();
    }

    private void RouteCameras()
    {
        var usesTablet = currentlySelectedCamera == null;
        Route(frontCameraObject, usesTablet && isFrontActive);
        Route(backCameraObject, usesTablet && !isFrontActive);
        foreach (var entry in activeCameras)
        {
            Route(entry.cameraComponent, entry == currentlySelectedCamera);
            entry.uiElement.ShowSelected(entry == currentlySelectedCamera);
        }
        switchButton?.Interactable = usesTablet;
        noCamerasHint?.ActiveSelf = activeCameras.Count == 0;
        // People expect to see themselves as in a mirror.
        cameraDisplay?.Transform.LocalScale = new Vector3(isFrontActive ? -1 : 1, 1, 1);
    }

    private void Route(Camera? camera, bool isSource)
    {
        if (!camera.Exists()) return;
        camera.Target = isSource ? View : null;
        camera.SceneObject.ActiveSelf = camera.Target != null;
    }

    private sealed record SpawnedCameraData(NetworkObject sceneCameraObj, Camera? cameraComponent, CameraListItemUI uiElement);
}
