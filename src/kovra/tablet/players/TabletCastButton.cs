using Kovra.Engine;

namespace Kovra.UI;

/// <summary>The face of a player's cast button. Pressed while it is disabled, it says why.</summary>
[Requires(typeof(Button))]
public sealed class TabletCastButton : FollowsLanguage
{
    /// <summary>Lies over the button while that is disabled.</summary>
    public Button? cover;

    private bool _isCasting;

    public static void Show(Button? button, bool forVideo, bool isCasting, Color color)
    {
        RoomTvCastHelper.ApplyCastButtonState(button, forVideo);
        // Or nobody could stop a cast from a realm without a TV.
        if (isCasting) button?.Interactable = true;
        button?.NormalColor = color;
        if (button?.Find<TabletCastButton>() is not { } face) return;
        face._isCasting = isCasting;
        face.Apply();
    }

    protected override void OnStarted() => cover?.Clicked.AddListener(Explain);

    protected override void Tick() => cover?.SceneObject.ActiveSelf = !Find<Button>()!.Interactable;

    protected override void Apply()
    {
        var button = Find<Button>()!;
        button.Text = Texts.Of(_isCasting ? "Stop" : "Cast");
        button.Look = _isCasting ? ButtonLook.Primary : ButtonLook.Normal;
    }

    private static void Explain() => TabletNotice.ShowTrouble(RoomPermissionHelper.LocalUserCanControlTv()
        ? "There is no screen here to cast to."
        : "Only hosts can cast in this room.");
}
