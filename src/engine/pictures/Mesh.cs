using System.Numerics;

namespace Kovra.Engine;

/// <summary>How a vertex hangs on up to four bones. The weights add up to 1.</summary>
public record struct BoneWeights(int Bone0, int Bone1, int Bone2, int Bone3, Vector4 Weights)
{
    /// <summary>1 when both move alike, 0 when they have no bone in common.</summary>
    internal readonly float SharedWith(in BoneWeights other) =>
        MathF.Min(Weights.X, other.WeightOf(Bone0)) + MathF.Min(Weights.Y, other.WeightOf(Bone1))
        + MathF.Min(Weights.Z, other.WeightOf(Bone2)) + MathF.Min(Weights.W, other.WeightOf(Bone3));

    private readonly float WeightOf(int bone) =>
        (Bone0 == bone ? Weights.X : 0) + (Bone1 == bone ? Weights.Y : 0)
        + (Bone2 == bone ? Weights.Z : 0) + (Bone3 == bone ? Weights.W : 0);
}

/// <summary>A named way to move the vertices, such as "mouthOpen". Fully applied at weight 100.</summary>
public sealed record BlendShape(string Name, Vector3[] PositionOffsets, Vector3[]? NormalOffsets = null);

/// <summary>
/// Triangles as plain data; the drawing side keeps its own copy on the GPU. Change the arrays as you like,
/// then call <see cref="MarkChanged"/>. A triangle (a, b, c) faces along cross(b - a, c - a).
/// </summary>
public sealed class Mesh : Asset
{
    private Bounds? _givenBounds;
    private Bounds _measuredBounds;
    private (Vector3[]? Positions, int Version) _measured;

    public Vector3[] Positions { get; set; } = [];

    /// <summary>One for each position, or none at all. The same holds for the other arrays.</summary>
    public Vector3[] Normals { get; set; } = [];
    public Vector4[] Tangents { get; set; } = [];

    /// <summary>(0, 0) is the lower left corner of the picture.</summary>
    public Vector2[] TextureCoordinates { get; set; } = [];
    public Color[] Colors { get; set; } = [];

    /// <summary>Three indices for each triangle; one list for each material of the renderer.</summary>
    public int[][] Triangles { get; set; } = [];

    /// <summary>For a mesh that is refilled without new arrays: only so many indices of a list are drawn. It gets no LODs.</summary>
    internal int? IndicesInUse { get; set; }

    /// <summary>It gets no LODs. For what only has its shape once a shader has bent it, and for thin things that would lose it.</summary>
    public bool DrawnInFull { get; set; }

    public BoneWeights[] BoneWeights { get; set; } = [];

    /// <summary>Takes a vertex from the mesh into the space of each bone, as they stood when the mesh was bound.</summary>
    public Matrix4x4[] BindPoses { get; set; } = [];
    public BlendShape[] BlendShapes { get; set; } = [];

    /// <summary>The box around all positions, unless another one was set.</summary>
    public Bounds Bounds
    {
        get
        {
            if (_givenBounds is { } given) return given;
            if (_measured != (Positions, Version)) MeasureBounds();
            return _measuredBounds;
        }
        set => _givenBounds = value;
    }

    /// <summary>Grows with each change, so that copies elsewhere know when they are old.</summary>
    public int Version { get; private set; }

    /// <summary>For each bone the box around the vertices that hang on it, in the space of that bone; null without any.</summary>
    public Bounds?[] BoneBounds
    {
        get
        {
            if (_boneBoundsVersion == Version) return field;
            _boneBoundsVersion = Version;
            return field = MeasureBones();
        }
    } = [];

    private int _boneBoundsVersion = -1;

    public void MarkChanged() => Version++;

    /// <summary>-1 when the mesh has no shape of exactly this name.</summary>
    public int FindBlendShape(string name) => Array.FindIndex(BlendShapes, shape => shape.Name == name);

    /// <summary>Forgets a box that was set, and measures the positions as they are now.</summary>
    public void RecalculateBounds()
    {
        _givenBounds = null;
        MeasureBounds();
    }

    /// <summary>Each normal becomes the mean of the faces around the vertex, larger faces counting for more.</summary>
    public void RecalculateNormals()
    {
        var normals = new Vector3[Positions.Length];
        foreach (var triangles in Triangles)
            for (var i = 0; i + 2 < triangles.Length; i += 3)
            {
                var (a, b, c) = (triangles[i], triangles[i + 1], triangles[i + 2]);
                var face = Vector3.Cross(Positions[b] - Positions[a], Positions[c] - Positions[a]);
                normals[a] += face;
                normals[b] += face;
                normals[c] += face;
            }
        for (var i = 0; i < normals.Length; i++)
            normals[i] = normals[i].LengthSquared() > 0 ? Vector3.Normalize(normals[i]) : Vector3.UnitY;
        Normals = normals;
    }

    private Bounds?[] MeasureBones()
    {
        var bounds = new Bounds?[BindPoses.Length];
        for (var i = 0; i < BoneWeights.Length; i++)
        {
            var (bone0, bone1, bone2, bone3, weights) = BoneWeights[i];
            Include(bone0, weights.X);
            Include(bone1, weights.Y);
            Include(bone2, weights.Z);
            Include(bone3, weights.W);

            void Include(int bone, float weight)
            {
                if (weight <= 0 || bone >= bounds.Length) return;
                var place = Vector3.Transform(Positions[i], BindPoses[bone]);
                bounds[bone] = bounds[bone]?.Including(place) ?? new Bounds(place, default);
            }
        }
        return bounds;
    }

    private void MeasureBounds()
    {
        _measured = (Positions, Version);
        var (min, max) = Positions.Length > 0 ? (Positions[0], Positions[0]) : default;
        foreach (var position in Positions) (min, max) = (Vector3.Min(min, position), Vector3.Max(max, position));
        _measuredBounds = Bounds.Between(min, max);
    }
}
