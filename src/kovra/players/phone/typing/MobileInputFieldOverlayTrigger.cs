using Kovra.Engine;

/// <summary>On a phone, hands the field of its object to the overlay above the keyboard, which might cover the field itself.</summary>
[Requires(typeof(TextField))]
public sealed class MobileInputFieldOverlayTrigger : Behaviour, ISelectable
{
    private TextField? inputField;
    private KeyboardHeightController? overlayController;

    void ISelectable.OnSelected()
    {
        if (inputField is { IsInteractable: true }) overlayController.OrNone()?.ShowForField(inputField);
    }

    void ISelectable.OnDeselected() { }

    protected override void OnStarted()
    {
        if (Config.currentRuntimePlatform != CustomRuntimePlatform.Android) return;
        inputField = Find<TextField>();
        overlayController = Search.All<KeyboardHeightController>(alsoInactive: true).FirstOrDefault();
        // Without an overlay the field must stay one that can be written in.
        if (overlayController != null) inputField?.ActivatesWhenSelected = false;
    }
}
