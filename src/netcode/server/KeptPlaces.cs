namespace Kovra.Netcode;

/// <summary>The places of those who have lost the line. While they try to come back, nobody else gets them.</summary>
internal sealed class KeptPlaces(SessionClock clock)
{
    private readonly List<(NetworkGuest Guest, double Until)> _places = [];

    public void Keep(NetworkGuest guest) => _places.Add((guest, clock.Local + NetworkGuest.SecondsToReturn));

    public int CountFor(NetworkGuest newcomer)
    {
        _places.RemoveAll(place => place.Until < clock.Local);
        return _places.Count(place => place.Guest != newcomer);
    }

    public void GiveBack(NetworkGuest guest) => _places.Remove(_places.Find(place => place.Guest == guest));

    public void Clear() => _places.Clear();
}
