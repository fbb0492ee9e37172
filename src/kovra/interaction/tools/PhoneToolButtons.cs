using Kovra.Engine;
using Kovra.Netcode;

/// <summary>How the laser and confetti buttons of a phone look: lit, or pale while they must wait.</summary>
public sealed class PhoneToolButtons : Behaviour
{
    public Image? laserPlate, confettiSign;
    public Color inactiveColor, activeColor;

    private ConffetiBlast? _confetti;

    protected override void LateTick()
    {
        var player = NetworkClient.LocalPlayer?.Find<Android_NetworkCharacterController>();
        _confetti = _confetti.OrNone() ?? player?.SceneObject.FindInChildren<ConffetiBlast>();
        laserPlate?.Color = player is { IsLaserVisible: true } ? activeColor : inactiveColor;
        confettiSign?.Color = Theme.Text.WithAlpha(_confetti is { SecondsToWait: > 0 } ? 0.35f : 1);
    }
}
