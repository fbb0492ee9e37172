using Kovra.Engine;

/// <summary>
/// Shows newcomers how things work. Each part folds once it was in view for long enough to be read, for later rooms too. Who presses a
/// button for it has all of it back, until they press again.
/// </summary>
public sealed class FoldingHelp : Behaviour
{
    private const float SecondsToRead = 20;

    /// <summary>The preferences know by their names which have been read.</summary>
    public SceneObject[] parts = [];

    /// <summary>Only for who has asked.</summary>
    public SceneObject? more;

    private float[] _secondsLeft = [];
    private bool _isAskedFor;

    private SaveStore Preferences => SceneObject.World.Data.Preferences;

    /// <summary>Also switches this on, for whatever had put the help aside.</summary>
    public void Toggle()
    {
        _isAskedFor = !Array.Exists(parts, static part => part.Active);
        // Only what was there has been read: on a seat, nobody learns to walk.
        for (var i = 0; i < parts.Length; i++)
            if (parts[i].Active) Keep(i);
        Enabled = true;
    }

    protected override void OnCreated() =>
        _secondsLeft = [.. parts.Select(part => Preferences.Load(KeyOf(part), false) ? 0 : SecondsToRead)];

    protected override void LateTick()
    {
        for (var i = 0; i < parts.Length; i++)
        {
            if (_secondsLeft[i] > 0 && IsInView(parts[i]) && (_secondsLeft[i] -= Time.Delta) <= 0) Keep(i);
            parts[i].ActiveSelf = _isAskedFor || _secondsLeft[i] > 0;
        }
        more?.ActiveSelf = _isAskedFor;
    }

    protected override void OnDisabled()
    {
        foreach (var part in parts) part.ActiveSelf = false;
        more?.ActiveSelf = false;
    }

    private static string KeyOf(SceneObject part) => $"{part.Name}IsRead";

    private static bool IsInView(SceneObject part)
    {
        var screen = new Rect(0, 0, Screen.Current.Width, Screen.Current.Height);
        return part.Transform is RectTransform { ScreenPoint: { } place } && screen.Contains(place);
    }

    private void Keep(int part)
    {
        _secondsLeft[part] = 0;
        Preferences.Save(KeyOf(parts[part]), true);
    }
}
