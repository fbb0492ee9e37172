/*
 * Builds the meshes of simple bodies from two kinds of surface: flat squares, and grids whose
 * columns run round a body while their rings run from one end to the other. Each body starts with
 * a fresh Parts, adds its surfaces there and has Fill copy the collected lists into a mesh. Both
 * kinds wind their triangles clockwise as seen from outside, which DrawState takes for the front
 * of things that are not mirrored. A formula for places therefore has to move to the outside
 * viewer's right as the turn grows, or the surface shows its back.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>Plain bodies around the origin, made in code. Sizes are metres.</summary>
public static class SimpleMesh
{
    public static Mesh Box(Vector3 size)
    {
        var mesh = new Mesh { Name = "Box" };
        var parts = new Parts();
        // The first direction is the normal, the second points up; their cross product points
        // right for a viewer outside. For size (2, 4, 6) the face towards -x gets the middle (-1,
        // 0, 0), right (0, 0, -3) and up (0, 2, 0). Faces share no vertices, 24 in all, so that
        // edges stay sharp.
        foreach (var (outwards, up) in new[]
        {
            (Vector3.UnitX, Vector3.UnitY), (-Vector3.UnitX, Vector3.UnitY), (Vector3.UnitZ, Vector3.UnitY),
            (-Vector3.UnitZ, Vector3.UnitY), (Vector3.UnitY, Vector3.UnitZ), (-Vector3.UnitY, Vector3.UnitZ),
        })
            parts.AddSquare(outwards * size / 2, Vector3.Cross(outwards, up) * size / 2, up * size / 2, outwards);
        return parts.Fill(mesh);
    }

    public static Mesh Box(float size = 1) => Box(new Vector3(size));

    /// <summary>Lies flat and faces up.</summary>
    public static Mesh Floor(float width = 1, float depth = 1)
    {
        var parts = new Parts();
        parts.AddSquare(default, Vector3.UnitX * width / 2, Vector3.UnitZ * depth / 2, Vector3.UnitY);
        return parts.Fill(new Mesh { Name = "Floor" });
    }

    /// <summary>Stands upright and faces back towards -z, as a picture does that is hung before a viewer.</summary>
    public static Mesh Wall(float width = 1, float height = 1)
    {
        var parts = new Parts();
        parts.AddSquare(default, Vector3.UnitX * width / 2, Vector3.UnitY * height / 2, -Vector3.UnitZ);
        return parts.Fill(new Mesh { Name = "Wall" });
    }

    /// <summary>Upright like a wall, with round corners.</summary>
    public static Mesh Plate(float width = 1, float height = 1, float depth = 0.05f, float corners = 0.1f)
    {
        const int Segments = 32;
        var parts = new Parts();
        // The rim, from z = -depth / 2 at rise 0 to depth / 2 at rise 1. Its normals point
        // sideways, so it cannot share vertices with the two faces.
        parts.AddTurned(Segments, 1, (turn, rise) =>
        {
            var (edge, normal) = Outline(turn);
            return (edge with { Z = (rise - 0.5f) * depth }, normal);
        });
        // Each face is a fan: rise 0 puts the whole first ring in the middle, rise 1 lies on the
        // outline. The -end reverses the run for the face towards +z, which is looked at from the
        // other side.
        foreach (var end in new[] { -1f, 1f })
            parts.AddTurned(Segments, 1, (turn, rise) =>
                ((Outline(turn * -end).Edge * rise) with { Z = end * depth / 2 }, Vector3.UnitZ * end));
        return parts.Fill(new Mesh { Name = "Plate" });

        // Half a step off the axes, where one corner ends and the next begins.
        (Vector3 Edge, Vector3 Normal) Outline(float turn)
        {
            // With 32 segments the samples stand at 5.625°, 16.875° and so on, eight to a quarter
            // and none on an axis, where the sign that picks the corner would be in doubt. Running
            // backwards meets the same angles, so faces and rim fit together.
            var (down, right) = MathF.SinCos((turn + 0.5f / Segments) * MathF.Tau);
            var normal = new Vector3(right, -down, 0);
            // The middle of the corner's arc. By default it is 0.4 from both axes; the straight
            // sides come from the step between the last sample of one corner and the first of the
            // next.
            var corner = new Vector3(MathF.CopySign(width / 2 - corners, right), MathF.CopySign(height / 2 - corners, -down), 0);
            return (corner + normal * corners, normal);
        }
    }

    public static Mesh Sphere(float radius = 0.5f, int segments = 32)
    {
        var parts = new Parts();
        // The rings share 180° and the segments 360°, so half as many give equal steps: 11.25° for
        // 32 segments.
        parts.AddTurned(segments, segments / 2, (turn, rise) =>
        {
            var (height, across) = MathF.SinCos((rise - 0.5f) * MathF.PI);
            var (z, x) = MathF.SinCos(turn * MathF.Tau);
            var normal = new Vector3(x * across, height, z * across);
            return (normal * radius, normal);
        });
        return parts.Fill(new Mesh { Name = "Sphere" });
    }

    /// <summary>Stands on its lower face and is closed at both ends.</summary>
    public static Mesh Cylinder(float radius = 0.5f, float height = 1, int segments = 32)
    {
        var parts = new Parts();
        parts.AddTurned(segments, 1, (turn, rise) =>
        {
            var (z, x) = MathF.SinCos(turn * MathF.Tau);
            return (new Vector3(x * radius, (rise - 0.5f) * height, z * radius), new Vector3(x, 0, z));
        });
        foreach (var end in new[] { -1f, 1f })
            parts.AddTurned(segments, 1, (turn, rise) =>
            {
                // As on the plate, the upper end runs the other way round to keep its winding
                // clockwise from above.
                var (z, x) = MathF.SinCos(turn * MathF.Tau * -end);
                return (new Vector3(x * radius * rise, end * height / 2, z * radius * rise), Vector3.UnitY * end);
            });
        return parts.Fill(new Mesh { Name = "Cylinder" });
    }

    /// <summary>Upright; the height includes its round ends.</summary>
    public static Mesh Capsule(float radius = 0.5f, float height = 2, int segments = 32)
    {
        var parts = new Parts();
        var ringsOfEnd = Math.Max(1, segments / 4);
        var rings = 2 * ringsOfEnd + 1;
        // Half the straight part: 0.5 for a height of 2 and a radius of 0.5. A height below two
        // radii gives 0, which leaves a sphere.
        var toEnd = Vector3.UnitY * MathF.Max(0, height / 2 - radius);
        parts.AddTurned(segments, rings, (turn, rise) =>
        {
            // Two halves of a sphere, with the straight part between their rims.
            var ring = MathF.Round(rise * rings);
            // For 32 segments the vertex rings count from 0 to 17, and 8 and 9 both lie at angle
            // 0, one on each rim. The rounding above undoes the division in rise, which could
            // otherwise tip this comparison.
            var isUpper = ring > ringsOfEnd;
            var (up, across) = MathF.SinCos(((isUpper ? ring - 1 : ring) / ringsOfEnd - 1) * MathF.PI / 2);
            var (z, x) = MathF.SinCos(turn * MathF.Tau);
            var normal = new Vector3(x * across, up, z * across);
            return (normal * radius + (isUpper ? toEnd : -toEnd), normal);
        });
        return parts.Fill(new Mesh { Name = "Capsule" });
    }

    private sealed class Parts
    {
        private readonly List<Vector3> _positions = [], _normals = [];
        private readonly List<Vector2> _coordinates = [];
        private readonly List<int> _triangles = [];

        /// <summary>
        /// Right and up reach from the middle to the edges, so they are half the sides.
        /// </summary>
        public void AddSquare(Vector3 middle, Vector3 right, Vector3 up, Vector3 normal)
        {
            var first = _positions.Count;
            foreach (var (x, y) in new[] { (-1f, -1f), (-1f, 1f), (1f, 1f), (1f, -1f) })
            {
                _positions.Add(middle + right * x + up * y);
                _normals.Add(normal);
                _coordinates.Add(new Vector2(x + 1, y + 1) / 2);
            }
            _triangles.AddRange([first, first + 1, first + 2, first, first + 2, first + 3]);
        }

        /// <summary>A surface turned about the upright axis; the call tells the place and normal for each turn and rise, 0 to 1.</summary>
        public void AddTurned(int segments, int rings, Func<float, float, (Vector3 Place, Vector3 Normal)> at)
        {
            // Both counts have to be at least 1, as turn and rise are fractions of them. The last
            // column repeats the places of the first with turn 1 instead of 0, so that a texture
            // does not run backwards across the seam.
            var first = _positions.Count;
            for (var ring = 0; ring <= rings; ring++)
                for (var segment = 0; segment <= segments; segment++)
                {
                    var (turn, rise) = ((float)segment / segments, (float)ring / rings);
                    var (place, normal) = at(turn, rise);
                    _positions.Add(place);
                    _normals.Add(normal);
                    _coordinates.Add(new Vector2(turn, rise));
                }
            for (var ring = 0; ring < rings; ring++)
                for (var segment = 0; segment < segments; segment++)
                {
                    // A ring holds segments + 1 vertices. With 32 segments the first square has a
                    // = 0 and b = 33, which gives the triangles 0, 33, 34 and 0, 34, 1.
                    var a = first + ring * (segments + 1) + segment;
                    var b = a + segments + 1;
                    _triangles.AddRange([a, b, b + 1, a, b + 1, a + 1]);
                }
        }

        public Mesh Fill(Mesh mesh)
        {
            (mesh.Positions, mesh.Normals, mesh.TextureCoordinates) = ([.. _positions], [.. _normals], [.. _coordinates]);
            // A single inner list: the whole body is one part with one material.
            mesh.Triangles = [[.. _triangles]];
            mesh.RecalculateBounds();
            return mesh;
        }
    }
}
