namespace Kovra.Engine;

/// <summary>
/// Plays clips as states that lead to one another when parameters say so: a door that opens and closes, a panel that shows
/// and hides, a hand that follows a grip. Begins in the first state of each layer.
/// </summary>
[OpenToPacks]
public sealed class Animator : AnimatedBehaviour
{
    private readonly Dictionary<NameHash, AnimatorState> _states = [];
    private readonly Dictionary<NameHash, AnimatorParameter> _parameters = [];
    private readonly HashSet<string> _missed = [];
    private AnimatorLayer[]? _layers;

    public List<AnimatorParameter> Parameters { get; } = [];
    public List<AnimatorState> States { get; } = [];

    /// <summary>Open in every state of the layer that they lead to, and looked at before the state's own ways.</summary>
    public List<AnimatorWay> FromAnywhere { get; } = [];

    /// <summary>0 stands still.</summary>
    public float Speed { get; set; } = 1;

    /// <summary>The one that a layer is in, or on its way to.</summary>
    public AnimatorState? StateOf(int layer = 0) => LayerAt(layer)?.State;

    /// <summary>How far into its clip the state is: 1 at the end, 2 after another round.</summary>
    public float PlaceInState(int layer = 0) => LayerAt(layer)?.Place ?? 0;

    public bool IsFading(int layer = 0) => LayerAt(layer)?.IsFading == true;

    /// <summary>Goes to a state, whatever the ways there. False when there is none of this name.</summary>
    /// <param name="place">Where in its clip it begins, 0 to 1.</param>
    public bool Play(NameHash state, float place = 0, float fadeSeconds = 0)
    {
        var layers = Layers;
        if (FindState(state) is not { } found) return false;
        layers[found.Layer].Enter(found, place, fadeSeconds);
        return true;
    }

    public void SetTrigger(NameHash name) => Set(name, 1);
    public void ResetTrigger(NameHash name) => Set(name, 0);
    public void SetBool(NameHash name, bool value) => Set(name, value ? 1 : 0);
    public void SetInt(NameHash name, int value) => Set(name, value);
    public void SetFloat(NameHash name, float value) => Set(name, value);
    public bool GetBool(NameHash name) => Get(name) != 0;
    public int GetInt(NameHash name) => (int)Get(name);
    public float GetFloat(NameHash name) => (float)Get(name);

    public void ResetTriggers()
    {
        foreach (var parameter in Parameters)
            if (parameter.Kind == ParameterKind.Trigger) parameter.Value = 0;
    }

    /// <summary>
    /// Starts anew: parameters as in the beginning, first states, and everything back where it was before it was moved.
    /// Also needed after states or parameters were added.
    /// </summary>
    public void Rebind()
    {
        foreach (var layer in _layers ?? []) layer.Restore();
        _layers = null;
    }

    /// <summary>Does now what else happens once a frame. With 0 seconds it only puts everything where it belongs.</summary>
    public void Advance(float seconds) => Step(seconds, shown: true);

    private protected override void Advance(float seconds, bool shown)
    {
        var layers = Layers;
        foreach (var layer in layers) layer.Advance(seconds, shown);
        foreach (var layer in layers) layer.TellEnded();
    }

    internal AnimatorState? FindState(NameHash name)
    {
        if (_states.TryGetValue(name, out var state)) return state;
        Miss("state", name, _states.Keys);
        return null;
    }

    internal AnimatorParameter? FindParameter(NameHash name)
    {
        if (_parameters.TryGetValue(name, out var parameter)) return parameter;
        Miss("parameter", name, _parameters.Keys);
        return null;
    }

    private AnimatorLayer[] Layers => _layers ??= Prepare();

    private AnimatorLayer? LayerAt(int number) => number >= 0 && number < Layers.Length ? Layers[number] : null;

    private AnimatorLayer[] Prepare()
    {
        _states.Clear();
        _parameters.Clear();
        foreach (var parameter in Parameters)
        {
            _parameters[parameter.Name] = parameter;
            parameter.Value = parameter.Start;
        }
        foreach (var state in States) _states.TryAdd(state.Name, state);

        foreach (var way in States.SelectMany(state => state.Ways).Concat(FromAnywhere))
        {
            FindState(way.To);
            foreach (var condition in way.When.All) FindParameter(condition.Parameter);
        }
        foreach (var state in States)
            if (state.Follows.Length > 0) FindParameter(state.Follows);
        var count = States.Select(state => state.Layer + 1).DefaultIfEmpty().Max();
        return [.. Enumerable.Range(0, count).Select(number => new AnimatorLayer(this, number))];
    }

    private void Set(NameHash name, double value)
    {
        _ = Layers;
        FindParameter(name)?.Value = value;
    }

    private double Get(NameHash name)
    {
        _ = Layers;
        return FindParameter(name)?.Value ?? 0;
    }

    private void Miss(string what, NameHash name, IEnumerable<NameHash> known)
    {
        // A number alone came from elsewhere, where other things may be animated. A name was written by somebody here.
        if (name.Name is { } text && _missed.Add(text))
            Log.Warning($"{this} has no {what} \"{text}\".{NearestName.Hint(text, known.Select(other => other.ToString()))}");
    }
}
