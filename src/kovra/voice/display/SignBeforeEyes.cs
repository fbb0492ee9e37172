using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Lets a canvas float before the eyes of a headset's user. It comes nearer where a note or a wall would hide it, and gets smaller
/// by as much, so that it looks the same.
/// </summary>
internal sealed class SignBeforeEyes
{
    private const float MetresPerUnit = 0.001f;
    private const float SecondsBetweenLooks = 0.1f;

    // Below the line of sight, and far enough for the eyes to rest on.
    private static readonly Vector3 Place = new(0, -0.444f, 1);
    private static readonly Vector2 Size = new(640, 192);

    private readonly Transform _sign;
    private readonly IHeadsetBody _user;
    private readonly ClearSight _sight = new();
    private float _share = 1, _shareInSight = 1;
    private double _nextLook;

    public SignBeforeEyes(Canvas canvas, IHeadsetBody user)
    {
        (_sign, _user) = (canvas.Transform, user);
        canvas.Find<CanvasScaler>()?.DestroyNow();
        canvas.Mode = CanvasMode.World;
        canvas.PixelsPerUnit = 2;
        canvas.Find<RectTransform>()?.SizeDelta = Size;
    }

    public void Follow()
    {
        if (_user.CameraAnchor is not { } eyes) return;
        // What one types or presses is never covered.
        var isInUse = _user.IsTabletVisible || _sign.SceneObject.World.Input.TextEntry != null;
        if (!isInUse && Time.UnscaledNow >= _nextLook)
        {
            _nextLook = Time.UnscaledNow + SecondsBetweenLooks;
            _shareInSight = _sight.ShareOfWay(eyes.Position, eyes.ToWorldPoint(Place), Size * MetresPerUnit);
        }
        // It goes back slowly, and not to and fro while the head passes a row of things.
        _share = isInUse ? 1 : Math.Min(_shareInSight, _share + Time.UnscaledDelta);
        _sign.SetPose(eyes.ToWorldPoint(Place * _share), eyes.WorldRotation);
        _sign.LocalScale = new Vector3(MetresPerUnit * _share);
    }
}
