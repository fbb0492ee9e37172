using System.Text.Json;

namespace Kovra.API.Models;

/// <summary>A room template: a scene that spaces and meetings can be held in.</summary>
public sealed class AssetBundleRoom
{
    public int id;
    public string? metaquest;
    public string? webgl;
    public string? windows;
    public string? android;
    public string? name;
    public string? description;
    public string? category;
    public int maxPerson;
    public string? img;
    public bool Private;

    /// <summary>The scene's address in the content catalogue.</summary>
    public string? path;
    public bool is_locked;
    public bool active;
    public bool is_reportable;
    public JsonElement? report_schema;

    public bool IsUiActive => RoleLockState.IsInteractable(is_locked, active);

    public string GetDisplayCategory() =>
        !string.IsNullOrWhiteSpace(category) ? category.Trim() : maxPerson > 0 ? $"Max {maxPerson} players" : "";

    public string? GetPlatformUrl() => android;

    public string? GetCatalogUrl() => string.IsNullOrWhiteSpace(path) ? null : $"{path.TrimEnd('/')}/";
}

/// <summary>The few things that a list says about a template.</summary>
public sealed class AssetBundleRoomSummary
{
    public string? name;
    public bool is_locked;
    public bool active;

    public bool IsUiActive => RoleLockState.IsInteractable(is_locked, active);
}

/// <summary>Whether a user may choose what the backend has locked for some roles.</summary>
public static class RoleLockState
{
    /// <summary>Only the lock counts: inactive things can be chosen, too.</summary>
    public static bool IsInteractable(bool isLocked, bool active) => !isLocked;
}

/// <summary>A computer on which room servers run.</summary>
public sealed class Server
{
    public int id;
    public string? name;
    public string? ip;
}
