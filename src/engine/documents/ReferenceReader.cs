/*
 * Turns the path and call nodes of a document into reference and call values that are handed back
 * before their targets are known. The lookups go to WhenAllExist of the shared context, because a
 * path may name an object that stands further down; they then fill in the reference's target or
 * the list of calls. Calls use the same path search, after which ReadCall picks a component and an
 * operation and has the ValueReader read the arguments. A lookup that fails reports a mistake and
 * leaves the target null or the call out.
 */
using System.Text.RegularExpressions;

namespace Kovra.Engine;

/// <summary>
/// Reads paths to other objects, and what events are to call on them. A path is looked for below the object itself, then
/// beside it, then further out, so that what is near needs few words.
/// </summary>
internal sealed partial class ReferenceReader(DocumentContext context)
{
    /// <summary>
    /// "Door.Open(3)" gives the kind Door, the method Open and the arguments "3". The group "call"
    /// tells "Open()" from "Open": neither has argument text, but only the first has brackets.
    /// </summary>
    [GeneratedRegex(@"^(?:(?<kind>\w+)\.)?(?<method>\w+)(?<call>\((?<arguments>.*)\))?$", RegexOptions.Singleline)]
    private static partial Regex CallPattern { get; }

    /// <summary>"Hall/Door", or "Hall/Door: Light" where it matters which component is meant.</summary>
    public ReferenceValue? Read(Node node, Type type, ObjectPlan from)
    {
        // Besides plain text, only a map with exactly one entry whose value is text will do;
        // anything else leaves the path null.
        var (path, kindName) = node switch
        {
            TextNode text => (text, null),
            MapNode { Entries: [(var key, TextNode kind)] } => (key, kind),
            _ => ((TextNode?)null, null),
        };
        if (path == null)
        {
            context.Report(node, from, "Another object is given by its path, such as Hall/Door.");
            return null;
        }
        var reference = new ReferenceValue { WantsTransform = type == typeof(Transform) };
        // The lookup writes into the reference that has already been returned, so callers must
        // keep that instance. Its target stays null, and Make then gives null, when nothing fits.
        context.WhenAllExist(() =>
        {
            if (Find(path, from) is not { } target) return;
            if (type == typeof(SceneObject) || type == typeof(Transform)) reference.Target = target;
            else if (target.Components.FirstOrDefault(component => component.Kind.IsAssignableTo(type)
                && (kindName == null || IsCalled(component.Kind, kindName.Text))) is { } component)
                reference.Target = component;
            else context.Report(node, from, $"{target.Path} has no {kindName?.Text ?? type.Name}.");
        });
        return reference;
    }

    /// <summary>"Light.TurnOn" on the object itself, "Hall/Door: Open(3)" on another one, or a list of such calls.</summary>
    public CallsValue ReadCalls(Node node, Type eventType, ObjectPlan from, ValueReader values)
    {
        // CallsValue holds this very list, not a copy, so calls added by the later lookups still
        // reach it.
        var calls = new List<(ReferenceValue, Operation, PlanValue[]?)>();
        foreach (var item in node is ListNode list ? list.Items : [node])
            if (item is TextNode { IsEmpty: true }) continue;
            else if (item is TextNode own) context.WhenAllExist(() => AddCall(own, from));
            else if (item is MapNode map)
                foreach (var (path, call) in map.Entries)
                    context.WhenAllExist(() =>
                    {
                        if (Find(path, from) is { } target) AddCall(call, target);
                    });
            else context.Report(item, from, "Write what is to be called, such as Hall/Door: Open.");
        return new CallsValue(eventType, calls);

        void AddCall(Node call, ObjectPlan target)
        {
            if (ReadCall(call, eventType, target, from, values) is { } read) calls.Add(read);
        }
    }

