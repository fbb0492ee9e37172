/*
 * Parses a YAML document and builds a tree of ObjectPlans below a container without a name.
 * ReadObject makes each plan, either new or copied from a template, and ReadEntries then lays the
 * document's own entries over it, coming back to itself through "children" and "parts". Component
 * entries change what the template brought or add to it. Mistakes go to the shared DocumentContext
 * instead of being thrown, and its Finish makes the DocumentReading at the end. One reader serves
 * one document, because it also counts what templates have brought in.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Turns a scene or template document into plans. It goes on after a mistake, so that its author sees them all at once.
/// docs/scene-documents.md tells what may stand in one.
/// </summary>
internal sealed class DocumentReader
{
    private const int MostFromTemplates = 100_000; // Ten small templates that each hold the next ten times would fill any memory.

    private static readonly string[] ObjectWords =
        ["name", "template", "active", "position", "rotation", "scale", "layer", "tag", "parts", "children"];

    private readonly DocumentContext _context;
    private readonly ValueReader _values;
    /// <summary>
    /// Grows by the template's full Count at every copy: one of 300 used twice adds 600. It is
    /// never lowered, so past the limit all further templates in the document are refused too.
    /// </summary>
    private int _fromTemplates;

    private DocumentReader(DocumentContext context) => (_context, _values) = (context, new ValueReader(context));

    /// <summary>A document that lists the objects of a scene.</summary>
    public static DocumentReading ReadScene(AssetFile file)
    {
        var context = new DocumentContext(file);
        // The empty name matters: ObjectPlan.Path stops below a nameless parent, so paths in
        // messages begin with the scene's own objects.
        var container = new ObjectPlan("");
        if (Yaml.Read(file.ReadText(), file.Path, context.Mistakes) is { } node)
        {
            var reader = new DocumentReader(context);
            // Sorting puts "templates" first, since false comes before true, so objects can use
            // them even when they stand further down. The sort is stable and leaves the other
            // entries in their order.
            if (context.Entries(node, container, "A scene") is { } entries)
                foreach (var (key, value) in entries.OrderBy(entry => entry.Key.Text != "templates"))
                    if (key.Text == "templates") context.AddTemplates(value, container);
                    else if (key.Text == "objects") reader.ReadChildren(value, container);
                    else context.Report(key, container, $"A scene has no \"{key.Text}\", only \"templates\" and \"objects\".");
        }
        return context.Finish(container);
    }

    /// <summary>A document that describes one object.</summary>
    public static DocumentReading ReadTemplate(AssetFile file, string name)
    {
        var context = new DocumentContext(file);
        var node = Yaml.Read(file.ReadText(), file.Path, context.Mistakes);
        return ReadTemplate(context, node, name);
    }

    public static DocumentReading ReadTemplate(DocumentContext context, Node? node, string name)
    {
        var container = new ObjectPlan("");
        // Only outside a pack does "offered" have this meaning. In a pack's document the entry
        // stays and is read like any other key.
        if (node is MapNode described && !context.IsFromPack) node = TakeOffer(described, context);
        // A missing or unreadable document still gives a plan, empty but named, because Finish
        // needs a root.
        var root = (node == null ? null : new DocumentReader(context).ReadObject(node, container, name)) ?? new ObjectPlan(name, container);
        // One that builds on another goes by its own name, not by that of the other.
        if (node is MapNode map && !map.Entries.Any(entry => entry.Key.Text == "name")) root.Name = name;
        return context.Finish(root);
    }

    /// <summary>
    /// The entry is taken out because ReadEntries would otherwise look for a component called
    /// "offered". The copy made by "with" leaves the given node as it was.
    /// </summary>
    private static MapNode TakeOffer(MapNode template, DocumentContext context)
    {
        context.IsOffered = template.Entries.Any(entry => entry is ({ Text: "offered" }, TextNode { Text: "true" }));
        return context.IsOffered ? template with { Entries = [.. template.Entries.Where(entry => entry.Key.Text != "offered")] } : template;
    }

    /// <summary>
    /// An empty value means no children and is no mistake. An item that cannot be read is skipped,
    /// and its siblings are still read.
    /// </summary>
    private void ReadChildren(Node node, ObjectPlan parent)
    {
        if (node is ListNode list)
            foreach (var item in list.Items) ReadObject(item, parent, "Object");
        else if (node is not TextNode { IsEmpty: true })
            _context.Report(node, parent, "Objects are written as a list, each with a dash before it.");
    }

    /// <summary>
    /// Gives null, and adds nothing to the parent, when the node has no usable entries. Without a
    /// "name", a copy keeps the name of the template's root, and a new object gets the default
    /// name.
    /// </summary>
    private ObjectPlan? ReadObject(Node node, ObjectPlan parent, string defaultName)
    {
        if (_context.Entries(node, parent, "An object") is not { } entries) return null;
        // When the key is missing, FirstOrDefault gives a pair of nulls, so Value is null and the
        // patterns below fail as they should.
        var name = entries.FirstOrDefault(entry => entry.Key.Text == "name").Value;
        var plan = entries.FirstOrDefault(entry => entry.Key.Text == "template").Value is { } template
            ? Copy(template, parent, name as TextNode)
            : new ObjectPlan(defaultName, parent);
        if (name is TextNode { Text: var text }) plan.Name = text;
        // Must come after the copy, so that the document wins: a template with scale 2 and an
        // entry with scale 3 give 3.
        ReadEntries(entries, plan);
        return plan;
    }

    /// <summary>
    /// Returns a plan below the parent even after a problem, so that the other entries of the
    /// object are still read and their mistakes reported.
    /// </summary>
    private ObjectPlan Copy(Node node, ObjectPlan parent, TextNode? name)
    {
        if (node is not TextNode { Text: var wanted })
        {
            _context.Report(node, parent, "A template is given by its name.");
            return new ObjectPlan(name?.Text ?? "Object", parent);
        }
        var template = _context.FindTemplate(wanted, out var problem);
        if (template is { HoldsItself: true }) problem = $"The template \"{wanted}\" contains itself, or too many hold one another.";
        // Runs only while there is no problem, so a template that holds itself is turned away
        // before its Reading is touched. It relies on FindTemplate naming a problem whenever it
        // finds none. With 60,000 counted, another 40,000 still pass, but 50,000 do not.
        if (problem == null && (_fromTemplates += template!.Reading.Count) > MostFromTemplates)
            problem = $"Templates bring more than {MostFromTemplates:N0} objects and components into this document.";
        if (problem == null)
        {
            // Components in the copy may hold templates of their own, so this document must list
            // those as well. CopyBelow makes new plans, so entries applied later change this copy
            // and not the plan that other documents share.
            _context.HeldByParts.UnionWith(template!.Reading.Templates);
            return template.Reading.Root.CopyBelow(parent);
        }
        _context.Report(node, parent, problem);
        var empty = new ObjectPlan(wanted, parent);
        if (_context.File.Resources.Has<Model>(wanted)) AddStandIn(empty);
        return empty;
    }

    /// <summary>A box of the error material shows where a model should be.</summary>
    private static void AddStandIn(ObjectPlan model) => new ObjectPlan("Missing model", model).Add<MeshRenderer>()
        .Set(nameof(MeshRenderer.Mesh), SimpleMesh.Box(0.5f))
        .Set(nameof(Renderer.SharedMaterials), new[] { new Material(Shaders.Error) });

    /// <summary>
    /// A value that cannot be read comes back as null and leaves what the plan had, perhaps from
    /// its template. "name" is passed over because the callers have already applied it.
    /// </summary>
    private void ReadEntries(IReadOnlyList<(TextNode Key, Node Value)> entries, ObjectPlan plan)
    {
        foreach (var (key, value) in entries)
            switch (key.Text)
            {
                case "name" or "template": break;
                case "active": plan.Active = _values.Read<bool>(value, plan) ?? plan.Active; break;
                case "position": plan.Position = _values.Read<Vector3>(value, plan) ?? plan.Position; break;
                case "rotation": plan.Rotation = _values.Read<Quaternion>(value, plan) ?? plan.Rotation; break;
                case "scale": plan.Scale = _values.Read<Vector3>(value, plan) ?? plan.Scale; break;
                case "layer": ReadLayer(value, plan); break;
                case "tag": plan.Tag = value is TextNode { Text: var tag } ? tag : plan.Tag; break;
                case "parts": ReadParts(value, plan); break;
                case "children": ReadChildren(value, plan); break;
                default: ReadComponents(key, value, plan); break;
            }
    }

    private void ReadLayer(Node node, ObjectPlan plan)
    {
        // Layer 0 is valid; a negative number means that the name is unknown. The plan then keeps
        // its layer.
        if (node is TextNode { Text: var name } && Layers.Find(name) is >= 0 and var layer) plan.Layer = layer;
        else _context.Report(node, plan, $"There is no such layer.{NearestName.Hint((node as TextNode)?.Text ?? "", Layers.AllNames)}");
    }

    /// <summary>Changes to objects that came with the template.</summary>
    private void ReadParts(Node node, ObjectPlan plan)
    {
        if (_context.Entries(node, plan, "\"parts\"") is not { } parts) return;
        // A path such as "Table/Lamp" is sought among the children of this plan. Skip(1) keeps the
        // plan itself out of the hints, as All begins with it.
        foreach (var (path, changes) in parts)
            if (plan.FindChild(path.Text) is not { } part)
                _context.Report(path, plan, $"The template has no part \"{path.Text}\"."
                    + NearestName.Hint(path.Text, plan.All.Skip(1).Select(child => child.PathBelow(plan))));
            else if (_context.Entries(changes, part, "A part") is { } entries)
            {
                // Done before the entries, so that messages about them use the new name. Paths are
                // looked up by current names, so entries after this one must use it too.
                if (entries.FirstOrDefault(entry => entry.Key.Text == "name").Value is TextNode { Text: var name }) part.Name = name;
                ReadEntries(entries, part);
            }
    }

    /// <summary>
    /// A list stands for several components of one kind, matched by position. If the template
    /// brought one and the list has two items, the first changes it and the second adds another.
    /// Anything but a list counts as position 0.
    /// </summary>
    private void ReadComponents(TextNode name, Node node, ObjectPlan plan)
    {
        var kind = ComponentKinds.Find(name.Text);
        if (kind == null || kind.IsAbstract)
            _context.Report(name, plan,
                $"There is no component \"{name.Text}\".{NearestName.Hint(name.Text, ComponentKinds.Names.Concat(ObjectWords))}");
        else if (kind == typeof(Transform))
            _context.Report(name, plan, "Every object has a transform. Write \"position\", \"rotation\" and \"scale\".");
        else if (node is not ListNode several) ReadComponent(node, plan, kind, 0);
        else
            for (var i = 0; i < several.Items.Count; i++) ReadComponent(several.Items[i], plan, kind, i);
    }

    /// <summary>Changes the one that a template brought, or adds one.</summary>
    private void ReadComponent(Node node, ObjectPlan plan, Type kind, int number)
    {
        // Only the exact kind counts here, not kinds derived from it.
        var component = plan.Components.Where(present => present.Kind == kind).ElementAtOrDefault(number);
        if (component == null)
        {
            if (_context.IsFromPack && !PackAccess.IsOpen(kind))
            {
                _context.Report(node, plan, $"{kind.Name} is not offered to rooms.");
                return;
            }
            // Here derived kinds count as well, so one of them already on the object also rules
            // out a second.
            if (ComponentType.Of(kind).OnlyOne && plan.Components.Any(present => present.Kind.IsAssignableTo(kind)))
            {
                _context.Report(node, plan, $"An object can have only one {kind.Name}.");
                return;
            }
            // Add puts required components in first. If the document names one of them later, the
            // lookup above finds it and changes it instead of adding another.
            component = plan.Add(kind);
        }
        // A key without a value adds the component and leaves its members as they are.
        if (node is TextNode { IsEmpty: true }) return;
        if (_context.Entries(node, plan, kind.Name) is { } entries)
            foreach (var (member, value) in _values.ReadMembers(entries, kind, plan)) component.Set(member, value);
    }
}
