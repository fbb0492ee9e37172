using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

// The look: from the owner's mouse to the own camera, to the server, and onto the copies that others see.
public sealed partial class Windows_NetworkCharacterController
{
    internal const int RightButton = 1;

    private const string CameraHolderName = "CameraHolder";
    private const float NoticeableTurn = 0.2f;

    /// <summary>After so many seconds without the server's echo, something that was sent unreliably counts as lost.</summary>
    private const float EchoPatience = 0.3f;

    /// <summary>Looks arrive twenty times a second; others see them spread over about this many seconds, not as jerks.</summary>
    private const float RemoteTurnTime = 0.06f;

    /// <summary>Degrees for each unit of the mouse's axes.</summary>
    public float lookSpeed = 2;

    /// <summary>The most degrees up or down.</summary>
    public float lookXLimit = 45;
    public Vector3 cameraLocalOffset;

    // On the owner the look itself, elsewhere the look as it is shown. The yaw is not wrapped.
    private float rotationX;
    private float rotationY;
    private float _lastSentLookPitch;
    private float _lastSentLookYaw;
    private double _nextLookSendTime;
    private bool _gizmoEditingActive;

    protected override (float Pitch, float Yaw) OwnLook
    {
        get => (rotationX, rotationY);
        set => (rotationX, rotationY) = value;
    }

    private Transform? CameraHolder => playerCamera?.Transform.Parent is { } parent && parent != Transform ? parent : null;

    [Command(Channel = Channel.Unreliable)] public partial void CmdUpdateLookDirection(float pitch, float yaw);

    /// <summary>The same direction from -180 to 180 degrees.</summary>
    public static float NormalizeAngle(float angle) => (angle % 360) switch
    {
        > 180 and var rest => rest - 360,
        < -180 and var rest => rest + 360,
        var rest => rest,
    };

    public void ApplyCursorLocked() => LockCursor(true);

    public void ApplyCursorUnlocked() => LockCursor(false);

    public void UnlockCursorForGizmo() => LockCursor(false);

    public void SetGizmoEditingActive(bool active)
    {
        _gizmoEditingActive = active;
        if (active) LockCursor(false);
        else if (canRotateCamera && Input.IsMouseHeld(RightButton)) LockCursor(true);
    }

    public void ForceSendLookDirection()
    {
        (_lastSentLookPitch, _lastSentLookYaw, _nextLookSendTime) = (rotationX - 999, rotationY - 999, 0);
        TrySendLookDirection();
    }

    public void ApplySyncedLookPresentation()
    {
        var share = IsClient ? Scalars.SmoothingShare(Time.Delta, RemoteTurnTime) : 1;
        rotationX += (syncLookPitch - rotationX) * share;
        rotationY += Rotation.Difference(rotationY, syncLookYaw) * share;
        ApplySyncedCameraPose();
        ApplyHeadTrackingFromLook(rotationX, rotationY);
    }

    protected override void ApplyLocalCameraLook()
    {
        if (CameraHolder is { } holder)
            ApplyCameraLookRelativeToBody(Transform, modelTransform, holder, playerCamera, rotationX, rotationY);
    }

    private static void LockCursor(bool locked) => (Screen.Current.CursorLocked, Screen.Current.CursorVisible) = (locked, !locked);

    private static bool Differs(float pitch, float yaw, float otherPitch, float otherYaw) =>
        Math.Abs(pitch - otherPitch) >= NoticeableTurn || Math.Abs(Rotation.Difference(yaw, otherYaw)) >= NoticeableTurn;

    private void SetUpCameraRig()
    {
        if (playerCamera == null) return;
        var eyes = playerCamera.Transform;
        if (CameraHolder?.Name != CameraHolderName)
            eyes.SetParent(new SceneObject(CameraHolderName, Transform).Transform, keepWorldPose: false);
        eyes.Parent!.LocalPosition = new Vector3(0, cameraHeight, 0);
        (eyes.LocalPosition, eyes.LocalRotation) = (cameraLocalOffset, Quaternion.Identity);
    }

    private void OpenOwnEyes()
    {
        playerCamera?.SceneObject.ActiveSelf = true;
        playerCamera?.LayerMask &= ~Config.LocalPlayerLayerMask;
        OwnLook = (0, Transform.Angles.Y);
        LockCursor(false);
    }

    private void CloseEyesOfCopy()
    {
        playerCamera?.Enabled = false;
        playerCamera?.Find<SoundListener>()?.DestroyNow();
        OwnLook = (syncLookPitch, syncLookYaw);
    }

    private void LookWithMouse()
    {
        if (_gizmoEditingActive)
        {
            LockCursor(false);
            return;
        }
        var isHeld = Input.IsMouseHeld(RightButton);
        if (Input.MouseWentUp(RightButton) || !isHeld && (isLaserVisible || isTabletVisible)) LockCursor(false);
        else if (Input.MouseWentDown(RightButton)) LockCursor(true);
        if (!canRotateCamera) return;
        if (isHeld)
        {
            rotationX = Math.Clamp(rotationX - Input.Axis(NamedInput.MouseY) * lookSpeed, -lookXLimit, lookXLimit);
            rotationY += Input.Axis(NamedInput.MouseX) * lookSpeed;
        }
        ApplyLocalCameraLook();
    }

    private void TrySendLookDirection()
    {
        if (!CanReport || Time.Now < _nextLookSendTime) return;
        var wasLost = Time.Now >= _nextLookSendTime + EchoPatience && Differs(syncLookPitch, syncLookYaw, rotationX, rotationY);
        if (!wasLost && !Differs(rotationX, rotationY, _lastSentLookPitch, _lastSentLookYaw)) return;
        (_lastSentLookPitch, _lastSentLookYaw, _nextLookSendTime) = (rotationX, rotationY, Time.Now + Rules.LookSendInterval);
        CmdUpdateLookDirection(rotationX, rotationY);
    }

    private void ApplySyncedCameraPose()
    {
        if (playerCamera == null) return;
        SetPlayerBodyYaw(Transform, null, rotationY);
        CameraHolder?.LocalRotation = Quaternion.Identity;
        playerCamera.Transform.WorldRotation = Rotation.FromAngles(rotationX, rotationY, 0);
    }

    // No honest client looks beyond straight up or down, and a huge number would take the others long to ease away from.
    private void RunCmdUpdateLookDirection(float pitch, float yaw) => (syncLookPitch, syncLookYaw) = (Math.Clamp(pitch, -90, 90), yaw);
}
