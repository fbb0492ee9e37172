using System.Numerics;
using static Kovra.Engine.TwoBoneIk;

namespace Kovra.Engine;

/// <summary>From the hip joint to the toes.</summary>
public sealed class PersonLeg
{
    private readonly Transform _shin, _toes;

    internal PersonLeg(Transform toes, int side)
    {
        Side = side;
        _toes = toes;
        Foot = toes.Parent!;
        _shin = Foot.Parent!;
        Thigh = _shin.Parent!;
    }

    /// <summary>-1 on the left, 1 on the right.</summary>
    public int Side { get; }
    public Transform Thigh { get; }
    public Transform Foot { get; }

    public Vector3 Knee => _shin.Position;
    public float ThighLength => Vector3.Distance(Thigh.Position, Knee);
    public float ShinLength => Vector3.Distance(Knee, Foot.Position);

    internal Transform[] Bones => [Thigh, _shin, Foot, _toes];

    /// <summary>From the hips to the ankle of a person of size 1 who stands straight.</summary>
    internal Vector3 Straight => Thigh.LocalPosition + _shin.LocalPosition + Foot.LocalPosition;

    /// <summary>Where the ankle of a level foot goes when that foot rises onto its ball by some degrees.</summary>
    public Vector3 WithHeelRaised(Vector3 ankle, float heading, float heel)
    {
        var toBall = _toes.LocalPosition.Normalized() * Vector3.Distance(Foot.Position, _toes.Position);
        return ankle + Vector3.Transform(toBall, Rotation.FromAngles(0, heading, 0))
            - Vector3.Transform(toBall, Rotation.FromAngles(heel, heading, 0));
    }

    /// <param name="heading">Degrees that toes and knee point to.</param>
    /// <param name="heel">Degrees that the heel is raised while the toes stay flat; below 0 the whole foot tips up.</param>
    public void Plant(Vector3 ankle, float heading, float heel = 0)
    {
        var facing = Rotation.FromAngles(0, heading, 0);
        var way = ankle - Thigh.Position;
        // Square to the leg, so that the knee points ahead when it hangs and up when it is stretched out.
        var limb = Solve(ThighLength, ShinLength, way, Vector3.Cross(way, Vector3.Transform(Vector3.UnitX, facing)));
        Thigh.WorldRotation = Along(limb.Upper, limb.Hinge) * Quaternion.Inverse(Along(_shin.LocalPosition, Vector3.UnitX));
        _shin.WorldRotation = Along(limb.Lower, limb.Hinge) * Quaternion.Inverse(Along(Foot.LocalPosition, Vector3.UnitX));
        Foot.WorldRotation = Rotation.FromAngles(heel, heading, 0);
        _toes.LocalRotation = Rotation.FromAngles(-MathF.Max(heel, 0), 0, 0);
    }
}
