using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Keeps an animated prop where the scene has put it, although its clip was recorded elsewhere: only the clip's motion since its
/// first moment counts.
/// </summary>
internal sealed class SpawnPin(Animator animator, Transform anchor)
{
    private readonly Transform _animTransform = animator.Transform;
    private readonly (Vector3 Position, Quaternion Rotation) _anchorWorld = (anchor.Position, anchor.WorldRotation);
    private readonly (Vector3 Position, Quaternion Rotation) _animInitialLocal = LocalPoseOf(animator.Transform);
    private (Vector3 Position, Quaternion Rotation)? _clipBindLocal;
    private (Vector3 Position, Quaternion Rotation)? _pinned;

    /// <summary>Learns where the state of the animator begins. It then plays from there.</summary>
    public void CaptureBindPose(NameHash state)
    {
        var speed = animator.Speed;
        animator.Speed = 0;
        animator.Play(state);
        animator.Advance(0);
        _clipBindLocal = LocalPoseOf(_animTransform);
        animator.Speed = speed;
    }

    /// <summary>After the animation of each frame.</summary>
    public void Apply()
    {
        // Whoever has switched the animator off may also move the prop, but not in the frame in which the clip still did.
        if (_clipBindLocal is not { } bind || !animator.Exists() || !animator.Enabled && !animator.HasMoved) return;
        if (anchor.Exists() && anchor != _animTransform) anchor.SetPose(_anchorWorld.Position, _anchorWorld.Rotation);
        var shown = LocalPoseOf(_animTransform);
        // Out of sight, the animator has moved nothing, and the same step twice would lead away.
        if (shown == _pinned) return;
        var position = shown.Position - bind.Position + _animInitialLocal.Position;
        var rotation = shown.Rotation * Quaternion.Inverse(bind.Rotation) * _animInitialLocal.Rotation;
        if (!position.IsFinite() || !float.IsFinite(rotation.LengthSquared())) return;
        (_animTransform.LocalPosition, _animTransform.LocalRotation) = (position, rotation);
        _pinned = (position, rotation);
    }

    private static (Vector3 Position, Quaternion Rotation) LocalPoseOf(Transform place) => (place.LocalPosition, place.LocalRotation);
}
