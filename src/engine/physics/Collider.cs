using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// The part of an object that can be touched. It follows its object, however that is moved: queries and character
/// controllers meet it where it is now. Below a <see cref="RigidBody"/> it is part of that body.
/// </summary>
[Order(First)]
public abstract class Collider : Component
{
    /// <summary>Colliders come before all else in a scene load: a ray in anyone's created step meets the whole scene.</summary>
    internal const int First = -30000;

    private const float FarthestPlace = 1e6f;

    private Form? _form;
    private Matrix4x4 _stretch;
    private bool _reshape = true;

    /// <summary>A trigger stops nothing and reports what overlaps it.</summary>
    public bool IsTrigger
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            Note();
        }
    }

    /// <summary>The nearest body on this object or above it.</summary>
    [NotInScenes]
    public RigidBody? Body
    {
        get
        {
            for (var place = Transform; place != null; place = place.Parent)
                if (place.SceneObject.Find<RigidBody>() is { IsLive: true } body && body.Is2D == Is2D) return body;
            return null;
        }
    }

    /// <summary>The upright box around the collider in the world, also while it is switched off.</summary>
    [NotInScenes] public Bounds Bounds => CurrentForm?.Bounds ?? new Bounds(Transform.Position, default);

    /// <summary>The point of the collider that is nearest to the given one; a point inside is its own answer.</summary>
    public Vector3 ClosestPoint(Vector3 point) => CurrentForm?.ClosestPoint(point) ?? Transform.Position;

    /// <summary>The geometry with the object's scale in it, or null when there is nothing to touch.</summary>
    private protected abstract Form? MakeForm(in Matrix4x4 stretch);

    /// <summary>To be called when a size changed.</summary>
    private protected void Reshape()
    {
        _reshape = true;
        Note();
    }

    // ---- kept by the physics of the world ----

    internal bool Is2D => this is Collider2D;

    internal PhysicsWorld? Physics { get; private set; }

    /// <summary>Waits to be brought to its object's present pose.</summary>
    internal bool IsNoted;

    /// <summary>Moved or changed since the last physics step looked for touches.</summary>
    internal bool HasChanged;

    /// <summary>How the simulation knows this collider while it is solid: as part of a body, or by itself.</summary>
    internal BodyPart? Part;
    internal Obstacle? Obstacle;

    internal Form? CurrentForm
    {
        get
        {
            if (IsNoted || Physics == null) Follow();
            return _form;
        }
    }

    internal void Note()
    {
        if (IsNoted || Physics == null) return;
        IsNoted = true;
        Physics.Note(this);
    }

    /// <summary>Takes on the pose and scale that the object has now.</summary>
    internal void Follow()
    {
        var toWorld = Transform.ToWorld;
        var rotation = Transform.WorldRotation;
        if (!IsPossible(toWorld.Translation, rotation)) return;

        var stretch = toWorld * Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(rotation));
        stretch.Translation = default;
        if (_reshape || !NearlyEqual(stretch, _stretch))
        {
            Physics?.Space.Remove(_form);
            _form = null;
            _stretch = stretch;
            _reshape = false;
            _form = MakeForm(stretch);
        }
        if (_form == null) return;
        _form.Place(Is2D ? toWorld.Translation with { Z = 0 } : toWorld.Translation, rotation);
        if (_form.Bounds.Center.Length() < FarthestPlace)
        {
            Physics?.Space.Put(_form);
            return;
        }
        // A script has divided its scale or middle by nothing. Such a form would hide all others, as a pose of that kind does.
        Physics?.Space.Remove(_form);
        _form = null;
        _reshape = true;
    }

    /// <summary>A pose out of all bounds, as a broken packet may bring, would spoil the search for everybody else.</summary>
    internal static bool IsPossible(Vector3 position, Quaternion rotation) =>
        position.Length() < FarthestPlace && MathF.Abs(rotation.LengthSquared() - 1) < 0.01f;

    protected sealed override void OnEnabled()
    {
        Physics = PhysicsWorld.Of(SceneObject.World, Is2D);
        Transform.Moved += OnMoved;
        Note();
    }

    protected sealed override void OnDisabled()
    {
        Transform.Moved -= OnMoved;
        Physics!.Space.Remove(_form);
        Physics.Simulation.Forget(this);
        Physics.Changed(this);
        Physics = null;
    }

    private void OnMoved(Transform transform) => Note();

    /// <summary>The scale of an object that only turns wanders by rounding; that is no reason to build anew.</summary>
    private static bool NearlyEqual(in Matrix4x4 one, in Matrix4x4 other)
    {
        var difference = Vector3.Abs(new Vector3(one.M11 - other.M11, one.M22 - other.M22, one.M33 - other.M33))
            + Vector3.Abs(new Vector3(one.M12 - other.M12, one.M13 - other.M13, one.M23 - other.M23))
            + Vector3.Abs(new Vector3(one.M21 - other.M21, one.M31 - other.M31, one.M32 - other.M32));
        return difference.X + difference.Y + difference.Z < 1e-4f * (MathF.Abs(one.M11) + MathF.Abs(one.M22) + MathF.Abs(one.M33));
    }
}
