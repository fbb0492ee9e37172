/*
 * Fills the app with a button for each theme that has a sky and marks the current one. A press
 * only sends a request: the mark moves when SkyboxChanged fires, and a refusal is shown as a
 * notice, so the buttons never show a choice that was not taken over.
 */
using Kovra.Engine;
using Kovra.Network;

namespace Kovra.UI;

/// <summary>Lets the user choose the room's sky, for everybody.</summary>
public sealed class TabletSkyboxApp : Behaviour, TabletApp.IOptional
{
    public Template? buttonTemplate;
    public Transform? buttonsContainer;

    private readonly Listening _listening = new();

    bool TabletApp.IOptional.IsOffered => RoomPermissionHelper.LocalUserCanSetTheme() && NetworkSkyboxController.Instance != null;

    protected override void OnStarted()
    {
        if (!RoomPermissionHelper.LocalUserCanSetTheme()) SceneObject.ActiveSelf = false;
        else if (NetworkSkyboxController.Instance is not { } skies) Log.Error("NetworkSkyboxController instance not found!");
        else if (buttonTemplate == null || buttonsContainer == null)
            Log.Error("[TabletSkyboxApp] The button template or the container is not assigned.");
        else
        {
            var buttons = new SkyButtons(skies, buttonTemplate, buttonsContainer, "Btn_Skybox_", OnSkyboxButtonClicked);
            // Marks the present sky by hand, because the event below tells only of later changes.
            buttons.ShowChosen(skies.CurrentSkyboxIndex);
            _listening.To(skies.SkyboxChanged, buttons.ShowChosen);
            _listening.To(skies.Refused, TabletNotice.ShowRefusal);
        }
    }

    protected override void OnDestroyed() => _listening.End();

    private static void OnSkyboxButtonClicked(int index)
    {
        // Permission and controller are looked up again, as either may have changed since the
        // buttons were built.
        if (!RoomPermissionHelper.LocalUserCanSetTheme() || NetworkSkyboxController.Instance is not { } skies) return;
        Log.Info($"Requesting Skybox Change to visual index {index}");
        skies.CmdSetSkybox(index);
    }
}
