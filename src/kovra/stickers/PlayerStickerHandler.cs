using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Stickers;

/// <summary>The stickers of one player: the owner asks, the server passes it on, and every client plays it on its copy.</summary>
public sealed partial class PlayerStickerHandler : NetworkComponent, IPoolable
{
    public StickerDatabase? stickerDatabase;
    public Template? emojiTemplate;

    /// <summary>The pose after an emote. Nobody walks while it plays, so it is short.</summary>
    public AnimationClip? idleClip;
    public Transform? headTransform;
    public Vector3 emojiSpawnOffset = new(0, 0.3f, 0);

    /// <summary>Seconds.</summary>
    public float stickerCooldown = 1.5f, animationCrossfade = 0.35f;

    private ClipPlayer? avatarAnimation;
    private Animator? legacyAnimator;
    private Routine? clipRoutine;
    private double lastStickerTime = -999;

    // The plain body that a player is born with needs no set-up.
    private bool initialIdleComplete = true;

    /// <summary>The clip player is in use here, and the walk has to leave it alone.</summary>
    public bool IsLocomotionBlocked => clipRoutine != null || !initialIdleComplete;

    private NetworkBasePlayer? NetworkPlayer => SceneObject.FindInParents<NetworkBasePlayer>(alsoInactive: true);
    private AvatarGrabArmPose? GrabArmPose => SceneObject.FindInParents<AvatarGrabArmPose>(alsoInactive: true);
    private float Fade => Math.Max(0, animationCrossfade);

    [Command] public partial void CmdUseSticker(int stickerIndex);
    [ClientCall] public partial void RpcPlaySticker(int stickerIndex);

    /// <summary>True when it was sent. The server may still drop it, and does not say so.</summary>
    public bool TryRequestSticker(StickerData? sticker)
    {
        if (sticker == null || stickerDatabase is not { stickers: var stickers }) return false;
        var index = stickers.IndexOf(sticker);
        if (index < 0) index = stickers.FindIndex(listed => listed?.stickerName == sticker.stickerName);
        if (index < 0) Log.Warning($"[PlayerStickerHandler] Sticker '{sticker.stickerName}' not found in player database.");
        return TryRequestSticker(index);
    }

    public bool TryRequestSticker(int stickerIndex)
    {
        if (StickerAt(stickerIndex) is not { } sticker) return false;
        if (!CanUseSticker(sticker.stickerType))
        {
            Log.Info("[PlayerStickerHandler] Sticker blocked while holding an object.");
            return false;
        }
        CmdUseSticker(stickerIndex);
        return true;
    }

    public bool CanUseSticker(StickerType stickerType) => stickerType == StickerType.Emoji || !IsPlayerGrabbing();

    public bool IsPlayerGrabbing() =>
        NetworkPlayer is { IsGrabbing: true } || GrabArmPose is { IsGrabbing: true } || IsLocalInteractionHolding();

    public bool IsLocalInteractionHolding() => IsLocalPlayer
        && (SceneObject.FindInChildren<Windows_InteractionSystem>(alsoInactive: true) is { IsHoldingObject: true }
            || SceneObject.FindInChildren<Android_Raycast>(alsoInactive: true) is { IsHoldingObject: true });

    public void OnAvatarReady(Transform? avatarHeadBone)
    {
        headTransform = avatarHeadBone ?? headTransform;
        EndClip();
        avatarAnimation = null;
        BeginInitialIdleSetup();
    }

    void IPoolable.OnReturnedToPool() => EndClip();

    // The routine ends with it, and the avatar would never walk again.
    protected override void OnDisabled() => EndClip();

    private StickerData? StickerAt(int index) => stickerDatabase?.stickers.ElementAtOrDefault(index);

    private void RunCmdUseSticker(int stickerIndex)
    {
        if (StickerAt(stickerIndex) is not { } sticker || Time.Now - lastStickerTime < stickerCooldown) return;
        if (!CanUseSticker(sticker.stickerType))
        {
            Log.Info("[PlayerStickerHandler] Server rejected animation sticker while grabbing.");
            return;
        }
        lastStickerTime = Time.Now;
        RpcPlaySticker(stickerIndex);
    }

    private void RunRpcPlaySticker(int stickerIndex)
    {
        if (StickerAt(stickerIndex) is not { } sticker) return;
        if (sticker.stickerType == StickerType.Emoji) PlayEmojiSticker(sticker);
        else PlayAnimationSticker(sticker);
        if (IsLocalPlayer) TellSender(Texts.Of(sticker.stickerName));
    }

