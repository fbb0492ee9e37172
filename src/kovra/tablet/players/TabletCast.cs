using Kovra.Engine;
using Kovra.Network;

namespace Kovra.UI;

/// <summary>What an app of the tablet casts, slides or a film, and to which TVs.</summary>
internal sealed class TabletCast<T> where T : TvController
{
    /// <summary>The server leaves some refusals without an answer, such as that of a guest who may not cast.</summary>
    private const double SecondsForAnswer = 5;

    private const string NotTaken = "The screen did not take your cast. Try again in a few seconds.";
    private const string Taken = "The screen shows something else now, or has been cleared. Your cast has ended.";

    private readonly List<T> _tvs = [];
    private readonly Dictionary<T, (string Address, Action<T> State)> _missed = [];
    private readonly Listening _refusals = new();
    private string _address = "";
    private double _answerDue;

    /// <summary>Why the cast ends once no TV shows it. Null while the server may still answer.</summary>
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
        _answerDue = Time.UnscaledNow + SecondsForAnswer;
        _reasonToEnd = null;
        _tvs.AddRange(tvs);
        foreach (var tv in _tvs) _refusals.To(tv.Refused, reason => _reasonToEnd = reason);
        return true;
    }

    /// <summary>What the cast has to stop. Of a TV with both sides the server itself clears the other one, if it takes the cast.</summary>
    public IEnumerable<TOther> OnOtherTvs<TOther>(IEnumerable<TOther> sides) where TOther : TvController =>
        sides.Where(side => !_tvs.Exists(tv => tv.SceneObject == side.SceneObject));

    /// <summary>A TV that does not show the cast, or is in another realm, hears the state once it does.</summary>
    /// <param name="state">All that it may have missed, where the command does not say that.</param>
    public void Tell(Action<T> command, Action<T>? state = null)
    {
        foreach (var tv in _tvs)
        {
            if (tv.OrNone() is { IsClient: true } && tv.Address == _address) command(tv);
            else _missed[tv] = (_address, state ?? command);
        }
    }

    /// <summary>Call this when TVs may have come into reach or show something new, also after the end of the cast.</summary>
    public void TellMissed()
    {
        foreach (var (tv, (address, state)) in _missed)
        {
            // Until the server has answered, it may show what was there before.
            if (tv.OrNone() is not { IsClient: true } || tv.Address != address && Time.UnscaledNow < _answerDue) continue;
            _missed.Remove(tv);
            if (tv.Address != address) continue;
            _reasonToEnd = Taken;
            state(tv);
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
        var isShown = _tvs.Exists(tv => tv.OrNone()?.Address == _address);
        if (Time.UnscaledNow > _answerDue) _reasonToEnd ??= isShown ? Taken : NotTaken;
        if (!IsOn || isShown || _reasonToEnd == null) return false;
        TabletNotice.ShowTrouble(_reasonToEnd);
        foreach (var tv in _tvs) _missed.Remove(tv);
        End();
        return true;
    }
}
