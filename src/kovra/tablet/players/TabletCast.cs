using Kovra.Engine;
using Kovra.Network;

namespace Kovra.UI;

/// <summary>What an app of the tablet casts, slides or a film, and to which TVs.</summary>
internal sealed class TabletCast<T> where T : TvController
{
    private const double SecondsForAnswer = 5;

    private readonly List<T> _tvs = [];
    private readonly Dictionary<T, (string? Address, Action<T> Command)> _missed = [];

    /// <summary>Null for one that no TV takes.</summary>
    private string? _address;

    /// <summary>0 once a TV has shown the cast.</summary>
    private double _answerDue;

    public bool IsOn => _tvs.Count > 0;

    /// <summary>A TV that has missed nothing, if there is one.</summary>
    public T? Follower => _tvs.Find(tv => tv.Exists() && !_missed.ContainsKey(tv));

    public void Begin(string url, IEnumerable<T> tvs)
    {
        _address = SharedAddress.ForOthers(url);
        _answerDue = Time.UnscaledNow + SecondsForAnswer;
        _tvs.AddRange(tvs);
        foreach (var tv in _tvs) tv.IsControllingUser = true;
    }

    /// <summary>Nobody reaches a TV from another realm. It hears the last command once the user is back.</summary>
    /// <param name="whenBack">What it then hears instead, where the last command does not say all that it may have missed.</param>
    public void Tell(Action<T> command, Action<T>? whenBack = null)
    {
        foreach (var tv in _tvs)
        {
            if (tv.OrNone() is { IsClient: true }) command(tv);
            else _missed[tv] = (_address, whenBack ?? command);
        }
    }

    /// <summary>Call this when TVs may have come into reach, also after the end of the cast.</summary>
    public void TellMissed()
    {
        foreach (var (tv, (address, command)) in _missed)
        {
            if (tv.OrNone() is not { IsClient: true }) continue;
            _missed.Remove(tv);
            // Somebody may have given it something else meanwhile.
            if (tv.Address == address) command(tv);
        }
    }

    /// <summary>The TVs are not told, and go on showing what they have.</summary>
    public void End()
    {
        foreach (var tv in _tvs) tv.IsControllingUser = false;
        _tvs.Clear();
    }

    /// <summary>
    /// Ask in every frame. The server may have refused the cast, or the TVs have been given something else, and the tablet would
    /// go on working somebody else's slides. Then the cast ends here as well, and the presenter is told.
    /// </summary>
    public bool EndIfTaken()
    {
        if (!IsOn) return false;
        foreach (var tv in _tvs)
        {
            if (tv.OrNone()?.Address is not { } shown || shown != _address) continue;
            _answerDue = 0;
            return false;
        }
        if (Time.UnscaledNow <= _answerDue) return false;
        TabletNotice.ShowTrouble(_answerDue == 0
            ? "The screen shows something else now, or has been cleared. Your cast has ended."
            : "The screen did not take your cast. Try again in a few seconds.");
        End();
        return true;
    }
}
