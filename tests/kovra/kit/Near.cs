/*
 * Compares places and directions with a tolerance and reports both values on failure, since
 * simulated movement seldom ends exactly.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

internal static class Near
{
    public static void Equal(Vector3 expected, Vector3 actual, float metres = 0.02f) =>
        Assert.True(Vector3.Distance(expected, actual) <= metres, $"Expected {expected}, but it is {actual}.");

    /// <summary>
    /// Roll is expected to be zero, so a tilted part fails too.
    /// </summary>
    public static void Faces(float pitch, float yaw, Transform part, float degrees = 0.5f) =>
        Assert.True(Rotation.Angle(Rotation.FromAngles(pitch, yaw, 0), part.WorldRotation) <= degrees,
            $"{part.Name} should face ({pitch}, {yaw}), but its angles are {part.Angles}.");
}
