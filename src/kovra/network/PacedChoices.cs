using System.Runtime.CompilerServices;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>
/// On the server: choices that everybody else has to follow, such as a film. A guest gets a few at once and then one every so often.
/// What comes sooner waits its turn, and of several of a kind the last one wins.
/// </summary>
internal sealed class PacedChoices(double atOnce, double perSecond)
{
    private readonly GuestAllowance _allowance = new(atOnce, perSecond);
    private readonly List<(string Kind, Action Choice)> _waiting = [];

    /// <summary>Of what waits.</summary>
    private NetworkConnection? _sender;

    /// <summary>It takes the place of all that waits.</summary>
    public void Replace(NetworkConnection? sender, Action choice)
    {
        Forget();
        Make(sender, choice);
    }

    /// <param name="kind">It takes the place of an earlier choice of this kind: by default, of one from the same method.</param>
    public void Make(NetworkConnection? sender, Action choice, [CallerMemberName] string kind = "")
    {
        Forget(kind);
        // Nobody waits behind somebody else, or a flood would keep the others from choosing.
        if (!IsWaitingFor(sender) && _allowance.TryTake(sender)) choice();
        else Add(sender, choice, kind);
    }

    /// <summary>
    /// For what somebody says about the choice that they have just made, such as its next page. It costs nothing, and all of it counts.
    /// </summary>
    public void Follow(NetworkConnection? sender, Action change)
    {
        if (IsWaitingFor(sender)) Add(sender, change, kind: "");
        else change();
    }

    public void Forget() => _waiting.Clear();

    /// <summary>Call it in each tick.</summary>
    public void Tick()
    {
        if (_waiting.Count == 0 || !_allowance.TryTake(_sender)) return;
        var due = _waiting.ToArray();
        Forget();
        foreach (var (_, choice) in due) choice();
    }

    private void Forget(string kind) => _waiting.RemoveAll(earlier => earlier.Kind == kind);

    private bool IsWaitingFor(NetworkConnection? sender) => _waiting.Count > 0 && _sender?.Guest == sender?.Guest;

    private void Add(NetworkConnection? sender, Action choice, string kind)
    {
        _waiting.Add((kind, choice));
        _sender = sender;
    }
}
