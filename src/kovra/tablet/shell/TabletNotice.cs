using System.Numerics;
using Kovra.Engine;

namespace Kovra.UI;

/// <summary>Says for a few seconds, at the foot of the own tablet, what came of a press.</summary>
public sealed class TabletNotice : Behaviour
{
    /// <summary>Trouble comes with advice, which takes longer to read.</summary>
    private const float Seconds = 4, SecondsOfTrouble = 8;

    /// <summary>Metres to the side, for each metre ahead, from which people say left or right.</summary>
    private const float Aside = 0.2f;

    public SceneObject? plate;
    public Image? sign;
    public Label? words;
    public Picture? successIcon, busyIcon, troubleIcon;

    private double _shownUntil;

    public static void ShowSuccess(string english, params object?[] values) =>
        SceneSingleton.Get<TabletNotice>()?.Show(Texts.Of(english, values), Outcome.Success);

    public static void ShowTrouble(string english, params object?[] values) =>
        SceneSingleton.Get<TabletNotice>()?.Show(Texts.Of(english, values), Outcome.Trouble);

    /// <summary>After a spawner was asked. If the server then refuses, <see cref="ShowRefusal"/> takes the place of this.</summary>
    /// <param name="progress">For what takes its time; its spawner tells when it has arrived. Other things are there at once.</param>
    public static void ShowSpawned(Component? spawner, Transform? place, string? progress = null)
    {
        if (spawner == null) ShowTrouble("Nothing can be put into this room.");
        else if (!RoomPermissionHelper.LocalUserCanSpawnContent()) ShowTrouble("Only hosts can put things into this room.");
        else if (progress != null) SceneSingleton.Get<TabletNotice>()?.Show(Texts.Of(progress), Outcome.Open);
        else ShowInRoom(place);
    }

    public static void ShowRefusal(string reason) => ShowTrouble(reason);

    /// <param name="error">Empty if all went well.</param>
    public static void ShowArrival(SceneObject thing, string error)
    {
        if (error == "") ShowInRoom(thing.Transform);
        else ShowTrouble(error);
    }

    protected override void OnCreated() => SceneSingleton.Replace(this);

    protected override void Tick() => plate?.ActiveSelf = Time.UnscaledNow < _shownUntil;

    private static void ShowInRoom(Transform? thing)
    {
        if (Camera.Main?.Transform is not { } eyes || thing == null) return;
        var seen = eyes.ToLocalPoint(thing.Position);
        var tablet = SceneSingleton.Get<TabletNotice>()?.SceneObject.FindInParents<Canvas>()?.Find<RectTransform>();
        if (tablet != null && Hides(tablet, eyes.Position, thing.Position)) ShowSuccess("It is in the room, behind your tablet.");
        else if (MathF.Abs(seen.X) <= Aside * seen.Z) ShowSuccess("It is in the room, in front of you.");
        else if (seen.X < 0) ShowSuccess("It is in the room, on your left.");
        else ShowSuccess("It is in the room, on your right.");
    }

    private static bool Hides(RectTransform sheet, Vector3 eyes, Vector3 place)
    {
        var (from, to) = (sheet.ToLocalPoint(eyes), sheet.ToLocalPoint(place));
        if (from.Z * to.Z >= 0) return false;
        var crossing = Vector3.Lerp(from, to, from.Z / (from.Z - to.Z));
        return sheet.Rect.Contains(new Vector2(crossing.X, crossing.Y));
    }

    private void Show(string text, Outcome outcome)
    {
        _shownUntil = Time.UnscaledNow + (outcome == Outcome.Trouble ? SecondsOfTrouble : Seconds);
        words?.Text = text;
        sign?.Picture = outcome switch { Outcome.Success => successIcon, Outcome.Trouble => troubleIcon, _ => busyIcon };
        sign?.Color = outcome == Outcome.Trouble ? Theme.Danger : Theme.Accent;
    }

    private enum Outcome { Open, Success, Trouble }
}
