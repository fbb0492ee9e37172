/*
 * Runs the admin buttons of the settings app and the status text beneath them. A press passes
 * RequireManager, which checks the role and finds the network manager, then sends a request and at
 * once shows what is expected. The outcome comes back later through ShowLockResult,
 * ShowGatherProgress or UpdateAdminStatusText, which the app calls. The controls belong to the
 * app; this class keeps only whether a gathering is under way.
 */
using System.Globalization;
using Kovra.Engine;

namespace Kovra.UI;

/// <summary>The admin tab. Its tests only decide what can be pressed; the server makes its own.</summary>
internal sealed class TabletAdminPanel(TabletSettingsApp app)
{
    private const float UnavailableOpacity = 0.4f;

    private static readonly Color LockedColor = new(0.678f, 0.847f, 0.902f, 1);

    /// <summary>
    /// Set by the press and by unfinished progress, cleared by a finished one. While it is true the
    /// gather button cannot be pressed.
    /// </summary>
    private bool gatherTeleportInProgress;

    private static bool HasAccess => RoomPermissionHelper.LocalUserHasAdminRole();

    public void SetUp(Listening controls)
    {
        controls.To(app.lockAllObjectsButton?.Clicked, OnLockAllObjectsClicked);
        // Handed over as a method and not as a text, so the number of things can be counted when
        // the question is asked.
        app.deleteAllObjectsButton?.Find<AsksFirst>()?.Wording = DescribeDeletion;
        controls.To(AsksFirst.ConfirmedBy(app.deleteAllObjectsButton), OnDeleteAllObjectsClicked);
        controls.To(app.gatherPlayersButton?.Clicked, OnGatherPlayersClicked);
        controls.To(AsksFirst.ConfirmedBy(app.resetRoomButton), OnResetRoomClicked);
        RefreshAccess();
    }

    public void RefreshAccess()
    {
        // The gather button is missing here because it also depends on the room's setting and a
        // running gathering; Refresh sees to it.
        foreach (var button in (Button?[])[app.adminButton, app.lockAllObjectsButton, app.deleteAllObjectsButton, app.resetRoomButton])
            Offer(button, HasAccess);
        Refresh();
        UpdateAdminStatusText(HasAccess ? "Admin access granted." : "You do not have admin permissions.");
    }

    public void Refresh()
    {
        // Without a manager the objects are shown as unlocked.
        ShowLock(NetworkAdminManager.Instance is { ObjectsAreLocked: true });
        SetGatherTeleportInProgress(gatherTeleportInProgress);
    }

    public void SetGatherTeleportInProgress(bool inProgress)
    {
        gatherTeleportInProgress = inProgress;
        // A room that forbids gathering hides the button, whereas a missing role or a running
        // gathering only dims it.
        app.gatherPlayersButton?.SceneObject.ActiveSelf = KovraRoomSettings.AdminGatherTeleportEnabled;
        Offer(app.gatherPlayersButton, HasAccess && KovraRoomSettings.AdminGatherTeleportEnabled && !inProgress);
    }

    /// <summary>Another admin may have done it: a button that still offers to lock would unlock.</summary>
    public void ShowLockResult(bool locked)
    {
        ShowLock(locked);
        UpdateAdminStatusText(locked ? "All objects are locked." : "All objects are unlocked.");
    }

    public void ShowGatherProgress(int teleported, int total, bool finished, string? message)
    {
        // The server speaks English, with its numbers filled in. What is known is put together again in the user's language.
        var progress = finished ? Gathering.Complete : Gathering.UnderWay;
        // Without a message the numbers make the text: 2 of 5 and not finished gives "Teleported
        // 2/5...". A message that equals none of the known English ones is shown as it came.
        if (string.IsNullOrEmpty(message))
            UpdateAdminStatusText(finished ? "Gather complete — {0}/{1}." : "Teleported {0}/{1}...", teleported, total);
        else if (message == InEnglish(progress, teleported, total)) UpdateAdminStatusText(progress, teleported, total);
        else if (message == InEnglish(Gathering.Begun, total)) UpdateAdminStatusText(Gathering.Begun, total);
        else UpdateAdminStatusText(message);
        // Unfinished progress locks the button even if the gathering was not started on this
        // panel.
        SetGatherTeleportInProgress(!finished);
    }

