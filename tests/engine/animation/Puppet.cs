using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Animation;

/// <summary>An object with a part "Arm", and clips that move it.</summary>
internal sealed class Puppet
{
    public SceneObject Body { get; } = new("Body");
    public Transform Arm { get; }

    public Puppet() => Arm = new SceneObject("Arm", Body.Transform).Transform;

    /// <summary>How far the arm has moved to the right.</summary>
    public float Reach => Arm.LocalPosition.X;

    /// <summary>Moves the arm steadily from one place to the other.</summary>
    public static AnimationClip Reaching(string name, float from, float to, float seconds = 1) =>
        new(name, new AnimationTrack("Arm", Moves.Position, [0, seconds], [new Vector4(from, 0, 0, 0), new Vector4(to, 0, 0, 0)]));
}
