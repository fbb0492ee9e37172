using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// An upright capsule that walks: it slides along walls, climbs steps and slopes and stops at the rest. Only
/// <see cref="Move"/> lets it walk. No body pushes it and no ground carries it along; who wants that calls
/// <see cref="Shove"/>, or writes the place of its object.
/// </summary>
[OnlyOne, OpenToPacks]
public sealed class CharacterController : Collider
{
    private readonly CapsuleWalk _walk = new();

    /// <summary>The middle of the capsule in the space of its object.</summary>
    public Vector3 Center { get; set { field = value; Reshape(); } }

    public float Radius { get; set { field = value; Reshape(); } } = 0.5f;

    /// <summary>From the soles to the crown, round ends included.</summary>
    public float Height { get; set { field = value; Reshape(); } } = 2;

    /// <summary>The highest step that is climbed without a jump, in metres.</summary>
    public float StepOffset { get; set; } = 0.3f;

    /// <summary>The steepest slope to stand and walk on, in degrees.</summary>
    public float SlopeLimit { get; set; } = 45;

    /// <summary>Ground no farther below the soles than this counts as stood on.</summary>
    public float SkinWidth { get; set; } = 0.08f;

    /// <summary>It goes along with the person, who would else walk against it or stand on it.</summary>
    [NotInScenes] public Transform? Carried { get; set; }

    /// <summary>
    /// Whether the last move ended on the ground. False after a move with an upward part, however small, so that a jump
    /// is not taken for standing.
    /// </summary>
    [NotInScenes] public bool IsGrounded { get; private set; }

    /// <summary>How far the last move really went, by the time of the frame.</summary>
    [NotInScenes] public Vector3 Velocity { get; private set; }

    /// <summary>Goes this way as far as it is free. May be called several times a frame; does nothing while switched off.</summary>
    public void Move(Vector3 way)
    {
        if (!TryGo(way, out var moved)) return;
        IsGrounded = _walk.IsGrounded;
        var seconds = SceneObject.World.Clock.Delta;
        Velocity = seconds > 0 ? moved / seconds : default;

        // By index: whoever is told may move the controller again, which fills the list anew.
        for (var i = 0; i < _walk.Touched.Count; i++) Touches.Tell(SceneObject, TouchStep.ControllerTouched, _walk.Touched[i]);
    }

    /// <summary>Pushed by something else, as far as it is free. That is no step of the person, and nobody is told what they met.</summary>
    public void Shove(Vector3 way) => TryGo(way, out _);

    private bool TryGo(Vector3 way, out Vector3 moved)
    {
        moved = default;
        if (Physics == null || !way.IsFinite()) return false;
        Physics.Refresh();
        if (CurrentForm is not ConvexForm form) return false;
        moved = _walk.Go(this, form.Placed, way, Physics.Space);
        Transform.Position += moved;
        foreach (var trigger in _walk.Crossed) Physics.NoteCrossing(this, trigger);
        return true;
    }

    private protected override Form MakeForm(in Matrix4x4 stretch)
    {
        var scale = Shapes.ScaleOf(stretch);
        return new ConvexForm(this, Shapes.Capsule(Radius * MathF.Max(scale.X, scale.Z), Height * scale.Y),
            Vector3.Transform(Center, stretch), Quaternion.Identity, upright: true);
    }
}
