namespace Kovra.Engine;

/// <summary>Everything below one object that its clips move.</summary>
internal sealed class AnimatedValues(Transform root)
{
    private readonly List<AnimatedValue> _values = [];
    private readonly Dictionary<(SceneObject, Moves, string), AnimatedValue?> _known = [];
    private readonly Dictionary<AnimationClip, AnimatedValue?[]> _ofClips = [];

    /// <summary>
    /// What the tracks of a clip move, in their order. A path that leads nowhere counts for the first object of its last
    /// name, so that people move alike however their bones are packed. What is missing stays still.
    /// </summary>
    public AnimatedValue?[] Find(AnimationClip clip)
    {
        if (!_ofClips.TryGetValue(clip, out var values)) _ofClips[clip] = values = new AnimatedValue?[clip.Tracks.Count];
        for (var i = 0; i < values.Length; i++)
            if (values[i] is not { Exists: true }) values[i] = Find(clip.Tracks[i]);
        return values;
    }

    public void Write()
    {
        foreach (var value in _values) value.Write();
    }

    /// <summary>The next clip starts from where everything stands now.</summary>
    public void BeginAnew()
    {
        foreach (var value in _values) value.BeginAnew();
    }

    public void Restore()
    {
        foreach (var value in _values) value.Restore();
    }

    private AnimatedValue? Find(AnimationTrack track)
    {
        var target = track.Target.Length == 0
            ? root
            : root.FindChild(track.Target) ?? FindByName(root, track.Target.AsSpan(track.Target.LastIndexOf('/') + 1));
        if (target == null) return null;
        var key = (target.SceneObject, track.Moves, track.Name);
        if (_known.TryGetValue(key, out var value) && value is { Exists: true }) return value;
        if (value != null) _values.Remove(value); // Of a component that was removed; there may be another one now.
        value = AnimatedValue.Find(target.SceneObject, track.Moves, track.Name);
        if (value == null) return null;
        _values.Add(value);
        return _known[key] = value;
    }

    private static Transform? FindByName(Transform place, ReadOnlySpan<char> name)
    {
        foreach (var child in place.Children)
        {
            if (name.SequenceEqual(child.SceneObject.Name)) return child;
            if (FindByName(child, name) is { } found) return found;
        }
        return null;
    }
}
