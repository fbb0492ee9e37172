using System.Numerics;
using Kovra.Engine;

/// <summary>Brings the keys on its object before the user whenever typing begins. They stay there, so that a ray can hit them.</summary>
[Requires(typeof(RectTransform))]
public sealed class KeyboardPlacer : Behaviour
{
    // Below a tablet and above the edge of a narrow view, leaning back like a lectern.
    private static readonly TrackedPose FromEyes = new(new Vector3(0, -0.308f, 0.71f), Rotation.FromAngles(30, 0, 0));

    public Transform? eyes;

    private readonly ClearSight _sight = new();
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
        var size = ((RectTransform)Transform).Rect.Size * _scale.X;
        var share = _sight.ShareOfWay(eyes.Position, pose.Position, size);
        // Nearer and smaller, it looks the same, and sinks into no table.
        Transform.SetPose(Vector3.Lerp(eyes.Position, pose.Position, share), pose.Rotation);
        Transform.LocalScale = _scale * share;
    }
}
