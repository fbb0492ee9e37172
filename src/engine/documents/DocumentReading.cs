namespace Kovra.Engine;

/// <summary>What came out of reading a document: a plan, and all that is wrong with it.</summary>
internal sealed class DocumentReading(
    ObjectPlan root, IReadOnlyList<DocumentMistake> mistakes, IReadOnlyList<Template> templates, bool isOffered = false)
{
    public ObjectPlan Root { get; } = root;

    /// <summary>Objects and components in the plan.</summary>
    public int Count { get; } = root.Number();

    public IReadOnlyList<DocumentMistake> Mistakes { get; } = mistakes;

    /// <summary>Templates that its components hold, to make objects from later.</summary>
    public IReadOnlyList<Template> Templates { get; } = templates;

    /// <summary>The kind of component because of which a pack may not use it as a template.</summary>
    public Type? ClosedToPacks { get; } = isOffered ? null
        : root.All.SelectMany(plan => plan.Components).FirstOrDefault(component => !PackAccess.IsOpen(component.Kind))?.Kind;

    public void Log()
    {
        foreach (var mistake in Mistakes) Engine.Log.Error(mistake.ToString());
    }
}
