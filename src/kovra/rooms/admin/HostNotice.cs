using Kovra.Engine;

namespace Kovra.UI;

/// <summary>
/// Tells for a few seconds what has happened to the room or to its user, which would else puzzle them. Mostly a host has done it.
/// </summary>
public sealed class HostNotice : Behaviour
{
    private const float Seconds = 6;
    private const string ThingsAreLocked = "The things in this room are locked.";

    public SceneObject? plate;
    public Label? words;

    private double _shownUntil;
    private bool _knowsLock;

    public static void Show(string english, params object?[] values) =>
        SceneSingleton.Get<HostNotice>()?.ShowFor(Texts.Of(english, values));

    public static void ShowLock() => Show(ThingsAreLocked);

    protected override void OnCreated() => SceneSingleton.Replace(this);

    protected override void Tick()
    {
        // Looked at here, so that whoever comes later learns it, too.
        if (NetworkAdminManager.Instance is { } admin && admin.ObjectsAreLocked != _knowsLock)
        {
            _knowsLock = admin.ObjectsAreLocked;
            Show(_knowsLock ? ThingsAreLocked : "The things in this room can be taken again.");
        }
        plate?.ActiveSelf = Time.UnscaledNow < _shownUntil;
    }

    private void ShowFor(string text)
    {
        words?.Text = text;
        _shownUntil = Time.UnscaledNow + Seconds;
    }
}
