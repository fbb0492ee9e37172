/*
 * Turns wrongly reported controller poses by half a turn about their own z axis, in two ways:
 * CorrectRotation serves code that applies a rotation itself, such as AvatarHandDriver, and a
 * patch component serves objects that something else poses. ApplyAllFixes picks those objects by
 * name and gives them the patch. A runner that outlives scenes calls it on a timer, after scene
 * loads and once the headset is active. Both ways ask DeviceNeedsOrientationFix, whose answer is
 * kept in the world's State beside the ids of the patched objects.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>
/// One model of headset reports its controllers upside down; this turns them back. On all others it changes nothing. It can go
/// when that model's controllers stand upright without it.
/// </summary>
public static class QuestControllerOrientationFix
{
    public static readonly Vector3 DefaultEulerOffset = new(0, 0, 180);
    public static readonly Quaternion ZFlip = Rotation.FromAngles(DefaultEulerOffset);

    private const string Prefix = "[QuestControllerOrientationFix] ";

    private static State OfWorld => World.Current.Service<State>();

    [AfterFirstScene]
    public static void BootstrapOnAndroidDevice()
    {
        if (DevicePlatform.Reported == CustomRuntimePlatform.Android) EnsureRunnerExists();
    }

    /// <summary>Several times, because a room may bring or switch on its controllers late.</summary>
    public static void ApplyAfterRoomLoad()
    {
        var runner = EnsureRunnerExists();
        foreach (var delay in (float[])[0, 0.5f, 1.5f, 3, 6]) runner.ScheduleApply(delay);
    }

    /// <summary>
    /// Multiplying on the right turns about the controller's own axis, not that of the play area. A
    /// rotation from here must not go to a patched object as well, since two half turns cancel out.
    /// </summary>
    public static Quaternion CorrectRotation(Quaternion rawRotation) => DeviceNeedsOrientationFix() ? rawRotation * ZFlip : rawRotation;

    /// <summary>
    /// Detect runs at the first call only; later calls read the kept answer, even if the headset's
    /// names have changed since.
    /// </summary>
    public static bool DeviceNeedsOrientationFix() => OfWorld.NeedsFix ??= Detect();

    public static void ApplyAllFixes()
    {
        if (!DeviceNeedsOrientationFix()) return;
        foreach (var place in Search.All<Transform>(alsoInactive: true).Where(IsControllerTrackingTransform))
        {
            // Two that write the pose would undo each other's work.
            if (place.Find<HandController>() != null)
                foreach (var driver in place.SceneObject.Components.OfType<TrackedPoseDriver>()) driver.Enabled = false;
            // The drivers above are switched off in every pass, but an object is patched once: Add
            // returns false for an id that is already in the set.
            if (!OfWorld.Patched.Add(place.InstanceId)) continue;
            place.SceneObject.FindOrAdd<QuestControllerOrientationPatch>();
            Log.Info($"{Prefix}Patched '{place.Name}' (scene={place.SceneObject.Scene.Name}).");
        }
    }

    private static bool Detect()
    {
        var headset = Headset.Current;
        var build = headset.Build;
        string[] texts = [build.VendorModel, build.Product, build.Device, headset.Model, headset.Head.Name];
        // Both words must stand in the same text, in upper or lower case: "Quest 3S" fits, but
        // "Quest 3" in one text and "3s" in another do not.
        var needsFix = texts.Any(text => Has(text, "quest") && Has(text, "3s"));
        Log.Info($"{Prefix}Detection: needsFix={needsFix}, vendorModel='{build.VendorModel}', product='{build.Product}', "
            + $"device='{build.Device}', SystemInfo.deviceModel='{headset.Model}', XRActive={headset.IsActive}");
        return needsFix;
    }

    private static bool IsControllerTrackingTransform(Transform place)
    {
        var name = place.Name.ToLowerInvariant();
        // These words win over the ones below: "Left Controller Stabilized Attach" is passed over
        // because of "attach". The short names must match whole, so "left hand" does not count.
        if (((string[])["camera", "head", "hmd", "gaze", "visual", "attach", "origin"]).Any(name.Contains)) return false;
        return name is "left" or "right" or "left controller" or "right controller"
            || name.Contains("controller stabilized") || name.Contains("handtracker");
    }

    private static bool Has(string text, string word) => text.Contains(word, StringComparison.OrdinalIgnoreCase);

    private static QuestControllerOrientationFixRunner EnsureRunnerExists() =>
        SceneSingleton.GetOrCreate<QuestControllerOrientationFixRunner>();

    private sealed class State
    {
        public readonly HashSet<long> Patched = [];
        public bool? NeedsFix;
    }

    /// <summary>Looks for new controllers twice a second, and after every scene.</summary>
    public sealed class QuestControllerOrientationFixRunner : Behaviour
    {
        private const float ScanInterval = 0.5f, HeadsetPollInterval = 0.25f;
        private const int MostHeadsetPolls = 120;

        private double _nextScanTime;

        public static QuestControllerOrientationFixRunner? Instance => SceneSingleton.Get<QuestControllerOrientationFixRunner>();

        public void ScheduleApply(float delaySeconds) => StartRoutine(ApplyAfter(delaySeconds));

        protected override void OnCreated()
        {
            // A runner that is not accepted as the singleton stops here and does not listen for
            // scenes, so a load schedules its passes once.
            if (!SceneSingleton.Register(this)) return;
            SceneObject.KeepAcrossScenes();
            SceneObject.World.Scenes.SceneLoaded += OnSceneLoaded;
        }

        protected override void OnStarted() => StartRoutine(ApplyOnceHeadsetIsActive());

        protected override void Tick()
        {
            if (Time.UnscaledNow < _nextScanTime) return;
            _nextScanTime = Time.UnscaledNow + ScanInterval;
            ApplyAllFixes();
        }

        protected override void OnDestroyed() => SceneObject.World.Scenes.SceneLoaded -= OnSceneLoaded;

        private static IEnumerator<Wait> ApplyAfter(float seconds)
        {
            if (seconds > 0) yield return Wait.Seconds(seconds);
            yield return Wait.Frame;
            ApplyAllFixes();
        }

        private static IEnumerator<Wait> ApplyOnceHeadsetIsActive()
        {
            // At most 120 waits of 0.25 seconds, so about 30 in all. After that the fix is applied
            // whether the headset is active or not.
            for (var polls = 0; polls < MostHeadsetPolls && !Headset.Current.IsActive; polls++)
                yield return Wait.Seconds(HeadsetPollInterval);
            ApplyAllFixes();
        }

        private void OnSceneLoaded(Scene scene, SceneLoadMode mode)
        {
            // Objects kept across scenes are gone through again after this. FindOrAdd then meets
            // their patch, where a second one would undo the first.
            OfWorld.Patched.Clear();
            foreach (var delay in (float[])[0.1f, 1, 3]) ScheduleApply(delay);
        }
    }

    /// <summary>Turns its object after all else has run, but only a pose that is new: one that nobody writes would flip for ever.</summary>
    [Order(32000)]
    public sealed class QuestControllerOrientationPatch : Behaviour
    {
        private Quaternion? _leftAs;

        protected override void OnEnabled()
        {
            if (!DeviceNeedsOrientationFix()) Enabled = false;
            // Anything may be called "Left".
            if (Find<HandController>() == null && Find<TrackedPoseDriver>() == null) _leftAs = Transform.LocalRotation;
        }

        protected override void LateTick()
        {
            // If a roll of 10 degrees was written, this leaves 190 and notes it. A next frame that
            // still finds 190 does nothing; one that finds a newly written 12 makes it 192. Before
            // the first turn the note of a tracked object is null, which equals no rotation, so it
            // is turned at once.
            if (Transform.LocalRotation == _leftAs) return;
            Transform.LocalRotation *= ZFlip;
            _leftAs = Transform.LocalRotation;
        }
    }
}