    /// <summary>Nobody sees what is above their own head, and a sticker that the server drops looks the same.</summary>
    private static void TellSender(string sticker)
    {
        const string Sent = "Everybody sees it on you: {0}";
        if (SceneSingleton.Get<StickerMenuUI>() is { IsActive: true } menu) menu.ShowSent(Texts.Of(Sent, sticker));
        else RoomNotice.Show(Sent, sticker);
    }

    // ---- emoji ----

    private void PlayEmojiSticker(StickerData sticker)
    {
        if (sticker.emojiSprite == null || emojiTemplate == null) return;
        headTransform = headTransform.OrNone() ?? FindHeadTransform() ?? Transform;
        emojiTemplate.Instantiate(headTransform.Position + emojiSpawnOffset, Quaternion.Identity).Find<FloatingEmoji>()?.Show(sticker);
    }

    // By the bone's whole name: meshes and the tablet's pages have "head" in theirs, too.
    private Transform? FindHeadTransform() =>
        AvatarBones.FindBoneByName(NetworkPlayer?.AvatarRoot?.Transform ?? Transform, AvatarBones.Head);

    // ---- emotes ----

    private void BeginInitialIdleSetup()
    {
        if (idleClip == null || !TryTakeAvatar()) return;
        initialIdleComplete = false;
        clipRoutine = StartRoutine(PlayInitialIdleSetupRoutine(idleClip));
    }

    private IEnumerator<Wait> PlayInitialIdleSetupRoutine(AnimationClip idle)
    {
        yield return Wait.Frame;
        CrossFadeClip(idle);
        yield return Wait.Seconds(Math.Max(idle.Length, Fade));
        avatarAnimation.OrNone()?.ShowPose(idle.Name, idle.Length);
        EndClip();
    }

    private void PlayAnimationSticker(StickerData sticker)
    {
        if (IsPlayerGrabbing()) Log.Info("[PlayerStickerHandler] Animation skipped — player is grabbing.");
        else if (!initialIdleComplete) Log.Warning("[PlayerStickerHandler] Animation skipped — avatar idle setup not finished yet.");
        else if (sticker.animationClip == null)
            Log.Warning($"[PlayerStickerHandler] Sticker '{sticker.stickerName}' has no animation clip.");
        else if (TryTakeAvatar())
        {
            StopRoutine(clipRoutine);
            clipRoutine = StartRoutine(PlayClipRoutine(sticker.animationClip));
        }
    }

    private IEnumerator<Wait> PlayClipRoutine(AnimationClip clip)
    {
        CrossFadeClip(clip);
        yield return Wait.Seconds(Math.Max(0, clip.Length - Fade));
        if (idleClip != null && idleClip != clip)
        {
            CrossFadeClip(idleClip);
            yield return Wait.Seconds(idleClip.Length);
        }
        EndClip();
    }

    /// <summary>Switches off what else would move the bones, until <see cref="EndClip"/>.</summary>
    private bool TryTakeAvatar()
    {
        avatarAnimation = avatarAnimation.OrNone() ?? NetworkPlayer?.AvatarRoot?.FindInChildren<ClipPlayer>(alsoInactive: true);
        if (!IsActive || avatarAnimation == null) return false;
        if (avatarAnimation.Find<Animator>() is { Enabled: true } animator) legacyAnimator = animator;
        legacyAnimator.OrNone()?.Enabled = false;
        GrabArmPose?.Enabled = false;
        return true;
    }

    private void CrossFadeClip(AnimationClip clip)
    {
        if (avatarAnimation.OrNone() is not { } clips) return;
        clips.Enabled = true;
        clips.Play(clips.Add(clip).Name, Fade);
        // The same emote once more would else just go on.
        clips.Time = 0;
    }

    private void EndClip()
    {
        initialIdleComplete = true;
        if (clipRoutine == null) return;
        StopRoutine(clipRoutine);
        clipRoutine = null;
        avatarAnimation.OrNone()?.Stop();
        avatarAnimation.OrNone()?.Enabled = false;
        GrabArmPose.OrNone()?.Enabled = true;
        // It moves the fingers of somebody in a headset.
        legacyAnimator.OrNone()?.Enabled = true;
        legacyAnimator = null;
    }
}
