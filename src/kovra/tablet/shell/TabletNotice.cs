using Kovra.Engine;

namespace Kovra.UI;

/// <summary>Says for a few seconds, at the foot of the own tablet, what came of a press.</summary>
public sealed class TabletNotice : Behaviour
{
    private const float Seconds = 4;

    public SceneObject? plate;
    public Image? sign;
    public Label? words;
    public Picture? successIcon, troubleIcon;

    private double _shownUntil;

    public static void ShowSuccess(string english, params object?[] values) =>
        SceneSingleton.Get<TabletNotice>()?.Show(Texts.Of(english, values), isTrouble: false);

    public static void ShowTrouble(string english, params object?[] values) =>
        SceneSingleton.Get<TabletNotice>()?.Show(Texts.Of(english, values), isTrouble: true);

    /// <summary>After a spawner was asked. If the server then refuses, <see cref="ShowRefusal"/> takes the place of this.</summary>
    public static void ShowSpawned(Component? spawner)
    {
        if (spawner == null) ShowTrouble("Nothing can be put into this room.");
        else if (!RoomPermissionHelper.LocalUserCanSpawnContent()) ShowTrouble("Only hosts can put things into this room.");
        else ShowSuccess("It is in the room, behind your tablet.");
    }

    public static void ShowRefusal(string reason) => ShowTrouble(reason);

    protected override void OnCreated() => SceneSingleton.Replace(this);

    protected override void Tick() => plate?.ActiveSelf = Time.Now < _shownUntil;

    private void Show(string text, bool isTrouble)
    {
        _shownUntil = Time.Now + Seconds;
        words?.Text = text;
        sign?.Picture = isTrouble ? troubleIcon : successIcon;
        sign?.Color = isTrouble ? Theme.Danger : Theme.Accent;
    }
}
