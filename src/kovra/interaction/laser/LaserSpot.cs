using System.Numerics;
using Kovra.Engine;

/// <summary>The glow where a beam ends. It looks about as large from anywhere, so that the back row finds it too.</summary>
[Order(LaserPointerController.AfterArms + 1), Requires(typeof(MeshRenderer))]
public sealed class LaserSpot : Behaviour
{
    /// <summary>Metres across: at least, and more for each metre of distance.</summary>
    private const float Smallest = 0.03f, Growth = 0.04f;

    public LineRenderer? beam;

    protected override void LateTick()
    {
        var viewer = Camera.Main?.Transform;
        var isShown = viewer != null && beam is { IsActive: true, PointCount: 2 } && beam.Points[0] != beam.Points[1];
        Find<MeshRenderer>()!.Enabled = isShown;
        if (!isShown) return;
        var toViewer = viewer!.Position - beam!.Points[1];
        var size = Smallest + Growth * toViewer.Length();
        // A little nearer, or a slanted wall would cut half of it off.
        Transform.SetPose(beam.Points[1] + toViewer.Normalized() * size, viewer.WorldRotation);
        Transform.LocalScale = new Vector3(size);
    }
}
