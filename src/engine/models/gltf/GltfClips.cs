/*
 * Turns the animations of an opened file into clips in two passes. Read first collects the tracks
 * of all animations through ReadTracks, which flattens the keys with KeysOf and has Make mark
 * tracks that never leave the rest pose. Only then can it tell which movements are at rest in the
 * whole file, and drop them from the clips. Keys are charged to the shared budget as they are
 * produced.
 */
using System.Numerics;
using Gltf = SharpGLTF.Schema2;

namespace Kovra.Engine;

/// <summary>The movements in a glTF file.</summary>
internal static class GltfClips
{
    private const float CurveStep = 1 / 30f; // Curved ways become straight pieces of this length.
    private const int MostPieces = 30; // Between two keys, however long a file says that takes.

    /// <param name="pathOf">Null for what is not part of the scene.</param>
    public static AnimationClip[] Read(Gltf.ModelRoot source, string fileName, ModelBudget budget, Func<Gltf.Node, string?> pathOf)
    {
        // The marks are kept until all animations are read, since a track at rest here may move in
        // another clip.
        var clips = new List<(string? Name, (AnimationTrack Track, bool AtRest)[] Tracks)>();
        foreach (var animation in source.LogicalAnimations)
        {
            // ReadTracks runs lazily, so the spread must stay inside the try for its failures to
            // land here. An animation that fails halfway adds nothing.
            try { clips.Add((animation.Name, [.. ReadTracks(animation, budget, pathOf)])); }
            catch (Exception failure) when (failure is not (InvalidDataException or OperationCanceledException))
            {
                // The library does not know all that the format allows, and a thing that stands still is better than none.
                Log.Warning($"{fileName}: An animation is left out, which cannot be read. {failure.Message}");
            }
        }
        // If an arm changes place in one clip only, its position track stays in the others too,
        // even where it is at rest.
        var moving = clips.SelectMany(clip => clip.Tracks).Where(entry => !entry.AtRest)
            .Select(entry => (entry.Track.Target, entry.Track.Moves)).ToHashSet();
        // Tools write down every bone's place and size, although people only turn theirs. Left in, they would press the
        // measures of this skeleton on others.
        return [.. clips.Select((clip, i) => new AnimationClip(clip.Name ?? $"Clip {i}",
            [.. clip.Tracks.Where(entry => moving.Contains((entry.Track.Target, entry.Track.Moves))).Select(entry => entry.Track)])
            {
                // Measured over the dropped tracks as well, so leaving them out does not shorten a
                // clip. Without tracks it is 0.
                Length = clip.Tracks.Select(entry => entry.Track.Length).Append(0).Max(),
            })];
    }

    private static IEnumerable<(AnimationTrack Track, bool AtRest)> ReadTracks(
        Gltf.Animation animation, ModelBudget budget, Func<Gltf.Node, string?> pathOf)
    {
        foreach (var channel in animation.Channels)
        {
            if (channel.TargetNode is not { } node || pathOf(node) is not { } path) continue;
            // Stays in the file's own space, because Make compares it with keys that are not yet
            // mirrored.
            var rest = GltfReader.Decompose(node.LocalTransform);
            switch (channel.TargetNodePath)
            {
                case Gltf.PropertyPath.translation:
                    yield return Make(path, Moves.Position, KeysOf(channel.GetTranslationSampler(), budget),
                        place => new Vector4(Mirror.Point(place), 0), rest.Translation);
                    break;
                case Gltf.PropertyPath.scale:
                    yield return Make(path, Moves.Scale, KeysOf(channel.GetScaleSampler(), budget),
                        scale => new Vector4(scale, 0), rest.Scale);
                    break;
                // Without a rest value the track never counts as still, so a turn is kept even if
                // it is constant.
                case Gltf.PropertyPath.rotation:
                    yield return Make(path, Moves.Rotation, KeysOf(channel.GetRotationSampler(), budget),
                        turn => Mirror.Turn(turn).AsVector4(), null);
                    break;
                case Gltf.PropertyPath.weights:
                    var names = GltfMeshes.ShapeNamesOf(node.Mesh);
                    // One key holds a weight for each shape, and is charged for that many values.
                    var keys = KeysOf(channel.GetMorphSampler(), budget, Math.Max(1, names.Length));
                    // Each shape gets its own track with the same times. A weight of 0.25 becomes
                    // 25.
                    for (var i = 0; i < names.Length; i++)
                        yield return (new AnimationTrack(path, Moves.BlendShape, [.. keys.Select(key => key.Time)],
                            [.. keys.Select(key => new Vector4(key.Value[i] * 100, 0, 0, 0))], names[i]), false);
                    break;
            }
        }
    }

    /// <summary>
    /// At rest means that all keys equal the rest value exactly; the slightest difference counts as
    /// movement.
    /// </summary>
    private static (AnimationTrack, bool) Make<T>(string path, Moves moves, List<(float Time, T Value)> keys,
        Func<T, Vector4> convert, T? rest) where T : struct, IEquatable<T> =>
        (new AnimationTrack(path, moves, [.. keys.Select(key => key.Time)], [.. keys.Select(key => convert(key.Value))]),
            rest is { } still && keys.TrueForAll(key => key.Value.Equals(still)));

    /// <summary>Straight from key to key. Where a value jumps, two keys have the same time.</summary>
    private static List<(float Time, T Value)> KeysOf<T>(Gltf.IAnimationSampler<T> sampler, ModelBudget budget, int valuesInKey = 1)
    {
        var keys = new List<(float Time, T Value)>();
        var isCurved = sampler.InterpolationMode == Gltf.AnimationInterpolationMode.CUBICSPLINE;
        foreach (var (time, value) in isCurved ? Straighten(sampler) : sampler.GetLinearKeys())
        {
            budget.Keys.Spend(valuesInKey);
            if (!float.IsFinite(time)) throw ModelErrors.Refusal(ModelErrors.Damaged, "A key of an animation has no time.");
            // Steps from A at 0 to B at 1 become A at 0, A at 1, B at 1.
            if (sampler.InterpolationMode == Gltf.AnimationInterpolationMode.STEP && keys.Count > 0) keys.Add((time, keys[^1].Value));
            keys.Add((time, value));
        }
        return keys;
    }

    private static IEnumerable<(float Time, T Value)> Straighten<T>(Gltf.IAnimationSampler<T> sampler)
    {
        var times = sampler.GetCubicKeys().Select(key => key.Item1).ToArray();
        var curve = sampler.CreateCurveSampler(isolateMemory: true);
        for (var i = 0; i < times.Length; i++)
        {
            // The last key has no span after it, so it gives one piece at its own time.
            var length = i + 1 < times.Length ? times[i + 1] - times[i] : 0;
            // A span of 0.05 seconds is 1.5 steps and gets 2 pieces; one of 10 seconds would need
            // about 300 and gets 30.
            var pieces = Math.Clamp((int)MathF.Ceiling(length / CurveStep), 1, MostPieces);
            // The end of a span is left to the next key, or its time would appear twice.
            for (var piece = 0; piece < pieces; piece++)
            {
                var time = times[i] + length * piece / pieces;
                yield return (time, curve.GetPoint(time));
            }
        }
    }
}
