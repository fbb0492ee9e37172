using Kovra.Engine;

/// <summary>What all lists, in the lobby and on the tablet, do to make their rows and to get rid of them.</summary>
internal static class Rows
{
    /// <summary>
    /// A new row at the end of a container. A template without the component is an error of the list's owner, and leaves nothing.
    /// </summary>
    public static T? Add<T>(Template template, Transform container, string name, string owner) where T : Component
    {
        var thing = template.Instantiate(container);
        thing.Name = name;
        thing.ActiveSelf = true;
        if (thing.Find<T>() is { } row) return row;
        Log.Error($"[{owner}] The row template '{template.Name}' has no {typeof(T).Name}.");
        thing.DestroyNow();
        return null;
    }

    /// <summary>At once, so that the rows that follow in the same frame are alone.</summary>
    public static void Clear(Transform? container)
    {
        while (container?.Children is [.., var last]) last.SceneObject.DestroyNow();
    }

    public static void Clear<T>(List<T> rows) where T : Component
    {
        foreach (var row in rows) row.OrNone()?.SceneObject.DestroyNow();
        rows.Clear();
    }
}
