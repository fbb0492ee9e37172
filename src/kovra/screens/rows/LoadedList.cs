using Kovra.API;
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

    /// <summary>
    /// Empties the list and asks, until there is an answer or nobody looks at the list any more. Of loads that overlap only the
    /// newest is answered, or rows would show twice.
    /// </summary>
    protected async void Reload<TAnswer>(Func<Task<TAnswer>> ask, Func<TAnswer, bool> isNothing, Action<TAnswer> show)
    {
        var load = ++_newestLoad;
        Rows.Clear(_spawnedButtons);
        ShowOutOfReach(false);
        var answer = await BackendLine.Current.AskUntilAnswered(ask, isNothing, IsWanted, isAway =>
        {
            if (IsWanted()) ShowOutOfReach(isAway);
        });
        if (!IsWanted()) return;
        loadingIndicator?.ActiveSelf = false;
        show(answer!);

        bool IsWanted() => !IsDestroyed && IsActive && load == _newestLoad;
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

    private void ShowOutOfReach(bool isAway)
    {
        loadingIndicator?.ActiveSelf = !isAway;
        SetStatus(isAway ? BackendLine.OutOfReach : "");
    }
}
