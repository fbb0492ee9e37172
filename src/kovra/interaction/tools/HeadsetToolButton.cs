using Kovra.Engine;
using Kovra.Netcode;

/// <summary>A button of the headset's menu that calls a tool of the own player. It is lit while the tool is out.</summary>
public abstract class HeadsetToolButton<THandler> : Behaviour where THandler : HeadsetTool
{
    private static readonly Color Lit = Color.Parse("#1B7F76");

    private Color? _unlit;

    /// <summary>Null between two connections.</summary>
    protected THandler? Handler { get => field.OrNone(); private set; }

    protected abstract Button? Button { get; }
    protected abstract string FoundMessage { get; }
    protected abstract string MissingMessage { get; }
    protected virtual bool IsAllowed => true;

    protected override void OnStarted()
    {
        if (IsAllowed) Button?.Clicked.AddListener(Toggle);
        else Button?.SceneObject.ActiveSelf = false;
    }

    protected override void Tick()
    {
        if (Handler == null && NetworkClient.LocalPlayer?.SceneObject.FindInChildren<THandler>() is { } found)
        {
            Handler = found;
            Log.Info(FoundMessage);
        }
        if (Button?.Find<Image>() is not { } plate) return;
        _unlit ??= plate.Color;
        plate.Color = Handler is { IsOut: true } ? Lit : _unlit.Value;
    }

    protected virtual void Toggle()
    {
        // What is out can always be put away.
        if (!IsAllowed && Handler is not { IsOut: true }) return;
        if (Handler == null) Log.Warning(MissingMessage);
        Handler?.ToggleTool();
    }
}
