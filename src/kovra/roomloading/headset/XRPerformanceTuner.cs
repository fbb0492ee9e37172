/*
 * Waits for the headset, sets its two scales from the public fields, and logs what the headset
 * then reports. OnCreated registers the instance and, if that succeeds, keeps its object across
 * scenes; OnStarted starts the routine. The fields are read only once the headset is ready, so a
 * value changed before then still counts, and a later one needs another run of the routine.
 */
using Kovra.Engine;

/// <summary>Makes a headset draw fewer pixels, once for the whole run: a steady frame rate matters more there than sharpness.</summary>
public sealed class XRPerformanceTuner : Behaviour
{
    /// <summary>From 0.5 to 1.5.</summary>
    public float eyeTextureResolutionScale = 0.75f;

    /// <summary>From 0.5 to 1.</summary>
    public float renderViewportScale = 0.9f;

    public static XRPerformanceTuner? instance => SceneSingleton.Get<XRPerformanceTuner>();

    public IEnumerator<Wait> ApplyXRPerformanceSettings()
    {
        Log.Info("[XRPerformanceTuner] Applying XR Performance Settings...");
        var headset = Headset.Current;
        yield return Wait.Until(() => headset.IsReady);
        headset.EyeTextureScale = eyeTextureResolutionScale;
        headset.ViewportScale = renderViewportScale;
        // A frame passes before the values are read back, so the log shows what the headset holds
        // by then.
        yield return Wait.Frame;
        Log.Info(FormattableString.Invariant($"[XRPerformanceTuner] XR Render Scale set to {headset.EyeTextureScale}"));
        Log.Info(FormattableString.Invariant($"[XRPerformanceTuner] Render Viewport Scale set to {headset.ViewportScale}"));
        Log.Info($"[XRPerformanceTuner] Eye Texture Size: {headset.EyeTextureWidth} x {headset.EyeTextureHeight}");
        Log.Info($"[XRPerformanceTuner] Stereo Rendering Mode: {headset.StereoMode}");
    }

    protected override void OnCreated()
    {
        if (SceneSingleton.Register(this)) SceneObject.KeepAcrossScenes();
    }

    protected override void OnStarted() => StartRoutine(ApplyXRPerformanceSettings());
}
