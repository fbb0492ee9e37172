using Kovra.Engine;

/// <summary>The pen button of the headset's menu. Who may draw is for the spawner to say.</summary>
public sealed class Headset_PenUI : HeadsetToolButton<Headset_PenHandler>
{
    public Button? penButton;

    protected override Button? Button => penButton;
    protected override string FoundMessage => "Pen handler found linked to local player";
    protected override bool IsAllowed => true;

    public void TogglePenTool()
    {
        if (Handler == null) Log.Warning("Pen handler not found");
        Handler?.ToggleTool();
    }

    protected override bool IsOut(Headset_PenHandler handler) => handler.IsToolActive;

    protected override void Toggle() => TogglePenTool();
}
