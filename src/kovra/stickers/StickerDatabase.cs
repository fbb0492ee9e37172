using System.Numerics;
using Kovra.Engine;

namespace Kovra.Stickers;

public enum StickerType { Animation = 0, Emoji = 1 }

/// <summary>A short reaction: an emote that the avatar plays, or an emoji that rises above its head.</summary>
public sealed class StickerData
{
    public string stickerName = "";
    public Picture? icon;
    public StickerType stickerType;
    public AnimationClip? animationClip;
    public Picture? emojiSprite;

    /// <summary>Metres.</summary>
    public float floatHeight = 1.5f;
    public Vector2 emojiSize = new(0.5f);

    /// <summary>Seconds. The fade is the end of the lifetime.</summary>
    public float emojiLifetime = 2, emojiFadeDuration = 0.8f;
}

/// <summary>A sticker travels as its place in this list, so server and clients need the same one.</summary>
public sealed class StickerDatabase
{
    public List<StickerData?> stickers = [];

    /// <summary>The emotes, then the emoji.</summary>
    public List<StickerData> GetStickersSorted() => [.. stickers.OfType<StickerData>().OrderBy(sticker => sticker.stickerType)];
}
