/*
 * Shows three axis lines and a cube on a held thing, finds which of them the pointer is on, and
 * turns pointer movement into changes of the thing's LocalScale. Pick returns an Axis value as a
 * plain handle number, and the two drag methods take such a number back. BeginDrag stores the
 * pointer and a screen direction that ContinueDrag needs, so it has to run first. Draw and Pick
 * both build on TipOf and Length, which keeps the lines that are seen and the lines that are hit
 * the same.
 */
using System.Numerics;
using Kovra.Engine;
using static GizmoDragUtility;

/// <summary>Three lines that stretch a held thing along its own axes, and a cube in the middle that scales it evenly.</summary>
public sealed class ScaleGizmo : HandleGizmo
{
    private const float PickPixels = 36;
    private const float LengthBiasPixels = 12;
    private const float SmallestScale = 0.05f;

    public float sizeMultiplier = 0.5f;
    public float minLength = 0.09f;
    public float maxLength = 0.38f;
    public float lineWidth = 0.009f;
    public float activeLineWidth = 0.014f;

    /// <summary>The cube's edge, as a share of a line's length.</summary>
    public float uniformSizeRatio = 0.11f;
    public float axisScalePerPixel = 0.0018f;
    public float uniformScalePerPixel = 0.0012f;
    public float maxScaleDeltaPerFrame = 0.04f;
    public Color colorUniform = new(1, 0.5f, 0.08f, 1);

    private LineRenderer[] _lines = [];
    private MeshRenderer _cube = null!;
    private Vector2 _previousPointer;
    private Vector2 _screenDirection;

    /// <summary>
    /// The numbers matter: X, Y and Z are 1 to 3, so handle - 1 gives both the index in _lines and
    /// the component of the scale vector.
    /// </summary>
    public enum Axis { None, X, Y, Z, Uniform }

    private float Length => Size(sizeMultiplier, minLength, maxLength);

    protected override void OnCreated()
    {
        _lines = [AddLine("ScaleGizmo_X", 2), AddLine("ScaleGizmo_Y", 2), AddLine("ScaleGizmo_Z", 2)];
        _cube = AddSolid("ScaleGizmo_Uniform", parent: null, SimpleMesh.Box(), colorUniform);
    }

    protected override void Draw(Transform target)
    {
        for (var axis = Axis.X; axis <= Axis.Z; axis++) _lines[(int)axis - 1].SetPoints(target.Position, TipOf(target, axis));
        _cube.Transform.SetPose(target.Position, target.WorldRotation);
        _cube.Transform.LocalScale = new Vector3(uniformSizeRatio * Length);
    }

    protected override void Recolor()
    {
        PaintAxes(_lines, lineWidth, activeLineWidth);
        Paint(_cube, IsHighlighted((int)Axis.Uniform) ? colorActive : colorUniform);
    }

    // The cube wins while the pointer is on it. Beside it the lines do, and of those the one that looks longer.
    protected override int Pick(Transform target, Camera camera, Vector2 pointer)
    {
        if (OnScreen(camera, target.Position) is not { } middle) return (int)Axis.None;
        var cubeEdge = camera.ToScreen(target.Position + camera.Transform.Right * (uniformSizeRatio * Length)).AsVector2();
        // Zero anywhere inside the circle around the middle. No line can score below zero, so the
        // cube keeps the pick there.
        var toCube = MathF.Max(0, Vector2.Distance(pointer, middle) - Vector2.Distance(middle, cubeEdge));
        var best = toCube < PickPixels ? Axis.Uniform : Axis.None;
        var bestScore = toCube < PickPixels ? toCube : float.MaxValue;
        for (var axis = Axis.X; axis <= Axis.Z; axis++)
        {
            if (OnScreen(camera, TipOf(target, axis)) is not { } tip) continue;
            var distance = DistancePointToSegment(pointer, middle, tip);
            // Dividing by the length favours the longer line: 5 pixels away, a line of 100 pixels
            // scores 5 / 112 = 0.045 and one of 20 pixels 5 / 32 = 0.156. The bias prevents a
            // division by zero when an axis points straight at the camera.
            var score = distance / (Vector2.Distance(middle, tip) + LengthBiasPixels);
            if (distance >= PickPixels || score >= bestScore) continue;
            best = axis;
            bestScore = score;
        }
        return (int)best;
    }

    protected override void BeginDrag(Transform target, Camera camera, int handle, Vector2 pointer)
    {
        _previousPointer = pointer;
        // Fixed for the whole drag. The cube counts vertical movement alone, a line the movement
        // along its own direction on the screen.
        _screenDirection = (Axis)handle == Axis.Uniform
            ? Vector2.UnitY
            : GetAxisScreenDirection(camera, target.Position, target.ToWorldDirection(LocalAxis(handle)), Length);
    }

    protected override void ContinueDrag(Transform target, int handle, Vector2 pointer)
    {
        var isUniform = (Axis)handle == Axis.Uniform;
        var pixels = Vector2.Dot(pointer - _previousPointer, _screenDirection);
        _previousPointer = pointer;
        var wanted = pixels * (isUniform ? uniformScalePerPixel : axisScalePerPixel);
        // An axis reaches the limit at about 22 pixels in one call (0.04 / 0.0018). Movement
        // beyond it is dropped, not caught up later, because _previousPointer has already moved
        // on.
        var amount = Math.Clamp(wanted, -maxScaleDeltaPerFrame, maxScaleDeltaPerFrame);
        if (MathF.Abs(amount) < 0.00001f) return;
        var scale = target.LocalScale;
        // The amount is added, not multiplied, so an even change of 0.04 takes (1, 2, 1) to (1.04,
        // 2.04, 1.04).
        for (var i = 0; i < 3; i++)
            if (isUniform || i == handle - 1) scale[i] = MathF.Max(SmallestScale, scale[i] + amount);
        target.LocalScale = scale;
    }

    private Vector3 TipOf(Transform target, Axis axis) => target.Position + target.ToWorldDirection(LocalAxis((int)axis)) * Length;
}
