using Kovra.Engine;
using Kovra.Netcode;
using Kovra.UI;

/// <summary>
/// Tells whoever enters a room who is there, and afterwards who comes and goes. At the entrance, one may see nobody and think
/// that one is alone.
/// </summary>
public sealed class Attendance : Behaviour
{
    private const float SecondsBetweenLooks = 1;

    /// <summary>Whoever loses the line tries every 5 s to get back in. That is no news.</summary>
    private const int LooksUntilLeft = 8;

    /// <summary>Among more guests, somebody comes or goes all the time.</summary>
    private const int MostToFollow = 12;

    /// <summary>Of two names that fit into one line.</summary>
    private const int MostLetters = 40;

    // By name, since one person may be here from two devices, and comes back as another player.
    private readonly Dictionary<string, int> _lastSeen = [];
    private readonly HashSet<string> _guests = [];
    private readonly List<string> _news = [];
    private readonly List<NetworkBasePlayer> _players = [];
    private int _look;

    protected override void OnStarted() => StartRoutine(Watch());

    private IEnumerator<Wait> Watch()
    {
        while (true)
        {
            yield return Wait.Until(static () => NetworkClient.LocalPlayer != null);
            yield return Wait.RealSeconds(SecondsBetweenLooks);
            if (NetworkClient.LocalPlayer != null) Look();
        }
    }

    private void Look()
    {
        _look++;
        FindGuests();
        _news.Clear();
        foreach (var name in _guests)
        {
            if (_lastSeen.ContainsKey(name)) _lastSeen[name] = _look;
            else _news.Add(name);
        }
        if (_news.Count > 0) TellOfNewcomers();
        // In a room with realms, one who only steps into another is out of sight as well.
        else if (!RealmRoomSettings.IsActive) TellOfLeavers();
    }

    private void FindGuests()
    {
        _guests.Clear();
        Search.All(_players);
        foreach (var player in _players)
            if (!string.IsNullOrEmpty(player.playerUsername)) _guests.Add(player.playerUsername);
        _players.Clear();
        // The user's other device, too.
        if (NetworkClient.LocalPlayer?.Find<NetworkBasePlayer>() is { playerUsername: { } own }) _guests.Remove(own);
    }

    private void TellOfNewcomers()
    {
        if (!TryTell(_guests.Count, "{0} is here.", "{0} and {1} are here.", "{0} people are here.")) return;
        foreach (var name in _news) _lastSeen[name] = _look;
    }

    private void TellOfLeavers()
    {
        foreach (var (name, look) in _lastSeen)
            if (_look - look >= LooksUntilLeft) _news.Add(name);
        if (_news.Count == 0 || !TryTell(_news.Count, "{0} has left.", "{0} and {1} have left.", "{0} people have left.")) return;
        foreach (var name in _news) _lastSeen.Remove(name);
    }

    /// <summary>False while the user reads another line. What happens meanwhile comes together in the next one.</summary>
    private bool TryTell(int count, string ofOne, string ofTwo, string ofMany)
    {
        // Whoever comes into a crowd learns how large it is, and no more.
        if (_guests.Count > MostToFollow && _lastSeen.Count > 0) return true;
        if (!HostNotice.IsFree) return false;
        if (_news is [var only]) HostNotice.Show(ofOne, only);
        else if (_news is [var one, var other] && one.Length + other.Length <= MostLetters) HostNotice.Show(ofTwo, one, other);
        else HostNotice.Show(ofMany, count);
        return true;
    }
}
