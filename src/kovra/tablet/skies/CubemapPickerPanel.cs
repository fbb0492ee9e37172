/*
 * Shows a panel of sky buttons and a preview of the cubemap in use. At start it hides itself from
 * users who may not set the theme; otherwise it subscribes to the controller, builds the buttons
 * and paints the current choice. A press sends a request and paints the new choice at once, and
 * the controller's events later confirm or undo it. Every repaint goes through
 * RefreshCurrentCubemapImage, which keeps the picture and the marked button on the same index.
 */
using Kovra.Engine;
using Kovra.Network;

namespace Kovra.UI;

/// <summary>Lets the user choose what the room's sky windows show, and previews the choice, whoever has made it.</summary>
public sealed class CubemapPickerPanel : Behaviour
{
    public SceneObject? panelRoot;
    public Button? toggleButton;
    public bool startOpen = true;
    public bool closePanelOnSelect;
    public Template? buttonTemplate;
    public Transform? buttonsContainer;
    public Image? currentCubemapImage;

    private readonly Listening _listening = new();
    private SkyButtons? _buttons;
    private bool _isOpen;

    public void TogglePanel() => SetPanelOpen(!_isOpen);

    public void OpenPanel() => SetPanelOpen(true);

    public void ClosePanel() => SetPanelOpen(false);

    public void SetPanelOpen(bool open)
    {
        _isOpen = open;
        panelRoot?.ActiveSelf = open;
    }

    protected override void OnCreated()
    {
        _listening.To(toggleButton?.Clicked, TogglePanel);
        SetPanelOpen(startOpen);
    }

    protected override void OnStarted()
    {
        var skies = NetworkSkyboxController.Instance;
        // A missing controller does not match the pattern, so the panel stays and GenerateButtons
        // logs the error. Only a controller that reports no cubemap surfaces hides it.
        if (!RoomPermissionHelper.LocalUserCanSetTheme() || skies is { HasCubemapSurfaces: false })
        {
            SceneObject.ActiveSelf = false;
            return;
        }
        _listening.To(skies?.CubemapChanged, RefreshCurrentCubemapImage);
        // A press has already painted the wanted sky, so a refusal must paint the controller's
        // current index again.
        _listening.To(skies?.Refused, _ => RefreshCurrentCubemapImage(skies!.CurrentCubemapIndex));
        GenerateButtons();
        // Comes after GenerateButtons, since without _buttons no button would be marked.
        RefreshCurrentCubemapImage(skies?.CurrentCubemapIndex ?? 0);
    }

    protected override void OnDestroyed() => _listening.End();

    private void GenerateButtons()
    {
        if (NetworkSkyboxController.Instance is not { } skies)
            Log.Error("[CubemapPickerPanel] NetworkSkyboxController instance not found.");
        else if (buttonTemplate == null || buttonsContainer == null)
            Log.Error("[CubemapPickerPanel] The button template or the container is not assigned.");
        else _buttons = new SkyButtons(skies, buttonTemplate, buttonsContainer, "Btn_Cubemap_", OnCubemapButtonClicked);
    }

    private void OnCubemapButtonClicked(int index)
    {
        if (!RoomPermissionHelper.LocalUserCanSetTheme() || NetworkSkyboxController.Instance is not { } skies) return;
        Log.Info($"[CubemapPickerPanel] Requesting cubemap change to index {index}");
        skies.CmdSetCubemap(index);
        RefreshCurrentCubemapImage(index);
        if (closePanelOnSelect) ClosePanel();
    }

    private void RefreshCurrentCubemapImage(int index)
    {
        var preview = NetworkSkyboxController.Instance?.GetPreviewImage(index);
        currentCubemapImage?.Picture = preview;
        // An index without a preview hides the image instead of leaving an empty one.
        currentCubemapImage?.Enabled = preview != null;
        _buttons?.ShowChosen(index);
    }
}
