namespace Kovra.Engine;

/// <summary>
/// Connects the mixer to the device that the user chose. While that one is missing the system's choice takes its place,
/// and without any device the mixer runs by the clock, because streams have to flow on.
/// </summary>
internal sealed class Loudspeaker : IDisposable
{
    private readonly IOutputs _outputs;
    private readonly Mixer _mixer;
    private IDisposable? _output;
    private string? _connected;
    private string _chosen;
    private int _state;
    private uint _plug;

    public Loudspeaker(IOutputs outputs, Mixer mixer, string chosen)
    {
        _outputs = outputs;
        _mixer = mixer;
        _chosen = chosen;
        Connect();
    }

    public IReadOnlyList<string> Names => _outputs.Names;

    /// <summary>Sounds that play go on. An empty name leaves the choice to the system.</summary>
    public void Choose(string name)
    {
        _chosen = name;
        Connect();
    }

    /// <summary>To be called now and then: notices devices that came or went.</summary>
    public void Check()
    {
        if (_outputs.State != _state) Connect();
    }

    private void Connect()
    {
        _state = _outputs.State;
        var names = _outputs.Names;
        var wanted = names.Contains(_chosen) ? _chosen : names.Count > 0 ? "" : null;
        if (_output != null && wanted == _connected && PlugOf(wanted) == _plug) return;
        if (_connected is { Length: > 0 } lost && !names.Contains(lost)) Log.Warning($"The sound device {lost} is gone.");

        _output?.Dispose();
        _output = wanted == null ? null : _outputs.Open(wanted, _mixer);
        if (_output == null && wanted is { Length: > 0 }) _output = _outputs.Open(wanted = "", _mixer);
        _connected = _output == null ? null : wanted;
        _plug = PlugOf(_connected);
        if (_connected is { Length: > 0 }) Log.Info($"Sound goes to {_connected}.");
        if (_output == null) Log.Info("There is no sound device; nothing will be heard.");
        _output ??= new ClockOutput(_mixer);
    }

    private uint PlugOf(string? name) => name == null ? 0 : _outputs.PlugOf(name);

    public void Dispose() => _output?.Dispose();
}
