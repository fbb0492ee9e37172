using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Place, turn and size of an object, relative to its parent, and its place in the tree.
/// Metres; x right, y up, z forward (left-handed).
/// </summary>
public class Transform : Component
{
    private readonly List<Transform> _children = [];
    private Vector3 _localPosition;
    private Quaternion _localRotation = Quaternion.Identity;
    private Vector3 _localScale = Vector3.One;
    private bool _stale = true;

    // A person has hundreds of bones, and going through those that are stale already costs more than all else that moves them.
    private bool _hasFreshChild;
    private Matrix4x4 _toWorld;
    private Quaternion _rotation;

    /// <summary>
    /// Told when the pose in the world may have changed. Whoever listens has to read the pose before it is told again.
    /// </summary>
    public event Action<Transform>? Moved;

    [NotInScenes]
    public Transform? Parent
    {
        get;
        private set;
    }

    [NotInScenes] public IReadOnlyList<Transform> Children => _children;

    [NotInScenes] public Transform Root => Parent?.Root ?? this;

    public virtual Vector3 LocalPosition
    {
        get => _localPosition;
        set { _localPosition = value; MarkMoved(); }
    }

    public Quaternion LocalRotation
    {
        get => _localRotation;
        set { _localRotation = value; MarkMoved(); }
    }

    public Vector3 LocalScale
    {
        get => _localScale;
        set { _localScale = value; MarkMoved(); }
    }

    /// <summary>Degrees about x, y and z, read back in 0 to 360.</summary>
    [NotInScenes]
    public Vector3 LocalAngles
    {
        get => _localRotation.ToAngles();
        set => LocalRotation = Rotation.FromAngles(value);
    }

    [NotInScenes]
    public Vector3 Position
    {
        get { Refresh(); return _toWorld.Translation; }
        set => LocalPosition = Carrier is { } parent ? parent.ToLocalPoint(value) : value;
    }

    [NotInScenes]
    public Quaternion WorldRotation
    {
        get { Refresh(); return _rotation; }
        set => LocalRotation = Carrier is { } parent ? Quaternion.Inverse(parent.WorldRotation) * value : value;
    }

    [NotInScenes]
    public Vector3 Angles
    {
        get => WorldRotation.ToAngles();
        set => WorldRotation = Rotation.FromAngles(value);
    }

