using Kovra.Engine;

/// <summary>
/// Tells at the top of the own view, one after the other, what has happened to the room or to its user, which would else puzzle them.
/// </summary>
public sealed class RoomNotice : Behaviour
{
    private const float Seconds = 6, SecondsWhileOthersWait = 3;

    public SceneObject? plate;
    public Label? words;

    private string? _shown;
    private double _shownSince;

    // Not in the component: the first ones come before the own player has its screens.
    private static List<string> Waiting => World.Current.Service<State>().Waiting;

    public static void Show(string english, params object?[] values)
    {
        var text = Texts.Of(english, values);
        Waiting.Remove(text);
        Waiting.Add(text);
    }

    protected override void Tick()
    {
        // On a phone it waits until the tablet is away.
        if (Find<Canvas>() is { Enabled: false }) return;
        if (Waiting is [var only] && only == _shown) Waiting.Clear();
        if (Time.UnscaledNow - _shownSince >= (Waiting.Count > 0 ? SecondsWhileOthersWait : Seconds)) _shown = null;
        if (_shown == null && Waiting is [var next, ..])
        {
            Waiting.RemoveAt(0);
            words?.Text = _shown = next;
            _shownSince = Time.UnscaledNow;
        }
        plate?.ActiveSelf = _shown != null;
    }

    // They were about this room.
    protected override void OnDestroyed() => Waiting.Clear();

    private sealed class State
    {
        public readonly List<string> Waiting = [];
    }
}
