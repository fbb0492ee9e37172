using Kovra.Netcode;

/// <summary>The films of a 360 cinema. It cannot hold any yet.</summary>
public sealed class Network360VideoController : NetworkComponent
{
    public int VideoCount => 0;
    public int CurrentVideoIndex => -1;

    public void RequestSelectVideo(int index) { }

    public void RequestNextVideo() { }

    public void RequestPreviousVideo() { }
}
