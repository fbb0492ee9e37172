using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

// The look: from the owner's hand to the own camera, to the server, and onto the copies that others see.
public abstract partial class FirstPersonPlayer
{
    private const string CameraHolderName = "CameraHolder";
    private const float NoticeableTurn = 0.2f;

    /// <summary>After so many seconds without the server's echo, something that was sent unreliably counts as lost.</summary>
    private const float EchoPatience = 0.3f;

    /// <summary>Looks arrive twenty times a second; others see them spread over about this many seconds, not as jerks.</summary>
    private const float RemoteTurnTime = 0.06f;

    public Vector3 cameraLocalOffset;

    private float _lastSentLookPitch;
    private float _lastSentLookYaw;
    private double _nextLookSendTime;

    protected Transform? CameraHolder => playerCamera?.Transform.Parent is { } parent && parent != Transform ? parent : null;

    [Command(Channel = Channel.Unreliable)] public partial void CmdUpdateLookDirection(float pitch, float yaw);

    /// <summary>The same direction from -180 to 180 degrees.</summary>
    public static float NormalizeAngle(float angle) => (angle % 360) switch
    {
        > 180 and var rest => rest - 360,
        < -180 and var rest => rest + 360,
        var rest => rest,
    };

    public void ForceSendLookDirection()
    {
        (_lastSentLookPitch, _lastSentLookYaw, _nextLookSendTime) = (OwnLook.Pitch - 999, OwnLook.Yaw - 999, 0);
        TrySendLookDirection();
    }

    public void ApplySyncedLookPresentation()
    {
        var share = IsClient ? Scalars.SmoothingShare(Time.Delta, RemoteTurnTime) : 1;
        var (pitch, yaw) = OwnLook;
        OwnLook = (pitch + (syncLookPitch - pitch) * share, yaw + Rotation.Difference(yaw, syncLookYaw) * share);
        // The back row watches the dot of a laser, which must not jump.
        if (!AwaitsTurn || isLaserVisible) ApplySyncedCameraPose();
        // On a room server nobody sees heads.
        if (IsClient) ApplyHeadTrackingFromLook(OwnLook.Pitch, OwnLook.Yaw);
    }

    /// <summary>Turns the own camera to the look, wherever the body faces.</summary>
    protected void ApplyLocalCameraLook()
    {
        if (CameraHolder is { } holder)
            ApplyCameraLookRelativeToBody(Transform, modelTransform, holder, playerCamera, OwnLook.Pitch, OwnLook.Yaw);
    }

    protected abstract void LockCursor(bool locked);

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

    private void TrySendLookDirection()
    {
        if (!CanReport || Time.Now < _nextLookSendTime) return;
        var (pitch, yaw) = OwnLook;
        var wasLost = Time.Now >= _nextLookSendTime + EchoPatience && Differs(syncLookPitch, syncLookYaw, pitch, yaw);
        if (!wasLost && !Differs(pitch, yaw, _lastSentLookPitch, _lastSentLookYaw)) return;
        (_lastSentLookPitch, _lastSentLookYaw, _nextLookSendTime) = (pitch, yaw, Time.Now + Rules.LookSendInterval);
        CmdUpdateLookDirection(pitch, yaw);
    }

    private void ApplySyncedCameraPose()
    {
        if (playerCamera == null) return;
        SetPlayerBodyYaw(Transform, null, OwnLook.Yaw);
        CameraHolder?.LocalRotation = Quaternion.Identity;
        playerCamera.Transform.WorldRotation = Rotation.FromAngles(OwnLook.Pitch, OwnLook.Yaw, 0);
    }

    // No honest client looks beyond straight up or down, and a huge number would take the others long to ease away from.
    private void RunCmdUpdateLookDirection(float pitch, float yaw) => (syncLookPitch, syncLookYaw) = (Math.Clamp(pitch, -90, 90), yaw);
}
