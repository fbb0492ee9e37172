using Kovra.Engine;
using Kovra.Network;

namespace Kovra.UI;

/// <summary>
/// Notices that a cast has ended without the tablet's doing: the server has refused it, or the screens have been given
/// something else. The tablet would otherwise go on working somebody else's slides.
/// </summary>
internal sealed class CastWatch
{
    private const double SecondsForAnswer = 5;

    /// <summary>Null for one that no screen takes.</summary>
    private string? _address;
    private double _answerDue;

    public void Begin(string url)
    {
        _address = SharedAddress.ForOthers(url);
        _answerDue = Time.UnscaledNow + SecondsForAnswer;
    }

    /// <summary>Ask in every frame. When it has, the presenter is told.</summary>
    public bool HasEnded<T>(List<T> tvs) where T : TvController
    {
        foreach (var tv in tvs)
        {
            if (!tv.Exists() || _address == null || tv.Address != _address) continue;
            _answerDue = 0;
            return false;
        }
        if (Time.UnscaledNow <= _answerDue) return false;
        TabletNotice.ShowTrouble(_answerDue == 0
            ? "The screen shows something else now, or has been cleared. Your cast has ended."
            : "The screen did not take your cast. Try again in a few seconds.");
        return true;
    }
}
