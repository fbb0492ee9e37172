using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

// Tablet, laser and confetti are switches that the server holds: the owner asks, and every copy follows the answer.
public abstract partial class FirstPersonPlayer
{
    public SceneObject? tablet;

    /// <summary>Metres in front of the eyes, and from there to the right (x) and up (y).</summary>
    public float tabletDistance = 0.5f;
    public Vector3 tabletOffset = new(0, -0.1f, 0);
    public SceneObject? laserPointer;
    public SceneObject? confetti;

    /// <summary>Seconds. Whoever presses again before the server's answer has seen nothing happen, and does not mean to undo it.</summary>
    private const double LongestAnswer = 2;

    private LaserPointerController? _laser;
    private double _nextBeamSendTime;
    private double _tabletAwaitedUntil, _laserAwaitedUntil;

    /// <summary>Raised on the own client only.</summary>
    public SceneEvent<bool> TabletVisibilityChanged { get; } = new();

    /// <summary>It has the middle of this client's screen then, and on a phone nearly all of it.</summary>
    public static bool HasOwnTabletOut => NetworkClient.LocalPlayer?.Find<FirstPersonPlayer>() is { isTabletVisible: true };

    public bool IsTabletVisible => isTabletVisible;
    public bool IsLaserVisible => isLaserVisible;

    /// <summary>Pixels at each side of the screen that the tablet leaves free.</summary>
    protected virtual float BesideTablet => 8;

    private LaserPointerController? Laser => _laser ??= SceneObject.FindInChildren<LaserPointerController>(alsoInactive: true);

    [Command] public partial void CmdToggleTablet();
    [Command] public partial void CmdToggleLaserPointer();
    [Command(Channel = Channel.Unreliable)] public partial void CmdSetLaserBeamActive(bool active);
    [Command] public partial void CmdToggleConfetti();

    public void ToggleTablet() => AskOnce(ref _tabletAwaitedUntil, CmdToggleTablet);

    /// <summary>A room that has come to forbid lasers still lets them be switched off.</summary>
    public void ToggleLaserPointer()
    {
        if (isLaserVisible || RoomPermissionHelper.LocalUserCanUseLaser()) AskOnce(ref _laserAwaitedUntil, CmdToggleLaserPointer);
    }

    public override bool TryGetLaserAimRay(out Ray ray)
    {
        if (playerCamera == null) return base.TryGetLaserAimRay(out ray);
        ray = IsLocalPlayer && playerCamera.Enabled
            ? playerCamera.ViewportRay(new Vector2(0.5f))
            : new Ray(playerCamera.Transform.Position, playerCamera.Transform.Forward);
        return true;
    }

    protected void ReadToolKeys(bool alsoTablet)
    {
        if (alsoTablet && Input.WentDown(Config.tabletKey)) ToggleTablet();
        if (Input.WentDown(Config.laserPointerKey)) ToggleLaserPointer();
    }

    private static void AskOnce(ref double awaitedUntil, Action toggle)
    {
        if (Time.UnscaledNow < awaitedUntil) return;
        awaitedUntil = Time.UnscaledNow + LongestAnswer;
        toggle();
    }

    private static string InWords(bool visible) => visible ? "visible" : "hidden";

    // ---- the tablet ----

    private void RunCmdToggleTablet()
    {
        isTabletVisible = !isTabletVisible;
        Log.Info($"[Tablet] Server toggled tablet to {InWords(isTabletVisible)}");
    }

    private void OnTabletVisibilityChanged(bool before, bool visible)
    {
        _tabletAwaitedUntil = 0;
        tablet?.ActiveSelf = visible;
        if (!IsLocalPlayer) return;
        if (visible) UpdateTabletTransform();
        LockCursor(!visible);
        TabletVisibilityChanged.Invoke(visible);
    }

    // The screen of a tablet lies across its x axis, hence the quarter turn.
    private void UpdateTabletTransform()
    {
        if (tablet == null || playerCamera == null) return;
        var eyes = playerCamera.Transform;
        var way = eyes.ToWorldDirection(tabletOffset with { Z = tabletDistance });
        var facing = Rotation.Looking(way.LengthSquared() < 0.0001f ? eyes.Forward : way);
        tablet.Transform.SetPose(eyes.Position + way, facing * Rotation.FromAngles(0, -90, 0));
        // Smaller on a narrow screen, because the way out is at its edge. If it went farther away, a wall could hide it.
        const float Width = 0.256f;
        var room = 2 * tabletDistance / playerCamera.Projection.M11 * (1 - 2 * BesideTablet / Screen.Current.Width);
        tablet.Transform.LocalScale = new Vector3(Math.Min(1, room / Width));
    }

    // ---- the laser ----

    private void RunCmdToggleLaserPointer()
    {
        if (!isLaserVisible && !RoomPermissionHelper.ServerConnectionCanUseLaser(Owner)) return;
        isLaserVisible = !isLaserVisible;
        Log.Info($"[Laser Pointer] Server toggled laser pointer to {InWords(isLaserVisible)}");
    }

    private void RunCmdSetLaserBeamActive(bool active) => syncLaserBeamActive = active;

    private void OnLaserPointerVisibilityChanged(bool before, bool visible)
    {
        _laserAwaitedUntil = 0;
        ApplyLaserPointerVisibility(visible);
        Log.Info($"[Laser Pointer] Laser pointer visibility changed to {InWords(visible)}");
        if (!IsLocalPlayer) return;
        SetLaserArmPose(visible);
        LockCursor(!visible);
        if (visible) ForceSendLookDirection();
        SendBeamState();
    }

    private void OnLaserBeamActiveChanged(bool before, bool active)
    {
        if (!IsLocalPlayer) Laser?.SetBeamVisible(active && isLaserVisible);
    }

    private void ApplyLaserPointerVisibility(bool visible)
    {
        Laser?.SetLaserModeEnabled(visible);
        Laser?.SetBeamVisible(visible && (IsLocalPlayer || syncLaserBeamActive));
        laserPointer?.ActiveSelf = visible;
    }

    // The state travels unreliably, so it is repeated until the server is heard to agree.
    protected void UpdateLocalLaserBeam()
    {
        if (isLaserVisible) Laser?.SetBeamVisible(true);
        if (CanReport && syncLaserBeamActive != isLaserVisible && Time.Now >= _nextBeamSendTime) SendBeamState();
    }

    private void SendBeamState()
    {
        _nextBeamSendTime = Time.Now + EchoPatience;
        CmdSetLaserBeamActive(isLaserVisible);
    }

    // ---- confetti ----

    private void RunCmdToggleConfetti()
    {
        if (!isConfettiVisible && !RoomPermissionHelper.ServerConnectionCanUseConfetti(Owner)) return;
        isConfettiVisible = !isConfettiVisible;
        Log.Info($"[Confetti] Server toggled confetti to {InWords(isConfettiVisible)}");
    }

    private void OnConfettiBlast(bool before, bool visible)
    {
        if (confetti == null) return;
        confetti.ActiveSelf = visible;
        Log.Info($"[Confetti] Confetti visibility changed to {InWords(visible)}");
    }
}
