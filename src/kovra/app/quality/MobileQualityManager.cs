using Kovra.Engine;

/// <summary>
/// Three choices, from the slowest phone to a good desktop, of how much a room may cost. The last one is applied before
/// the first scene, and again whenever the user changes it.
/// </summary>
public static class MobileQualityManager
{
    public const string SaveKey = "QualityLevel";

    public enum Tier { Low, Medium, Best }

    /// <summary>Distances in metres.</summary>
    private sealed record Preset(
        int AntiAliasing, float OverlapCullDistance, int OverlapStaggerPhase, float AnimatorsOn, float AnimatorsOff, float FarClip);

    private static readonly Preset[] Presets =
    [
        new(0, 16, 4, 22, 38, 90),
        new(0, 20, 3, 28, 45, 120),
        new(2, 24, 2, 32, 50, 2000),
    ];

    public static IReadOnlyList<string> TierNames { get; } = Enum.GetNames<Tier>();

    public static Tier CurrentTier => World.Current.Service<Applied>().Tier;

    /// <summary>On every device with a user. A room server draws nothing and keeps the engine's own values.</summary>
    public static bool IsActive =>
        DevicePlatform.Reported is not (CustomRuntimePlatform.LinuxServer or CustomRuntimePlatform.WindowsServer);

    public static int GetDefaultTierIndex() => (int)Tier.Low;
    public static int NormalizeTier(int index) => Math.Clamp(index, (int)Tier.Low, (int)Tier.Best);
    public static int LoadSavedTier() => NormalizeTier(World.Current.Data.Saves.Load(SaveKey, GetDefaultTierIndex()));

    [BeforeFirstScene]
    public static void AutoApplyOnLaunch()
    {
        if (IsActive) Apply(LoadSavedTier());
    }

    public static void Apply(int tierIndex) => Apply((Tier)NormalizeTier(tierIndex));

    /// <summary>What is neither Low nor Medium counts as Best.</summary>
    public static void Apply(Tier tier)
    {
        if (!Enum.IsDefined(tier)) tier = Tier.Best;
        World.Current.Service<Applied>().Tier = tier;
        World.Current.Data.Saves.Save(SaveKey, (int)tier);

        var (preset, screen) = (Presets[(int)tier], Screen.Current);
        RestoreNativeResolution(screen);
        screen.Quality.Level = (int)tier;
        screen.Quality.AntiAliasing = preset.AntiAliasing;
        // Off unless the user wants it on.
        screen.VSync = false;
        ClientSessionManager.ApplyTargetFrameRate();
        ApplyObstacleDistances(tier);
        // Also for the cameras of rooms that are yet to come.
        screen.Quality.ViewDistance = preset.FarClip;

        Log.Info($"[MobileQuality] Applied {tier} | screen {screen.Width}x{screen.Height} | fps {World.Current.MainLoop.FrameRate}");
    }

    internal static void ApplyObstacleDistances(Tier tier)
    {
        var preset = Presets[(int)tier];
        ObstaclePhysicsQuery.OverlapCullDistance = preset.OverlapCullDistance;
        ObstaclePhysicsQuery.OverlapStaggerPhase = preset.OverlapStaggerPhase;
        ObstacleAnimatorDistanceCullManager.EnableDistance = preset.AnimatorsOn;
        ObstacleAnimatorDistanceCullManager.DisableDistance = preset.AnimatorsOff;
    }

    private static void RestoreNativeResolution(Screen screen)
    {
        var native = DevicePlatform.NativeDisplaySize;
        if (native is { X: > 0, Y: > 0 } && (screen.Width < native.X || screen.Height < native.Y))
            screen.Resize((int)native.X, (int)native.Y);
    }

    private sealed class Applied
    {
        public Tier Tier;
    }
}
