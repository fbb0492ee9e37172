using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// The piece of real floor that the user stands on, laid into the scene. Head and hands are its children; walking, turning
/// and teleports move it. With a character controller on its object, walls stop the walk.
/// </summary>
[OnlyOne]
public sealed class PlayArea : Behaviour
{
    /// <summary>Shaping the capsule anew is not worth it for less.</summary>
    private const float BodyLag = 0.02f;

    /// <summary>Without one it is the first camera below.</summary>
    public Transform? Head { get; set; }

    /// <summary>The user begins in the middle and looks ahead, wherever in their own room they stand and look.</summary>
    public bool BeginsAhead { get; set; }

    /// <summary>The floor below the head.</summary>
    [NotInScenes] public Vector3 Feet => Eyes.Position with { Y = Transform.Position.Y };

    /// <summary>Degrees to the right that the head looks, from the world's forward.</summary>
    [NotInScenes] public float Heading => Eyes.Angles.Y;

    /// <summary>Without a body there is nothing to fall.</summary>
    [NotInScenes] public bool IsGrounded => Body?.IsGrounded ?? true;

    private Transform Eyes => Head.OrNone() ?? Transform;

    private CharacterController? Body => Find<CharacterController>() is { IsActive: true } body ? body : null;

    /// <summary>Puts the user there, through whatever lies between.</summary>
    public void PlaceFeet(Vector3 point) => Transform.Position += point - Feet;

    /// <summary>About the head, so that the user stays on the spot.</summary>
    public void Turn(float degrees)
    {
        var feet = Feet;
        Transform.TurnInWorld(Vector3.UnitY, degrees);
        PlaceFeet(feet);
    }

    public void Walk(Vector3 way)
    {
        if (Body is not { } body)
        {
            Transform.Position += way;
            return;
        }
        var belowHead = Transform.ToLocalPoint(Feet) with { Y = body.Center.Y };
        if (Vector3.Distance(belowHead, body.Center) > BodyLag) body.Center = belowHead;
        body.Move(way);
    }

    protected override void OnCreated() => Head ??= SceneObject.FindInChildren<Camera>(alsoInactive: true)?.Transform;

    protected override void OnStarted()
    {
        if (!BeginsAhead) return;
        var middle = Transform.Position;
        Turn(Rotation.Difference(Heading, Transform.Angles.Y));
        PlaceFeet(middle);
    }
}
