/*
 * Builds the mesh of a ring of grass and hands the sizes to its material, whenever the component
 * is enabled or Rebuild is called. Depending on the mode, GrowBlades computes every blade here, or
 * PlantPoints lays down only the points and the renderer draws them in many copies. All variety
 * comes from Hash over the number of a blade, so the same settings give the same blades again.
 * PointAt sets the points for both modes.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>Grows tufts of grass in a ring around its object.</summary>
[OnlyOne, Requires(typeof(MeshRenderer)), OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class GrassRingSetup : Behaviour
{
    /// <summary>
    /// Blades that stand in the mesh, or bare points out of which the shader grows them: that takes hardly any memory, and more time
    /// to draw. Wind moves both.
    /// </summary>
    public enum GrassShaderMode { QuestCompatible = 0, GeometryShaderDesktop = 1 }

    public const string QuestShaderName = "Custom/GrassRingQuest", DesktopShaderName = "Custom/GrassRing";

    /// <summary>
    /// A blade has two pairs of vertices and a tip: two triangles between the pairs, one up to the
    /// tip.
    /// </summary>
    private const int FewestPoints = 3, VerticesOfBlade = 5, IndicesOfBlade = 9, TrianglesOfBlade = 3;

    /// <summary>A downloaded room may ask for any number.</summary>
    private const int MostBlades = 50_000;

    /// <summary>The shader draws the whole mesh again for each.</summary>
    private const int MostBladesOfPoint = 64;

    /// <summary>
    /// Side is left or right of the middle line, Rise the share of the height, from the foot to the
    /// tip.
    /// </summary>
    private static readonly (float Side, float Rise)[] Corners = [(-1, 0), (1, 0), (-1, 0.5f), (1, 0.5f), (0, 1)];

    public GrassShaderMode shaderMode = GrassShaderMode.QuestCompatible;

    public int pointCount = 16;

    /// <summary>Metres, as are all sizes.</summary>
    public float ringRadius = 2;
    public float ringWidth = 0.5f;
    public int bladesPerPoint = 6;

    public float bladeHeight = 0.6f;
    public float bladeHeightRandom = 0.25f;
    public float bladeWidth = 0.04f;
    public float bladeWidthRandom = 0.02f;
    public float bladeCurve = 0.3f;
    public float bladeBend = 1.5f;
    public float windStrength = 0.12f;
    public float boundsPadding = 0.25f;

    /// <summary>Off, cameras never leave it out: for blades that a strong wind carries beyond the bounds, so that they vanish.</summary>
    public bool allowOcclusionWhenDynamic = true;

    public Material? grassMaterial;

    private MeshRenderer? _meshRenderer;
    private Mesh? _mesh;

    [NotInScenes] public int PointCount => pointCount;
    [NotInScenes] public int TotalBlades => pointCount * bladesPerPoint;

    /// <summary>
    /// A changed field shows only after this has run. On an inactive object it does nothing, and
    /// OnEnabled makes up for it later.
    /// </summary>
    public void Rebuild()
    {
        if (!IsActive) return;
        // The points come first, since the next line divides by them. As they lie between 3 and
        // 50,000, the quotient is at least 1 and the clamp keeps a valid range: 1,000 points allow
        // 50 blades each.
        pointCount = Math.Clamp(pointCount, FewestPoints, MostBlades);
        bladesPerPoint = Math.Clamp(bladesPerPoint, 1, MostBlades / pointCount);
        if (GrowsInShader) bladesPerPoint = Math.Min(bladesPerPoint, MostBladesOfPoint);
        _meshRenderer ??= Find<MeshRenderer>();
        // This may put a new material in place, so the settings must be written after it.
        EnsureMaterial();
        BuildMesh();
        grassMaterial.OrNone()?
            .SetFloat("_RingRadius", ringRadius)
            .SetFloat("_RingWidth", ringWidth)
            .SetFloat("_BladeHeight", bladeHeight)
            .SetFloat("_BladeHeightRandom", bladeHeightRandom)
            .SetFloat("_BladeWidth", bladeWidth)
            .SetFloat("_BladeWidthRandom", bladeWidthRandom)
            .SetFloat("_BladeCurve", bladeCurve)
            .SetFloat("_BladeBend", bladeBend)
            .SetFloat("_WindStrength", windStrength);
        if (!_meshRenderer.Exists()) return;
        (_meshRenderer.CastsShadows, _meshRenderer.ReceivesShadows) = (true, true);
        _meshRenderer.IsAlwaysDrawn = !allowOcclusionWhenDynamic;
        // PlantPoints gives each point one triangle, so a copy has one triangle to offer there: 6
        // blades of 3 triangles need 18 copies. Blades that stand in the mesh are complete in one.
        _meshRenderer.Copies = GrowsInShader ? bladesPerPoint * TrianglesOfBlade : 1;
    }

    /// <summary>0 to 1, always the same for the same number.</summary>
    public static float Hash(float n) => Frac(MathF.Sin(n) * 43758.547f);

    /// <summary>Radians about the axis.</summary>
    public static Vector3 RotateAroundAxis(Vector3 axis, Vector3 vector, float angleRad)
    {
        axis = axis.Normalized();
        var (sin, cos) = MathF.SinCos(angleRad);
        // Rodrigues' formula: what lies across the axis turns, what lies along it stays.
        return vector * cos + Vector3.Cross(axis, vector) * sin + axis * (Vector3.Dot(axis, vector) * (1 - cos));
    }

    protected override void OnEnabled() => Rebuild();

    protected override void OnDestroyed() => _mesh?.Destroy();

    private bool GrowsInShader => shaderMode == GrassShaderMode.GeometryShaderDesktop;

    private static float Frac(float x) => x - MathF.Floor(x);

    private void EnsureMaterial()
    {
        var shader = GrowsInShader ? DesktopShaderName : QuestShaderName;
        // A material that already has the right shader is kept, and Rebuild writes into it. If the
        // shader cannot be found, whatever was there stays.
        if (grassMaterial.OrNone()?.Shader != shader && Shaders.Find(shader) != null) grassMaterial = new Material(shader);
        if (_meshRenderer.Exists() && grassMaterial.Exists()) _meshRenderer.SharedMaterial = grassMaterial;
    }

    private void BuildMesh()
    {
        if (!_meshRenderer.Exists()) return;
        // Later rebuilds fill the same mesh again, so its name keeps telling the mode of the first
        // one.
        _mesh ??= new Mesh { Name = GrowsInShader ? "GrassRingSource" : "GrassRingQuestMesh", DrawnInFull = true };
        if (GrowsInShader) PlantPoints(_mesh);
        else GrowBlades(_mesh);
        _mesh.MarkChanged();
        _meshRenderer.Mesh = _mesh;
    }

    private void PlantPoints(Mesh mesh)
    {
        // Three vertices on the same spot for each point: corners 0 to 2 belong to point 0, 3 to 5
        // to point 1. Such a triangle has no area until the shader spreads it. Normals and
        // coordinates are emptied, as those of an earlier mode would not match the new number of
        // vertices.
        var corners = Enumerable.Range(0, pointCount * 3).ToArray();
        mesh.Positions = Array.ConvertAll(corners, corner => PointAt(corner / 3));
        (mesh.Normals, mesh.TextureCoordinates, mesh.Triangles) = ([], [], [corners]);
        // The vertices all lie flat on the ring, so bounds taken from them would miss the blades
        // that grow out of them.
        mesh.Bounds = BoundsOfGrownBlades();
    }

    private void GrowBlades(Mesh mesh)
    {
        var count = TotalBlades * VerticesOfBlade;
        var (positions, normals, coordinates) = (new Vector3[count], new Vector3[count], new Vector2[count]);
        var triangles = new int[TotalBlades * IndicesOfBlade];
        for (var blade = 0; blade < TotalBlades; blade++)
        {
            var first = blade * VerticesOfBlade;
            Grow(blade, positions.AsSpan(first), normals.AsSpan(first), coordinates.AsSpan(first));
            // The first six indices fill the lower part, the last three the tip. Blade 2 starts at
            // vertex 10, so its tip is 12, 14, 13.
            ReadOnlySpan<int> strip = [0, 2, 1, 1, 2, 3, 2, 4, 3];
            for (var i = 0; i < IndicesOfBlade; i++) triangles[blade * IndicesOfBlade + i] = first + strip[i];
        }
        (mesh.Positions, mesh.Normals, mesh.TextureCoordinates, mesh.Triangles) = (positions, normals, coordinates, [triangles]);
        mesh.RecalculateBounds();
        // Computed from blades at rest; the padding leaves room for the wind.
        mesh.Bounds = mesh.Bounds.Grown(new Vector3(boundsPadding / 2));
    }

    private Bounds BoundsOfGrownBlades()
    {
        // Half of the greatest height, used as both middle and half size, so that the box stands
        // on the ground. The defaults give about 0.82, and so a top at 1.64.
        var half = ((bladeHeight + bladeHeightRandom / 2) * (1 + bladeBend / 2) + windStrength + boundsPadding) / 2;
        // The radius counts twice because a foot lies about one radius away from a point that is
        // itself one radius from the middle, as in FootOf.
        var reach = 2 * ringRadius + ringWidth / 2 + bladeWidth + bladeWidthRandom + windStrength + boundsPadding;
        return new Bounds(new Vector3(0, half, 0), new Vector3(reach, half, reach));
    }

    /// <summary>A strip that narrows to a tip.</summary>
    private void Grow(int blade, Span<Vector3> positions, Span<Vector3> normals, Span<Vector2> coordinates)
    {
        var seed = (float)blade;
        // Each property multiplies the seed by a number of its own, or tall blades would also be
        // the wide ones. By default heights run from 0.475 to 0.725, and widths from 0.03 to 0.05.
        var (height, width) = (bladeHeight + (Hash(seed * 1.3f + 2.5f) - 0.5f) * bladeHeightRandom,
            bladeWidth + (Hash(seed * 2.7f + 1.1f) - 0.5f) * bladeWidthRandom);
        var (sinYaw, cosYaw) = MathF.SinCos(Hash(seed * 5.1f + 0.9f) * MathF.Tau);
        var (forward, right) = (new Vector3(sinYaw, 0, cosYaw), new Vector3(cosYaw, 0, -sinYaw));
        var bendAxis = Vector3.Cross(Vector3.UnitY, forward).Normalized();
        // Serves the normals only, so bladeCurve changes the light here; the form bends by
        // bladeBend.
        var lean = (Vector3.UnitY + forward * bladeCurve).Normalized();
        var foot = FootOf(blade, seed);
        for (var i = 0; i < VerticesOfBlade; i++)
        {
            var (side, rise) = Corners[i];
            var up = new Vector3(0, height * rise, 0);
            // The width shrinks to nothing at the tip. The angle grows with the square of the
            // rise, so the foot stays upright: a bend of 1.5 gives 0.375 radians halfway up and
            // 1.5 at the tip.
            positions[i] = foot + right * (side * width * (1 - rise)) + RotateAroundAxis(bendAxis, up, bladeBend * rise * rise);
            normals[i] = Vector3.Cross(right, lean).Normalized();
            coordinates[i] = new Vector2(side / 2 + 0.5f, rise);
        }
    }

    private Vector3 FootOf(int blade, float seed)
    {
        var (sin, cos) = MathF.SinCos(Hash(seed * 1.61803f) * MathF.Tau);
        var distance = ringRadius + (Hash(seed * 2.71828f) - 0.5f) * ringWidth;
        // Whole division: with 6 blades to a point, blades 0 to 5 belong to point 0. The foot is
        // raised by less than 2 millimetres.
        return PointAt(blade / bladesPerPoint) + new Vector3(distance * cos, Hash(seed * 3.7f) * 0.002f, distance * sin);
    }

    private Vector3 PointAt(int number)
    {
        // The sine goes to Z and the cosine to X, so point 0 lies on the X axis; of 16 points,
        // number 4 lies on Z.
        var (z, x) = MathF.SinCos(MathF.Tau * number / pointCount);
        return new Vector3(ringRadius * x, 0, ringRadius * z);
    }
}
