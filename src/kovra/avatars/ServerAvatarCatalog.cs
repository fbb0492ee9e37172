using Kovra.API.Models;
using Kovra.Engine;

/// <summary>
/// The backend's avatars as they were last loaded. People tell each other the number of their avatar; here it becomes a
/// model, and a place in the list.
/// </summary>
public static class ServerAvatarCatalog
{
    /// <summary>Models on this host are gone; profiles may still name them.</summary>
    public static string LegacyHost { get; set; } = "avatars.legacy.kovra.example";

    private static List<AvatarUrlEntry> Entries => World.Current.Service<List<AvatarUrlEntry>>();

    public static void SetEntries(IEnumerable<AvatarUrlEntry?>? entries)
    {
        AvatarUrlEntry[] usable = [.. (entries ?? []).OfType<AvatarUrlEntry>().Where(entry => entry.id > 0)];
        Entries.Clear();
        Entries.AddRange(usable);
    }

    /// <summary>Takes the place of the entry with the same id, or the last place.</summary>
    public static void UpsertEntry(AvatarUrlEntry? entry)
    {
        if (entry is not { id: > 0 }) return;
        if (GetListIndex(entry.id) is >= 0 and var index) Entries[index] = entry;
        else Entries.Add(entry);
    }

    public static IReadOnlyList<AvatarUrlEntry> GetAll() => Entries;
    public static AvatarUrlEntry? GetById(int id) => Entries.Find(entry => entry.id == id);

    /// <summary>-1 when the catalogue does not know the avatar.</summary>
    public static int GetListIndex(int id) => Entries.FindIndex(entry => entry.id == id);

    public static string? GetGlbUrl(int id) => GetById(id)?.GlbUrl;
    public static string? GetModelUrl(int id) => GetGlbUrl(id);

    /// <summary>What can be known without asking the backend: from the catalogue, else from the user's own choice or profile.</summary>
    public static string? ResolveModelUrl(int avatarId)
    {
        if (avatarId <= 0) return null;
        if (GetGlbUrl(avatarId) is { } url) return url;
        if (avatarId == ClientSessionManager.SelectedAvatarId && IsUsable(ClientSessionManager.SelectedAvatarGlbUrl))
            return ClientSessionManager.SelectedAvatarGlbUrl;
        if (!ClientSessionManager.UserExist() || ClientSessionManager.CurrentUser?.customer is not { } customer) return null;
        return avatarId == customer.selected_avatar && IsUsable(customer.profile_glb) ? customer.profile_glb : null;
    }

    public static bool IsLegacyBlockedUrl(string? url) => url?.Contains(LegacyHost, StringComparison.OrdinalIgnoreCase) == true;

    private static bool IsUsable(string? url) => AvatarUrlEntry.IsModelUrl(url) && !IsLegacyBlockedUrl(url);
}
