using System.Numerics;
using Kovra.Engine;

/// <summary>Brings the keys on its object before the user whenever typing begins. They stay there, so that a ray can hit them.</summary>
[Requires(typeof(RectTransform))]
public sealed class KeyboardPlacer : Behaviour
{
    private const float NearestShare = 0.4f;

    // Below a tablet and above the edge of a narrow view, leaning back like a lectern.
    private static readonly TrackedPose FromEyes = new(new Vector3(0, -0.308f, 0.71f), Rotation.FromAngles(30, 0, 0));

    public Transform? eyes;

    private Vector3 _scale;
    private bool _wasTyping;

    protected override void OnCreated() => _scale = Transform.LocalScale;

    protected override void Tick()
    {
        var isTyping = SceneObject.World.Input.TextEntry != null;
        if (isTyping && !_wasTyping && eyes != null) Place(eyes);
        _wasTyping = isTyping;
    }

    private void Place(Transform eyes)
    {
        var pose = new TrackedPose(eyes.Position, Rotation.FromAngles(0, eyes.Angles.Y, 0)).ToOuter(FromEyes);
        Transform.SetPose(pose.Position, pose.Rotation);
        Transform.LocalScale = _scale;
        // Nearer and smaller, it looks the same, and sinks into no table.
        var share = ShareInSight(eyes.Position);
        Transform.Position = Vector3.Lerp(eyes.Position, pose.Position, share);
        Transform.LocalScale = _scale * share;
    }

    /// <summary>How much of the way from the eyes to the keys nothing stands in.</summary>
    private float ShareInSight(Vector3 eyes)
    {
        var keys = ((RectTransform)Transform).Rect;
        var share = 1f;
        for (var across = 0f; across <= 1; across += 0.25f)
            for (var up = 0f; up <= 1; up += 0.5f)
            {
                var place = Transform.ToWorldPoint(new Vector3(keys.X + across * keys.Width, keys.Y + up * keys.Height, 0));
                var clear = Sight.ShortOfObstacles(eyes, place, Layers.DefaultMask & ~Config.LocalPlayerLayerMask);
                share = Math.Min(share, Vector3.Distance(eyes, clear) / Vector3.Distance(eyes, place));
            }
        return Math.Max(NearestShare, share);
    }
}
