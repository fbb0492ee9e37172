using System.Numerics;
using Kovra.Engine;

/// <summary>Where the tools of a headset appear.</summary>
public static class HeadsetToolSpawnResolver
{
    /// <summary>Only a point that the template names counts, whichever hand is preferred.</summary>
    public static Transform? Resolve(Headset_NetworkPlayerRig? networkRig, Transform? serializedSpawnPoint, bool preferRight) =>
        serializedSpawnPoint.OrNone();

    /// <summary>Such as "LocationsPen". A tool appears there, but must not hang below it: it would vanish with the tablet.</summary>
    public static bool IsTabletLocationMarker(Transform? place) =>
        place.Exists() && place.Name.StartsWith("Locations", StringComparison.Ordinal);

    public static void PlaceAtSpawnWorldPose(Transform? tool, Transform? spawn, Transform? stableParent, Vector3 originalLocalScale,
        Vector3 localPositionOffset, Vector3 localEulerOffset)
    {
        if (!tool.Exists() || !spawn.Exists()) return;
        if (stableParent.Exists()) tool.SetParent(stableParent);
        else if (IsTabletLocationMarker(tool.Parent)) tool.SetParent(null);
        tool.SetPose(spawn.ToWorldPoint(localPositionOffset), spawn.WorldRotation * Rotation.FromAngles(localEulerOffset));
        tool.LocalScale = originalLocalScale;
    }

    public static Vector3 LocalScaleToKeepWorldScaleOne(Transform? parent) => parent.OrNone()?.WorldScale is { } scale
        ? new Vector3(ApproxOneOver(scale.X), ApproxOneOver(scale.Y), ApproxOneOver(scale.Z))
        : Vector3.One;

    public static float ApproxOneOver(float value) => Math.Abs(value) < 0.0001f ? 1 : 1 / value;
}
