using Kovra.Engine;

/// <summary>A list that asks the backend whenever it is shown, and makes a row for each thing in the answer.</summary>
public abstract class LoadedList<TRow> : Behaviour where TRow : Component
{
    /// <summary>Carries the row's component.</summary>
    public Template? rowTemplate;
    public Transform? contentParent;
    public SceneObject? loadingIndicator;
    public Label? statusText;

    private readonly List<TRow> _spawnedButtons = [];
    private int _newestLoad;

    /// <summary>Empties the list and asks. Of loads that overlap only the newest is answered, or rows would show twice.</summary>
    protected void Reload<TAnswer>(Action<Action<TAnswer>> ask, Action<TAnswer> show)
    {
        var load = ++_newestLoad;
        Rows.Clear(_spawnedButtons);
        loadingIndicator?.ActiveSelf = true;
        SetStatus("");
        ask(answer =>
        {
            if (IsDestroyed || load != _newestLoad) return;
            loadingIndicator?.ActiveSelf = false;
            show(answer);
        });
    }

    protected TRow? AddRow(Transform? container, string name)
    {
        if (rowTemplate == null || container == null)
        {
            Log.Error($"[{GetType().Name}] The row template or the content container is not assigned.");
            return null;
        }
        var row = Rows.Add<TRow>(rowTemplate, container, name, GetType().Name);
        if (row != null) _spawnedButtons.Add(row);
        return row;
    }

    protected void SetStatus(string sentence) => statusText?.Text = Texts.Of(sentence);
}
