using Kovra.Engine;

/// <summary>The dot that a desktop user aims with. It says what a click would do, and how to get up from a seat.</summary>
public sealed class DesktopAim : Behaviour
{
    public SceneObject? dot, ring;

    /// <summary>Each label's parent is shown while it has something to say.</summary>
    public Label? clickPrompt, seatPrompt;

    private Windows_InteractionSystem? _hand;
    private (object? Thing, string Language) _clickShown;
    private (NetworkSit? Seat, bool IsIn360View, int Video, string Language) _seatShown;

    protected override void OnStarted() => _hand = SceneObject.FindInParents<Windows_InteractionSystem>();

    // Wording a prompt makes garbage, so it is done only when something has changed.
    protected override void LateTick()
    {
        if (_hand?.characterController is not { } player) return;
        var language = LocalizationManager.CurrentLang;
        var isIn360View = player.View360 is { isActive: true };
        var aims = !isIn360View && !_hand.IsHoldingObject && !WindowsInputGate.IsWorldInputBlocked(player);
        dot?.ActiveSelf = aims;

        var click = (aims && !_hand.HasPenOut ? FindPrompt(_hand, player) : null, language);
        if (click != _clickShown) ShowClick(click.Item1);
        _clickShown = click;

        var canLeave = NetworkSitsManager.Instance?.CanLeaveSeatWithKey(player) == true;
        var seat = canLeave ? player.networkSit : null;
        var sitting = (seat, isIn360View, seat?.CinemaZone?.videoController?.CurrentVideoIndex ?? 0, language);
        if (sitting != _seatShown) Show(seatPrompt, seat?.GetSeatedPrompt(player));
        _seatShown = sitting;
    }

    /// <summary>What a click would use.</summary>
    private static object? FindPrompt(Windows_InteractionSystem hand, NetworkBasePlayer player) =>
        hand.currentInteractable is { } thing && thing != player.networkSit && thing.CanInteract(player.SceneObject)
            ? thing
            : hand.currentGrabbable;

    private void ShowClick(object? thing)
    {
        var prompt = thing switch
        {
            Windows_IInteractable interactable => interactable.GetInteractionPrompt(),
            Windows_IGrabbable when RoomPermissionHelper.LocalUserCanGrabItems() => Texts.Of("Click to pick up"),
            _ => null,
        };
        ring?.ActiveSelf = prompt != null;
        Show(clickPrompt, prompt);
    }

    private static void Show(Label? label, string? text)
    {
        label?.Text = text ?? "";
        label?.Transform.Parent!.SceneObject.ActiveSelf = text != null;
    }
}
