/*
 * Each frame the button looks up the local player's controller and listens to its tablet event. A
 * click only asks that controller to toggle; label, icon and colour change when the event comes
 * back through SetButtonActive. That sets a target colour, which Tick then approaches step by step
 * unless smoothing is off.
 */
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>The button that takes a phone user's tablet out and puts it away. Its look follows the server's answer.</summary>
public sealed class Android_TabletUI : Behaviour
{
    private const float ColorLerpEpsilonSqr = 0.0001f;

    public Button? tabletButton;

    /// <summary>Without one, the image on the button's object.</summary>
    public Image? buttonBackground;
    public Image? buttonIcon;
    public Label? buttonText;
    public Color inactiveColor = Color.White;
    public Color activeColor = new(0.68f, 0.85f, 1, 1);
    public string showTabletLabel = "Tablet", hideTabletLabel = "Tablet";
    public Picture? tabletOffIcon, tabletOnIcon;
    public bool useSmoothTransition = true;

    /// <summary>Per second.</summary>
    public float colorTransitionSpeed = 8;

    private readonly Listening _whileBound = new();
    private Android_NetworkCharacterController? localPlayerController;
    private Color currentColor, targetColor;
    private bool _isOn;

    public void SetButtonActive(bool active)
    {
        _isOn = active;
        targetColor = active ? activeColor : inactiveColor;
        if (!useSmoothTransition) Paint(targetColor);
        if ((active ? tabletOnIcon : tabletOffIcon) is { } icon) buttonIcon?.Picture = icon;
    }

    protected override void OnCreated() => buttonBackground ??= tabletButton?.Find<Image>();

    protected override void OnEnabled()
    {
        if (tabletButton == null) Log.Error("[Android_TabletUI] Tablet button not assigned!");
        tabletButton?.Clicked.AddListener(Toggle);
        SetButtonActive(false);
        // Skips the fade, so that an enabled button starts in its resting colour.
        Paint(targetColor);
    }

    protected override void OnDisabled()
    {
        tabletButton?.Clicked.RemoveListener(Toggle);
        // Forgetting the player makes the next Tick after enabling bind anew and read the tablet's
        // state again.
        Bind(null);
    }

    protected override void Tick()
    {
        Bind(NetworkClient.LocalPlayer?.Find<Android_NetworkCharacterController>());
        buttonText?.Text = Texts.Of(_isOn ? hideTabletLabel : showTabletLabel);
        if (currentColor == targetColor) return;
        // At speed 8, a frame of 0.02 s covers 0.16 of the remaining way. The clamp keeps frames
        // above 0.125 s from overshooting.
        var next = Color.Lerp(currentColor, targetColor, Math.Clamp(colorTransitionSpeed * Time.Delta, 0, 1));
        // Each step covers only a share of the rest, so within a distance of 0.01 (squared,
        // 0.0001) it snaps to the target and the test above ends the repainting.
        Paint(DistanceSquared(next, targetColor) <= ColorLerpEpsilonSqr ? targetColor : next);
    }

    private static float DistanceSquared(Color one, Color other) =>
        new System.Numerics.Vector4(one.R - other.R, one.G - other.G, one.B - other.B, one.A - other.A).LengthSquared();

    private void Bind(Android_NetworkCharacterController? player)
    {
        if (player == localPlayerController) return;
        localPlayerController = player;
        _whileBound.End();
        _whileBound.To(player?.TabletVisibilityChanged, SetButtonActive);
        // The event tells only of later changes, so the present state is read here; without a
        // player the button shows as off.
        SetButtonActive(player is { IsTabletVisible: true });
    }

    private void Toggle()
    {
        if (localPlayerController.Exists()) localPlayerController.ToggleTablet();
        else Log.Warning("[Android_TabletUI] Cannot toggle tablet - local player not spawned yet.");
    }

    private void Paint(Color color)
    {
        currentColor = color;
        buttonBackground?.Color = color;
    }
}
