using Kovra.Engine;

namespace Kovra.Stickers;

/// <summary>The button that both menus make for a sticker.</summary>
internal static class StickerButton
{
    public static SceneObject Add(Template template, Transform container, StickerData sticker, Action<StickerData> onClick)
    {
        var button = template.Instantiate(container);
        button.Name = $"StickerBtn_{sticker.stickerName}";
        // Of two images the first is the ground.
        if (sticker.icon != null) button.FindAllInChildren<Image>(alsoInactive: true).Take(2).LastOrDefault()?.Picture = sticker.icon;
        button.FindInChildren<Label>(alsoInactive: true)?.Text = Texts.Of(sticker.stickerName);
        button.FindOrAdd<Button>().Clicked.AddListener(() => onClick(sticker));
        return button;
    }
}
