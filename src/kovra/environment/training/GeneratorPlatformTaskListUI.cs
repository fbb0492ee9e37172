using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// The checklist that desktops and phones open with a button, and the place where a headset's clipboard registers. A
/// <see cref="GeneratorChecklistMirror"/> on the same object fills both.
/// </summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class GeneratorPlatformTaskListUI : Behaviour
{
    /// <summary>Open and close the panel.</summary>
    public Button? androidButton, windowsButton;

    /// <summary>Only a sign: in a headset the controller brings the list.</summary>
    public Button? vrButton;
    public SceneObject? checklistPanel;

    /// <summary>Left empty, it is found below the panel.</summary>
    public Transform? manualChecklistContentRoot;

    /// <summary>Lies below the panel, so that only one of them is shown.</summary>
    private FoldingHelp? _help;
    private Transform? _headsetChecklistPanel, _headsetManualChecklistContentRoot;

    /// <summary>Null in a room without a checklist.</summary>
    public static GeneratorPlatformTaskListUI? Instance => SceneSingleton.Get<GeneratorPlatformTaskListUI>();

    [NotInScenes] public bool IsFlatChecklistVisible { get; private set; }
    [NotInScenes] public bool IsHeadsetChecklistVisible { get; private set; }
    public bool IsChecklistVisible => IsFlatChecklistVisible || IsHeadsetChecklistVisible;
    public Transform? ChecklistPanelTransform => checklistPanel?.Transform;
    public Transform? HeadsetChecklistPanelTransform => _headsetChecklistPanel;
    public Transform? ManualChecklistContentRoot => manualChecklistContentRoot;
    public Transform? HeadsetManualChecklistContentRoot => _headsetManualChecklistContentRoot;

    private GeneratorChecklistMirror? Mirror => Find<GeneratorChecklistMirror>();

    /// <summary>Where the texts of a copy begin: "ManualContents" or "Content", the nearest one.</summary>
    public static Transform? FindChecklistContentRoot(Transform? root)
    {
        if (!root.Exists()) return null;
        return root.Children.FirstOrDefault(child => child.Name == "ManualContents")
            ?? root.Children.FirstOrDefault(child => child.Name == "Content")
            ?? root.SceneObject.FindAllInChildren<Transform>(alsoInactive: true).Find(part => part.Name is "ManualContents" or "Content");
    }

    public void ToggleChecklist()
    {
        if (IsFlatChecklistVisible) HideChecklist();
        else ShowChecklist();
    }

    public void ShowChecklist()
    {
        IsFlatChecklistVisible = true;
        checklistPanel?.ActiveSelf = true;
        _help = Search.First<FoldingHelp>();
        _help?.Enabled = false;
        Mirror?.SyncNow();
    }

    public void HideChecklist()
    {
        IsFlatChecklistVisible = false;
        checklistPanel?.ActiveSelf = false;
        _help.OrNone()?.Enabled = true;
    }

    public void RegisterHeadsetChecklist(Transform? panelRoot, Transform? manualRoot)
    {
        _headsetChecklistPanel = panelRoot;
        _headsetManualChecklistContentRoot = manualRoot;
        IsHeadsetChecklistVisible = panelRoot != null;
        if (manualRoot != null) Mirror?.SetHeadsetManualContentRoot(manualRoot);
    }

    public void UnregisterHeadsetChecklist()
    {
        IsHeadsetChecklistVisible = false;
        _headsetChecklistPanel = null;
        _headsetManualChecklistContentRoot = null;
        Mirror?.ClearHeadsetManualContentRoot();
    }

    protected override void OnCreated()
    {
        if (!SceneSingleton.TryRegister(this))
        {
            Destroy();
            return;
        }
        foreach (var button in new[] { androidButton, windowsButton })
        {
            // One button may serve both.
            button?.Clicked.RemoveListener(ToggleChecklist);
            button?.Clicked.AddListener(ToggleChecklist);
        }
        vrButton?.Interactable = false;
    }

    protected override void OnStarted()
    {
        if (Instance != this) return;
        checklistPanel?.ActiveSelf = false;
        manualChecklistContentRoot ??= FindChecklistContentRoot(ChecklistPanelTransform);
        if (manualChecklistContentRoot != null) Mirror?.SetFlatManualContentRoot(manualChecklistContentRoot);
    }

    protected override void LateTick()
    {
        if (IsFlatChecklistVisible && _help.OrNone() is { Enabled: true }) HideChecklist();
    }
}
