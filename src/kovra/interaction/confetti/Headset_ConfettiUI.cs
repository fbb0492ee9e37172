/*
 * Supplies HeadsetToolButton with the button, the messages and the right that belong to the
 * confetti tool; a call to ToggleConfettiTool is passed on to the inherited Toggle.
 */
using Kovra.Engine;

/// <summary>The confetti button of the headset's menu.</summary>
public sealed class Headset_ConfettiUI : HeadsetToolButton<Headset_ConfettiHandler>
{
    public Button? confettiButton;

    protected override Button? Button => confettiButton;
    protected override string FoundMessage => "Confetti handler found linked to local player";
    protected override string MissingMessage => "Confetti handler not found";
    protected override bool IsAllowed => RoomPermissionHelper.LocalUserCanUseConfetti();

    public void ToggleConfettiTool() => Toggle();
}
