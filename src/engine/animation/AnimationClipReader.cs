/*
 * Turns a clip document into an AnimationClip. The loader parses the text and gives the root node
 * to a reader, which goes down from parts to what moves on them and then to their keys. Tracks
 * that need it are sampled again in small steps at the end. Mistakes are reported to the context
 * and only the piece concerned is left out, so the rest of the clip still plays. A reader serves
 * one clip, since its smooth setting is never switched back on.
 */
using System.Globalization;
using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Reads movements that a room author wrote down: for each part the values at certain seconds. docs/animation.md shows how.
/// </summary>
internal sealed class AnimationClipReader(DocumentContext context, ObjectPlan plan)
{
    /// <summary>
    /// Steps are at most this many seconds long until MostSteps limits them: beyond about 333
    /// seconds they grow longer instead of more numerous.
    /// </summary>
    private const float FinestStep = 1 / 30f;
    private const int MostSteps = 10_000;

    private bool _smooth = true;

    public AnimationClip Read(Node node, string name)
    {
        var tracks = new List<AnimationTrack>();
        var entries = context.Entries(node, plan, "A clip") ?? [];
        // Looked up before the loop because Refine depends on it, wherever "smooth" stands in the
        // document.
        if (entries.FirstOrDefault(entry => entry.Key.Text == "smooth").Value is TextNode { Text: "false" }) _smooth = false;
        foreach (var (key, value) in entries)
        {
            if (key.Text == "moves") tracks.AddRange(ReadTracks(value));
            else if (key.Text != "smooth") context.Report(key, plan, $"A clip has no \"{key.Text}\", only \"moves\" and \"smooth\".");
        }
        return new AnimationClip(name, tracks);
    }

    private IEnumerable<AnimationTrack> ReadTracks(Node node)
    {
        foreach (var (target, moves) in context.Entries(node, plan, "\"moves\"") ?? [])
        {
            // Tracks name the playing object itself by an empty path, which is written as "."
            // here.
            var path = target.Text == "." ? "" : target.Text;
            foreach (var (what, keys) in context.Entries(moves, plan, "A part that moves") ?? [])
                if (ReadTrack(path, what, keys) is { } track) yield return track;
        }
    }

    private AnimationTrack? ReadTrack(string target, TextNode what, Node node)
    {
        // Words other than the three fixed ones are taken for a component and its member. A null
        // type means that FindMember has already reported why.
        var (moves, type) = what.Text switch
        {
            "position" => (Moves.Position, typeof(Vector3)),
            "rotation" => (Moves.Rotation, typeof(Vector3)),
            "scale" => (Moves.Scale, typeof(Vector3)),
            _ => (Moves.Member, FindMember(what)),
        };
        // A track without keys would throw, so one whose keys were all refused is dropped here.
        if (type == null || ReadKeys(node, type) is not { Length: > 0 } keys) return null;
        // Rotations are written as Euler angles, and are interpolated as plain vectors before they become quaternions.
        var movesAsWritten = moves == Moves.Rotation ? Moves.Position : moves;
        var memberName = moves == Moves.Member ? what.Text : "";
        var straight = new AnimationTrack(
            target, movesAsWritten, [.. keys.Select(key => key.Time)], [.. keys.Select(key => key.Value)], memberName);
        // Rotations go through Refine even when not smooth, because that is where their angles
        // become quaternions. A single key has nothing in between to refine, so a lone rotation is
        // converted directly below.
        if (keys.Length > 1 && (_smooth || moves == Moves.Rotation)) return Refine(straight, moves);
        return moves == Moves.Rotation ? new AnimationTrack(target, moves, [0], [ToRotation(keys[0].Value)]) : straight;
    }

    private Type? FindMember(TextNode what)
    {
        var (kind, member) = AnimatedValue.FindMember(what.Text);
        // Documents from a pack may move only members that are open to packs; others are refused
        // like missing ones, but with their own message.
        var isClosed = member != null && context.IsFromPack && !PackAccess.IsOpen(kind!, member);
        if (member != null && AnimatedValue.CanMove(member.Type) && !isClosed) return member.Type;
        var dot = what.Text.LastIndexOf('.');
        context.Report(what, plan, kind == null ? NothingThatMoves(what.Text, dot)
            : isClosed ? $"\"{what.Text[(dot + 1)..]}\" of {kind.Name} is not offered to rooms."
            : NoSuchMember(kind, what.Text[(dot + 1)..]));
        return null;
    }

