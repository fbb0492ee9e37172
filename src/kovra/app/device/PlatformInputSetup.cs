/*
 * Picks the pointer module once, when the object starts, from the detected device kind: rays for a
 * headset, the screen for desktops and phones. After that a timer drives the canvas work: each
 * time it runs out, canvases in world mode that look through another camera are given the main
 * one. A loaded scene sets the timer back to zero, so the next tick searches again without
 * waiting.
 */
using Kovra.Engine;

/// <summary>
/// Chooses what points at the interface on this device, and keeps the canvases in the world looking through the main camera.
/// </summary>
public sealed class PlatformInputSetup : Behaviour
{
    public float canvasRefreshInterval = 0.25f;

    /// <summary>Those that were given the main camera, for whoever looks for a fault.</summary>
    [NotInScenes] public readonly List<Canvas> configuredCanvases = [];

    private readonly List<Canvas> _canvases = [];
    private double _nextRefresh;

    public static CustomRuntimePlatform GetEffectiveRuntimePlatform() => DevicePlatform.Detect();

    protected override void OnStarted()
    {
        SceneObject.World.Scenes.SceneLoaded += RefreshSoon;
        SetupInputForPlatform();
    }

    protected override void Tick()
    {
        if (Time.UnscaledNow < _nextRefresh) return;
        _nextRefresh = Time.UnscaledNow + canvasRefreshInterval;
        SetupCanvasCameras();
    }

    protected override void OnDestroyed() => SceneObject.World.Scenes.SceneLoaded -= RefreshSoon;

    private void RefreshSoon(Scene scene, SceneLoadMode mode) => _nextRefresh = 0;

    private static void SetupInputForPlatform()
    {
        if (EventSystem.Current is not { } events)
        {
            Log.Warning("[PlatformInputSetup] No EventSystem found in the scene.");
            return;
        }
        // Android with XR active comes out as Headset and gets rays; without XR it stays Android
        // and gets screen pointers. An editor comes out as WindowsEditor, fits none of the three
        // groups and ends in the warning.
        var kind = GetEffectiveRuntimePlatform();
        var headsetMode = kind is CustomRuntimePlatform.VisionOS or CustomRuntimePlatform.Headset;
        var touchFlat = kind is CustomRuntimePlatform.Android or CustomRuntimePlatform.IPhonePlayer;
        var desktop = kind is CustomRuntimePlatform.WindowsPlayer or CustomRuntimePlatform.OSXPlayer or CustomRuntimePlatform.LinuxPlayer;
        Log.Info($"[PlatformInputSetup] platform={kind} (app={DevicePlatform.Reported}), "
            + $"xrActive={DevicePlatform.IsXrActive}, headsetMode={headsetMode}, touchFlat={touchFlat}");

        if (headsetMode) Use<RayPointers>(events);
        else if (desktop || touchFlat) Use<ScreenPointers>(events);
        else Log.Warning($"[PlatformInputSetup] The device kind {kind} is not handled explicitly; the event system stays unchanged.");
    }

    private static void Use<T>(EventSystem events) where T : PointerModule, new()
    {
        events.PointWith<T>();
        Log.Info($"[PlatformInputSetup] Using {typeof(T).Name}.");
    }

    private void SetupCanvasCameras()
    {
        // Without a main camera the canvases keep what they have until a later refresh finds one.
        if (Camera.Main is not { } camera) return;
        _canvases.Clear();
        Search.All(_canvases);
        foreach (var canvas in _canvases)
        {
            if (canvas.Mode != CanvasMode.World || canvas.Camera == camera) continue;
            canvas.Camera = camera;
            // Destroyed canvases leave the list only here, when another one gets its camera. The
            // check below keeps a canvas listed once, even if its camera is replaced again.
            configuredCanvases.RemoveAll(static known => !known.Exists());
            if (!configuredCanvases.Contains(canvas)) configuredCanvases.Add(canvas);
        }
    }
}
