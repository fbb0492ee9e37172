using System.Numerics;
using Kovra.Engine;

/// <summary>Brings the keys on its object before the user whenever typing begins. They stay there, so that a ray can hit them.</summary>
public sealed class KeyboardPlacer : Behaviour
{
    // Below a tablet, and leaning back like a lectern.
    private static readonly TrackedPose FromEyes = new(new Vector3(0, -0.4f, 0.72f), Rotation.FromAngles(30, 0, 0));

    public Transform? eyes;

    private bool _wasTyping;

    protected override void Tick()
    {
        var isTyping = SceneObject.World.Input.TextEntry != null;
        if (isTyping && !_wasTyping && eyes != null)
        {
            var pose = new TrackedPose(eyes.Position, Rotation.FromAngles(0, eyes.Angles.Y, 0)).ToOuter(FromEyes);
            Transform.SetPose(pose.Position, pose.Rotation);
        }
        _wasTyping = isTyping;
    }
}
