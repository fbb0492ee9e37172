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
        (_owner, _moves, _read, _write) = (owner, moves, read, write);
        _atFirst = read();
    }

    public bool Exists => _owner.Exists();

    /// <summary>Null when the object has no such thing.</summary>
    public static AnimatedValue? Find(SceneObject thing, Moves moves, string name)
    {
        var transform = thing.Transform;
        switch (moves)
        {
            case Moves.Position: return new(transform, moves, () => new Vector4(transform.LocalPosition, 0), value => transform.LocalPosition = value.AsVector3());
            case Moves.Rotation: return new(transform, moves, () => transform.LocalRotation.AsVector4(), value => transform.LocalRotation = value.AsQuaternion());
            case Moves.Scale: return new(transform, moves, () => new Vector4(transform.LocalScale, 0), value => transform.LocalScale = value.AsVector3());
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

    /// <summary>"Light.intensity" and such.</summary>
    private static AnimatedValue? FindMember(SceneObject thing, string name)
    {
        var (kind, member) = FindMember(name);
        if (member == null || thing.Find(kind!) is not { } component) return null;
        if (member.Type == typeof(float))
        {
            var (get, set) = member.Of<float>(component);
            return new(component, Moves.Member, () => new Vector4(get(), 0, 0, 0), value => set(value.X));
        }
        if (member.Type == typeof(bool))
        {
            var (get, set) = member.Of<bool>(component);
            return new(component, Moves.Member, () => new Vector4(get() ? 1 : 0, 0, 0, 0), value => set(value.X >= 0.5f));
        }
        if (member.Type == typeof(Vector2))
        {
            var (get, set) = member.Of<Vector2>(component);
            return new(component, Moves.Member, () => new Vector4(get(), 0, 0), value => set(value.AsVector2()));
        }
        if (member.Type == typeof(Vector3))
        {
            var (get, set) = member.Of<Vector3>(component);
            return new(component, Moves.Member, () => new Vector4(get(), 0), value => set(value.AsVector3()));
        }
        if (member.Type == typeof(Color))
        {
            var (get, set) = member.Of<Color>(component);
            return new(component, Moves.Member, () => get().ToVector(), value => set(new Color(value.X, value.Y, value.Z, value.W)));
        }
        return null;
    }

    /// <summary>The kind of component and its member that "Light.intensity" means; null where there is none.</summary>
    internal static (Type? Kind, Member? Member) FindMember(string name)
    {
        var dot = name.LastIndexOf('.');
        var kind = dot < 0 ? null : ComponentKinds.Find(name[..dot]);
        var member = kind == null ? null : Members.Of(kind).FindWritable(name[(dot + 1)..]);
        return (kind, member is { CanRead: true } ? member : null);
    }
}
