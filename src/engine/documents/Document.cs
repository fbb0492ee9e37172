namespace Kovra.Engine;

/// <summary>
/// Objects that are described in a file. It is read when it is first needed, so that documents may refer to one another;
/// its mistakes are then logged, and what is right in it is used.
/// </summary>
public abstract class Document : Asset
{
    private const int DeepestNesting = 20;

    [ThreadStatic] private static List<Document>? _underWay;
    private readonly Func<DocumentReading> _read;
    private DocumentReading? _reading;
    private bool _isPrepared;

    private protected Document(string name, Func<DocumentReading> read) => (Name, _read) = (name, read);

    /// <summary>What its author should mend.</summary>
    public IReadOnlyList<DocumentMistake> Mistakes => Reading.Mistakes;

    /// <summary>Its objects as they are described, to look at and not to change.</summary>
    public ObjectPlan Plan => Reading.Root;

    /// <summary>The first such component that one of its objects gets.</summary>
    public ComponentPlan? Find<T>() where T : Component =>
        Reading.Root.All.SelectMany(plan => plan.Components).FirstOrDefault(component => component.Kind.IsAssignableTo(typeof(T)));

    /// <summary>
    /// Loads all that its objects need, at once and later on, so that making them takes no longer than it must. On any thread.
    /// </summary>
    public void Prepare()
    {
        if (_isPrepared) return;
        _isPrepared = true;
        foreach (var template in Reading.Templates) template.Prepare();
    }

    internal DocumentReading Reading => _reading ?? Read();

    /// <summary>
    /// While this thread reads documents that hold one another: it came back to this one, or there are too many for the stack.
    /// </summary>
    internal bool HoldsItself =>
        _reading == null && _underWay is { } underWay && (underWay.Count > DeepestNesting || underWay.Contains(this));

    // Two threads may both read it; the first result counts. A lock could end up waiting for itself, as documents hold others.
    private DocumentReading Read()
    {
        var underWay = _underWay ??= [];
        underWay.Add(this);
        try
        {
            if (Interlocked.CompareExchange(ref _reading, _read(), null) == null) _reading.Log();
            return _reading;
        }
        finally { underWay.Remove(this); }
    }
}
