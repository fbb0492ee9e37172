namespace Kovra.Engine;

/// <summary>
/// A movement that can be played on any object whose parts have the right names: bones, doors, panels. Comes from a model
/// ("people/moves#Walk") or from a document "NAME.clip.yaml".
/// </summary>
public sealed class AnimationClip : Asset
{
    public AnimationClip(string name, params IReadOnlyList<AnimationTrack> tracks)
    {
        (Name, Tracks) = (name, tracks);
        foreach (var track in tracks) Length = MathF.Max(Length, track.Length);
    }

    public IReadOnlyList<AnimationTrack> Tracks { get; }

    /// <summary>Seconds.</summary>
    public float Length { get; init; }
}
