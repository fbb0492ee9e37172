using Kovra.API.Models;
using Kovra.Engine;

/// <summary>
/// What the client remembers from one run to the next: who is signed in, the next room server, the chosen avatar and the
/// user's settings. A value is safe on disk when its setter returns, unless that is full, and read from there each time.
/// </summary>
public static partial class ClientSessionManager
{
    private static SaveStore Saves => World.Current.Data.Saves;

    // ---- who is signed in ----

    /// <summary>A copy: what is changed on it counts when it is written back. None when nobody is signed in.</summary>
    public static User? CurrentUser
    {
        get
        {
            var user = StoredUser;
            if (user == null) Log.Error("[ClientSessionManager] Failed To Load Current User!");
            else Log.Info($"[ClientSessionManager] Current User Loaded! | {user}");
            return user;
        }
        set
        {
            Saves.Save("CurrentUser", value);
            if (value != null) Log.Info($"[ClientSessionManager] User {value.FullName} Saved Successfully!");
        }
    }

    public static bool UserExist() => StoredUser is { token: not "" };
    public static List<string>? UserRoles => StoredUser?.roles;
    public static void RemoveCurrentUser() => Saves.Delete("CurrentUser");

    /// <summary>Does nothing when nobody is signed in.</summary>
    public static void UpdateUserToken(string newToken)
    {
        if (StoredUser is not { } user) return;
        user.token = newToken;
        CurrentUser = user;
    }

    /// <summary>Empty when nobody is signed in, like the name.</summary>
    public static string GetUserToken() => StoredUser?.token ?? "";
    public static string GetFullName() => StoredUser?.FullName ?? "";

    /// <summary>The same as the current user, for those who only need to know one thing and not a line in the log each time.</summary>
    private static User? StoredUser => Saves.Load<User>("CurrentUser");

    // ---- where the next room is ----

    public static string SceneIP
    {
        get => Saves.Load("SceneIP", "");
        set => Saves.Save("SceneIP", value);
    }

    public static ushort ScenePort
    {
        get => Saves.Load("ScenePort", (ushort)7777);
        set => Saves.Save("ScenePort", value);
    }

    // ---- the chosen avatar ----

    /// <summary>Its number in the backend's catalogue; -1 while none is chosen.</summary>
    public static int SelectedAvatarId
    {
        get => Saves.Load("SelectedAvatarId", -1);
        set
        {
            Saves.Save("SelectedAvatarId", value);
            Log.Info($"[ClientSessionManager] SelectedAvatarId saved: {value}");
        }
    }

    public static string? SelectedAvatarGlbUrl
    {
        get => Saves.Load<string>("SelectedAvatarGlbUrl");
        set => Saves.Save("SelectedAvatarGlbUrl", value ?? "");
    }

    /// <summary>Its place in the catalogue's list, or where it stood when that was last known.</summary>
    public static int AvatarIndex
    {
        get => ServerAvatarCatalog.GetListIndex(SelectedAvatarId) is >= 0 and var index ? index : Saves.Load("AvatarIndex", -1);
        set => Saves.Save("AvatarIndex", value);
    }

    public static bool HasSelectedAvatar => SelectedAvatarId > 0;

    public static void SetSelectedAvatar(int avatarId, string? glbUrl)
    {
        SelectedAvatarId = avatarId;
        SelectedAvatarGlbUrl = glbUrl;
        if (ServerAvatarCatalog.GetListIndex(avatarId) is >= 0 and var index) AvatarIndex = index;
    }

    public static void ClearSelectedAvatar()
    {
        foreach (var key in (string[])["SelectedAvatarId", "SelectedAvatarGlbUrl", "AvatarIndex"]) Saves.Delete(key);
    }
}
