using Kovra.Engine;
using Kovra.Network;

namespace Kovra.UI;

/// <summary>What an app of the tablet casts, slides or a film, and to which TVs.</summary>
internal sealed class TabletCast<T> where T : TvController
{
    private const string Taken = "The screen shows something else now, or has been cleared. Your cast has ended.";

    private readonly List<T> _tvs = [];
    private readonly Dictionary<T, (string Address, string? Before, Action<T> Command)> _missed = [];
    private readonly Listening _refusals = new();
    private string _address = "";

    /// <summary>Why the cast ends once no TV shows it. Null until the server has answered.</summary>
    private string? _reasonToEnd;

    public bool IsOn => _tvs.Count > 0;

    /// <summary>A TV that has missed nothing, if there is one.</summary>
    public T? Follower => _tvs.Find(tv => tv.Exists() && !_missed.ContainsKey(tv));

    /// <summary>Goes before the command that casts. False, and the user is told, for an address that no TV takes.</summary>
    public bool TryBegin(string url, IEnumerable<T> tvs)
    {
        _address = SharedAddress.ForOthers(url) ?? "";
        if (_address == "")
        {
            TabletNotice.ShowTrouble("The address of this file is too long to be cast.");
            return false;
        }
        _reasonToEnd = null;
        _tvs.AddRange(tvs);
        foreach (var tv in _tvs)
        {
            tv.IsControllingUser = true;
            _refusals.To(tv.Refused, reason => _reasonToEnd = reason);
        }
        return true;
    }

    /// <summary>
    /// A TV that does not show the cast hears the last command once it does: until the server has taken the cast it may show
    /// somebody else's film, and nobody reaches one from another realm.
    /// </summary>
    /// <param name="later">What it then hears instead, where the last command does not say all that it may have missed.</param>
    public void Tell(Action<T> command, Action<T>? later = null)
    {
        foreach (var tv in _tvs)
        {
            if (tv.OrNone() is { IsClient: true } && tv.Address == _address) command(tv);
            else _missed[tv] = (_address, tv.Address, later ?? command);
        }
    }

    /// <summary>Call this when TVs may have come into reach or show something new, also after the end of the cast.</summary>
    public void TellMissed()
    {
        foreach (var (tv, (address, before, command)) in _missed)
        {
            var isWaiting = tv.Address == before && before != address;
            if (isWaiting || tv.OrNone() is not { IsClient: true }) continue;
            _missed.Remove(tv);
            // Somebody may have given it something else meanwhile.
            if (tv.Address == address) command(tv);
            else if (_tvs.Contains(tv)) _reasonToEnd ??= Taken;
        }
    }

    /// <summary>The TVs are not told, and go on showing what they have.</summary>
    public void End()
    {
        _refusals.End();
        foreach (var tv in _tvs) tv.IsControllingUser = false;
        _tvs.Clear();
    }

    /// <summary>
    /// Ask in every frame. The server may have refused the cast, or the TVs have been given something else, and the tablet would
    /// go on working somebody else's slides. Then the cast ends here as well, and the presenter is told.
    /// </summary>
    public bool EndIfTaken()
    {
        if (_tvs.Exists(tv => tv.OrNone()?.Address == _address)) _reasonToEnd = Taken;
        else if (IsOn && _reasonToEnd != null)
        {
            TabletNotice.ShowTrouble(_reasonToEnd);
            foreach (var tv in _tvs) _missed.Remove(tv);
            End();
            return true;
        }
        return false;
    }
}
