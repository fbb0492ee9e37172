using Kovra.Engine;
using Kovra.Stickers;

/// <summary>
/// Lets an avatar walk or stand at ease, by the speed that its player tells it in each frame. Stopped, it leaves the bones to
/// others: a seat, a sticker, the arm that holds something.
/// </summary>
[OnlyOne]
public sealed class AvatarWalkAnimation : Behaviour
{
    public const string WalkClipName = "Walk", IdleClipName = "Idle";

    private const float ShortestCrossfade = 0.01f;

    /// <summary>Without them, the clips of these names in the clip player.</summary>
    public AnimationClip? walkClip, idleClip;
    public string walkClipName = WalkClipName, idleClipName = IdleClipName;

    /// <summary>Seconds.</summary>
    public float crossfade = 0.15f;

    /// <summary>Metres a second. Walking ends at a lower speed than it begins at, so that it does not flicker.</summary>
    public float minMoveSpeed = 0.12f, stopMoveSpeed = 0.05f, runSpeedThreshold = 9;

    /// <summary>The rate of the walk clip below the run threshold, and from there on.</summary>
    public float walkAnimSpeed = 1, runAnimSpeed = 1.35f;

    private enum Gait { Stopped, Idle, Walking }

    private ClipPlayer? _clips;
    private ClipState? _walk, _idle;
    private NetworkBasePlayer? _player;
    private PlayerStickerHandler? _stickers;
    private AvatarGrabArmPose? _grabPose;
    private AvatarRigPoseOverride? _rigOverride;
    private float? _savedRigOverrideWeight;
    private Gait _gait;

    [NotInScenes] public bool IsWalking => _gait == Gait.Walking;
    [NotInScenes] public bool IsIdle => _gait == Gait.Idle;

    /// <summary>Finds the clips, and the parts of the player that it takes turns with.</summary>
    public void Refresh()
    {
        _clips = SceneObject.FindInChildren<ClipPlayer>(alsoInactive: true);
        _player = SceneObject.FindInParents<NetworkBasePlayer>(alsoInactive: true);
        _stickers = SceneObject.FindInParents<PlayerStickerHandler>(alsoInactive: true);
        _grabPose = SceneObject.FindInParents<AvatarGrabArmPose>(alsoInactive: true);
        _rigOverride = SceneObject.FindInParents<AvatarRigPoseOverride>(alsoInactive: true);
        if (_clips == null)
        {
            Log.Warning($"[AvatarWalkAnimation] No legacy Animation on '{Name}'.");
            (_walk, _idle) = (null, null);
            return;
        }
        _clips.PlaysAtStart = false;
        _clips.WhenOffScreen = OffScreen.Animate;
        _clips.Enabled = true;
        foreach (var animator in SceneObject.FindAllInChildren<Animator>(alsoInactive: true)) animator.Enabled = false;
        _walk = ResolveClip(_clips, walkClip, walkClipName, WalkClipName);
        _idle = ResolveClip(_clips, idleClip, idleClipName, IdleClipName);
    }

    /// <param name="speed">Over the ground, in metres a second.</param>
    public void UpdateLocomotion(bool wantsMove, float speed)
    {
        if (!_clips.Exists()) return;
        if (_stickers.OrNone() is { IsLocomotionBlocked: true }) StopLocomotion();
        else if (_player.OrNone() is { IsGrabbing: true })
        {
            if (_gait != Gait.Stopped) StandStill(_clips);
            StopLocomotion();
            AllowGrabPose(true);
        }
        else if (_walk != null && wantsMove && speed >= (IsWalking ? stopMoveSpeed : minMoveSpeed))
        {
            _walk.Speed = speed >= runSpeedThreshold ? runAnimSpeed : walkAnimSpeed;
            Play(Gait.Walking, _walk);
        }
        else if (_idle != null)
        {
            _idle.Speed = 1;
            Play(Gait.Idle, _idle);
        }
        else StopLocomotion();
    }

    public void StopLocomotion()
    {
        if (_gait == Gait.Stopped) return;
        _gait = Gait.Stopped;
        if (_savedRigOverrideWeight is { } weight) _rigOverride.OrNone()?.rigOverrideWeight = weight;
        _savedRigOverrideWeight = null;
        // An emote has just begun on the same clip player.
        if (_stickers.OrNone() is { IsLocomotionBlocked: true }) return;
        if (_clips.Exists())
        {
            _clips.Stop();
            _clips.Enabled = false;
        }
        AllowGrabPose(true);
    }

    /// <summary>
    /// At ease, with the present look. A walk would end in mid-stride, and clips do not pose whom nobody sees: whoever turned round
    /// to a speaker would find them as they were seen last, such as on a chair.
    /// </summary>
    private void StandStill(ClipPlayer clips)
    {
        if (_idle == null) return;
        var neck = AvatarBones.FindBoneByName(Transform, AvatarBones.Neck);
        var head = AvatarBones.FindBoneByName(Transform, AvatarBones.Head);
        var look = (OfNeck: neck?.LocalRotation ?? default, OfHead: head?.LocalRotation ?? default);
        clips.ShowPose(_idle.Name, IsIdle ? clips.Time : 0);
        neck?.LocalRotation = look.OfNeck;
        head?.LocalRotation = look.OfHead;
    }

    private void Play(Gait gait, ClipState clip)
    {
        if (_gait == gait && _clips!.Enabled) return;
        _gait = gait;
        AllowGrabPose(gait != Gait.Walking);
        if (_rigOverride.Exists())
        {
            _savedRigOverrideWeight ??= _rigOverride.rigOverrideWeight;
            _rigOverride.rigOverrideWeight = 0;
        }
        clip.Loop = true;
        _clips!.Enabled = true;
        _clips.Play(clip.Name, MathF.Max(crossfade, ShortestCrossfade));
    }

    private void AllowGrabPose(bool allowed) => _grabPose.OrNone()?.Enabled = allowed;

    private ClipState? ResolveClip(ClipPlayer clips, AnimationClip? assigned, string name, string role)
    {
        var found = assigned.Exists()
            ? clips.Add(assigned)
            : clips.Find(name) ?? clips.Clips.Find(state => Fits(state.Name) || Fits(state.Clip?.Name));
        if (found == null)
            Log.Warning($"[AvatarWalkAnimation] {role} clip '{name}' not found on '{Name}'. "
                + $"Assign {role}.anim on AvatarWalkAnimation or add it to the Animation component.");
        return found;

        bool Fits(string? other) => name.Equals(other, StringComparison.OrdinalIgnoreCase);
    }
}
