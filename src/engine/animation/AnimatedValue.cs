using System.Numerics;

namespace Kovra.Engine;

/// <summary>One value of the scene that clips move. Where several play at once, this is where they meet.</summary>
internal sealed class AnimatedValue
{
    private const float Whole = 0.9999f; // Shares add up to 1 only nearly.

    private readonly EngineObject _owner;
    private readonly Moves _moves;
    private readonly Func<Vector4> _read;
    private readonly Action<Vector4> _write;
    private readonly Vector4 _atFirst;
    private Vector4 _sum;
    private float _weight, _weightBefore;

    private AnimatedValue(EngineObject owner, Moves moves, Func<Vector4> read, Action<Vector4> write)
    {
        _owner = owner;
        _moves = moves;
        _read = read;
        _write = write;
        _atFirst = read();
    }

    public bool Exists => _owner.Exists();

    /// <summary>Null when the object has no such thing.</summary>
    public static AnimatedValue? Find(SceneObject thing, Moves moves, string name)
    {
        var transform = thing.Transform;
        switch (moves)
        {
            case Moves.Position:
                return new(transform, moves,
                    () => new Vector4(transform.LocalPosition, 0),
                    value => transform.LocalPosition = value.AsVector3());
            case Moves.Rotation:
                return new(transform, moves,
                    () => transform.LocalRotation.AsVector4(),
                    value => transform.LocalRotation = value.AsQuaternion());
            case Moves.Scale:
                return new(transform, moves,
                    () => new Vector4(transform.LocalScale, 0),
                    value => transform.LocalScale = value.AsVector3());
            case Moves.BlendShape:
                // Looked up each time, since meshes are exchanged. A mesh without the shape has no weight to change.
                return thing.Find<SkinnedMeshRenderer>() is not { } renderer ? null
                    : new(renderer, moves, () => new Vector4(renderer.GetWeight(renderer.Mesh?.FindBlendShape(name) ?? -1), 0, 0, 0),
                        value => renderer.SetWeight(renderer.Mesh?.FindBlendShape(name) ?? -1, value.X));
            default: return FindMember(thing, name);
        }
    }

    public void Add(Vector4 value, float weight)
    {
        _weight += weight;
        _sum = _weight == weight ? value : AnimationTrack.Mix(_moves, _sum, value, weight / _weight);
    }

    /// <summary>
    /// Sets what was added since the last time. As long as clips have less than the whole say, because they only begin,
    /// the value moves from where it stands.
    /// </summary>
    public void Write()
    {
        if (_weight > 0 && Exists)
        {
            var present = _read();
            var next = _weight > Whole || _weight < _weightBefore ? _sum
                : AnimationTrack.Mix(_moves, present, _sum, (_weight - _weightBefore) / (1 - _weightBefore));
            // What does not change must not look changed: canvases are drawn again for less.
            if (next != present) _write(next);
        }
        (_weightBefore, _weight) = (_weight, 0);
    }

    public void BeginAnew() => _weightBefore = 0;

    public void Restore()
    {
        if (Exists) _write(_atFirst);
    }

    public static bool CanMove(Type type) =>
        type == typeof(float) || type == typeof(bool) || type == typeof(Vector2) || type == typeof(Vector3) || type == typeof(Color);

    /// <summary>A value of such a type as tracks hold it.</summary>
    public static Vector4 ToVector(object value) => value switch
    {
        float number => new Vector4(number, 0, 0, 0),
        bool on => new Vector4(on ? 1 : 0, 0, 0, 0),
        Vector2 vector => new Vector4(vector, 0, 0),
        Vector3 vector => new Vector4(vector, 0),
        Color color => color.ToVector(),
        _ => throw new ArgumentException($"A {value.GetType().Name} cannot move."),
    };

    /// <summary>The kind of component and its member that "Light.intensity" means; null where there is none.</summary>
    public static (Type? Kind, Member? Member) FindMember(string name)
    {
        var dot = name.LastIndexOf('.');
        var kind = dot < 0 ? null : ComponentKinds.Find(name[..dot]);
        var member = kind == null ? null : Members.Of(kind).FindWritable(name[(dot + 1)..]);
        return (kind, member is { CanRead: true } ? member : null);
    }

    private static AnimatedValue? FindMember(SceneObject thing, string name)
    {
        if (FindMember(name) is not (var kind, { } member) || thing.Find(kind!) is not { } component) return null;
        if (member.Type == typeof(float)) return Of<float>(number => new Vector4(number, 0, 0, 0), value => value.X);
        if (member.Type == typeof(bool)) return Of<bool>(on => new Vector4(on ? 1 : 0, 0, 0, 0), value => value.X >= 0.5f);
        if (member.Type == typeof(Vector2)) return Of<Vector2>(vector => new Vector4(vector, 0, 0), value => value.AsVector2());
        if (member.Type == typeof(Vector3)) return Of<Vector3>(vector => new Vector4(vector, 0), value => value.AsVector3());
        if (member.Type == typeof(Color))
            return Of<Color>(color => color.ToVector(), value => new Color(value.X, value.Y, value.Z, value.W));
        return null;

        AnimatedValue Of<T>(Func<T, Vector4> pack, Func<Vector4, T> unpack)
        {
            var (get, set) = member.Of<T>(component);
            return new AnimatedValue(component, Moves.Member, () => pack(get()), value => set(unpack(value)));
        }
    }
}
