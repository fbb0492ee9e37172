using Kovra.API.Models;
using Kovra.Engine;

// From a chosen space to its room. When that works, the room takes the lobby's place before the loader answers.
public sealed partial class UiManager
{
    private const string ServerIsMisconfigured = "The server of this room is not set up correctly. Tell its owner.";
    private const string RoomDidNotLoad = "The room could not be loaded. Check your connection and try again.";
    private const string DeviceCannotStore = "This device could not store the room. Free some storage and try again.";

    private bool _isJoiningSpace;

    public async void OnSelectButtonClicked()
    {
        if (_isJoiningSpace) return;
        if (_selectedRoom is not { } room)
        {
            Log.Warning("No room selected");
            return;
        }
        _isJoiningSpace = true;
        RefreshSelectButton();
        roomListStatusText?.ShowStatus("");
        var trouble = await JoinSpaceAsync(room);
        if (!this.Exists()) return;
        _isJoiningSpace = false;
        RefreshSelectButton();
        if (trouble != null) roomListStatusText?.ShowTrouble(Texts.Of(trouble));
    }

    /// <summary>False when nothing says where the space is.</summary>
    public static bool SetServerConnectionInfo(UserSpace? room) => SetServerConnectionInfo(room?.server, room?.port, "Room");

    private static bool SetServerConnectionInfo(Server? server, string? port, string kind)
    {
        if (server != null) return RoomServerAddress.TryStore(server, port, nameof(UiManager));
        Log.Error($"[UiManager] {kind} server info is null");
        return false;
    }

    /// <summary>None when the user is in; else a sentence for them.</summary>
    private async Task<string?> JoinSpaceAsync(UserSpace room)
    {
        Log.Info($"Starting download for room: {room.name}");
        var isReachable = SetServerConnectionInfo(room);
        if (room.assetBundleRoomId?.path is not { Length: > 0 } address)
        {
            Log.Error($"Room '{room.name}' has no addressable scene address!");
            return "This space has no room yet. Choose another one.";
        }
        if (!isReachable) return ServerIsMisconfigured;
        return await EnterRoomAsync(room.name, address, _selectedRoomItem, "Room load failed");
    }

    /// <summary>None when the user is in; else a sentence for them.</summary>
    /// <param name="row">The loading panel shows its picture, and that of no row that was clicked earlier.</param>
    private Task<string?> EnterRoomAsync(string? placeName, string address, RoomListItem? row, string loadFailed)
    {
        if (ActiveLoader is not { } loader)
        {
            Log.Error("AddressableSceneLoader is not available.");
            return Task.FromResult<string?>(RoomDidNotLoad);
        }
        (loader.currentRoomItem, loader.currentAssetBundleItem) = (row, null);
        txtPlaceLoading?.Text = placeName ?? "";
        ShowAddressableLoading(address, row?.roomImage);

        var trouble = new TaskCompletionSource<string?>();
        loader.EnsureInitialized(Load, message => Fail("Room loader initialisation failed", message));
        return trouble.Task;

        void Load() => loader.DownloadAndLoadScene(address, SceneLoadMode.ReplaceAll, activateOnLoad: true,
            () => trouble.TrySetResult(null), message => Fail(loadFailed, message));

        void Fail(string what, string message)
        {
            Log.Error($"[UiManager] {what}: {message}");
            panelLoading.OrNone()?.ActiveSelf = false;
            // The loader has emptied the folder already, and that was not enough.
            trouble.TrySetResult(AddressableSceneLoader.IsStorageError(message) ? DeviceCannotStore : RoomDidNotLoad);
        }
    }
}
