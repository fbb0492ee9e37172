using System.Text.Json;
using Kovra.API.Models;

namespace Kovra.API;

/// <summary>
/// Finds in an answer what was asked for. The backend sends it as the whole body or as its member "data"; a list may also
/// stand in "data" under a name of its own.
/// </summary>
internal static class ApiEnvelope
{
    /// <summary>Of several lists, the first one in this order counts.</summary>
    private static readonly string[] ListKeys =
        ["files", "meetings", "spaces", "teamMemberSpaces", "publicSpaces", "assetBundleRooms", "avatars", "downloads"];

    /// <summary>Fails with a <see cref="JsonException"/> when the answer is something else.</summary>
    public static T? DeserializeData<T>(string json)
    {
        using var document = JsonDocument.Parse(json);
        var root = document.RootElement;
        if (root.ValueKind != JsonValueKind.Object || !root.TryGetProperty("data", out var data)) return Read<T>(root);
        return data.ValueKind switch
        {
            JsonValueKind.Array => Read<T>(data),
            JsonValueKind.Object => Read<T>(TryExtractPaginatedList<T>(data, out var list) ? list : data),
            JsonValueKind.String when typeof(T) == typeof(AvatarUrlEntry) => Read<T>(data),
            _ => Read<T>(root),
        };
    }

    private static bool TryExtractPaginatedList<T>(JsonElement data, out JsonElement list)
    {
        var isList = typeof(T).IsGenericType && typeof(T).GetGenericTypeDefinition() == typeof(List<>);
        string[] keys = isList ? ListKeys
            : typeof(T) == typeof(AssetBundleRoomListResponse) ? ["avatars"]
            : ["avatars", "assetBundleRooms"];
        foreach (var key in keys)
            if (data.TryGetProperty(key, out list) && list.ValueKind == JsonValueKind.Array) return true;
        list = default;
        return false;
    }

    /// <summary>An avatar may come as nothing but its link.</summary>
    private static T? Read<T>(JsonElement value) => value.ValueKind == JsonValueKind.String && typeof(T) == typeof(AvatarUrlEntry)
        ? (T)(object)new AvatarUrlEntry { url = value.Deserialize<string>() }
        : value.Deserialize<T>(ApiJsonSettings.Deserialize);
}
