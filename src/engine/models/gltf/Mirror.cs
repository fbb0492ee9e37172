using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Between glTF files and the engine: x points the other way, so that whoever faces +z faces +z in both. Done twice, it
/// changes nothing. The corners of triangles have to change their order as well.
/// </summary>
internal static class Mirror
{
    public static Vector3 Point(Vector3 point) => point with { X = -point.X };

    public static Quaternion Turn(Quaternion rotation) => new(rotation.X, -rotation.Y, -rotation.Z, rotation.W);

    public static Matrix4x4 Matrix(Matrix4x4 matrix)
    {
        matrix.M12 = -matrix.M12;
        matrix.M13 = -matrix.M13;
        matrix.M21 = -matrix.M21;
        matrix.M31 = -matrix.M31;
        matrix.M41 = -matrix.M41;
        return matrix;
    }

    /// <summary>Pictures begin at the lower left corner here, and at the upper left one there.</summary>
    public static Vector2 OnPicture(Vector2 coordinates) => coordinates with { Y = 1 - coordinates.Y };
}
