/*
 * Bobs a canvas about the place where it stood at the start, and draws a bowed, glowing line to it
 * from an anchor. OnStarted prepares the line, its material and the place of rest. Tick moves the
 * canvas first and then hands its new position to Draw, so that the line ends where the canvas is
 * in this frame. Width, colours and glow follow from the clock alone, not from the frame before.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>Ties a canvas that floats in the room to what it speaks of, with a line that glows.</summary>
[OpenToScripts, OpenToPacks]
public sealed class FloatingCanvasConnector : Behaviour
{
    private const float Bow = 0.3f, EndOpacity = 0.7f;

    /// <summary>A downloaded room may ask for any number, and each is worked out in every frame.</summary>
    private const int MostSegments = 200;

    public Transform? anchor;
    public Canvas? targetCanvas;
    public LineRenderer? lineRenderer;

    public float lineWidth = 0.05f;
    public Color startColor = new(0, 1, 1);
    public Color endColor = Color.White;
    public int lineSegments = 20;

    public float pulseSpeed = 2;
    public float pulseAmount = 0.3f;
    public float flowSpeed = 1;

    /// <summary>The colours wander along the line.</summary>
    public bool animateGradient = true;

    public float floatSpeed = 1;
    public float floatAmount = 0.2f;
    public Vector3 floatAxis = Vector3.UnitY;

    private Material? lineMaterial;
    /// <summary>
    /// Each frame adds its offset to this fixed place, not to the current one, so that the offsets
    /// do not add up and carry the canvas away.
    /// </summary>
    private Vector3 canvasStartPos;
    private float timeOffset;

    public static Vector3 CalculateQuadraticBezier(Vector3 p0, Vector3 p1, Vector3 p2, float t) =>
        (1 - t) * (1 - t) * p0 + 2 * (1 - t) * t * p1 + t * t * p2;

    protected override void OnStarted()
    {
        if (!lineRenderer.Exists()) lineRenderer = SceneObject.Add<LineRenderer>();
        // Read only here, and it counts points: 20 give 19 straight pieces. Fewer than 2 would
        // leave no line.
        lineRenderer.PointCount = Math.Clamp(lineSegments, 2, MostSegments);
        lineRenderer.SetWidth(lineWidth, lineWidth / 2);
        lineRenderer.InWorld = true;
        lineMaterial = new Material(Shaders.Sprite).SetKeyword("_EMISSION", true).SetColor("_EmissionColor", startColor * 2);
        lineRenderer.SharedMaterials = [lineMaterial];
        Shade(lineRenderer, startColor, endColor);
        if (targetCanvas.Exists()) canvasStartPos = targetCanvas.Transform.Position;
        timeOffset = World.Current.Random.NextSingle() * 100;
    }

    protected override void Tick()
    {
        if (!anchor.Exists() || !targetCanvas.Exists() || !lineRenderer.Exists()) return;
        var now = Time.Now;
        targetCanvas.Transform.Position =
            canvasStartPos + floatAxis.Normalized() * (floatAmount * (float)Math.Sin((now + timeOffset) * floatSpeed));
        Draw(lineRenderer, anchor.Position, targetCanvas.Transform.Position);

        var pulse = 1 + pulseAmount * (float)Math.Sin(now * pulseSpeed);
        // With the defaults the near end swells between 0.035 and 0.065; the far end has half of
        // that.
        lineRenderer.SetWidth(pulse * lineWidth, pulse * lineWidth * 0.5f);
        if (animateGradient)
        {
            // At 0 the colours stand as they were set, at 1 they have changed ends: a product of
            // 1.5 gives 0.5, and 2 gives 0 again.
            var flow = PingPong(now * flowSpeed);
            Shade(lineRenderer, Color.Lerp(startColor, endColor, flow), Color.Lerp(endColor, startColor, flow));
        }
        lineMaterial.OrNone()?.SetColor("_EmissionColor", startColor * ((float)Math.Sin(now * pulseSpeed * 2) * 0.5f + 2));
    }

    protected override void OnDestroyed() => lineMaterial?.Destroy();

    /// <summary>From the anchor to the canvas, bent sideways by a share of its length.</summary>
    private static void Draw(LineRenderer line, Vector3 from, Vector3 to)
    {
        var way = to - from;
        var side = Vector3.Cross(way.Normalized(), Vector3.UnitZ);
        // A line that runs nearly along Z has almost no cross product with it, and so no usable
        // side; Y then serves instead.
        if (side.Length() < 0.1f) side = Vector3.Cross(way.Normalized(), Vector3.UnitY);
        // The curve is only drawn towards this point and gets half as far: for a length of 10 the
        // point lies 3 aside, the middle of the curve 1.5.
        var bend = (from + to) / 2 + side.Normalized() * (way.Length() * Bow);
        for (var i = 0; i < line.PointCount; i++)
            line.SetPoint(i, CalculateQuadraticBezier(from, bend, to, i / MathF.Max(line.PointCount - 1, 1)));
    }

    private static void Shade(LineRenderer line, Color start, Color end) => line.SetColors(start.WithAlpha(1), end.WithAlpha(EndOpacity));

    /// <summary>Rises from 0 to 1 and falls again.</summary>
    private static float PingPong(double t) => (float)(1 - Math.Abs(t - Math.Floor(t / 2) * 2 - 1));
}
