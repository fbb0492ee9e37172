using Kovra.Engine;

/// <summary>Tells the shader of worn metal where the edges are: those of each mesh, and those of the box around it.</summary>
[OnlyOne, OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class EdgeWornRustSetup : Behaviour
{
    public const string ShaderName = "Custom/EdgeWornRust";

    public bool applyOnStart = true;
    public bool includeInactive;

    public bool useMeshBounds = true;

    /// <summary>The width of a worn edge as a share of the mesh's size, and its limits in metres.</summary>
    public float edgeThicknessRatio = 0.04f;
    public float minEdgeThickness = 0.004f;
    public float maxEdgeThickness = 0.12f;

    public bool bakeVertexEdgeMask = true;

    /// <summary>An edge between faces that meet at less is smooth.</summary>
    public float sharpAngleDegrees = 35;

    /// <summary>How far wear spreads over the neighbours of an edge, and how much of it each step hands on.</summary>
    public int spreadIterations = 4;
    public float spreadStrength = 0.55f;

    public void ApplyToChildren()
    {
        var count = 0;
        foreach (var renderer in WornRenderers())
        {
            if (bakeVertexEdgeMask) Bake(renderer);
            if (useMeshBounds) ApplyBounds(renderer);
            count++;
        }
        Log.Info($"EdgeWornRustSetup: configured {count} renderer(s) under '{Name}'.");
    }

    public void BakeEdgeMasksOnly() =>
        Log.Info($"EdgeWornRustSetup: baked edge masks on {WornRenderers().Count(Bake)} mesh(es).");

    public static bool UsesEdgeWornRust(Renderer renderer) =>
        Array.Exists(renderer.SharedMaterials, material => material.Exists() && material.Shader == ShaderName);

    /// <summary>Writes how worn each vertex is, 0 to 1, into the red of its colour.</summary>
    public static void BakeSharpEdgeColors(Mesh mesh, float angleDegrees, int spreadIterations, float spreadStrength)
    {
        var masks = new EdgeWear(mesh).Measure(angleDegrees, spreadIterations, spreadStrength);
        mesh.Colors = Array.ConvertAll(masks, mask => new Color(mask, 0, 0));
    }

    protected override void OnStarted()
    {
        if (applyOnStart) ApplyToChildren();
    }

    private IEnumerable<MeshRenderer> WornRenderers() =>
        SceneObject.FindAllInChildren<MeshRenderer>(includeInactive).Where(UsesEdgeWornRust);

    /// <summary>A copy takes the place of the mesh, which others may show too.</summary>
    private bool Bake(MeshRenderer renderer)
    {
        if (renderer.Mesh.OrNone() is not { } source) return false;
        var worn = new Mesh
        {
            Name = source.Name + "_EdgeMask",
            Positions = source.Positions,
            Normals = source.Normals,
            Tangents = source.Tangents,
            TextureCoordinates = source.TextureCoordinates,
            Triangles = source.Triangles,
            BoneWeights = source.BoneWeights,
            BindPoses = source.BindPoses,
            BlendShapes = source.BlendShapes,
        };
        BakeSharpEdgeColors(worn, sharpAngleDegrees, spreadIterations, spreadStrength);
        renderer.Mesh = worn;
        return true;
    }

    private void ApplyBounds(MeshRenderer renderer)
    {
        if (renderer.Mesh.OrNone() is not { } mesh) return;
        var (center, extents) = (mesh.Bounds.Center, mesh.Bounds.Extents);
        var thickness = extents.Length() * edgeThicknessRatio;
        thickness = thickness < minEdgeThickness ? minEdgeThickness : MathF.Min(thickness, maxEdgeThickness);
        (renderer.Overrides ??= new MaterialValues())
            .SetVector("_ObjectExtents", new(extents, 0))
            .SetVector("_ObjectCenter", new(center, 0))
            .SetFloat("_UseBoxEdges", 1)
            .SetFloat("_EdgeThickness", thickness)
            .SetFloat("_UseVertexColors", bakeVertexEdgeMask ? 1 : 0);
    }
}
