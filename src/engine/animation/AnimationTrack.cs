using System.Numerics;

namespace Kovra.Engine;

/// <summary>What a track changes.</summary>
public enum Moves
{
    /// <summary>Place, turn and size relative to the parent.</summary>
    Position, Rotation, Scale,
    /// <summary>The weight of a blend shape, 0 to 100.</summary>
    BlendShape,
    /// <summary>A number, vector, colour or switch of a component.</summary>
    Member,
}

/// <summary>One value of one thing over time: straight from key to key, the first and last ones held.</summary>
public sealed class AnimationTrack
{
    private readonly float[] _times;
    private readonly Vector4[] _values;

    /// <param name="target">The path below the object that plays the clip; "" is that object itself.</param>
    /// <param name="times">Seconds, never falling. Two keys at the same time make a jump.</param>
    /// <param name="values">Shorter values leave the rest at 0; rotations are quaternions.</param>
    /// <param name="name">Of the blend shape, or kind and member such as "Light.intensity".</param>
    public AnimationTrack(string target, Moves moves, float[] times, Vector4[] values, string name = "")
    {
        if (times.Length == 0 || times.Length != values.Length)
            throw new ArgumentException(
                $"A track needs as many values as times, and at least one. This one has {values.Length} for {times.Length}.");
        Target = target;
        Moves = moves;
        Name = name;
        _times = times;
        _values = values;
    }

    public string Target { get; }
    public Moves Moves { get; }
    public string Name { get; }
    public IReadOnlyList<float> Times => _times;
    public IReadOnlyList<Vector4> Values => _values;
    public float Length => _times[^1];

    public Vector4 At(float seconds)
    {
        var (low, high) = (0, _times.Length);
        while (low < high)
        {
            var middle = (low + high) / 2;
            if (_times[middle] <= seconds) low = middle + 1;
            else high = middle;
        }
        if (low == 0) return _values[0];
        if (low == _times.Length) return _values[^1];
        var (from, to) = (_times[low - 1], _times[low]);
        return Mix(Moves, _values[low - 1], _values[low], (seconds - from) / (to - from));
    }

    internal static Vector4 Mix(Moves moves, Vector4 from, Vector4 to, float share) => moves == Moves.Rotation
        ? Quaternion.Slerp(from.AsQuaternion(), to.AsQuaternion(), share).AsVector4()
        : Vector4.Lerp(from, to, share);

    public override string ToString() => $"{(Target.Length == 0 ? "." : Target)}: {Moves} {Name}".TrimEnd();
}
