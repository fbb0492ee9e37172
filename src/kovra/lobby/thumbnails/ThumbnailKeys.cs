using Kovra.API.Models;

/// <summary>The names under which pictures are kept in the <see cref="SpriteCache"/>.</summary>
public static class ThumbnailKeys
{
    public static string Of(AssetBundleRoom template) => $"asset-bundle-room-{template.id}";

    /// <summary>Spaces of one template share its picture.</summary>
    public static string Of(UserSpace space) => space.assetBundleRoomId is { } template ? Of(template) : $"space-{space.id}";

    public static string Of(AvatarUrlEntry avatar) => $"avatar-{avatar.id}";
}
