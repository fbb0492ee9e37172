using System.Numerics;
using Kovra.Engine;

// Where a player looks and how the body follows. Angles are degrees; a positive pitch looks down.
public abstract partial class NetworkBasePlayer
{
    /// <summary>Who sees the own hands needs a head that keeps up with the view.</summary>
    public float localFirstPersonHeadFollowSpeed = 40;

    public virtual bool TryGetLaserAimRay(out Ray ray)
    {
        ray = default;
        return false;
    }

    public float GetHeadFollowBlend(float normalLerpSpeed) =>
        Time.Delta * (HasLocalVisibleParts ? localFirstPersonHeadFollowSpeed : normalLerpSpeed);

    /// <summary>
    /// Who walks faces the look at once. Who stands turns only when the neck has had enough, and then nearly all the way.
    /// </summary>
    public static void ApplyBodyFollowHeadRotation(Transform? playerRoot, Transform? body, float lookYaw, float thresholdDegrees,
        float rotationSpeed, bool hasMovementInput, ref bool isBodyRotating, float settleAngle)
    {
        if (playerRoot == null) return;
        if (hasMovementInput)
        {
            SetPlayerBodyYaw(playerRoot, body, lookYaw);
            isBodyRotating = false;
            return;
        }
        var turned = TurnedPart(body, playerRoot)!;
        isBodyRotating |= Math.Abs(Rotation.Difference(turned.Angles.Y, lookYaw)) > thresholdDegrees;
        if (!isBodyRotating) return;

        var nearer = Rotation.Slerp(turned.WorldRotation, Rotation.FromAngles(0, lookYaw, 0), Time.Delta * rotationSpeed);
        SetPlayerBodyYaw(playerRoot, body, nearer.ToAngles().Y);
        isBodyRotating = Math.Abs(Rotation.Difference(turned.Angles.Y, lookYaw)) >= settleAngle;
    }

    public static void SetPlayerBodyYaw(Transform? playerRoot, Transform? body, float yaw)
    {
        // The root first: it takes along a body that hangs further below it.
        Turn(playerRoot, yaw);
        if (TurnedPart(body, playerRoot) != playerRoot) Turn(body, yaw);
    }

    public static float GetAvatarBodyYaw(Transform? body, Transform? playerRoot) => TurnedPart(body, playerRoot)?.Angles.Y ?? 0;

    public static void ApplyCameraLookRelativeToBody(Transform? playerRoot, Transform? body, Transform? cameraHolder, Camera? camera,
        float lookPitch, float lookYaw)
    {
        if (playerRoot == null) return;
        var bodyYaw = GetAvatarBodyYaw(body, playerRoot);
        SetPlayerBodyYaw(playerRoot, body, bodyYaw);
        cameraHolder?.LocalRotation = Rotation.FromAngles(lookPitch, Rotation.Difference(bodyYaw, lookYaw), 0);
        camera?.Transform.LocalRotation = Quaternion.Identity;
    }

    /// <summary>Turns a look along with the platform that carries its owner.</summary>
    public static void ApplyPlatformLookDelta(
        Quaternion deltaRotation, ref float lookPitch, ref float lookYaw, float pitchMin, float pitchMax)
    {
        if (deltaRotation.Size() < 0.01f) return;
        var angles = (deltaRotation * Rotation.FromAngles(lookPitch, lookYaw, 0)).ToAngles();
        lookPitch = Math.Clamp(Rotation.Difference(0, angles.X), pitchMin, pitchMax);
        lookYaw = angles.Y;
    }

    // A body right below the root turns with it; one that hangs elsewhere is turned by itself.
    private static Transform? TurnedPart(Transform? body, Transform? playerRoot) =>
        body != null && (playerRoot == null || body.Parent != playerRoot) ? body : playerRoot;

    // Angles do not come back from a rotation exactly. Written again every frame they would creep, and never let the network rest.
    private static void Turn(Transform? part, float yaw)
    {
        var rotation = Rotation.FromAngles(0, yaw, 0);
        if (part == null) return;
        var now = part.WorldRotation;
        if (Math.Min((now - rotation).LengthSquared(), (now + rotation).LengthSquared()) > 1e-11f) part.WorldRotation = rotation;
    }
}
