/*
 * Lists the stickers on the tablet, sends the chosen one through the local player's
 * PlayerStickerHandler, and shows a notice once it has played. The handler finds this menu through
 * SceneSingleton and calls ShowSent when the server's call comes back to the sender's client.
 * ShowSent only stores the words and a deadline; Tick compares the clock with that deadline and
 * swaps hint and notice.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Stickers;

/// <summary>The stickers on the tablet: the emotes first, then the emoji.</summary>
public sealed class StickerMenuUI : Behaviour
{
    public StickerDatabase? stickerDatabase;
    public Transform? scrollViewContent;
    public Template? stickerButtonTemplate;

    /// <summary>Seconds between two emotes.</summary>
    public float animationCooldown = 2;

    /// <summary>For a few seconds, the second takes the place of the first.</summary>
    public SceneObject? hint;
    public Label? sent;

    /// <summary>
    /// The buttons made here, so that ClearItems leaves anything else in the container alone.
    /// </summary>
    private readonly List<SceneObject> spawnedItems = [];
    private bool isPopulated;
    private double lastAnimationTime = double.NegativeInfinity;
    private double _sentShownUntil;

    public void RefreshScrollView()
    {
        PopulateScrollView();
        isPopulated = true;
    }

    public void OnStickerSelected(StickerData? sticker)
    {
        if (sticker == null || FindHandler() is not { } handler) return;
        // A successful TryBeginAnimation also starts the cooldown, so it is called only when a
        // request follows. Emoji skip it.
        if (sticker.stickerType == StickerType.Animation && !TryBeginAnimation(handler)) return;
        Log.Info($"🎭 Sticker selected: {sticker.stickerName} ({sticker.stickerType})");
        handler.TryRequestSticker(sticker);
    }

    public void ShowSent(string words)
    {
        const float Seconds = 4;
        sent?.Text = words;
        // A further call within the four seconds replaces the words and starts the time again.
        _sentShownUntil = Time.UnscaledNow + Seconds;
    }

    /// <summary>
    /// Until this has run, PlayerStickerHandler cannot find this menu here to show its notice.
    /// </summary>
    protected override void OnCreated() => SceneSingleton.Replace(this);

    protected override void Tick()
    {
        var isSent = Time.UnscaledNow < _sentShownUntil;
        hint?.ActiveSelf = !isSent;
        sent?.SceneObject.ActiveSelf = isSent;
    }

    protected override void OnEnabled()
    {
        // The list is built on the first showing and kept; later changes to the database need
        // RefreshScrollView.
        if (!isPopulated) RefreshScrollView();
    }

    protected override void OnDestroyed() => ClearItems();

    private static PlayerStickerHandler? FindHandler()
    {
        var player = NetworkClient.LocalPlayer;
        var handler = player?.SceneObject.FindInChildren<PlayerStickerHandler>();
        if (player == null) Log.Warning("[StickerMenuUI] No local player found!");
        else if (handler == null) Log.Warning($"[StickerMenuUI] No PlayerStickerHandler on local player ({player.Name})!");
        return handler;
    }

    private bool TryBeginAnimation(PlayerStickerHandler handler)
    {
        // With the last emote at 10 s and a cooldown of 2, 11.5 leaves 0.5 s and is refused, while
        // 12 leaves 0 and passes.
        if (lastAnimationTime + animationCooldown - Time.Now is > 0 and var secondsLeft)
        {
            Log.Info($"⏳ Animation on cooldown. Wait {secondsLeft:F1}s");
            return false;
        }
        if (handler.IsPlayerGrabbing())
        {
            Log.Info("Cannot use animation sticker while holding an object.");
            UI.TabletNotice.ShowTrouble("Cannot use animation sticker while holding an object.");
            return false;
        }
        lastAnimationTime = Time.Now;
        return true;
    }

    private void PopulateScrollView()
    {
        ClearItems();
        if (stickerDatabase == null || stickerButtonTemplate == null || scrollViewContent == null)
        {
            Log.Warning("StickerMenuUI: Missing references!");
            return;
        }
        var stickers = stickerDatabase.GetStickersSorted();
        foreach (var sticker in stickers)
            spawnedItems.Add(StickerButton.Add(stickerButtonTemplate, scrollViewContent, sticker, OnStickerSelected));
        // GetStickersSorted has already dropped the empty entries, so what is not an animation
        // here is an emoji.
        var animations = stickers.Count(sticker => sticker.stickerType == StickerType.Animation);
        Log.Info($"📋 Sticker menu populated: {animations} animations, {stickers.Count - animations} emojis");
    }

    private void ClearItems()
    {
        foreach (var item in spawnedItems) item.OrNone()?.Destroy();
        // Emptied along with the objects, or the next refresh would go through destroyed buttons
        // again.
        spawnedItems.Clear();
    }
}