    public void UpdateAdminStatusText(string english, params object?[] values)
    {
        app.adminStatusText?.Text = values.Length == 0 ? Texts.Of(english) : Texts.Of(english, values);
        // The log stays in English whatever language the tablet shows.
        Log.Info($"[AdminPanel] {InEnglish(english, values)}");
    }

    /// <summary>
    /// Without values the text skips string.Format, which would throw on a stray brace in a server
    /// message. ShowGatherProgress needs the result to match the server's text character for
    /// character.
    /// </summary>
    private static string InEnglish(string text, params object?[] values) =>
        values.Length == 0 ? text : string.Format(CultureInfo.InvariantCulture, text, values);

    private static void Offer(Button? button, bool offered)
    {
        button?.Interactable = offered;
        button?.SceneObject.FindOrAdd<OpacityGroup>().Alpha = offered ? 1 : UnavailableOpacity;
    }

    private void OnLockAllObjectsClicked()
    {
        if (RequireManager() is not { } manager) return;
        // Read before the request, which may change the state. The button shows the expected
        // result at once, and ShowLockResult later sets it to what the server reports.
        var willLock = !manager.ObjectsAreLocked;
        manager.RequestToggleLock();
        ShowLock(willLock);
        UpdateAdminStatusText(willLock ? "Locking all grabbable objects..." : "Unlocking all grabbable objects...");
    }

    /// <summary>
    /// A missing manager gives null, which falls to the last case and reads as 0 things.
    /// </summary>
    private static string DescribeDeletion() => NetworkAdminManager.Instance?.CountGrabbables() switch
    {
        1 => Texts.Of("Delete 1 thing for everybody"),
        var count => Texts.Of("Delete {0} things for everybody", count ?? 0),
    };

    private void OnDeleteAllObjectsClicked()
    {
        if (RequireManager() is not { } manager) return;
        manager.RequestDeleteAll();
        UpdateAdminStatusText("Deleting all grabbable objects...");
    }

    private void OnResetRoomClicked()
    {
        if (RequireManager() is not { } manager) return;
        manager.RequestResetScene();
        UpdateAdminStatusText("Resetting the room...");
    }

    private void OnGatherPlayersClicked()
    {
        if (gatherTeleportInProgress || RequireManager() is not { } manager) return;
        if (!KovraRoomSettings.AdminGatherTeleportEnabled)
        {
            UpdateAdminStatusText("Gather teleport is disabled in this room.");
            return;
        }
        // Set before the request goes out, so a second press is ignored until progress arrives as
        // finished.
        SetGatherTeleportInProgress(true);
        manager.RequestGatherPlayersToAdmin();
        UpdateAdminStatusText("Gathering players nearby...");
    }

    /// <summary>
    /// Returns null after having told the user why, so callers just leave. The role is checked at
    /// each press, since the buttons' look dates from the last RefreshAccess.
    /// </summary>
    private NetworkAdminManager? RequireManager()
    {
        if (!HasAccess)
        {
            UpdateAdminStatusText("Permission denied.");
            return null;
        }
        if (NetworkAdminManager.Instance is { } manager) return manager;
        UpdateAdminStatusText("Error: NetworkAdminManager not found in scene.");
        Log.Error("[AdminPanel] NetworkAdminManager.Instance is null! Make sure it's spawned in the scene.");
        return null;
    }

    private void ShowLock(bool locked)
    {
        var color = locked ? LockedColor : app.inactiveButtonColor;
        // The text names what a press will do, not the present state.
        app.lockButtonText?.Text = Texts.Of(locked ? "Unlock All Objects" : "Lock All Objects");
        app.lockButtonText?.Color = color;
        app.lockAllObjectsButton?.SceneObject.FindInChildren<Image>(alsoInactive: true)?.Color = color;
    }
}
