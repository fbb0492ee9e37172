using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Buttons for whoever sits in a cinema without a keyboard. A phone has its own button for the view and gets these to change
/// the film; a headset gets all of them, before its seat.
/// </summary>
public sealed class CinemaControls : Behaviour
{
    /// <summary>The kind of device that is shown this bar.</summary>
    public DeviceKind device;

    /// <summary>All that is shown.</summary>
    public SceneObject? bar;
    public Button? viewButton, previousButton, nextButton;
    public Label? title;

    /// <summary>For a bar in the room: where it hangs, seen from the sit point.</summary>
    public Vector3 offset;

    private (NetworkSit? Seat, bool IsInView, int Video, string Language) _shown;

    private static NetworkBasePlayer? Player => NetworkClient.LocalPlayer?.Find<NetworkBasePlayer>();

    protected override void OnCreated()
    {
        Enabled = SceneObject.World.Settings.Device == device;
        viewButton?.Clicked.AddListener(static () => Player?.TryToggle360ViewFromSeat());
        previousButton?.Clicked.AddListener(static () => Player?.TryCycle360Video(-1));
        nextButton?.Clicked.AddListener(static () => Player?.TryCycle360Video(+1));
    }

    protected override void Tick()
    {
        var player = Player;
        var seat = player?.networkSit is { Is360Seat: true } taken ? taken : null;
        var videos = seat?.CinemaZone?.VideoController;
        var isInView = player?.View360 is { IsActive: true };
        bar?.ActiveSelf = seat != null && (isInView || viewButton != null);

        var state = (seat, isInView, videos?.CurrentVideoIndex ?? -1, LocalizationManager.CurrentLang);
        if (seat == null || state == _shown) return;
        _shown = state;
        viewButton?.Text = Texts.Of(isInView ? "Leave the 360 view" : "Open the 360 view");
        title?.Text = Texts.Of(videos?.CurrentVideoTitle ?? "");
        // As with the keys: who has not opened the view does not change the film of those who have.
        var canChange = isInView && videos is { VideoCount: > 1 };
        previousButton?.Interactable = canChange;
        nextButton?.Interactable = canChange;
        if (offset != default && seat.sitPoint is { } place) Transform.SetPose(place.ToWorldPoint(offset), place.WorldRotation);
    }
}
