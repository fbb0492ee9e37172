using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>
/// Draws neighbouring corners of a closed surface together until few enough triangles are left. Unlike the engine's
/// simplifier it knows the true form, so corners stay on it, and it shuns long edges, which could not bend at a joint.
/// </summary>
internal sealed class Thinning
{
    /// <summary>What the length of an edge and the turn of the normal along it count against leaving the form.</summary>
    private const float LengthWeight = 0.4f, TurnWeight = 0.004f;

    private readonly Field _form;
    private readonly Func<Vector3, float> _care;
    private readonly Vector3[] _places, _normals;
    private readonly Vector3 _middle;
    private readonly Matrix4x4[] _planes;
    private readonly int[] _triangles, _changes, _merged;
    private readonly List<int>[] _around;
    private readonly PriorityQueue<(int One, int Other, int Changes), float> _edges = new();

    public Thinning(Field form, List<Vector3> places, List<int> triangles, Func<Vector3, float> care)
    {
        _form = form;
        _care = care;
        _places = [.. places];
        _triangles = [.. triangles];
        _middle = places.Aggregate(Vector3.Add) / places.Count;
        _normals = Array.ConvertAll(_places, place => form.NormalAt(place));
        _planes = [.. _places.Select((place, i) => Squared(new Vector4(_normals[i], -Vector3.Dot(_normals[i], place - _middle))))];
        (_changes, _merged) = (new int[places.Count], new int[places.Count]);
        _around = Array.ConvertAll(_places, _ => new List<int>(8));
        for (var i = 0; i < _triangles.Length; i++) _around[_triangles[i]].Add(i / 3 * 3);
    }

    public Surface To(int triangles)
    {
        var left = _triangles.Length / 3;
        // An edge that could not go at its turn may be free once its neighbours have moved.
        for (var round = 0; round < 3 && left > triangles; round++)
        {
            _edges.Clear();
            for (var corner = 0; corner < _places.Length; corner++) Offer(corner, above: corner);
            var enough = round < 2 ? triangles + (left - triangles) / 30 : triangles;
            while (left > enough && _edges.TryDequeue(out var edge, out _))
                if (edge.Changes == _changes[edge.One] + _changes[edge.Other] && TryMerge(edge.One, edge.Other)) left -= 2;
        }

        var surface = new Surface();
        var vertices = _places.Select((place, i) => new Vertex(place, _form.NormalAt(place, 0.002f), Vector3.One));
        surface.Add(vertices, _around.SelectMany(list => list).Distinct().SelectMany(triangle => _triangles[triangle..(triangle + 3)]));
        return surface;
    }

    private void Offer(int corner, int above = -1)
    {
        foreach (var triangle in _around[corner])
        {
            var other = Next(triangle, corner);
            if (other <= above) continue;
            var (middle, square) = ((_places[corner] + _places[other]) / 2, Vector3.DistanceSquared(_places[corner], _places[other]));
            var turn = Vector3.DistanceSquared(_normals[corner], _normals[other]);
            var cost = (Error(corner, other, middle) + square * (square * LengthWeight + turn * TurnWeight)) * _care(middle);
            _edges.Enqueue((corner, other, _changes[corner] + _changes[other]), cost);
        }
    }

    private bool TryMerge(int kept, int gone)
    {
        if (CommonNeighbours(kept, gone) != 2) return false;
        var place = (_places[kept] + _places[gone]) / 2;
        place -= (_normals[kept] + _normals[gone]).Normalized() * _form(place);
        var normal = _form.NormalAt(place);
        if (Spoils(kept, gone, place, normal) || Spoils(gone, kept, place, normal)) return false;

        foreach (var triangle in _around[gone])
        {
            var corners = _triangles.AsSpan(triangle, 3);
            if (corners.Contains(kept))
            {
                foreach (var corner in corners)
                    if (corner != gone) _around[corner].Remove(triangle);
                continue;
            }
            corners.Replace(gone, kept);
            _around[kept].Add(triangle);
        }
        _around[gone].Clear();
        (_places[kept], _normals[kept]) = (place, normal);
        _planes[kept] += _planes[gone];
        _merged[kept] += _merged[gone] + 1;
        _changes[kept]++;
        _changes[gone]++;
        Offer(kept);
        return true;
    }

    /// <summary>With more than two, the merge would pinch the surface.</summary>
    private int CommonNeighbours(int one, int other)
    {
        var count = 0;
        foreach (var first in _around[one])
            foreach (var second in _around[other])
                if (Next(first, one) == Next(second, other)) count++;
        return count;
    }

    /// <summary>Whether a triangle at the corner would come to face away from the form.</summary>
    private bool Spoils(int corner, int partner, Vector3 place, Vector3 normal)
    {
        foreach (var triangle in _around[corner])
        {
            var b = Next(triangle, corner);
            var c = Next(triangle, b);
            if (b == partner || c == partner) continue;
            var outward = (normal + _normals[b] + _normals[c]).Normalized();
            var (was, will) = (Facing(_places[corner]), Facing(place));
            if (will < 0.6f && will < was) return true;

            float Facing(Vector3 a) =>
                Vector3.Dot(Vector3.Cross((_places[b] - a).Normalized(), (_places[c] - a).Normalized()).Normalized(), outward);
        }
        return false;
    }

    private int Next(int triangle, int corner) =>
        _triangles[triangle + (_triangles[triangle] == corner ? 1 : _triangles[triangle + 1] == corner ? 2 : 0)];

    /// <summary>The mean squared distance from the planes of all corners that went into these two.</summary>
    private float Error(int one, int other, Vector3 place)
    {
        var point = new Vector4(place - _middle, 1);
        return MathF.Abs(Vector4.Dot(Vector4.Transform(point, _planes[one] + _planes[other]), point)) / (_merged[one] + _merged[other] + 2);
    }

    private static Matrix4x4 Squared(Vector4 plane) => Matrix4x4.Create(plane * plane.X, plane * plane.Y, plane * plane.Z, plane * plane.W);
}
