using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>One finished stroke of a pen. Every client builds a line and a box from its points; both go with the object.</summary>
public sealed partial class NeworkDrawLine : NetworkComponent
{
    /// <summary>12 KB: a stroke always fits into one message. A pen goes on with a new one.</summary>
    public const int MostPoints = 1000;

    /// <summary>Metres: the widest stroke, and how far a point may lie from the stroke's middle.</summary>
    public const float MostWidth = 0.2f, MostReach = 50;

    private const float UsualWidth = 0.02f, ThinnestBox = 0.05f;

    public Material? lineMaterial;

    /// <summary>Metres.</summary>
    public float defaultLineWidth = UsualWidth;

    private LineRenderer? lineRenderer;
    private BoxCollider? boxCollider;
    private bool isInitialized;

    /// <summary>In the world, as they were drawn. They stay the same when the line is carried elsewhere.</summary>
    [Synced(Hook = nameof(OnLinePointsChanged))] public partial Vector3[]? syncedLinePoints { get; private set; }
    [Synced(Hook = nameof(OnLineWidthChanged))] public partial float syncedLineWidth { get; private set; }

    /// <summary>Where the object stood then. Whoever comes after the line was moved needs it to place the points.</summary>
    [Synced] public partial Vector3 drawnAt { get; private set; }
    [Synced] public partial Quaternion drawnRotation { get; private set; }

    public int PointCount => syncedLinePoints?.Length ?? 0;

    private float Width => syncedLineWidth > 0 ? syncedLineWidth : defaultLineWidth;

    /// <summary>Whether a pen can have drawn it.</summary>
    public static bool IsSound(Vector3 middle, Vector3[] worldPoints, float width) =>
        worldPoints.Length <= MostPoints && width <= MostWidth && worldPoints.All(point => Vector3.Distance(point, middle) <= MostReach);

    /// <summary>Square metres that it paints, each time it crosses itself anew. Where a pen turns on the spot, it leaves a dot.</summary>
    public static float AreaOf(Vector3[] points, float width)
    {
        if (!(width > 0)) width = UsualWidth;
        return width * points.Zip(points.Skip(1), (from, to) => MathF.Max(Vector3.Distance(from, to), width / 2)).Sum();
    }

    /// <summary>How strokes look, finished or not. Without a material they are white.</summary>
    public static void ConfigureLineRenderer(LineRenderer line, float width, Material? material)
    {
        line.SetWidth(width, width);
        line.CapPoints = line.CornerPoints = 4;
        if (material != null) line.SharedMaterial = material;
    }

    public void ServerInitializeLine(Vector3[]? worldPoints, float width)
    {
        if (!NetworkServer.RunsFor(typeof(NeworkDrawLine))) return;
        drawnAt = Transform.Position;
        drawnRotation = Transform.WorldRotation;
        syncedLineWidth = width > 0 ? width : defaultLineWidth;
        syncedLinePoints = worldPoints;
        Log.Info($"✅ Server initialized line with {PointCount} points, width: {syncedLineWidth}");
    }

    public void SetMaterial(Material? mat)
    {
        lineMaterial = mat;
        lineRenderer?.SharedMaterial = mat;
    }

    public Vector3[] GetWorldPoints() => [.. syncedLinePoints ?? []];

    protected override void OnCreated() => boxCollider = Find<BoxCollider>();

    protected override void OnStartClient()
    {
        if (!isInitialized) InitializeLineVisuals();
    }

    private void OnLinePointsChanged(Vector3[]? oldPoints, Vector3[]? newPoints) => InitializeLineVisuals();

    private void OnLineWidthChanged(float oldWidth, float newWidth)
    {
        // Points and width mostly come together, and the line was then built with both.
        if (lineRenderer == null || lineRenderer.StartWidth == Width) return;
        lineRenderer.SetWidth(Width, Width);
        CalculateBoxCollider(lineRenderer.Points);
    }

    private void InitializeLineVisuals()
    {
        if (syncedLinePoints is not { Length: >= 2 } points) return;
        Log.Info($"✅ Initializing line visuals with {points.Length} points");
        var toLocal = Quaternion.Inverse(drawnRotation);
        var localPoints = Array.ConvertAll(points, point => Vector3.Transform(point - drawnAt, toLocal));
        CreateLineChild().SetPoints(localPoints);
        CalculateBoxCollider(localPoints);
        isInitialized = true;
    }

    private LineRenderer CreateLineChild()
    {
        lineRenderer.OrNone()?.SceneObject.Destroy();
        lineRenderer = new SceneObject("DrawnLine", Transform).Add<LineRenderer>();
        lineRenderer.InWorld = false;
        ConfigureLineRenderer(lineRenderer, Width, lineMaterial);
        return lineRenderer;
    }

    private void CalculateBoxCollider(IReadOnlyList<Vector3> localPoints)
    {
        boxCollider ??= SceneObject.FindOrAdd<BoxCollider>();
        var box = new Bounds(localPoints[0], default);
        foreach (var point in localPoints) box = box.Including(point);
        boxCollider.Center = box.Center;
        boxCollider.Size = Vector3.Max(box.Size + new Vector3(2 * Width), new Vector3(ThinnestBox));
        Log.Info($"Line collider: centre {boxCollider.Center}, size {boxCollider.Size}");
    }
}
