namespace Kovra.Engine;

/// <summary>The calls that hang on one moment of the frame.</summary>
internal sealed class FrameHooks
{
    private readonly List<Hook> _hooks = [];

    public IDisposable Add(Action call, int order)
    {
        var hook = new Hook(this, call, order);
        var place = _hooks.Count;
        while (place > 0 && _hooks[place - 1].Order > order) place--;
        _hooks.Insert(place, hook);
        return hook;
    }

    public void Run()
    {
        for (var i = 0; i < _hooks.Count; i++)
        {
            var hook = _hooks[i];
            try { hook.Call(); }
            catch (Exception failure)
            {
                Log.Error($"{hook.Call.Method.DeclaringType?.Name}.{hook.Call.Method.Name} failed in the frame. {failure}");
            }
            if (i >= _hooks.Count || _hooks[i] == hook) continue;
            // The list changed during the call. A hook that took itself away left its place to the next one.
            var movedTo = _hooks.IndexOf(hook);
            i = movedTo >= 0 ? movedTo : i - 1;
        }
    }

    private sealed class Hook(FrameHooks owner, Action call, int order) : IDisposable
    {
        public Action Call { get; } = call;
        public int Order { get; } = order;
        public void Dispose() => owner._hooks.Remove(this);
    }
}
