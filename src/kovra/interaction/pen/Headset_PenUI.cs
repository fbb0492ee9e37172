using Kovra.Engine;

/// <summary>The pen button of the headset's menu. Who may draw is for the spawner to say.</summary>
public sealed class Headset_PenUI : HeadsetToolButton<Headset_PenHandler>
{
    public Button? penButton;

    protected override Button? Button => penButton;
    protected override string FoundMessage => "Pen handler found linked to local player";
    protected override string MissingMessage => "Pen handler not found";

    public void TogglePenTool() => Toggle();
}
