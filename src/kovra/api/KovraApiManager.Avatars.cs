using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.API;

// The avatars on offer, and the user's own.
public sealed partial class KovraApiManager
{
    /// <summary>Whether the user still has to choose one.</summary>
    public static bool RequiresAvatarSelection(Customer? customer) => customer is not { HasSelectedAvatar: true };

    /// <summary>All that have a model; they are the catalogue from now on. Empty after a failure, which leaves it as it was.</summary>
    public async Task<List<AvatarUrlEntry>> LoadAvatarUrlsAsync(string? gender = null, CancellationToken ct = default)
    {
        var response = await Api.GetAvatarUrlsAsync(gender, ct);
        if (response.Data == null)
        {
            LogFailure("Failed to load avatar URLs", response.Message);
            return [];
        }
        var entries = response.Data.FindAll(entry => entry is { HasGlb: true });
        ServerAvatarCatalog.SetEntries(entries);
        return entries;
    }

    /// <summary>Asks for one avatar and puts it into the catalogue.</summary>
    public async Task<AvatarUrlEntry?> FetchAvatarUrlEntryAsync(int avatarId, CancellationToken ct = default)
    {
        if (avatarId < 1) return null;
        var response = await Api.GetAvatarUrlAsync(avatarId, ct);
        if (!response.IsSuccess)
        {
            Log.Error($"[KovraApiManager] get_avatar_url/{avatarId} failed: {response.Message}");
            return null;
        }
        if (response.Data is not { } entry)
        {
            Log.Error($"[KovraApiManager] get_avatar_url/{avatarId} returned no usable model URL.");
            return null;
        }
        if (entry.id <= 0) entry.id = avatarId;
        if (!entry.HasGlb) Log.Warning($"[KovraApiManager] get_avatar_url/{avatarId} has no .glb/.fbx url (url={entry.url}).");
        ServerAvatarCatalog.UpsertEntry(entry);
        return entry;
    }

    /// <summary>Where the model of an avatar is; none when nobody knows.</summary>
    public async Task<string?> ResolveModelUrlAsync(int avatarId, CancellationToken ct = default)
    {
        if (avatarId <= 0) return null;
        if (ServerAvatarCatalog.ResolveModelUrl(avatarId) is { } known) return known;
        var url = (await FetchAvatarUrlEntryAsync(avatarId, ct))?.GlbUrl ?? ServerAvatarCatalog.ResolveModelUrl(avatarId);
        if (url == null) Log.Warning($"[KovraApiManager] ResolveModelUrl: no model URL for avatar {avatarId}.");
        return url;
    }

    /// <summary>Chooses an avatar for the signed-in user, on the backend and on this device.</summary>
    public async Task<(bool Success, string Message)> SetSelectedAvatarAsync(int avatarId, CancellationToken ct = default)
    {
        var token = ClientSessionManager.GetUserToken();
        var response = await Api.SetSelectedAvatarAsync(avatarId, ct);
        if (!response.IsSuccess)
        {
            LogMessage(false, $"Failed to set avatar: {response.Message}");
            return (false, response.Message);
        }
        // For somebody who signed out meanwhile, the backend alone remembers it.
        if (IsStillSignedIn(token) && ClientSessionManager.CurrentUser is { } user)
        {
            var customer = response.Data?.customer;
            if (customer != null) user.customer = customer;
            else user.customer?.selected_avatar = avatarId;
            CurrentUser = user;
            if (customer == null) await LoadUserInfoAsync(ct);
            if (IsStillSignedIn(token)) await SyncSessionAvatarFromCustomerAsync(CurrentUser?.customer, ct);
        }
        LogMessage(true, $"Avatar {avatarId} selected on server.");
        return (true, response.Message);
    }

    /// <summary>Lets this device use the avatar that the profile names.</summary>
    public async Task SyncSessionAvatarFromCustomerAsync(Customer? customer, CancellationToken ct = default)
    {
        if (customer is not { HasSelectedAvatar: true })
        {
            ClientSessionManager.ClearSelectedAvatar();
            return;
        }
        var token = ClientSessionManager.GetUserToken();
        var url = await ResolveModelUrlAsync(customer.selected_avatar, ct);
        if (!IsStillSignedIn(token)) return;
        if (url != null) customer.profile_glb = url;
        ClientSessionManager.SetSelectedAvatar(customer.selected_avatar, url);
    }

    public void LoadAvatarUrls(Action<List<AvatarUrlEntry>>? callback) => CallBack(LoadAvatarUrlsAsync(), callback);
    public void SetSelectedAvatar(int avatarId, Action<bool, string>? callback) => CallBack(SetSelectedAvatarAsync(avatarId), callback);
}