    /// <summary>The size in the world. Only near the truth when turned objects stand below unevenly scaled ones.</summary>
    [NotInScenes]
    public Vector3 WorldScale
    {
        get
        {
            var toWorld = ToWorld;
            var back = Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(_rotation));
            toWorld.Translation = default;
            var scale = toWorld * back;
            return new Vector3(scale.M11, scale.M22, scale.M33);
        }
    }

    [NotInScenes] public Vector3 Right => Vector3.Transform(Vector3.UnitX, WorldRotation);
    [NotInScenes] public Vector3 Up => Vector3.Transform(Vector3.UnitY, WorldRotation);
    [NotInScenes] public Vector3 Forward => Vector3.Transform(Vector3.UnitZ, WorldRotation);

    /// <summary>Takes a point of this object's space into the world: <c>Vector3.Transform(point, ToWorld)</c>.</summary>
    [NotInScenes]
    public Matrix4x4 ToWorld
    {
        get { Refresh(); return _toWorld; }
    }

    public Vector3 ToWorldPoint(Vector3 point) => Vector3.Transform(point, ToWorld);
    public Vector3 ToWorldVector(Vector3 vector) => Vector3.TransformNormal(vector, ToWorld);
    public Vector3 ToWorldDirection(Vector3 direction) => Vector3.Transform(direction, WorldRotation);

    /// <summary>An object flattened to nothing has no way back; the origin answers for it.</summary>
    public Vector3 ToLocalPoint(Vector3 point) => Matrix4x4.Invert(ToWorld, out var back) ? Vector3.Transform(point, back) : default;
    public Vector3 ToLocalVector(Vector3 vector) =>
        Matrix4x4.Invert(ToWorld, out var back) ? Vector3.TransformNormal(vector, back) : default;
    public Vector3 ToLocalDirection(Vector3 direction) => Vector3.Transform(direction, Quaternion.Inverse(WorldRotation));

    public void SetPose(Vector3 position, Quaternion rotation)
    {
        WorldRotation = rotation;
        Position = position;
    }

    /// <summary>Turns about an axis of the world through the object's own place.</summary>
    public void TurnInWorld(Vector3 axis, float degrees) => WorldRotation = Rotation.About(axis, degrees) * WorldRotation;

    public void LookAt(Vector3 point, Vector3? up = null) => WorldRotation = Rotation.Looking(point - Position, up ?? Vector3.UnitY);

    /// <summary>Moves the object below another one, or to the top. Keeps its pose in the world unless told otherwise.</summary>
    public void SetParent(Transform? parent, bool keepWorldPose = true)
    {
        if (parent == Parent || IsDestroyed) return;
        for (var above = parent; above != null; above = above.Parent)
            if (above == this)
                throw new InvalidOperationException($"{SceneObject.Path} cannot move below its own part {parent!.SceneObject.Path}.");

        var (position, rotation, scale) = (Position, WorldRotation, WorldScale);
        var former = Parent;
        if (Parent != null) Parent._children.Remove(this);
        else SceneObject.Scene.RemoveRoot(SceneObject);
        Parent = parent;
        if (parent != null) parent._children.Add(this);
        else SceneObject.Scene.AddRoot(SceneObject);
        if (parent != null && parent.SceneObject.Scene != SceneObject.Scene) SceneObject.SetScene(parent.SceneObject.Scene);

        if (keepWorldPose)
        {
            SetPose(position, rotation);
            var above = parent?.WorldScale ?? Vector3.One;
            _localScale = new Vector3(Ratio(scale.X, above.X), Ratio(scale.Y, above.Y), Ratio(scale.Z, above.Z));
        }
        MarkMoved();
        OnParentChanged();
        former?.OnChildrenChanged();
        parent?.OnChildrenChanged();
        SceneObject.World.Lifecycle.ActivityChanged(SceneObject);

        static float Ratio(float wanted, float given) => given == 0 ? wanted : wanted / given;
    }

    /// <summary>Place among the children of the parent, or among the roots of the scene.</summary>
    [NotInScenes]
    public int SiblingIndex
    {
        get => Parent is { } parent ? parent._children.IndexOf(this) : SceneObject.Scene.IndexOfRoot(SceneObject);
        set
        {
            if (Parent is not { } parent)
            {
                SceneObject.Scene.MoveRoot(SceneObject, value);
                return;
            }
            parent._children.Remove(this);
            parent._children.Insert(Math.Clamp(value, 0, parent._children.Count), this);
            parent.OnChildrenChanged();
        }
    }

    /// <summary>A child by name or by path "a/b/c", inactive ones included. Names are case-sensitive.</summary>
    public Transform? FindChild(string path)
    {
        // A name may itself hold a slash, so a child of the whole name comes first.
        foreach (var child in _children)
            if (child.SceneObject.Name == path) return child;
        for (var slash = path.IndexOf('/'); slash >= 0; slash = path.IndexOf('/', slash + 1))
            foreach (var child in _children)
                if (path.AsSpan(0, slash).SequenceEqual(child.SceneObject.Name) && child.FindChild(path[(slash + 1)..]) is { } found)
                    return found;
        return null;
    }

    public bool IsBelow(Transform ancestor)
    {
        for (var place = this; place != null; place = place.Parent)
            if (place == ancestor) return true;
        return false;
    }

    /// <summary>For an overlay, whose place is on the screen even when it hangs below somebody who walks.</summary>
    internal bool IgnoresParentPose
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            MarkMoved();
        }
    }

    private Transform? Carrier => IgnoresParentPose ? null : Parent;

    /// <summary>For transforms that work out their local pose from something else, such as anchors.</summary>
    protected virtual void OnParentChanged() { }
    protected virtual void OnChildrenChanged() { }
    protected virtual void OnMoved() { }
    protected virtual void BeforeRefresh() { }

    /// <summary>What a new child stands on. Below an interface rectangle that is another one.</summary>
    protected internal virtual Transform NewChildTransform() => new();

    protected void SetLocalQuietly(Vector3 position) => _localPosition = position;

    internal void AttachAtBirth(Transform parent)
    {
        Parent = parent;
        parent._children.Add(this);
        parent.OnChildrenChanged();
    }

    internal void LeaveParent()
    {
        Parent?._children.Remove(this);
        Parent?.OnChildrenChanged();
        // The link upwards stays, so that messages about a destroyed object can still name its place.
    }

    internal void TakePlaceOf(Transform former)
    {
        Parent = former.Parent;
        if (Parent != null) Parent._children[Parent._children.IndexOf(former)] = this;
        foreach (var child in former._children)
        {
            child.Parent = this;
            _children.Add(child);
        }
        former._children.Clear();
        Moved = former.Moved;
        (LocalPosition, _localRotation, _localScale) = (former.LocalPosition, former._localRotation, former._localScale);
        Moved?.Invoke(this);
        foreach (var child in _children) child.MarkMoved();
        OnParentChanged();
    }

    protected internal void MarkMoved()
    {
        if (_stale) return;
        _stale = true;
        OnMoved();
        Moved?.Invoke(this);
        if (!_hasFreshChild) return;
        _hasFreshChild = false;
        foreach (var child in _children) child.MarkMoved();
    }

    protected void Refresh()
    {
        if (!_stale) return;
        BeforeRefresh();
        var local = Matrix4x4.CreateScale(_localScale) * Matrix4x4.CreateFromQuaternion(_localRotation);
        local.Translation = _localPosition;
        if (Carrier is { } parent)
        {
            _toWorld = local * parent.ToWorld;
            _rotation = parent._rotation * _localRotation;
        }
        else
        {
            _toWorld = local;
            _rotation = _localRotation;
        }
        _stale = false;
        Parent?._hasFreshChild = true;
    }
}
