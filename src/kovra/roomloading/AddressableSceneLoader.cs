using Kovra.Engine;

/// <summary>Loads rooms from the content catalogue and leads back to the lobby. Survives scene changes.</summary>
public sealed class AddressableSceneLoader : Behaviour
{
    private static AddressableSceneLoader? _instance;

    /// <summary>The rows that were clicked last; the loading panel shows their picture.</summary>
    [NotInScenes] public RoomListItem? currentRoomItem;
    [NotInScenes] public AssetBundleListItem? currentAssetBundleItem;

    /// <summary>None before the lobby has made it.</summary>
    public static AddressableSceneLoader? Instance => _instance.OrNone();

    /// <summary>Told the address of a room when it stands.</summary>
    public SceneEvent<string> OnSceneLoadCompleted { get; } = new();

    /// <summary>The room that is loaded came from the catalogue.</summary>
    [NotInScenes] public bool HasLoadedAddressableScene { get; private set; }

    /// <summary>Gets the catalogue ready; comes back at once.</summary>
    public void Initialize(Action? onComplete = null, Action<string>? onError = null, string? catalogUrl = null) =>
        onError?.Invoke("There is no content catalogue yet.");

    protected override void OnCreated()
    {
        if (SceneSingleton.Register(ref _instance, this)) SceneObject.KeepAcrossScenes();
    }
}
