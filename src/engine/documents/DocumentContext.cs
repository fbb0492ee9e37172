using System.Globalization;

namespace Kovra.Engine;

/// <summary>What the parts of a reader share while they read one document.</summary>
internal sealed class DocumentContext(AssetFile file, DocumentContext? outer = null)
{
    private readonly Dictionary<string, Template> _templates = outer?._templates ?? [];
    private readonly List<(Type Kind, string Name, Action<object?> Use, Node Node, ObjectPlan Plan)> _assets = [];
    private readonly List<Action> _whenAllExist = [];

    public AssetFile File => file;

    /// <summary>It was downloaded, so it has only what is open to packs.</summary>
    public bool IsFromPack => file.Resources.HoldsPacks;

    /// <summary>Written in a template that comes with the program: packs may use it although it holds what is closed to them.</summary>
    public bool IsOffered { get; set; }

    public List<DocumentMistake> Mistakes { get; } = outer?.Mistakes ?? [];

    /// <summary>The templates that are held by objects which came from other templates. They are prepared with this document.</summary>
    public HashSet<Template> HeldByParts { get; } = [];

    public void Report(Node node, ObjectPlan plan, string text) => Mistakes.Add(new DocumentMistake(file.Path, node.Line, plan.Path, text));

    /// <summary>For whatever refers to other objects: they may stand further down.</summary>
    public void WhenAllExist(Action action) => _whenAllExist.Add(action);

    /// <summary>The names and values of a map, or null and a mistake when it is not a map. A name that stands twice counts once.</summary>
    public IReadOnlyList<(TextNode Key, Node Value)>? Entries(Node node, ObjectPlan plan, string what)
    {
        if (node is TextNode { IsEmpty: true }) return [];
        if (node is not MapNode map)
        {
            Report(node, plan, $"{what} is written as names with values, such as \"name: Lamp\".");
            return null;
        }
        var entries = new List<(TextNode Key, Node Value)>();
        foreach (var entry in map.Entries.Where(entry => !IsStrayNumber(entry)))
            if (!entries.Exists(earlier => earlier.Key.Text == entry.Key.Text)) entries.Add(entry);
            else Report(entry.Key, plan, $"\"{entry.Key.Text}\" stands here twice.");
        if (map.Entries.FirstOrDefault(IsStrayNumber).Key is { } number)
            Report(number, plan, "Within { } several numbers need brackets: [0, 1.5, 2].");
        return entries;
    }

    /// <summary>"position: 0, 1.5, 2" within { } reads as a position of 0 and two more names.</summary>
    private static bool IsStrayNumber((TextNode Key, Node Value) entry) =>
        entry.Value is TextNode { IsEmpty: true } && float.TryParse(entry.Key.Text, CultureInfo.InvariantCulture, out _);

    /// <summary>The templates that a scene document brings along for its own use.</summary>
    public void AddTemplates(Node node, ObjectPlan plan)
    {
        foreach (var (name, description) in Entries(node, plan, "\"templates\"") ?? [])
            _templates[name.Text] = new Template($"{file.Name}/{name.Text}",
                () => DocumentReader.ReadTemplate(new DocumentContext(file, this), description, name.Text));
    }

    public Template? FindTemplate(string name, out string? problem)
    {
        problem = null;
        if (_templates.TryGetValue(name, out var own)) return own;
        var template = (Template?)file.Resources.Load(typeof(Template), name, out problem);
        if (problem != null || !file.Resources.IsBorrowed(typeof(Template), name) || template!.Reading.ClosedToPacks is not { } closed)
            return template;
        problem = $"The template \"{name}\" is not offered to rooms, since it holds a {closed.Name}.";
        return null;
    }

    /// <summary>A shared asset by name. All that a document names are loaded together in the end, several at a time.</summary>
    public void FindAsset(Type kind, string name, Node node, ObjectPlan plan, Action<object?> use) =>
        _assets.Add((kind, name, use, node, plan));

    public DocumentReading Finish(ObjectPlan root)
    {
        for (var i = 0; i < _whenAllExist.Count; i++) _whenAllExist[i]();
        var held = LoadAssets();
        if (outer != null) return new DocumentReading(root, [], held, IsFromPack || IsOffered);
        foreach (var template in _templates.Values) _ = template.Reading; // So that the mistakes in those that nobody uses are seen too.
        return new DocumentReading(root, [.. Mistakes.Distinct().OrderBy(mistake => mistake.Line)], held, IsFromPack || IsOffered);
    }

    private Template[] LoadAssets()
    {
        var assets = new object?[_assets.Count];
        var problems = new string?[_assets.Count];
        // Within the loading of another asset all stays on one thread, so that a circle is noticed.
        Parallel.For(0, _assets.Count, new ParallelOptions { MaxDegreeOfParallelism = LoadInProgress.OfThisThread == null ? -1 : 1 }, i =>
        {
            var (kind, name, _, _, _) = _assets[i];
            assets[i] = kind == typeof(Template) ? FindTemplate(name, out problems[i]) : file.Resources.Load(kind, name, out problems[i]);
        });
        for (var i = 0; i < assets.Length; i++)
        {
            _assets[i].Use(assets[i]);
            if (problems[i] is { } problem) Report(_assets[i].Node, _assets[i].Plan, problem);
        }
        return [.. assets.OfType<Template>().Union(HeldByParts)];
    }
}
