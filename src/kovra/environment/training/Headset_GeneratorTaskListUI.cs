using Kovra.Engine;
using Kovra.Netcode;

/// <summary>A button in the room that brings the own clipboard and puts it away, as the controller's button does.</summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class Headset_GeneratorTaskListUI : Behaviour
{
    public Button? taskListButton;

    private Headset_GeneratorTaskListHandler? _handler;

    public void ToggleTaskList()
    {
        if (FindHandler() is { } handler) handler.ToggleTaskList();
        else Log.Warning("[Headset_GeneratorTaskListUI] Task list handler not found on local player.");
    }

    protected override void OnStarted() => taskListButton?.Clicked.AddListener(ToggleTaskList);

    private Headset_GeneratorTaskListHandler? FindHandler() =>
        _handler = _handler.OrNone() ?? NetworkClient.LocalPlayer?.SceneObject.FindInChildren<Headset_GeneratorTaskListHandler>();
}
