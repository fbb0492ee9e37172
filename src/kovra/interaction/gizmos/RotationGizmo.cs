/*
 * Draws a ring about each of the thing's own axes and turns pointer movement into degrees. Pick
 * chooses a ring by its distance on the screen, weighted by how edge-on it is seen. BeginDrag
 * fixes the starting rotation, a direction on the screen and a rate of degrees per pixel;
 * ContinueDrag works out the rotation from these, so they must stay unchanged during a drag.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>Three rings around a held thing. Dragging along one turns the thing about that axis of its own.</summary>
public sealed class RotationGizmo : HandleGizmo
{
    private const int Segments = 64;
    private const int SegmentsBetweenSamples = 4;
    private const float PickPixels = 40;
    /// <summary>
    /// Keeps the divisor in Pick above 0 for a ring that squarely faces the camera.
    /// </summary>
    private const float FacingBias = 0.2f;

    /// <summary>Nearer to the middle than this many pixels, the pointer tells no direction.</summary>
    private const float MiddlePixels = 5;

    public float sizeMultiplier = 0.55f;
    public float minRadius = 0.09f;
    public float maxRadius = 0.42f;
    public float lineWidth = 0.008f;
    public float activeLineWidth = 0.013f;
    public float rotationSensitivity = 1;

    /// <summary>Keeps a drag near the middle from spinning the thing.</summary>
    public float minRingRadiusPixels = 30;

    private LineRenderer[] _rings = [];
    private Quaternion _startRotation;
    private Vector2 _startPointer;
    private Vector2 _screenTangent;
    private float _degreesPerPixel;

    public enum Axis { None, X, Y, Z }

    private float Radius => Size(sizeMultiplier, minRadius, maxRadius);

    protected override void OnCreated()
    {
        _rings = [AddLine("RotationGizmo_X", Segments), AddLine("RotationGizmo_Y", Segments), AddLine("RotationGizmo_Z", Segments)];
        foreach (var ring in _rings) ring.Closed = true;
    }

    protected override void Draw(Transform target)
    {
        var radius = Radius;
        // Axis starts with None at 0, so X to Z match the handles 1 to 3 and the array is read one
        // lower.
        for (var axis = Axis.X; axis <= Axis.Z; axis++)
            for (var i = 0; i < Segments; i++) _rings[(int)axis - 1].SetPoint(i, RingPoint(target, axis, i, radius));
    }

    protected override void Recolor() => PaintAxes(_rings, lineWidth, activeLineWidth);

    // A ring that faces the camera is long and easily hit elsewhere, so one that is seen edge-on goes first.
    protected override int Pick(Transform target, Camera camera, Vector2 pointer)
    {
        var best = Axis.None;
        var bestScore = float.MaxValue;
        for (var axis = Axis.X; axis <= Axis.Z; axis++)
        {
            var distance = DistanceToRing(target, camera, axis, pointer);
            var facing = GizmoDragUtility.RingFacingScore(target.ToWorldDirection(LocalAxis((int)axis)), camera.Transform.Forward);
            // At 10 pixels an edge-on ring scores 10 / 1.2, about 8.3, and a facing one 10 / 0.2 =
            // 50. The lower score wins.
            var score = distance / (facing + FacingBias);
            // The limit is on the plain distance, not the score. A ring without a sample on the
            // screen has float.MaxValue as its distance and drops out here too.
            if (distance >= PickPixels || score >= bestScore) continue;
            best = axis;
            bestScore = score;
        }
        return (int)best;
    }

    protected override void BeginDrag(Transform target, Camera camera, int handle, Vector2 pointer)
    {
        _startRotation = target.WorldRotation;
        _startPointer = pointer;
        var middle = camera.ToScreen(target.Position).AsVector2();
        var arm = pointer - middle;
        // Too near the middle, the arm to the ring's first point is used instead; if that is also
        // under a pixel long, an arm to the right keeps Normalized from getting a zero vector.
        if (arm.Length() < MiddlePixels) arm = camera.ToScreen(RingPoint(target, (Axis)handle, 0, Radius)).AsVector2() - middle;
        if (arm.Length() < 1) arm = Vector2.UnitX;
        // A quarter turn counterclockwise from the arm: for an arm to the right, (100, 0), the
        // tangent is (0, 1), so dragging up counts as positive.
        _screenTangent = new Vector2(-arm.Y, arm.X).Normalized();
        // A full circle of the arm's length is 360 degrees. An arm of 100 pixels gives about 0.57
        // degrees per pixel; one of 10 is counted as 30 and gives about 1.9.
        _degreesPerPixel = rotationSensitivity * 360 / (MathF.Tau * MathF.Max(minRingRadiusPixels, arm.Length()));
    }

    // Measured from the start, so that a pointer that goes back undoes the turn exactly.
    protected override void ContinueDrag(Transform target, int handle, Vector2 pointer)
    {
        // The dot product keeps the movement along the tangent; moving straight towards or away
        // from the middle turns nothing.
        var degrees = _degreesPerPixel * Vector2.Dot(pointer - _startPointer, _screenTangent);
        // The turn stands on the right of the product, so it is about the thing's own axis and not
        // the room's.
        target.WorldRotation = _startRotation * Rotation.About(LocalAxis(handle), degrees);
    }

    private static Vector3 RingPoint(Transform target, Axis axis, int index, float radius)
    {
        // Takes the next axis in the cycle X, Y, Z, X. The ring about X thus starts at Y and
        // reaches Z at index 16 of 64.
        var tangent = LocalAxis((int)axis % 3 + 1);
        var across = Vector3.Cross(LocalAxis((int)axis), tangent);
        var (sin, cos) = MathF.SinCos(MathF.Tau * index / Segments);
        return target.Position + target.ToWorldDirection(tangent * cos + across * sin) * radius;
    }

    private float DistanceToRing(Transform target, Camera camera, Axis axis, Vector2 pointer)
    {
        var radius = Radius;
        var nearest = float.MaxValue;
        // Takes 16 of the 64 points and measures to them, not to the lines between. On a facing
        // ring of 200 pixels radius they lie about 78 apart, so a pointer on the ring is at most
        // about 39 from one, just within PickPixels.
        for (var i = 0; i < Segments; i += SegmentsBetweenSamples)
            if (GizmoDragUtility.OnScreen(camera, RingPoint(target, axis, i, radius)) is { } sample)
                nearest = MathF.Min(nearest, Vector2.Distance(pointer, sample));
        return nearest;
    }
}
