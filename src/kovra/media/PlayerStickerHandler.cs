using Kovra.Engine;

/// <summary>The stickers and gestures of one player. There are none yet, so nothing ever holds up the walk.</summary>
public sealed class PlayerStickerHandler : Behaviour
{
    public bool IsLocomotionBlocked => false;

    public void OnAvatarReady(Transform? headBone) { }
}
