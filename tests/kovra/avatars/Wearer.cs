/*
 * Simulates a tracked headset wearer: the test moves points for head and hands inside a play area,
 * and a BodySolver on the avatar follows them. Move shifts the whole area and Glide shifts points
 * within it. Both advance the world in steps of Frame, so the solver sees a continuous movement.
 * The constructor runs one frame at its end.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>Somebody in a headset: a play area with eyes and two controllers that a test moves, and the body that follows them.</summary>
internal sealed class Wearer
{
    public const float Frame = 0.02f;

    private readonly World _world;

    public Wearer(World world, SceneObject model)
    {
        _world = world;
        Area = new SceneObject("Play area").Transform;
        Head = Point("Head", new(0, 1.59f, 0.08f));
        Left = Point("Left", new(-0.2f, 1.1f, 0.35f));
        Right = Point("Right", new(0.2f, 1.1f, 0.35f));
        // The area has to exist by now, since the points and the avatar hang on it. The model is
        // transferred before the solver is added, so the solver starts on the finished body.
        Avatar = Resources.Shipped.Load<Template>("HeadsetAvatar")!.Instantiate(Area);
        Assert.True(ServerAvatarApplicator.Transfer(model, Avatar) > 0);
        Solver = Avatar.Add<BodySolver>();
        Solver.Head = Head;
        Solver.LeftHand = Left;
        Solver.RightHand = Right;
        Wait(Frame);
    }

    public Transform Area { get; }
    public Transform Head { get; }
    public Transform Left { get; }
    public Transform Right { get; }
    public SceneObject Avatar { get; }
    public BodySolver Solver { get; }
    public PersonRig Rig => Solver.Rig!;

    public float Soles => Avatar.Transform.FindChild("Renderer_Outfit_Footwear")!.Find<SkinnedMeshRenderer>()!.Places().Min(at => at.Y);

    public Transform Bone(string name) => AvatarBones.FindBoneByName(Avatar.Transform, name)!;

    public void Wait(float seconds) => Move(default, seconds);

    /// <summary>Moves the play area, as a stick does.</summary>
    public void Move(Vector3 velocity, float seconds, float degreesPerSecond = 0)
    {
        // Time is rounded to whole frames: 0.5 seconds make 25 steps, and less than half a frame
        // makes none. The velocity is in world axes and does not turn with the area.
        for (var frame = 0; frame < MathF.Round(seconds / Frame); frame++)
        {
            Area.Position += velocity * Frame;
            Area.TurnInWorld(Vector3.UnitY, degreesPerSecond * Frame);
            _world.Step(Frame);
        }
    }

    /// <summary>Brings eyes or controllers evenly to a place and angles in the play area.</summary>
    public void Glide(float seconds, params (Transform Part, Vector3 Place, Vector3 Angles)[] goals)
    {
        // Counting down makes the steps even. With four frames left the part goes 1/4 of the way,
        // then 1/3, 1/2 and 1 of what remains, which is a quarter of the whole each time and ends
        // exactly on the goal.
        for (var left = MathF.Round(seconds / Frame); left > 0; left--)
        {
            foreach (var (part, place, angles) in goals)
            {
                part.LocalPosition = Vector3.Lerp(part.LocalPosition, place, 1 / left);
                part.LocalRotation = Quaternion.Slerp(part.LocalRotation, Rotation.FromAngles(angles), 1 / left);
            }
            _world.Step(Frame);
        }
    }

    private Transform Point(string name, Vector3 place)
    {
        var point = new SceneObject(name, Area).Transform;
        point.LocalPosition = place;
        return point;
    }
}
