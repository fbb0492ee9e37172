/*
 * Checks that simplified meshes keep their form while losing triangles. MeshSimplifier.Simplify
 * returns a list of shapes, each with new triangle indices into the unchanged positions and an
 * error, the distance it may be off. A ball tests closed surfaces, through OpenEdges, and flat
 * grids from Sheet test outlines, through the area that AreaOf measures.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public class MeshSimplifierTest
{
    [Fact]
    public void A_ball_stays_a_closed_ball_with_far_fewer_triangles()
    {
        // Its texture has a seam from pole to pole, where two vertices share each place.
        var ball = SimpleMesh.Sphere(1, 48);
        var shapes = MeshSimplifier.Simplify(ball.Positions, ball.Normals, ball.Triangles[0]);
        Assert.True(shapes.Count >= 3);
        foreach (var (triangles, error) in shapes)
        {
            Assert.True(error < 0.2f, $"{triangles.Length / 3} triangles are off by {error}.");
            Assert.Empty(OpenEdges(ball.Positions, triangles));
            for (var i = 0; i < triangles.Length; i += 3)
            {
                var (a, b, c) = (ball.Positions[triangles[i]], ball.Positions[triangles[i + 1]], ball.Positions[triangles[i + 2]]);
                // The ball is centred on the origin, so the sum of the corners points outwards and
                // must agree with the triangle's normal. A triangle without area gives 0 and fails
                // too.
                Assert.True(Vector3.Dot(Vector3.Cross(b - a, c - a), a + b + c) > 0,
                    $"A triangle faces inwards. {a} {b} {c} {triangles.Length / 3} {error}");
            }
        }
    }

    [Fact]
    public void A_flat_sheet_loses_its_inner_corners_and_keeps_its_outline()
    {
        var (positions, triangles) = Sheet(1);
        var coarsest = MeshSimplifier.Simplify(positions, [], triangles, fewest: 8).Last(shape => shape.Error < 0.01f);
        Assert.True(coarsest.Triangles.Length / 3 < 60);
        // The sheet faces up, so the Y parts add up to its area of 1. They carry a sign: a
        // triangle folded over would subtract.
        Assert.Equal(1, coarsest.Triangles.Chunk(3).Sum(triangle => AreaOf(triangle, positions).Y), 0.0001f);
    }

    [Fact]
    public void A_small_sheet_with_a_front_and_a_back_keeps_its_outline_too()
    {
        const float size = 0.02f;
        var (positions, front) = Sheet(size);
        // Reversing the whole index list also reverses each triangle's winding, which makes the
        // back from the same vertices.
        var shapes = MeshSimplifier.Simplify(positions, [], [.. front, .. front.Reverse()]);
        Assert.True(shapes.Count >= 3);
        foreach (var shape in shapes.Where(shape => shape.Error < size / 100))
        {
            var area = shape.Triangles.Chunk(3).Sum(triangle => AreaOf(triangle, positions).Length());
            // Lengths are summed since the signed areas of front and back would cancel. Two full
            // sides give 2; less means a lost outline, while overlaps may add some.
            Assert.InRange(area / (size * size), 1.99f, 3);
        }
    }

    private static (Vector3[] Positions, int[] Triangles) Sheet(float size)
    {
        const int side = 30;
        var positions = new Vector3[side * side];
        var triangles = new List<int>();
        for (var i = 0; i < positions.Length; i++)
        {
            positions[i] = new Vector3(i % side, 0, i / side) * size / (side - 1);
            // The last column and row start no square. Elsewhere two triangles do: i = 0 gives 0,
            // 30, 31 and 0, 31, 1.
            if (i % side == side - 1 || i / side == side - 1) continue;
            triangles.AddRange([i, i + side, i + side + 1, i, i + side + 1, i + 1]);
        }
        return (positions, [.. triangles]);
    }

    /// <summary>Along the way that it faces.</summary>
    private static Vector3 AreaOf(int[] triangle, Vector3[] positions)
    {
        var corner = positions[triangle[0]];
        return Vector3.Cross(positions[triangle[1]] - corner, positions[triangle[2]] - corner) / 2;
    }

    private static List<(Vector3, Vector3)> OpenEdges(Vector3[] positions, int[] triangles)
    {
        var edges = new HashSet<(Vector3, Vector3)>();
        foreach (var triangle in triangles.Chunk(3))
            for (var k = 0; k < 3; k++) edges.Add((At(triangle[k]), At(triangle[(k + 1) % 3])));
        // In a closed surface each directed edge is met by its opposite from the neighbour. Edges
        // whose ends share a place are skipped.
        return [.. edges.Where(edge => edge.Item1 != edge.Item2 && !edges.Contains((edge.Item2, edge.Item1)))];

        // Rounding joins vertices that share a place, so the seam does not count as open.
        Vector3 At(int vertex) => Vector3.Round(positions[vertex] * 1e4f);
    }
}