    /// <summary>
    /// Without a dot there is no component name to compare, so no similar one is suggested.
    /// </summary>
    private static string NothingThatMoves(string text, int dot) =>
        $"\"{text}\" is nothing that moves. Write position, rotation, scale, or a component and its member such as Light.intensity."
        + (dot < 0 ? "" : NearestName.Hint(text[..dot], ComponentKinds.Names));

    private static string NoSuchMember(Type kind, string name)
    {
        // Only members that a clip could really move are suggested.
        var movable = Members.Of(kind).Values.Where(member => member.CanWrite && AnimatedValue.CanMove(member.Type));
        return $"{kind.Name} has no \"{name}\" that can move.{NearestName.Hint(name, movable.Select(member => member.Name))}";
    }

    /// <summary>"0: 1, 0.5: 3", or a single value that holds all the time.</summary>
    private (float Time, Vector4 Value)[]? ReadKeys(Node node, Type type)
    {
        // A single value becomes one key at 0, which the track holds for all time.
        if (node is not MapNode map) return ReadValue(node, type) is { } always ? [(0, always)] : null;
        var keys = new List<(float Time, Vector4 Value)>();
        foreach (var (time, value) in map.Entries)
            if (!float.TryParse(time.Text, CultureInfo.InvariantCulture, out var seconds) || !(seconds >= 0))
                context.Report(time, plan, $"\"{time.Text}\" is no number of seconds.");
            else if (ReadValue(value, type) is { } read) keys.Add((seconds, read));
        // Tracks need times that never fall, while authors may write them in any order. The sort
        // is stable, so keys of equal time stay as written.
        return [.. keys.OrderBy(key => key.Time)];
    }

    private Vector4? ReadValue(Node node, Type type)
    {
        // A list such as [0, 1, 2] is joined to "0,1,2", so that both ways of writing a vector are
        // read alike.
        var text = node is ListNode list
            ? string.Join(",", list.Items.OfType<TextNode>().Select(item => item.Text))
            : (node as TextNode)?.Text ?? "";
        if (TextValue.TryRead(text, type, out var value)) return AnimatedValue.ToVector(value!);
        context.Report(node, plan, $"\"{text}\" does not fit. Write {TextValue.Describe(type)}.");
        return null;
    }

    /// <summary>In steps so small that they look smooth, and that no turn takes the short way round by mistake.</summary>
    private AnimationTrack Refine(AnimationTrack straight, Moves moves)
    {
        Func<float, Vector4> at = straight.At;
        if (_smooth)
        {
            // Each of the four parts gets its own curve through all keys; parts that the type does
            // not use are 0 in every key.
            var curves = Enumerable.Range(0, 4)
                .Select(part => AnimationCurve.Through([.. straight.Times.Zip(straight.Values, (time, value) => (time, value[part]))]))
                .ToArray();
            at = time => new Vector4(
                curves[0].Evaluate(time), curves[1].Evaluate(time), curves[2].Evaluate(time), curves[3].Evaluate(time));
        }
        var (first, last) = (straight.Times[0], straight.Length);
        // Half a second gives 15 steps and thus 16 times. At least one step avoids dividing by
        // zero when all keys share one time.
        var steps = Math.Clamp((int)MathF.Ceiling((last - first) / FinestStep), 1, MostSteps);
        var times = Enumerable.Range(0, steps + 1).Select(step => first + (last - first) * step / steps)
            .Concat(straight.Times).Distinct().Order().ToArray();
        // Angles are interpolated first and converted afterwards. A turn from 0 to 360 degrees in
        // one second is thus cut into pieces of about 12 degrees, whereas its two ends alone are
        // the same rotation and would show no movement.
        Vector4[] values = [.. times.Select(time => moves == Moves.Rotation ? ToRotation(at(time)) : at(time))];
        return new AnimationTrack(straight.Target, moves, times, values, straight.Name);
    }

    private static Vector4 ToRotation(Vector4 angles) => Rotation.FromAngles(angles.AsVector3()).AsVector4();
}

internal sealed class AnimationClipLoader : AssetLoader<AnimationClip>
{
    public override IReadOnlyList<string> Endings => [".clip.yaml"];

    protected override AnimationClip Load(AssetFile file)
    {
        var context = new DocumentContext(file);
        // Reports need a plan to belong to, and a clip has no object, so an empty one collects
        // them.
        var nowhere = new ObjectPlan("");
        var node = Yaml.Read(file.ReadText(), file.Path, context.Mistakes);
        var clipName = file.Name[(file.Name.LastIndexOf('/') + 1)..];
        // Text that yields no node gives a clip without tracks, of length 0, instead of a failure.
        var clip = node == null ? new AnimationClip("") : new AnimationClipReader(context, nowhere).Read(node, clipName);
        context.Finish(nowhere).Log();
        return clip;
    }
}
