/*
 * Switches a phone's buttons for a held thing and tells listeners which mode is chosen or that
 * delete was pressed. Clicks on rotate, scale and distance go through SetMode, which stores the
 * mode, recolours the three buttons and then raises OnModeChanged. Show and Hide also go through
 * it, to start and end with no mode. While the tablet blocks the buttons, the Show methods do
 * nothing and SetMode yields None.
 */
using Kovra.Engine;

/// <summary>The buttons that a phone shows while it holds a thing. It keeps the chosen mode, and changes nothing in the room.</summary>
public sealed class Android_GizmoUI : Behaviour
{
    public SceneObject? buttonPanel;

    /// <summary>The scene binds its click.</summary>
    public Button? dropButton;
    public SceneObject? deleteButtonObject;
    public Button? deleteBtn;
    public Button? rotateBtn;
    public Button? scaleBtn;
    public Button? distanceButton;
    public Color defaultColor = Color.White;
    public Color activeColor = new(0, 0, 1, 1);

    private bool _isTabletBlocked;

    public enum GizmoMode { None, Rotate, Scale, Distance }

    [NotInScenes] public GizmoMode CurrentMode { get; private set; }

    /// <summary>After every <see cref="SetMode"/>, also when the mode stayed the same.</summary>
    public SceneEvent<GizmoMode> OnModeChanged { get; } = new();
    public SceneEvent OnDeletePressed { get; } = new();

    /// <summary>The current mode once more switches it off.</summary>
    public void SetMode(GizmoMode mode)
    {
        // Rotate while in Rotate gives None, Scale while in Rotate gives Scale, and None stays
        // None. It is stored before the marks and the event, since Mark compares with CurrentMode.
        CurrentMode = _isTabletBlocked || mode == CurrentMode ? GizmoMode.None : mode;
        Mark(rotateBtn, GizmoMode.Rotate);
        Mark(scaleBtn, GizmoMode.Scale);
        Mark(distanceButton, GizmoMode.Distance);
        OnModeChanged.Invoke(CurrentMode);
    }

    public void Show()
    {
        if (_isTabletBlocked) return;
        buttonPanel?.ActiveSelf = true;
        ShowDropButton();
        SetMode(GizmoMode.None);
    }

    public void Hide()
    {
        buttonPanel?.ActiveSelf = false;
        HideDropButton();
        SetMode(GizmoMode.None);
    }

    public void ShowDeleteButton()
    {
        if (!_isTabletBlocked) deleteButtonObject?.ActiveSelf = true;
    }

    public void HideDeleteButton() => deleteButtonObject?.ActiveSelf = false;

    public void ShowDropButton()
    {
        if (!_isTabletBlocked) dropButton?.SceneObject.ActiveSelf = true;
    }

    public void HideDropButton() => dropButton?.SceneObject.ActiveSelf = false;

    public void SetScaleButtonInteractable(bool canScale)
    {
        scaleBtn?.Interactable = canScale && !_isTabletBlocked;
        // The opacity follows canScale alone, so a block stops the clicks without dimming the
        // button here.
        scaleBtn?.SceneObject.FindOrAdd<OpacityGroup>().Alpha = canScale ? 1 : Theme.DisabledOpacity;
    }

    public void SetDeleteButtonInteractable(bool value) => deleteBtn?.Interactable = value && !_isTabletBlocked;

    public void SetModifyButtonsInteractable(bool value)
    {
        // Unlike the setters for scale and delete, this does not look at the block;
        // SetTabletBlocked uses it to switch the buttons both ways.
        foreach (var button in (Button?[])[rotateBtn, scaleBtn, distanceButton, deleteBtn, dropButton]) button?.Interactable = value;
    }

    public void HandleDeletePressed()
    {
        if (_isTabletBlocked) return;
        // Listeners are called before Hide clears the mode, so they can still read CurrentMode as
        // it was at the press.
        OnDeletePressed.Invoke();
        Hide();
    }

    /// <summary>The panel stays hidden when the tablet closes; a thing that is still held shows it again.</summary>
    public void SetTabletBlocked(bool blocked)
    {
        // A repeated call ends here, so Hide does not raise OnModeChanged again for a block that
        // is already on.
        if (blocked == _isTabletBlocked) return;
        if (blocked)
        {
            Hide();
            HideDeleteButton();
        }
        SetModifyButtonsInteractable(!blocked);
        _isTabletBlocked = blocked;
    }

    protected override void OnStarted()
    {
        rotateBtn?.Clicked.AddListener(() => SetMode(GizmoMode.Rotate));
        scaleBtn?.Clicked.AddListener(() => SetMode(GizmoMode.Scale));
        distanceButton?.Clicked.AddListener(() => SetMode(GizmoMode.Distance));
        deleteBtn?.Clicked.AddListener(HandleDeletePressed);
        // Hide goes through SetMode, so listeners added before this point hear None once at the
        // start.
        Hide();
        HideDeleteButton();
    }

    private void Mark(Button? button, GizmoMode mode) => button?.Find<Image>()?.Color = mode == CurrentMode ? activeColor : defaultColor;
}
