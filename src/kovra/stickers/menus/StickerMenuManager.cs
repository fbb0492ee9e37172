/*
 * Builds a button for each sticker in the database and scales the panel that holds them between
 * nothing and full size. A click goes to OnStickerClicked, which applies this menu's own cooldown
 * and then hands the sticker to the local player's PlayerStickerHandler, which sends the command
 * to the server. Opening and closing both end in SetOpen, where isMenuOpen changes; ScaleMenu then
 * moves the panel there over time, and EndScaling writes the final state.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Stickers;

/// <summary>A sticker menu that a room can put anywhere. It grows out of nothing when its button is pressed.</summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class StickerMenuManager : Behaviour
{
    /// <summary>
    /// Keeps the divisor in ScaleMenu above zero and its loop running at least once, even if
    /// animationDuration is zero or negative.
    /// </summary>
    private const float ShortestDuration = 0.01f;

    public SceneObject? menuPanel;
    public Button? toggleMenuButton;
    public Transform? scrollViewContent;
    public Template? stickerButtonTemplate;
    public StickerDatabase? stickerDatabase;
    public float animationDuration = 0.2f;
    public AnimationCurve? scaleCurve = AnimationCurve.EaseInOut(0, 0, 1, 1);
    public bool closeMenuOnSelect = true;

    /// <summary>Seconds between two emotes.</summary>
    public float animationCooldown = 2;

    /// <summary>
    /// isMenuOpen is the state being moved towards: it changes when the scaling begins, not when it
    /// ends.
    /// </summary>
    private bool isMenuOpen, isPopulated;
    private Routine? animationRoutine;
    private double lastAnimationTime = double.NegativeInfinity;

    private bool isAnimating => animationRoutine != null;

    public void ToggleMenu()
    {
        // A press during the scaling is dropped, while OpenMenu and CloseMenu may turn it round
        // half way.
        if (!isAnimating) SetOpen(!isMenuOpen);
    }

    public void OpenMenu() => SetOpen(true);

    public void CloseMenu() => SetOpen(false);

    public void PopulateScrollView()
    {
        if (stickerDatabase == null || stickerButtonTemplate == null || scrollViewContent == null)
        {
            Log.Warning("[StickerMenuManager] Missing references — cannot populate.");
            return;
        }
        // Without this, a second call would list each sticker twice.
        Rows.Clear(scrollViewContent);
        foreach (var sticker in stickerDatabase.stickers.OfType<StickerData>())
            StickerButton.Add(stickerButtonTemplate, scrollViewContent, sticker, OnStickerClicked);
        isPopulated = true;
    }

    public void OnStickerClicked(StickerData? sticker)
    {
        if (sticker == null || FindHandler() is not { } handler) return;
        var isAnimation = sticker.stickerType == StickerType.Animation;
        // With the last emote at 10 s and a cooldown of 2, a click at 11.5 has 0.5 s left and is
        // refused. The initial negative infinity lets the first one through.
        var secondsLeft = lastAnimationTime + animationCooldown - Time.Now;
        if (isAnimation && secondsLeft > 0) Log.Info($"[StickerMenuManager] Animation cooldown: {secondsLeft:F1}s left");
        else if (isAnimation && handler.IsPlayerGrabbing()) Log.Info("[StickerMenuManager] Animation blocked while holding an object.");
        else if (!handler.TryRequestSticker(sticker))
            Log.Warning($"[StickerMenuManager] TryRequestSticker failed for '{sticker.stickerName}'.");
        else
        {
            // Set only once the request has gone out, so a refused one costs no waiting time.
            // Emoji neither check nor start the cooldown.
            if (isAnimation) lastAnimationTime = Time.Now;
            if (closeMenuOnSelect) CloseMenu();
        }
    }

    protected override void OnCreated()
    {
        EndScaling();
        toggleMenuButton?.Clicked.AddListener(ToggleMenu);
    }

    protected override void OnStarted()
    {
        if (!isPopulated) PopulateScrollView();
    }

    // Hiding it ends the routine half way, and the button would be ignored for good.
    protected override void OnEnabled()
    {
        if (isAnimating) EndScaling();
    }

    protected override void OnDestroyed() => toggleMenuButton?.Clicked.RemoveListener(ToggleMenu);

    private static PlayerStickerHandler? FindHandler()
    {
        var player = NetworkClient.LocalPlayer;
        var handler = player?.SceneObject.FindInChildren<PlayerStickerHandler>(alsoInactive: true);
        if (player == null) Log.Error("[StickerMenuManager] The local player is missing.");
        else if (handler == null) Log.Error($"[StickerMenuManager] No PlayerStickerHandler on local player ({player.Name})!");
        return handler;
    }

    private void SetOpen(bool open)
    {
        if (isMenuOpen == open || menuPanel == null) return;
        isMenuOpen = open;
        // Needed for closing too, as the panel has to stay visible while it shrinks; EndScaling
        // hides it afterwards.
        menuPanel.ActiveSelf = true;
        StopRoutine(animationRoutine);
        if (IsActive) animationRoutine = StartRoutine(ScaleMenu(menuPanel.Transform, open ? Vector3.One : Vector3.Zero));
        else EndScaling();
    }

    private IEnumerator<Wait> ScaleMenu(Transform panel, Vector3 targetScale)
    {
        // Starting from the present scale lets a reversed movement go on without a jump.
        var start = panel.LocalScale;
        var duration = Math.Max(animationDuration, ShortestDuration);
        for (var elapsed = 0f; elapsed < duration;)
        {
            elapsed += Time.UnscaledDelta;
            // With a duration of 0.2 and frames of 0.08 s, the shares are 0.4, 0.8 and, capped, 1.
            var share = Math.Min(elapsed / duration, 1);
            panel.LocalScale = Vector3.Lerp(start, targetScale, scaleCurve?.Evaluate(share) ?? share);
            yield return Wait.Frame;
        }
        EndScaling();
    }

    private void EndScaling()
    {
        animationRoutine = null;
        // Sets the exact end scale, whatever value the curve finishes on.
        menuPanel?.Transform.LocalScale = isMenuOpen ? Vector3.One : Vector3.Zero;
        menuPanel?.ActiveSelf = isMenuOpen;
    }
}
