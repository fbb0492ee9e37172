/*
 * Checks the drag gizmos through simulated input, with a scene that holds one camera and one cube
 * and no network. Each test shows a gizmo on the cube, feeds a mouse or finger path frame by
 * frame, and reads the cube's transform or the marker's size afterwards. The last theory needs no
 * gizmo and calls the plane arithmetic directly. xUnit makes a new instance for each row, so no
 * drag or scale carries over.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Interaction;

/// <summary>A cube of 1 m stands 2 m before a camera. Its rings are some 130 pixels from the middle, and its lines 118 long.</summary>
public sealed class GizmoTest : IDisposable
{
    private static readonly Vector2 Middle = new(640, 360);

    /// <summary>
    /// Field initialisers run from top to bottom, so the world exists before the camera and the
    /// cube, which are not handed one.
    /// </summary>
    private readonly TestWorld _test = new();
    private readonly Camera _camera = new SceneObject("Eyes").Add<Camera>();
    private readonly Transform _cube = new SceneObject("Cube").Add<MeshRenderer>(renderer => renderer.Mesh = SimpleMesh.Box()).Transform;

    public GizmoTest() => _cube.Position = new Vector3(0, 0, 2);

    private InputState Input => _test.World.Input;

    /// <summary>
    /// A handle gives 0.0018 per pixel, so 100 pixels in ten frames make 1.18, but in a single
    /// frame only 1.04, as the step of one frame is capped. The long drag down ends at the floor of
    /// 0.05. The last two rows leave the cube alone: a sideways drag on the middle handle, and a
    /// press beside the handles.
    /// </summary>
    [Theory]
    [InlineData(90, 0, 100, 0, 1, 1.04f, 1, 1)]
    [InlineData(90, 0, 100, 0, 10, 1.18f, 1, 1)]
    [InlineData(0, 90, 0, -2000, 100, 1, 0.05f, 1)]
    [InlineData(0, 0, 0, 100, 10, 1.12f, 1.12f, 1.12f)]
    [InlineData(0, 0, 100, 0, 10, 1, 1, 1)]
    [InlineData(-60, -60, 100, 100, 10, 1, 1, 1)]
    public void A_drag_scales_along_its_handle(float x, float y, float right, float up, int frames, float wide, float high, float deep)
    {
        Show<ScaleGizmo>();
        Drag(Middle + new Vector2(x, y), new Vector2(right, up), frames);
        Near.Equal(new Vector3(wide, high, deep), _cube.LocalScale, 0.001f);
    }

    /// <summary>
    /// The first press is 130 pixels out and the drag runs 70.7 along the ring: 70.7 / 130 radian
    /// is 31.1 degrees. The second drag points straight outwards, and the third starts 226 pixels
    /// out, off the ring.
    /// </summary>
    [Theory]
    [InlineData(92, 92, -50, 50, 31.1f)]
    [InlineData(92, 92, 50, 50, 0)]
    [InlineData(160, 160, -50, 50, 0)]
    public void A_drag_along_a_ring_turns_about_its_axis(float x, float y, float right, float up, float degrees)
    {
        Show<RotationGizmo>();
        Drag(Middle + new Vector2(x, y), new Vector2(right, up), frames: 5);
        Assert.InRange(Rotation.Angle(Rotation.About(Vector3.UnitZ, degrees), _cube.WorldRotation), 0, 0.5f);
    }

    [Fact]
    public void Only_the_finger_that_began_a_drag_goes_on_with_it_and_hiding_ends_it()
    {
        var gizmo = Show<ScaleGizmo>();
        gizmo.SetInputMode(useTouch: true);
        // This finger comes first but lands off the gizmo, so its 250 pixels must not count. The
        // second finger's 10 pixels at 0.0012 each give 1.012.
        Touch(1, new Vector2(50, 50), TouchPhase.Began);
        Touch(2, Middle, TouchPhase.Began);
        Touch(1, new Vector2(50, 300), TouchPhase.Moved);
        Touch(2, Middle + Vector2.UnitY * 10, TouchPhase.Moved);
        Assert.Equal(1.012f, _cube.LocalScale.X, 0.0001f);

        gizmo.SetActive(false);
        Assert.False(gizmo.IsDragging || Search.ByName("ScaleGizmo_Uniform") != null);
    }

    /// <summary>
    /// A fifth of the edge: 0.3 gives 0.06, while 3 would give 0.6 and is held at 0.175. The parent
    /// is half as deep as wide, which the marker has to undo to stay round.
    /// </summary>
    [Theory]
    [InlineData(0.3f, 0.06f)]
    [InlineData(3, 0.175f)]
    public void The_distance_marker_grows_with_its_thing_within_limits_and_stays_round(float edge, float diameter)
    {
        _cube.LocalScale = new Vector3(edge, edge, edge / 2);
        Show<DistanceGizmo>(below: _cube);
        _test.Frames();
        Near.Equal(new Vector3(diameter), Search.ByName("DistanceGizmo_Marker")!.Transform.WorldScale, 0.001f);
    }

    [Theory]
    [InlineData(2, 0, true)]
    [InlineData(-2, 0, false)]
    [InlineData(2, 90, false)]
    public void A_ray_meets_a_plane_that_is_ahead_and_not_along_it(float depth, float yaw, bool meets)
    {
        var normal = Vector3.Transform(Vector3.UnitZ, Rotation.FromAngles(0, yaw, 0));
        Assert.Equal(meets, GizmoDragUtility.RaycastPlane(new Ray(default, Vector3.UnitZ), new Vector3(1, 0, depth), normal, out var hit));
        // On a miss the point of the plane comes back as the hit. Its X of 1 tells it from a true
        // hit, which has X 0.
        Near.Equal(new Vector3(meets ? 0 : 1, 0, depth), hit);
    }

    public void Dispose() => _test.Dispose();

    private T Show<T>(Transform? below = null) where T : Gizmo, new()
    {
        var gizmo = new SceneObject("Gizmo", below).Add<T>();
        gizmo.SetTarget(_cube, _camera);
        gizmo.SetActive(true);
        return gizmo;
    }

    private void Drag(Vector2 from, Vector2 by, int frames)
    {
        Input.FeedMouse(from, default);
        Input.FeedMouseButton(0, true);
        // Runs one frame more than asked, as the first has the press at the start without
        // movement. The button stays down.
        for (var i = 0; i <= frames; i++)
        {
            Input.FeedMouse(from + by * i / frames, default);
            _test.Frames();
        }
    }

    private void Touch(int finger, Vector2 place, TouchPhase phase)
    {
        Input.FeedTouch(finger, place, phase);
        _test.Frames();
    }
}
