/*
 * Turns document nodes into plan values, choosing the form by the type of the member and not by
 * the look of the node. ReadMembers matches names to members and sends each through the private
 * Read, which handles text itself or passes on to lists, settings, references, assets and the
 * special readers. Lists and settings come back to Read for their parts, and ReferenceReader comes
 * back through ReadArgument. A value that does not fit is reported to the shared context and given
 * as null, so the reading goes on.
 */
using System.Globalization;

namespace Kovra.Engine;

/// <summary>Reads the values of members: whatever their type asks for.</summary>
internal sealed class ValueReader(DocumentContext context)
{
    private readonly ReferenceReader _references = new(context);

    /// <summary>A plain value at once; null, and a mistake noted, when it does not fit.</summary>
    public T? Read<T>(Node node, ObjectPlan plan) where T : struct => (T?)(Read(node, typeof(T), "", plan) as FixedValue)?.Value;

    /// <summary>
    /// A value that could not be read still becomes an argument, null, so that the number of
    /// arguments matches the operation chosen.
    /// </summary>
    public PlanValue ReadArgument(Node node, Type type, ObjectPlan plan) => Read(node, type, "", plan) ?? new FixedValue(null);

    /// <summary>
    /// This is an iterator: nothing is read or reported until the caller runs through it, and a
    /// second run would report the mistakes again. Entries that fail are left out and the rest
    /// still come.
    /// </summary>
    public IEnumerable<(Member Member, PlanValue Value)> ReadMembers(
        IEnumerable<(TextNode Key, Node Value)> entries, Type type, ObjectPlan plan)
    {
        var members = SceneMembers.Of(type);
        foreach (var (key, node) in entries)
            if (members.Find(key.Text) is not { } member)
                context.Report(key, plan, $"{type.Name} has no \"{key.Text}\".{NearestName.Hint(key.Text, members.Names)}");
            else if (context.IsFromPack && type.IsAssignableTo(typeof(Component)) && !PackAccess.IsOpen(type, member))
                context.Report(key, plan, $"\"{key.Text}\" of {type.Name} is not offered to rooms.");
            else if (Read(node, member.Type, key.Text, plan) is { } value)
                yield return (member, value);
    }

    /// <param name="name">The member's, for messages.</param>
    private PlanValue? Read(Node node, Type type, string name, ObjectPlan plan)
    {
        // The order of the tests matters. Text, events and lists treat an empty node in their own
        // way, so they come before the line that turns it into null. An int? is read as an int.
        type = Nullable.GetUnderlyingType(type) ?? type;
        if (TextValue.Knows(type)) return ReadText(node, type, name, plan);
        if (type.IsAssignableTo(typeof(ISceneEvent))) return _references.ReadCalls(node, type, plan, this);
        if (ListValue.ElementOf(type) is { } element) return ReadList(node, type, element, name, plan);
        if (node is TextNode { IsEmpty: true }) return new FixedValue(null);
        if (type == typeof(SceneObject) || type.IsAssignableTo(typeof(Component)) || type.IsInterface)
            return _references.Read(node, type, plan);
        // The material is built once, here, and the FixedValue hands the same one to all that is
        // made from the plan.
        if (node is MapNode look && type == typeof(Material)) return new FixedValue(new MaterialReader(context, this).Read(look, plan));
        if (node is MapNode body && type == typeof(Mesh)) return new FixedValue(new MeshReader(context).Read(body, plan));
        if (node is MapNode clip && type == typeof(AnimationClip))
            return new FixedValue(new AnimationClipReader(context, plan).Read(clip, ""));
        if (node is MapNode map && (type.IsValueType || SceneData.IsSettings(type))) return ReadSettings(map, type, name, plan);
        if (node is TextNode text && AssetLoaders.For(type).Length > 0)
        {
            // It is returned without its asset, which the callback puts in later; the callback
            // needs this same instance.
            var value = new AssetValue();
            context.FindAsset(type, text.Text, node, plan, asset => value.Asset = asset);
            return value;
        }
        context.Report(node, plan, AssetLoaders.For(type).Length > 0
            ? $"\"{name}\" is given by the name of a {type.Name}."
            : $"\"{name}\" cannot be set in a document.");
        return null;
    }

    private FixedValue? ReadText(Node node, Type type, string name, ObjectPlan plan)
    {
        // A list of texts is joined, so [1, 2, 3] is read just like "1, 2, 3". A list with
        // anything else in it gives null.
        var text = node switch
        {
            TextNode single => single.Text,
            ListNode list when list.Items.All(item =>
                item is TextNode) => string.Join(", ", list.Items.Select(item => ((TextNode)item).Text)),
            _ => null,
        };
        // An empty node is a valid string, but for other types it counts as a missing value.
        if (text != null && (type == typeof(string) || node is not TextNode { IsEmpty: true })
            && TextValue.TryRead(text, type, out var value))
            return new FixedValue(value);
        var wrong = node is TextNode { IsEmpty: true } ? "It has no value"
            : text == null ? "This does not fit"
            : $"\"{text}\" does not fit";
        context.Report(node, plan, $"{(name.Length == 0 ? "" : $"\"{name}\": ")}{wrong}. "
            + $"Write {TextValue.Describe(type)}.{(type.IsEnum ? NearestName.Hint(text ?? "", Enum.GetNames(type)) : "")}");
        return null;
    }

    /// <summary>A single value counts as a list of one.</summary>
    private ListValue ReadList(Node node, Type type, Type element, string name, ObjectPlan plan)
    {
        IReadOnlyList<Node> items = node is ListNode list ? list.Items : node is TextNode { IsEmpty: true } ? [] : [node];
        // Items that cannot be read drop out, so [1, x, 3] for whole numbers gives a list of two.
        // A reference whose target is not found keeps its place as null.
        return new ListValue(type, [.. items.Select(item => Read(item, element, name, plan)).OfType<PlanValue>()]);
    }

    private PlanValue ReadSettings(MapNode map, Type type, string name, ObjectPlan plan)
    {
        var entries = context.Entries(map, plan, name) ?? [];
        // Only when each name is a number is the map read as points; otherwise it falls through to
        // the members of the type. An empty map counts as points too.
        if (type == typeof(AnimationCurve) && ReadPoints<float>(entries, plan) is { } points)
            return new FixedValue(AnimationCurve.Through(points));
        // Each colour is used twice, once as a colour key and once for its alpha, at the same
        // time.
        if (type == typeof(Gradient) && ReadPoints<Color>(entries, plan) is { } colors)
            return new FixedValue(new Gradient
            {
                ColorKeys = [.. colors.Select(key => new GradientColorKey(key.Value, key.Time))],
                AlphaKeys = [.. colors.Select(key => new GradientAlphaKey(key.Value.A, key.Time))],
            });
        return new SettingsValue(type, [.. ReadMembers(entries, type, plan)]);
    }

    /// <summary>Values over time, "0: 1, 0.5: 3"; null when the names are no times.</summary>
    private (float Time, T Value)[]? ReadPoints<T>(IReadOnlyList<(TextNode Key, Node Value)> entries, ObjectPlan plan) where T : struct
    {
        // "0: 1, 0.5: 3" gives (0, 1) and (0.5, 3), in the order written. A value that does not
        // fit is reported and becomes the default, so its time keeps a point.
        var points = new (float, T)[entries.Count];
        for (var i = 0; i < points.Length; i++)
        {
            if (!float.TryParse(entries[i].Key.Text, CultureInfo.InvariantCulture, out var time)) return null;
            points[i] = (time, Read<T>(entries[i].Value, plan) ?? default);
        }
        return points;
    }
}
