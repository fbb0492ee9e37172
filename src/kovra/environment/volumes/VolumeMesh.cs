using System.Numerics;
using Kovra.Engine;

/// <summary>The bodies in which volumes are drawn.</summary>
internal static class VolumeMesh
{
    /// <summary>Fewer would be no body, and more than any room needs would only take memory.</summary>
    public static int Limit(int segments) => Math.Clamp(segments, 8, 256);

    public static Mesh Of(string name, Vector3[] positions, int[] triangles)
    {
        var mesh = new Mesh { Name = name, Positions = positions, Triangles = [triangles] };
        mesh.RecalculateBounds();
        mesh.RecalculateNormals();
        return mesh;
    }

    /// <summary>Rings from the top down to just above this angle, closed by a point at the bottom, which is given in radii.</summary>
    public static Mesh Rings(string name, int segments, float radius, float lowestAngle, float bottom, bool topFacesOut)
    {
        segments = Limit(segments);
        radius = MathF.Max(radius, 0.01f);
        var rings = segments / 2;
        var positions = new Vector3[segments * rings + 2];
        positions[0] = new Vector3(0, radius, 0);
        positions[^1] = new Vector3(0, radius * bottom, 0);
        for (var i = 0; i < rings; i++)
            for (var j = 0; j < segments; j++)
            {
                var (across, height) = MathF.SinCos((i + 1) * lowestAngle / (rings + 1));
                var (z, x) = MathF.SinCos(MathF.Tau * j / segments);
                positions[1 + i * segments + j] = radius * new Vector3(across * x, height, across * z);
            }

        var triangles = new List<int>(segments * rings * 6);
        for (var j = 0; j < segments; j++)
        {
            var (here, next) = (1 + j, 1 + (j + 1) % segments);
            triangles.AddRange(topFacesOut ? [0, next, here] : [0, here, next]);
        }
        for (var i = 0; i < rings - 1; i++)
            for (var k = 0; k < segments; k++)
            {
                var (upper, next) = (1 + i * segments + k, 1 + i * segments + (k + 1) % segments);
                triangles.AddRange([upper, upper + segments, next, next, upper + segments, next + segments]);
            }
        var last = 1 + (rings - 1) * segments;
        for (var j = 0; j < segments; j++) triangles.AddRange([last + j, positions.Length - 1, last + (j + 1) % segments]);
        return Of(name, positions, [.. triangles]);
    }
}
