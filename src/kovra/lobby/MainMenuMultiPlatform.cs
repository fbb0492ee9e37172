using System.Numerics;
using Kovra.Engine;

/// <summary>Makes the one lobby fit the device: a flat screen on desktops and phones, a panel in the world in a headset.</summary>
public sealed class MainMenuMultiPlatform : Behaviour
{
    /// <summary>Objects that only some kinds of device keep, and where the canvas stands for them.</summary>
    public sealed class MenuPlatformPlayerTemplate
    {
        public List<CustomRuntimePlatform> validPlatforms = [];
        public SceneObject? platformObjects;
        public Vector3 canvasPosition;
        public Vector3 canvasScale = Vector3.One;
    }

    public Canvas? canvas;

    /// <summary>These two are shown on flat screens only.</summary>
    public SceneObject? mainMenuWallpaper;
    public SceneObject? registerSection;

    public Button? addRoomButton;
    public Button? addMeetingPanelButton;

    /// <summary>The kind that an editor plays.</summary>
    public CustomRuntimePlatform editorRuntimePlatformOverride;
    public List<MenuPlatformPlayerTemplate>? runtimePlatforms = [];

    private CustomRuntimePlatform _kind;
    private Vector2 _overlayCanvasSize;
    private CanvasScaler? _canvasScaler;

    private bool IsHeadset => _kind == CustomRuntimePlatform.Headset;

    /// <summary>For a button on a test device: tells whether its keyboard hides its own input line.</summary>
    public void TestInput() => Log.Error($"Touch Screen Input State : {!Input.State.OnScreenKeyboard.ShowsInputLine}");

    protected override void OnCreated()
    {
        _kind = Config.currentRuntimePlatform = DevicePlatform.Detect(editorRuntimePlatformOverride);
        _canvasScaler = canvas?.Find<CanvasScaler>();
        _overlayCanvasSize = CaptureCanvasSize();
        ConfigureKeyboard();
        ConfigureEventSystem();
        if (IsHeadset) SwitchCanvasToWorldSpace();
        else
        {
            ConfigureCanvas();
            DestroyXRKeyboardsOnAndroid();
        }
        if (_kind != CustomRuntimePlatform.Android) DestroyMobileInputFieldOverlayTrigger();

        mainMenuWallpaper?.ActiveSelf = !IsHeadset;
        registerSection?.ActiveSelf = !IsHeadset;
        addRoomButton?.SceneObject.ActiveSelf = true;
        addMeetingPanelButton?.SceneObject.ActiveSelf = true;
        foreach (var entry in runtimePlatforms ?? []) KeepOrDestroy(entry);
    }

    protected override void OnStarted()
    {
        if (IsHeadset || _kind == CustomRuntimePlatform.Android) AppUpdateManager.Instance.CheckForUpdate();
        Search.First<SimpleNetworkManager>()?.SceneObject.Destroy();
    }

    /// <summary>The size that the canvas has as a flat screen; in the world it keeps that layout.</summary>
    private Vector2 CaptureCanvasSize()
    {
        if (canvas == null) return default;
        canvas.LayOutNow();
        var size = ((RectTransform)canvas.Transform).Rect.Size;
        return size is { X: > 1, Y: > 1 } ? size : new Vector2(Screen.Current.Width, Screen.Current.Height);
    }

    private void ConfigureKeyboard()
    {
        var keyboard = Input.State.OnScreenKeyboard;
        keyboard.TakesTouchesOutside = false;
        if (!IsHeadset) keyboard.ShowsInputLine = true;
        Log.Info("Android native keyboard configured");
    }

    private void ConfigureEventSystem()
    {
        var events = EventSystem.Current ?? new SceneObject("EventSystem").Add<EventSystem>();
        if (IsHeadset) events.PointWith<RayPointers>();
        else events.PointWith<ScreenPointers>();
    }

    private void ConfigureCanvas()
    {
        if (canvas == null) return;
        var scaler = canvas.SceneObject.FindOrAdd<CanvasScaler>();
        (scaler.Enabled, scaler.ReferenceSize, scaler.Match) = (true, new Vector2(1920, 1080), 0.5f);
        canvas.Mode = CanvasMode.Overlay;
        Log.Info("Canvas configured for Android keyboard resize");
    }

    private void SwitchCanvasToWorldSpace()
    {
        if (canvas == null) return;
        canvas.Mode = CanvasMode.World;
        _canvasScaler?.Enabled = false;
        ((RectTransform)canvas.Transform).SizeDelta = _overlayCanvasSize;
    }

    private static void DestroyXRKeyboardsOnAndroid()
    {
        Log.Info($"Total XR Keyboard components destroyed: {DestroyAll<HeadsetKeyboard>()}");
        var fields = Search.All<TextField>(alsoInactive: true);
        foreach (var field in fields)
        {
            field.WantsOnScreenKeyboard = true;
            Log.Info($"Enabled native keyboard for InputField on: {field.Name}");
        }
        Log.Info($"Total InputFields configured: {fields.Count}");
    }

    private static void DestroyMobileInputFieldOverlayTrigger() =>
        Log.Info($"Total Mobile Keyboard components destroyed: {DestroyAll<MobileInputFieldOverlayTrigger>()}");

    private static int DestroyAll<T>() where T : Component
    {
        var all = Search.All<T>(alsoInactive: true);
        foreach (var component in all)
        {
            Log.Info($"Destroyed {typeof(T).Name} on: {component.Name}");
            component.Destroy();
        }
        return all.Count;
    }

    private void KeepOrDestroy(MenuPlatformPlayerTemplate entry)
    {
        if (entry.platformObjects is not { } objects) return;
        // Switched off as well: what is destroyed stays to the end of the frame, and a second camera would be seen.
        objects.ActiveSelf = entry.validPlatforms.Contains(_kind);
        if (!objects.ActiveSelf) objects.Destroy();
        else if (canvas != null) (canvas.Transform.LocalScale, canvas.Transform.Position) = (entry.canvasScale, entry.canvasPosition);
    }
}