    /// <summary>
    /// Components are looked for on the target, but paths among the arguments start at "from", the
    /// object that owns the event, and mistakes are reported there too.
    /// </summary>
    private (ReferenceValue, Operation, PlanValue[]?)? ReadCall(Node node, Type eventType,
        ObjectPlan target, ObjectPlan from, ValueReader values)
    {
        if (node is not TextNode { Text: var text } || CallPattern.Match(text) is not { Success: true } parts)
        {
            context.Report(node, from, "A call is written as a method's name, such as Open or Door.Open(3).");
            return null;
        }
        var (kind, method) = (parts.Groups["kind"].Value, parts.Groups["method"].Value);
        // Null means no brackets were written, so the event's own values are passed on; an empty
        // list means "Open()", a call with no values. The text is read as a YAML list, so "3,
        // Hall/Door" becomes two nodes.
        var arguments = parts.Groups["call"].Success
            ? (Yaml.Read($"[{parts.Groups["arguments"].Value}]", "", []) as ListNode)?.Items ?? []
            : null;
        var eventValues = ValuesOf(eventType);

        var meant = target.Components.Where(component => kind.Length == 0 || IsCalled(component.Kind, kind)).ToArray();
        // The first operation that fits wins, in the order of components and then of operations.
        // The arguments were parsed as a text of their own, so they are given the line of the call
        // for later messages.
        foreach (var component in meant)
            foreach (var operation in Members.Of(component.Kind).FindOperations(method))
                if ((!context.IsFromPack || PackAccess.IsOpen(component.Kind, operation))
                    && (arguments == null ? Fits(operation, eventValues) : operation.Takes(arguments.Count)))
                    return (new ReferenceValue { Target = component }, operation,
                        arguments?.Select((argument, i) => values.ReadArgument(argument with { Line = node.Line },
                            operation.Parameters[i].ParameterType, from)).ToArray());
        // For a pack, closed kinds are taken out, so the hint names no operation of theirs. If
        // that removes any, the message names the first closed kind instead.
        var components = context.IsFromPack ? Array.FindAll(meant, component => PackAccess.IsOpen(component.Kind)) : meant;
        var known = components.SelectMany(component => Members.Of(component.Kind).Operations).Select(operation => operation.Name);
        context.Report(node, from, components.Length < meant.Length
            ? $"{meant.Except(components).First().Kind.Name} is not offered to rooms."
            : components.Length == 0 ? $"{target.Path} has no {(kind.Length == 0 ? "components" : kind)}."
            : $"{target.Path} has no method \"{method}\" that takes these values.{NearestName.Hint(method, known)}");
        return null;
    }

    /// <summary>
    /// The event type must derive from SceneEventBase&lt;&gt;, as the climb ends only there. That
    /// base's argument is itself a generic type, and its arguments are the event's values; an
    /// argument that is not generic gives none.
    /// </summary>
    private static Type[] ValuesOf(Type eventType)
    {
        var type = eventType;
        while (!type.IsGenericType || type.GetGenericTypeDefinition() != typeof(SceneEventBase<>)) type = type.BaseType!;
        return type.GenericTypeArguments[0].GenericTypeArguments;
    }

    /// <summary>It takes the event's values, or the first of them, or none.</summary>
    private static bool Fits(Operation operation, Type[] eventValues)
    {
        // With an event of two values, an operation with one parameter is tested on the first
        // value, and one without parameters on none.
        var count = Math.Min(eventValues.Length, operation.Parameters.Count);
        return operation.Takes(count)
            && Enumerable.Range(0, count).All(i => eventValues[i].IsAssignableTo(operation.Parameters[i].ParameterType));
    }

    /// <summary>
    /// A name that ComponentKinds does not know becomes void, which no component is assignable to,
    /// so only the exact type name can still match.
    /// </summary>
    private static bool IsCalled(Type kind, string name) =>
        kind.Name == name || kind.IsAssignableTo(ComponentKinds.Find(name) ?? typeof(void));

    private ObjectPlan? Find(TextNode path, ObjectPlan from)
    {
        if (Find(path.Text, from) is { Parent: not null } found) return found; // What has no parent is the document itself.
        var top = from;
        while (top.Parent != null) top = top.Parent;
        // For "Hall/Lamp" this is "Lamp"; without a slash LastIndexOf gives -1 and the whole path
        // is kept. An object of that name elsewhere is a better hint than a similar spelling.
        var lastName = path.Text[(path.Text.LastIndexOf('/') + 1)..];
        var hint = top.All.FirstOrDefault(plan => plan.Name == lastName) is { } sameName
            ? $" Did you mean \"{sameName.Path}\"?"
            : NearestName.Hint(path.Text, top.All.Skip(1).SelectMany(plan => new[] { plan.Name, plan.Path }));
        context.Report(path, from, $"There is no object \"{path.Text}\".{hint}");
        return null;
    }

    /// <summary>
    /// Only "./" stays strictly below the object. "../Door" starts the whole search again one level
    /// up, so it can still end further out.
    /// </summary>
    private static ObjectPlan? Find(string path, ObjectPlan from)
    {
        if (path == ".") return from;
        if (path == "..") return from.Parent;
        if (path.StartsWith("./", StringComparison.Ordinal)) return from.FindChild(path[2..]);
        if (path.StartsWith("../", StringComparison.Ordinal)) return from.Parent == null ? null : Find(path[3..], from.Parent);
        // For "Door" seen from Hall/Table, this asks Table, then Hall, then the document, and the
        // nearest match hides those further out.
        for (var place = from; place != null; place = place.Parent)
            if (place.FindChild(path) is { } found) return found;
        return null;
    }
}
