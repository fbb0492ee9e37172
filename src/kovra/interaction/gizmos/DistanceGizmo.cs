/*
 * Projects the held thing onto the camera's view axis and marks that point, so the line has the
 * length of the thing's depth and not of its distance. The parts are made once in OnCreated;
 * Refresh then moves, scales and paints them.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>Shows at which depth a phone holds a thing: a line from the eyes, and a ball at its end.</summary>
public sealed class DistanceGizmo : Gizmo
{
    private const float Taper = 0.65f;
    private const float MarkerShareOfTarget = 0.35f;

    public Color lineColor = new(0.2f, 0.85f, 1, 1);
    public float lineWidth = 0.012f;

    /// <summary>The ball's least diameter.</summary>
    public float markerSize = 0.06f;

    private LineRenderer _line = null!;
    private MeshRenderer _marker = null!;

    protected override void OnCreated()
    {
        _line = AddLine("DistanceGizmo_Line", 2);
        _marker = AddSolid("DistanceGizmo_Marker", Transform, SimpleMesh.Sphere(), lineColor);
    }

    protected override void Refresh(Transform target)
    {
        if (Camera?.Transform is not { } eyes) return;
        // A thing 3 metres ahead and 1 to the side gives a point 3 metres straight ahead.
        var depthPoint = eyes.Position + eyes.Forward * Vector3.Dot(target.Position - eyes.Position, eyes.Forward);
        _line.SetPoints(eyes.Position, depthPoint);
        _marker.Transform.SetPose(depthPoint, Rotation.Looking(eyes.Forward));
        // A size of 0.5 gives a ball of 0.175; below about 0.17 the least diameter of 0.06 wins.
        _marker.Transform.LocalScale = new Vector3(MathF.Max(markerSize, MarkerShareOfTarget * SizeOf(target)));
        Paint(_line, lineColor, lineWidth, lineWidth * Taper);
        Paint(_marker, lineColor);
    }

    private float SizeOf(Transform target) =>
        GizmoSizeHelper.RendererBounds(target) is { } bounds ? Math.Clamp(bounds.Extents.Length() / 2, 0.08f, 0.5f) : markerSize;
}
