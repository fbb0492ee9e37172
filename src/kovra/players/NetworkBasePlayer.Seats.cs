using Kovra.Engine;

// What a seated player can do: stand up, and watch the films of a 360 cinema.
public abstract partial class NetworkBasePlayer
{
    /// <summary>Seconds in which the server has answered, or never will.</summary>
    private const float SeatPatience = 3;

    private Player360ViewMode? _view360;

    public Player360ViewMode? View360 => _view360 ??= Find<Player360ViewMode>();

    /// <summary>In a 360 cinema one leaves the view first, and stands up then.</summary>
    internal bool IsHeldByView360 => networkSit is { Is360Seat: true } && View360 is { IsActive: true };

    /// <summary>The seat of the person at this client, if it belongs to a 360 cinema.</summary>
    protected NetworkSit? CinemaSeat => IsLocalPlayer && networkSit is { Is360Seat: true } seat ? seat : null;

    private Network360VideoController? CinemaVideos => CinemaSeat?.CinemaZone?.videoController;

    /// <summary>On the own client, when the server has given the player a seat: goes there and stops walking.</summary>
    public abstract void MoveOntoSeat(Transform sitPoint);

    /// <summary>On the own client: walks again, from the stand point if one is given, else from where it is.</summary>
    public abstract void MoveOffSeat(Transform? standPoint);

    public void TryStandUpFromSeatKey(bool blockWhenTypingInUi)
    {
        if (!IsLocalPlayer || blockWhenTypingInUi || networkSit is not { } seat) return;
        if (NetworkSitsManager.Instance?.CanLeaveSeatWithKey(this) != true) return;
        if (!PlatformKeyboardInput.WasKeyPressedThisFrame(Config.standUpKey)) return;
        if (!IsHeldByView360) seat.CmdRelease();
    }

    public bool TryToggle360ViewFromSeat() => CinemaSeat is { } seat && View360?.TryToggle(seat) == true;

    public bool TryCycle360Video(int direction)
    {
        if (CinemaVideos is not { VideoCount: > 1 } videos) return false;
        if (direction < 0) videos.RequestPreviousVideo();
        else videos.RequestNextVideo();
        return true;
    }

    public bool TrySelect360Video(int index)
    {
        if (CinemaVideos is not { } videos || index < 0 || index >= videos.VideoCount) return false;
        videos.RequestSelectVideo(index);
        return true;
    }

    /// <summary>Once a frame: a script of the room may take the seat away, and from one that is gone nobody could stand up.</summary>
    protected void ForgetLostSeat()
    {
        if (networkSit is { IsClient: false }) networkSit = null;
    }

    /// <summary>Asks for the first free seat, in a room that seats everybody who comes.</summary>
    protected void SitDownIfRoomSeatsEverybody()
    {
        if (NetworkSitsManager.Instance is { autoSitPlayers: true } seats) StartRoutine(TakeFreeSeat(seats));
    }

    // Those who come at once all ask for the same seat. Whoever does not get it asks for the next one.
    private IEnumerator<Wait> TakeFreeSeat(NetworkSitsManager seats)
    {
        while (networkSit == null && seats.GetEmptySit() is >= 0 and var free)
        {
            var wanted = seats.sits[free];
            wanted.Sit();
            var giveUpAt = Time.Now + SeatPatience;
            while (!wanted.HasOwner && Time.Now < giveUpAt) yield return Wait.Frame;
            if (wanted.ownerIdentity is null || wanted.ownerIdentity == NetworkObject) yield break;
        }
    }
}
