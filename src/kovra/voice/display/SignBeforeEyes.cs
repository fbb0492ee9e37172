using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Lets a canvas float before the eyes of a headset's user. It comes nearer where a note or a wall would hide it, and gets smaller
/// by as much, so that it looks the same.
/// </summary>
internal sealed class SignBeforeEyes
{
    private const float MetresPerUnit = 0.001f;
    private const float NearShare = 0.5f;

    /// <summary>So that it does not go to and fro while the head passes a row of things.</summary>
    private const float SecondsNear = 0.5f;
    private const float SecondsBetweenLooks = 0.1f;

    // Below the line of sight, and far enough for the eyes to rest on.
    private static readonly Vector3 Place = new(0, -0.444f, 1);
    private static readonly Vector2 Size = new(640, 192);

    private readonly Transform _sign;
    private readonly IHeadsetBody _user;
    private readonly RayHit[] _hits = new RayHit[32];
    private double _nearUntil, _nextLook;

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
            if (IsHidden(eyes)) _nearUntil = Time.UnscaledNow + SecondsNear;
        }
        var share = Time.UnscaledNow < _nearUntil && !isInUse ? NearShare : 1;
        _sign.SetPose(eyes.ToWorldPoint(Place * share), eyes.WorldRotation);
        _sign.LocalScale = new Vector3(MetresPerUnit * share);
    }

    private bool IsHidden(Transform eyes)
    {
        var half = Size * MetresPerUnit / 2;
        var things = 1 << ProjectLayers.NumberOf(ProjectLayers.Grabbable);
        for (var across = -1f; across <= 1; across += 0.5f)
            for (var up = -0.5f; up <= 0.5f; up++)
            {
                var way = eyes.ToWorldPoint(Place + new Vector3(half.X * across, half.Y * up, 0)) - eyes.Position;
                var sight = new Ray(eyes.Position, way);
                if (Physics.RayCast(sight, out _, way.Length(), Layers.DefaultMask & ~Config.LocalPlayerLayerMask)) return true;
                // People walk through notes. The box of a drawing is mostly air, and a note may hang behind it.
                var count = Physics.RayCastAll(sight, _hits, way.Length(), things, alsoTriggers: true);
                foreach (var hit in _hits.AsSpan(0, count))
                    if (hit.SceneObject.Find<NeworkDrawLine>() == null) return true;
                if (LockedThings.DistanceAlong(sight, way.Length()) != null) return true;
            }
        return false;
    }
}
