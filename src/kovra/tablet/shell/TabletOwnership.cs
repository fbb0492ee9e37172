using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.UI;

/// <summary>
/// Knows whether this copy of a tablet belongs to the person at this client. The shipped tablet gives the other copies no
/// controls at all; whatever a template adds to them is made inert here.
/// </summary>
public sealed class TabletOwnership : NetworkComponent
{
    public Canvas? tabletCanvas;

    private NetworkObject? ownerIdentity;
    private bool isInitialized;

    /// <summary>For the apps: a page that lies on no tablet is everybody's.</summary>
    public static bool IsOnForeignTablet(Component app) =>
        app.SceneObject.FindInParents<TabletOwnership>(alsoInactive: true)?.IsOwner() == false;

    // Looked up when first asked, since an app may wake before this starts. Kept, since a hand takes the tablet out of its player.
    public bool IsOwner() => (ownerIdentity ??= NetworkObject) is { IsLocalPlayer: true };

    public bool CanInteract() => isInitialized && IsOwner();

    public void DisableInteraction()
    {
        Log.Info("[TabletOwnership] Disabling interaction for non-owner");
        if (tabletCanvas != null)
        {
            tabletCanvas.TakesPointers = false;
            Log.Info("[TabletOwnership] Disabled the canvas's hit-tester");
        }
        Log.Info($"[TabletOwnership] Disabled {Disable<Button>()} buttons");
        Log.Info($"[TabletOwnership] Disabled {Disable<TextField>()} input fields");
        Log.Info($"[TabletOwnership] Disabled {Disable<Slider>()} sliders");
        Log.Info($"[TabletOwnership] Disabled {Disable<Toggle>()} toggles");
    }

    protected override void OnStarted()
    {
        var isOwner = IsOwner();
        if (ownerIdentity == null)
        {
            Log.Error("[TabletOwnership] No network identity found among the parents.");
            return;
        }
        if (!IsClient) return;
        Log.Info($"[TabletOwnership] Tablet initialized. Owner: {ownerIdentity.NetworkId}, IsLocalPlayer: {isOwner}");
        if (!isOwner) DisableInteraction();
        isInitialized = true;
    }

    private int Disable<T>() where T : Control
    {
        var controls = SceneObject.FindAllInChildren<T>(alsoInactive: true);
        foreach (var control in controls) control.Interactable = false;
        return controls.Count;
    }
}
