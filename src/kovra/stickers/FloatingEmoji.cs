/*
 * Gives an emoji the look of a sticker, then moves and fades it frame by frame in a routine that
 * destroys the object at the end.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Stickers;

/// <summary>Rises, fades and goes by itself, whatever becomes of its sender meanwhile.</summary>
public sealed class FloatingEmoji : Behaviour
{
    public void Show(StickerData sticker)
    {
        SceneObject.Name = $"Emoji_{sticker.stickerName}";
        Transform.LocalScale = new Vector3(sticker.emojiSize, 1);
        var material = Find<MeshRenderer>()!.Material!.SetTexture(Material.MainTexture, sticker.emojiSprite);
        StartRoutine(EmojiFloatAndFade(sticker, material));
    }

    private IEnumerator<Wait> EmojiFloatAndFade(StickerData sticker, Material material)
    {
        var start = Transform.Position;
        var lifetime = sticker.emojiLifetime;
        // With a lifetime of 0 the loop is skipped and the object destroyed at once.
        for (var elapsed = 0f; elapsed < lifetime;)
        {
            elapsed += Time.Delta;
            var left = 1 - Scalars.Fraction(0, lifetime, elapsed);
            // The rise slows towards the top: at half the lifetime, left is 0.5 and the height 1 -
            // 0.25, three quarters of floatHeight.
            Transform.Position = start + Vector3.UnitY * sticker.floatHeight * (1 - left * left);
            var faded = Scalars.Fraction(lifetime - sticker.emojiFadeDuration, lifetime, elapsed);
            // Squared, so the fading starts gently: halfway through it the opacity is still 0.75.
            material.SetColor(Material.MainColor, new Color(1, 1, 1, 1 - faded * faded));
            yield return Wait.Frame;
        }
        SceneObject.Destroy();
    }
}
