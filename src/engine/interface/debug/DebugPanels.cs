/*
 * Show makes one pass over the active debug components: it closes the panels of owners that are no
 * longer found, then lets each remaining owner fill its own DebugPanel between Begin and End.
 * Panels stay in the dictionary between passes, which is how their widgets keep their state.
 */
namespace Kovra.Engine;

/// <summary>Lets all components that have something to show do so, on a canvas above all others.</summary>
internal sealed class DebugPanels
{
    private const int AboveAll = 20_000;

    private readonly Dictionary<IDebugPanel, DebugPanel> _panels = [];
    private readonly List<IDebugPanel> _shown = [];
    private readonly List<IDebugPanel> _gone = [];
    private Canvas? _canvas;

    public void Show(World world)
    {
        _shown.Clear();
        Search.All(_shown);
        // An inactive owner counts as gone, so its panel closes and starts afresh later.
        _shown.RemoveAll(static owner => !((Component)owner).IsActive);
        foreach (var owner in _panels.Keys)
            if (!_shown.Contains(owner)) _gone.Add(owner);
        foreach (var owner in _gone)
        {
            _panels[owner].Close();
            _panels.Remove(owner);
        }
        _gone.Clear();
        foreach (var owner in _shown) Show(owner, world);
    }

    private void Show(IDebugPanel owner, World world)
    {
        if (!_canvas.Exists())
            _canvas = new SceneObject("Debug Panels", world.Scenes.Persistent).Add<Canvas>(canvas => canvas.Order = AboveAll);
        if (!_panels.TryGetValue(owner, out var panel)) _panels[owner] = panel = new DebugPanel(owner.GetType().Name, _canvas);
        panel.Begin();
        // A failing owner is only logged, so End still hides its unused widgets and the next
        // owners get their turn.
        try { owner.ShowDebugPanel(panel); }
        catch (Exception failure) { Log.Error($"{owner}: the debug panel failed. {failure}"); }
        panel.End();
    }
}
