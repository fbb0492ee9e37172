/*
 * Checks the conventions of Rotation: angles in degrees about x, y and z, forward along z and up
 * along y. Vectors and quaternions are compared as Vector4 through Near, which allows a tolerance.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Maths;

public class RotationTest
{
    [Theory]
    [InlineData(61.4442f, 343.33017f, 344.4763f, 0.51768f, -0.05521f, -0.04150f, 0.85278f)]
    [InlineData(60.650005f, 23.366999f, 15.164997f, 0.51319f, 0.10803f, 0.01019f, 0.85139f)]
    public void Angles_apply_z_then_x_then_y(float x, float y, float z, float qx, float qy, float qz, float qw)
    {
        var rotation = Rotation.FromAngles(x, y, z);
        Assert.Equal(new Vector4(qx, qy, qz, qw), new Vector4(rotation.X, rotation.Y, rotation.Z, rotation.W), new Near(2e-5f));
        // The way back has to give angles from 0 to 360, so 343.33 must not return as -16.67.
        var back = rotation.ToAngles();
        Assert.Equal(new Vector4(x, y, z, 0), new Vector4(back, 0), new Near(0.01f));
    }

    [Fact]
    public void Yaw_turns_forward_to_the_right_and_pitch_looks_down()
    {
        Assert.Equal(new Vector4(1, 0, 0, 0),
            new Vector4(Vector3.Transform(Vector3.UnitZ, Rotation.FromAngles(0, 90, 0)), 0), new Near(1e-5f));
        Assert.Equal(new Vector4(0, -1, 0, 0),
            new Vector4(Vector3.Transform(Vector3.UnitZ, Rotation.FromAngles(90, 0, 0)), 0), new Near(1e-5f));
    }

    [Fact]
    public void Looking_points_forward_at_the_target()
    {
        var direction = Vector3.Normalize(new Vector3(1, -2, 3));
        var rotation = Rotation.Looking(direction);
        Assert.Equal(new Vector4(direction, 0), new Vector4(Vector3.Transform(Vector3.UnitZ, rotation), 0), new Near(1e-5f));
        // Forward alone leaves the roll open; this rules out a view that is upside down.
        Assert.True(Vector3.Transform(Vector3.UnitY, rotation).Y > 0);
    }

    /// <summary>
    /// The limit lies between 0.000009 and 0.00002: below it the result is zero, above it a full
    /// unit vector.
    /// </summary>
    [Theory]
    [InlineData(0, 0)]
    [InlineData(0.000009f, 0)]
    [InlineData(0.00002f, 1)]
    public void A_vector_too_short_to_have_a_direction_is_normalised_to_zero(float length, float result) =>
        Assert.Equal(result, new Vector3(0, length, 0).Normalized().Y, 1e-6f);

    private sealed class Near(float tolerance) : IEqualityComparer<Vector4>
    {
        public bool Equals(Vector4 one, Vector4 other) => Vector4.Distance(one, other) <= tolerance;
        /// <summary>
        /// Different values may count as equal, so a constant is the one hash that cannot
        /// contradict Equals.
        /// </summary>
        public int GetHashCode(Vector4 value) => 0;
    }
}
