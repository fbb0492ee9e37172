using Kovra.Engine;

/// <summary>Keeps an object unseen and unheard while it lives on for the server. Later it switches back on only what was on.</summary>
[Order(2000)]
internal sealed class HiddenFromHost : Behaviour
{
    private readonly List<Component> _parts = [];
    private readonly HashSet<Component> _switchedOff = [];

    public static void Set(SceneObject thing, bool hidden)
    {
        if (hidden) thing.FindOrAdd<HiddenFromHost>().Hide();
        else thing.Find<HiddenFromHost>()?.Show();
    }

    // An avatar may come, or a tablet open, while the player is hidden.
    protected override void LateTick() => Hide();

    private void Hide()
    {
        Enabled = true;
        // The animation of anything but a player may move what the server has to know.
        var isPlayer = Find<NetworkBasePlayer>() != null;
        _parts.Clear();
        SceneObject.FindAllInChildren(_parts, alsoInactive: true);
        foreach (var part in _parts)
        {
            var shows = part is Renderer or Canvas or SoundSource || isPlayer && part is AnimatedBehaviour;
            if (!shows || !part.Enabled) continue;
            part.Enabled = false;
            _switchedOff.Add(part);
        }
    }

    private void Show()
    {
        Enabled = false;
        foreach (var part in _switchedOff) part.OrNone()?.Enabled = true;
        _switchedOff.Clear();
    }
}
